// All that operators can do, by the page where they do it, and how people get on without any AI.
import type { AdminAction } from '../../app/shared/console/admin-actions.ts';
import { CONSOLE_ACTIONS } from '../../app/shared/console/console-actions.ts';
import type {
  FeatureCatalogEntry,
  HumanOperationStep,
  OperatingGroup,
} from '../../app/shared/console/operating-actions.ts';
import { type ConsolePage, PAGE_KEYS, PAGES } from '../../app/shared/console/pages.ts';
import { REVIEW_ACTIONS, type ReviewAction } from '../../app/shared/console/review-actions.ts';
import { NAMED_RIGHTS } from '../../app/shared/console/rights.ts';
import { SOURCE_JOBS_ACTIONS } from '../../app/shared/console/source-jobs-actions.ts';
import { MODERATION_ACTIONS } from '../../app/shared/moderation/moderation-actions.ts';
import { type Group, OPERATING_GROUPS } from '../operating.ts';

/** All actions of the worker that prepares changes stand on one page. */
const WORKER = Object.keys(SOURCE_JOBS_ACTIONS).map((name) => [name, 'ai']);

/** The pages of those actions whose names don't tell. */
const PLACES: Readonly<Partial<Record<AdminAction | ReviewAction, ConsolePage>>> = {
  'admin-nav-health': 'overview',
  'admin-refresh-all': 'overview',
  'admin-restrict': 'users',
  'admin-console': 'console',
  'admin-help-assistant-save': 'ai',
  ...Object.fromEntries(WORKER),
  'admin-agent-state': 'projectchat',
  'admin-agent-answer': 'projectchat',
  'admin-document': 'library',
  'admin-control-access': 'security-authenticator',
  'admin-twofactor-begin': 'security-authenticator',
  'admin-twofactor-cancel': 'security-authenticator',
  'admin-twofactor-enable': 'security-authenticator',
  'admin-twofactor-recovery': 'security-authenticator',
  'admin-twofactor-disable': 'security-authenticator',
  'admin-feature-save': 'feature-center',
  'admin-level-save': 'levels',
  'admin-organizations-settings': 'company-billing',
  'admin-billing-provider': 'payments',
  'admin-billing-reconcile': 'accounting',
  'admin-billing-export': 'accounting',
  'admin-billing-refund': 'accounting',
  'admin-billing-invoice': 'accounting',
  'admin-billing-cancellation': 'accounting',
  'admin-billing-mail-retry': 'accounting',
  'admin-billing-dispute-resolve': 'accounting',
  'worker-config': 'ai',
};

/** The entry of a page leads to the first of its groups of settings. */
const SETTINGS: Readonly<Partial<Record<ConsolePage, readonly [OperatingGroup, ...OperatingGroup[]]>>> = {
  system: ['monitoring', 'recovery'],
  users: ['sessions'],
  mail: ['releaseMail'],
  storage: ['backup'],
  'feature-center': ['control'],
};
const namesIn = (group: OperatingGroup) =>
  // What follows the point in a label tells how to fill in the field.
  Object.values<Group['fields'][string]>(OPERATING_GROUPS[group].fields).map(
    ({ label }) => label.split(' · ')[0] ?? '',
  );

/** "admin-user-detail" belongs to "admin-users". */
const stemOf = (page: ConsolePage) => PAGES[page].right.replace(/(?:s|-status|-list)$/, '');

const ROWS = Object.entries({
  ...CONSOLE_ACTIONS,
  ...MODERATION_ACTIONS,
  ...NAMED_RIGHTS,
  ...REVIEW_ACTIONS,
}).flatMap(([name, row]) => ('label' in row ? [{ name: name as AdminAction | ReviewAction, ...row }] : []));
const categoryOf = (page: ConsolePage) => ROWS.find(({ name }) => name === PAGES[page].right)?.category;

/** No action is left out: one that fits no page stands with others of its kind. */
const placeOf = ({ name, category }: (typeof ROWS)[number]): ConsolePage =>
  PLACES[name] ??
  PAGE_KEYS.find((page) => name.startsWith(stemOf(page))) ??
  PAGE_KEYS.find((page) => categoryOf(page) === category) ??
  'overview';

export function catalogueOf(pages: readonly ConsolePage[]): FeatureCatalogEntry[] {
  const placed = ROWS.map((row) => ({ ...row, place: placeOf(row) }));
  return pages.map((page) => {
    const { label, group, description = '', right } = PAGES[page];
    const rowsOfPage = placed.filter(({ place, name }) => place === page || name === right);
    const settings = SETTINGS[page] ?? [];
    const [settingsGroup] = settings;
    return {
      id: page,
      title: label,
      group,
      description,
      controls: [...rowsOfPage.map((row) => row.label), ...settings.flatMap(namesIn)].join(' · '),
      page,
      ...(settingsGroup && { settingsGroup }),
    };
  });
}

const STEPS: readonly HumanOperationStep[] = [
  {
    step: 'Meldung entscheiden',
    detail: 'Gemeldetes mit Vorschau prüfen, behalten oder löschen.',
    page: 'reports',
  },
  {
    step: 'Feedback bearbeiten',
    detail: 'Lesen, was Nutzern auffällt, und festhalten, was daraus wird.',
    page: 'tickets',
  },
  { step: 'Einspruch beantworten', detail: 'Eine Sperre noch einmal ansehen und aufheben.', page: 'appeals' },
  { step: 'Betrieb prüfen', detail: 'Nachsehen, welcher Dienst gestört ist und seit wann.', page: 'system' },
  {
    step: 'Nutzer informieren',
    detail: 'Einen Hinweis schreiben, ansehen und bereitstellen.',
    page: 'operator-messages',
  },
  { step: 'Änderung veröffentlichen', detail: 'Den neuen Stand ansehen und selbst freigeben.', page: 'development' },
  { step: 'Nachvollziehen', detail: 'Im Protokoll steht, wer was wann geändert hat.', page: 'activity' },
];

export const stepsOf = (pages: readonly ConsolePage[]): HumanOperationStep[] =>
  STEPS.filter(({ page }) => pages.includes(page));
