// Every page of the Control Room, in the order of its navigation.
import { wordFor } from '../word-for.ts';
import type { AdminAction } from './admin-actions.ts';
import type { GivenRole } from './roles.ts';
import type { AdminStatus } from './shell-actions.ts';

const GROUPS = ['Betrieb', 'Community', 'Entwicklung', 'Finanzen', 'Steuerung', 'Sicherheit'] as const;

export interface Page {
  readonly group: (typeof GROUPS)[number];
  /** The name of its icon. */
  readonly sign: string;
  readonly label: string;
  /** The page's heading, where it isn't the label. */
  readonly title?: string;
  readonly description?: string;
  /** What the page shows comes from here. Without one, its area asks for itself. */
  readonly action?: AdminAction;
  /** Fields that are always sent along. */
  readonly fields?: Readonly<Record<string, string>>;
  /** Operators with this right may open the page. While the server doesn't know this right, nobody has it. */
  readonly right: AdminAction;
  /** Operators below this role don't find the page, whatever they may fetch. */
  readonly from?: GivenRole;
}

/** The page is for everybody who may fetch it. */
const fetchedBy = (action: AdminAction) => ({ action, right: action });

const TABLE = {
  overview: {
    group: 'Betrieb',
    sign: 'layer',
    label: 'Übersicht',
    title: 'Dein System im Blick.',
    description: 'Live-Verbindungen, Dienste und Community – an einem Ort.',
    ...fetchedBy('admin-overview'),
  },
  system: {
    group: 'Betrieb',
    sign: 'pulse',
    label: 'System & Dienste',
    description: 'Erreichbarkeit, Versionen, Speicher und reale Antwortzeiten.',
    ...fetchedBy('admin-overview'),
    from: 'admin',
  },
  'operator-messages': {
    group: 'Betrieb',
    sign: 'notice',
    label: 'Service & Meldungen',
    description: 'Servicehinweise, Vorlagen, Zielgruppen und sichere Reparaturaktionen steuern.',
    ...fetchedBy('admin-operator-messages'),
  },
  mail: { group: 'Betrieb', sign: 'mail', label: 'E-Mail-Dienste', ...fetchedBy('admin-mail') },
  storage: {
    group: 'Betrieb',
    sign: 'disk',
    label: 'Speicher & Sicherungen',
    description: 'Server- und lokaler Speicher, Sicherungen, Aufbewahrung und Wiederherstellung.',
    ...fetchedBy('admin-storage'),
  },

  users: {
    group: 'Community',
    sign: 'group',
    label: 'Nutzerverwaltung',
    description: 'Konten finden und Berechtigungen gezielt verwalten.',
    ...fetchedBy('admin-users'),
  },
  organizations: {
    group: 'Community',
    sign: 'org',
    label: 'Unternehmen & Institutionen',
    description: 'Persönliche Vertreter, Institutionskennzeichnung und bestätigte Zuordnung.',
    ...fetchedBy('admin-organizations'),
  },
  guests: { group: 'Community', sign: 'guest', label: 'Gäste', ...fetchedBy('admin-guests') },
  appeals: { group: 'Community', sign: 'appeal', label: 'Einsprüche', ...fetchedBy('admin-appeals') },
  content: {
    group: 'Community',
    sign: 'posts',
    label: 'Inhalte',
    description: 'Öffentlich geteilte Inhalte prüfen und moderieren.',
    ...fetchedBy('moderation-list'),
    fields: { kind: 'all', cursor: '', search: '' },
  },
  reports: {
    group: 'Community',
    sign: 'flag',
    label: 'Gemeldete Inhalte',
    description: 'Gemeldete Inhalte mit Verfasser, Melder und Vorschau prüfen und bearbeiten.',
    ...fetchedBy('admin-content-reports'),
    fields: { status: 'active', category: 'all', cursor: '' },
  },
  archive: {
    group: 'Community',
    sign: 'archive',
    label: 'Löscharchiv & Prüfung',
    description: 'Gesicherte öffentliche Inhalte prüfen und Inhaltseinsprüche nachvollziehen.',
    right: 'admin-archive',
  },
  tickets: {
    group: 'Community',
    sign: 'feedback',
    label: 'Feedback',
    description: 'Eingereichtes Feedback bearbeiten und seinen Status nachvollziehen.',
    ...fetchedBy('admin-tickets'),
  },
  usage: { group: 'Community', sign: 'bars', label: 'Nutzungsstatistik', ...fetchedBy('admin-usage') },

  development: {
    group: 'Entwicklung',
    sign: 'branch',
    label: 'Entwicklung & Vorschau',
    right: 'admin-control-app-publish',
  },
  downloads: { group: 'Entwicklung', sign: 'download', label: 'Downloads', ...fetchedBy('admin-downloads') },
  stores: {
    group: 'Entwicklung',
    sign: 'package',
    label: 'Store-Pakete',
    description: 'Browser- und Plattformpakete mit getrennten Storefreigaben.',
    ...fetchedBy('admin-stores'),
  },
  ai: {
    group: 'Entwicklung',
    sign: 'spark',
    label: 'KI, API & Arbeiter',
    description: 'Serverarbeiter, Analysen, Kontingente und aktuelle Agententätigkeiten.',
    ...fetchedBy('admin-ai'),
  },
  projectchat: { group: 'Entwicklung', sign: 'chat', label: 'Projektchat', right: 'admin-project-chat' },
  library: { group: 'Entwicklung', sign: 'file', label: 'Dokumente & Sicherungen', ...fetchedBy('admin-library') },
  activity: {
    group: 'Entwicklung',
    sign: 'list',
    label: 'Aktivität & Änderungen',
    description: 'Änderungen mit Konto, Ziel und Ergebnis nachvollziehen.',
    right: 'admin-activity',
  },
  console: {
    group: 'Entwicklung',
    sign: 'console',
    label: 'Serverkonsole',
    description: 'Direkter Serverzugang für den Inhaber der Administration.',
    right: 'admin-sql',
  },

  memberships: {
    group: 'Finanzen',
    sign: 'seal',
    label: 'Private Mitgliedschaften',
    description: 'Freiwillige verifizierte Mitgliedschaft · Identität und Zahlung getrennt prüfen.',
    ...fetchedBy('admin-billing'),
    fields: { segment: 'private' },
  },
  'company-billing': {
    group: 'Finanzen',
    sign: 'company',
    label: 'Unternehmensabrechnung',
    description: 'Gebühren, enthaltene Vertreter und institutionelle Rechnungen.',
    ...fetchedBy('admin-billing'),
    fields: { segment: 'organizations' },
  },
  accounting: {
    group: 'Finanzen',
    sign: 'receipt',
    label: 'Buchhaltung & Belege',
    description: 'Zahlungsnachweise, Rechnungen, Gutschriften und Buchungsexporte.',
    ...fetchedBy('admin-billing'),
    fields: { segment: 'accounting' },
  },
  payments: {
    group: 'Finanzen',
    sign: 'card',
    label: 'Zahlungsanbieter',
    description: 'Zahlungsarten und private Anbieterzugänge mit echtem Einrichtungsstand.',
    ...fetchedBy('admin-billing'),
    fields: { segment: 'providers' },
  },

  'feature-center': {
    group: 'Steuerung',
    sign: 'sliders',
    label: 'Funktionen & Einstellungen',
    description: 'Funktionen, Grenzen und Abläufe verständlich einstellen.',
    right: 'admin-feature-center',
  },
  xp: {
    group: 'Steuerung',
    sign: 'rise',
    label: 'XP & Stufenaufstieg',
    description: 'Automatisch belegte XP, Aktionsgewichte und Stufen aller Konten.',
    ...fetchedBy('admin-xp'),
  },
  levels: { group: 'Steuerung', sign: 'steps', label: 'Stufen & Funktionen', ...fetchedBy('admin-level-access') },
  seo: { group: 'Steuerung', sign: 'search', label: 'SEO & Sichtbarkeit', ...fetchedBy('admin-site-discovery') },
  blockchain: {
    group: 'Steuerung',
    sign: 'block-chain',
    label: 'Blockchain · Vorbereitung',
    ...fetchedBy('admin-site-discovery'),
  },
  addresses: { group: 'Steuerung', sign: 'pin', label: 'Adressvorschläge', ...fetchedBy('admin-address') },
  access: {
    group: 'Steuerung',
    sign: 'shield',
    label: 'Gruppen & Zugriff',
    description: 'Gruppen, persönliche Ausnahmen und wirksame Rechte.',
    right: 'admin-access',
  },

  'security-passkey': {
    group: 'Sicherheit',
    sign: 'key',
    label: 'Passkey',
    description: 'Passkeys für deinen Control-Room-Zugang einrichten und verwalten.',
    right: 'admin-twofactor-status',
  },
  'security-password': {
    group: 'Sicherheit',
    sign: 'lock',
    label: 'Passwort ändern',
    description: 'Das Anmeldepasswort für dein Tivora-Konto ändern.',
    right: 'admin-twofactor-status',
  },
  'security-authenticator': {
    group: 'Sicherheit',
    sign: 'phone',
    label: 'Authenticator',
    description: 'Authenticator-App und Wiederherstellungscodes verwalten.',
    right: 'admin-twofactor-status',
  },
} as const satisfies Readonly<Record<string, Page>>;

export type ConsolePage = keyof typeof TABLE;
export const PAGES: Readonly<Record<ConsolePage, Page>> = TABLE;
export const PAGE_KEYS = Object.keys(TABLE) as ConsolePage[];

export const navigationGroups = GROUPS.map((title) => ({
  title,
  pages: PAGE_KEYS.filter((page) => PAGES[page].group === title),
}));

/** Other keys by which a page may be named from outside. */
export const pageAliases: Readonly<Record<string, ConsolePage>> = {
  settings: 'access',
  audit: 'activity',
  security: 'security-passkey',
};

export const isPage = (key: string): key is ConsolePage => Object.hasOwn(PAGES, key);
export const resolvePage = (key: string): string => wordFor(pageAliases, key);

/** The server's list as pages, each once and in its order. */
export function allowedFromStatus({ pages, role }: Pick<AdminStatus, 'pages' | 'role'>): ConsolePage[] {
  const all = pages.flatMap((key) =>
    key === 'security' ? PAGE_KEYS.filter((page) => page.startsWith('security-')) : resolvePage(key),
  );
  return [...new Set(all)].filter(isPage).filter((page) => page !== 'feature-center' || role === 'owner');
}
