// What the parts of a message are called, in the order in which they are offered.
import type { Surface } from '../../../../shared/support/help.ts';
import type { MessageAction, Severity } from '../../../../shared/support/service-messages.ts';
import type { Language } from '../../../../shared/texts/language.ts';

export const PLATFORMS: Readonly<Record<Surface, string>> = {
  pcapp: 'PC-App',
  webapp: 'Web-App',
  website: 'Website',
};

export const ACTIONS: Readonly<Record<MessageAction['kind'], string>> = {
  none: 'Nur Meldung anzeigen',
  'open-help': 'Tivora-KI öffnen',
  'open-updates': 'Updateanzeige öffnen',
  'check-update': 'Nach Update suchen',
  'app-repair': 'Lokale Diagnose & Reparatur öffnen',
  link: 'Sichere Tivora-Seite öffnen',
};

export const SEVERITIES: Readonly<Record<Severity, string>> = {
  info: 'Information',
  attention: 'Aufmerksamkeit',
  critical: 'Wichtiger Hinweis',
};

export const STATES = {
  draft: 'Entwurf · nicht bereitgestellt',
  published: 'Bereitgestellt',
  cancelled: 'Zurückgezogen',
} as const;

export const ALL_RECEIVERS = 'Alle passenden Konten und Gäste';
export const OTHER_LANGUAGES = ['en', 'es', 'fr'] as const satisfies readonly Language[];

export const platformsOf = (platforms: readonly Surface[]): string[] => platforms.map((each) => PLATFORMS[each]);
export const kindsOf = (data: FormData, prefix = ''): Surface[] =>
  (Object.keys(PLATFORMS) as Surface[]).filter((platform) => data.has(`${prefix}${platform}`));

/** Reads the chosen action. Only a link has an address: one that was typed for another action is left out. */
export function actionIn(data: FormData, prefix = ''): MessageAction {
  const kind = String(data.get(`${prefix}action`)) as MessageAction['kind'];
  return kind === 'link' ? { kind, href: String(data.get(`${prefix}href`) ?? '').trim() } : { kind };
}
