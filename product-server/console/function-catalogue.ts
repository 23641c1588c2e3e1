// All that operators can do, by the page where they do it, and how people get on without any AI.
import type { AdminAction } from '../../app/shared/console/admin-actions.ts';
import { CONSOLE_ACTIONS } from '../../app/shared/console/console-actions.ts';
import type {
  FeatureCatalogEntry,
  HumanOperationStep,
  OperatingGroup,
} from '../../app/shared/console/operating-actions.ts';
import { type ConsolePage, PAGE_KEYS, PAGES } from '../../app/shared/console/pages.ts';
import { NAMED_RIGHTS } from '../../app/shared/console/rights.ts';
import { SOURCE_JOBS_ACTIONS } from '../../app/shared/console/source-jobs-actions.ts';
import { MODERATION_ACTIONS } from '../../app/shared/moderation/moderation-actions.ts';

/** All that the worker does that prepares changes. */
const WORKER = Object.keys(SOURCE_JOBS_ACTIONS).map((name) => [name, 'ai']);

/** Where its name doesn't tell. */
const PLACES: Readonly<Partial<Record<AdminAction, ConsolePage>>> = {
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
  'admin-feature-save': 'feature-center',
  'admin-level-save': 'levels',
  'admin-organizations-settings': 'company-billing',
  'admin-billing-provider': 'payments',
  'admin-billing-reconcile': 'accounting',
  'admin-billing-export': 'accounting',
  'admin-billing-refund': 'accounting',
  'admin-billing-invoice': 'accounting',
};

const SETTINGS: Readonly<Partial<Record<ConsolePage, OperatingGroup>>> = {
  system: 'monitoring',
  users: 'sessions',
  mail: 'releaseMail',
  storage: 'backup',
  'feature-center': 'control',
};

/** "admin-user-detail" belongs to "admin-users". */
const stemOf = (page: ConsolePage) => PAGES[page].right.replace(/(?:s|-status|-list)$/, '');

const ROWS = Object.entries({ ...CONSOLE_ACTIONS, ...MODERATION_ACTIONS, ...NAMED_RIGHTS }).flatMap(([name, row]) =>
  'label' in row ? [{ name: name as AdminAction, ...row }] : [],
);
const categoryOf = (page: ConsolePage) => ROWS.find(({ name }) => name === PAGES[page].right)?.category;

/** None is left out: what fits nowhere stands with its kind. */
const placeOf = ({ name, category }: (typeof ROWS)[number]): ConsolePage =>
  PLACES[name] ??
  PAGE_KEYS.find((page) => name.startsWith(stemOf(page))) ??
  PAGE_KEYS.find((page) => categoryOf(page) === category) ??
  'overview';

export function catalogueOf(pages: readonly ConsolePage[]): FeatureCatalogEntry[] {
  const placed = ROWS.map((row) => ({ ...row, place: placeOf(row) }));
  return pages.map((page) => {
    const { label, group, description = '', right } = PAGES[page];
    const own = placed.filter(({ place, name }) => place === page || name === right);
    const settingsGroup = SETTINGS[page];
    return {
      id: page,
      title: label,
      group,
      description,
      controls: own.map((row) => row.label).join(' · '),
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
