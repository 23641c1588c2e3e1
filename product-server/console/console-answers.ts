// What operators are answered: here each area joins.
import { object } from 'valibot';
import type { Exchange, Traits } from '../../app/shared/action-traits.ts';
import { CONSOLE_ACTIONS, type ConsoleActions } from '../../app/shared/console/console-actions.ts';
import { type ConsolePage, PAGES } from '../../app/shared/console/pages.ts';
import type { PageHealth } from '../../app/shared/console/shell-actions.ts';
import { MODERATION_ACTIONS } from '../../app/shared/moderation/moderation-actions.ts';
import type { Answers } from '../actions.ts';
import type { Ground } from '../endpoint.ts';
import { listAnswer } from '../moderation/moderation-answers.ts';
import { accessArea } from './access/access-answers.ts';
import { usersArea } from './accounts/users-answers.ts';
import { activityArea } from './activity-answers.ts';
import { agentArea } from './agent/agent-answers.ts';
import { aiArea } from './ai/ai-answers.ts';
import { appealsArea } from './appeals-answers.ts';
import { archiveArea } from './archive-answers.ts';
import { billingArea } from './billing/billing-answers.ts';
import { organizationsArea } from './billing/organizations-answers.ts';
import { discoveryArea } from './discovery-answers.ts';
import { factorArea } from './factor/factor-answers.ts';
import { featuresArea } from './features/features-answers.ts';
import { messagesArea } from './messages/messages-answers.ts';
import { operatingArea } from './operating-answers.ts';
import type { Operator, OperatorAnswers } from './operators.ts';
import { downloadsArea } from './packages/downloads-answers.ts';
import { storesArea } from './packages/stores-answers.ts';
import { pointsArea } from './points/points-answers.ts';
import { reportsArea } from './reports-answers.ts';
import { shellArea, statusOf } from './shell-answers.ts';
import { sourceJobsArea } from './source-jobs/source-jobs-answers.ts';
import { libraryArea } from './storage/library-answers.ts';
import { mirrorArea } from './storage/mirror-answers.ts';
import { storageArea } from './storage/storage-answers.ts';
import { ticketsArea } from './tickets-answers.ts';
import { watchArea } from './watch/watch-answers.ts';

export type Health = Readonly<Partial<Record<ConsolePage, (operator: Operator) => PageHealth | Promise<PageHealth>>>>;

export interface Area<Actions extends { [Name in keyof Actions]: Exchange }, T extends Traits<Actions>> {
  readonly answers: OperatorAnswers<Actions, T>;
  /** Tells how the area's pages are, where something is measured. */
  readonly health?: Health;
}

const { 'admin-status': _, ...ROWS } = CONSOLE_ACTIONS;
type Rows = typeof ROWS;
/** The actions with which pages begin. One of them is also asked for by the app's own windows. */
export const READ = { ...ROWS, 'moderation-list': MODERATION_ACTIONS['moderation-list'] };

type All<Each> = (Each extends unknown ? (each: Each) => void : never) extends (all: infer Both) => void ? Both : never;
/** An action that no area answers doesn't compile. */
const answersOf = <Areas extends readonly { readonly answers: object }[]>(
  areas: Areas,
): All<Areas[number]['answers']> => Object.assign({}, ...areas.map(({ answers }) => answers));

export function consoleAnswers(ground: Ground): Answers<ConsoleActions, typeof CONSOLE_ACTIONS> {
  const { operators } = ground;
  const areas = [
    usersArea(ground),
    factorArea(ground),
    watchArea(ground),
    accessArea(ground),
    activityArea(ground),
    operatingArea(ground),
    discoveryArea(ground),
    messagesArea(ground),
    aiArea(ground),
    appealsArea(ground),
    reportsArea(ground),
    ticketsArea(ground),
    archiveArea(ground),
    pointsArea(ground),
    billingArea(ground),
    organizationsArea(ground),
    featuresArea(ground),
    storesArea(ground),
    downloadsArea(ground),
    storageArea(ground),
    mirrorArea(ground),
    libraryArea(ground),
    agentArea(ground),
    sourceJobsArea(ground),
  ] as const;
  const health: Health = Object.assign({}, ...areas.map((area) => area.health));
  const published = listAnswer(ground);
  const shell = shellArea(ground, health, async (page, operator) => {
    const { action, fields } = PAGES[page];
    if (action === undefined || !Object.hasOwn(READ, action)) return;
    const name = action as keyof typeof READ;
    const answer = name === 'moderation-list' ? published : answers[name];
    await operators.act(name, READ[name], answer, { offset: 0, ...fields }, operator);
  });
  const answers: OperatorAnswers<Omit<ConsoleActions, 'admin-status'>, Rows> = {
    ...answersOf(areas),
    ...shell.answers,
  };
  const status = statusOf(ground);
  return {
    ...operators.answers(ROWS, answers),
    'admin-status': { takes: object({}), run: (_, caller) => status(caller) },
  };
}
