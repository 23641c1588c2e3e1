// The door through which every operator's request goes.
//
// A row in `app/shared/console/<area>-actions.ts` is an action and the right to it. Its answer stands in an
// `<area>-answers.ts` below this folder, joined in `console-answers.ts`:
//
//   export const xpArea = (ground: Ground): Area<XpActions, typeof XP_ACTIONS> => ({ answers: {
//     // `again`: it reads, may take its time (`ground.search`), and leaves no trace.
//     'admin-xp': { takes: object({ offset }), run: ({ offset }, { rights }) => list(offset, rights.role) },
//     // Else it changes something. `run` never waits: the change and its row in the log are one transaction.
//     'admin-xp-save': {
//       takes: object({ revision, weights }),
//       run({ revision, weights }, { log }) {
//         const { before, after } = xp.change(revision, { weights });   // settings.of('xp', schema, start)
//         log({ kind: 'setting', id: 'xp' }, before, after);
//         return {};
//       },
//     },
//     // What has to wait, for a password or a service outside, comes `first`, and gives what then runs. The log has its
//     // row before that, as "unknown": after a crash one sees what was begun.
//     'admin-billing-refund': {
//       takes: object({ password, order: id }),
//       async first({ password, order }, { member, log }) {
//         log({ kind: 'order', id: order });
//         await proofs.own(member, password);
//         const booking = await provider.refund(order);
//         return () => { … return {}; };
//       },
//     },
//   } });
//
// The order is always the same: role, second factor (428), right (403), fields (400), then the area's own rules. A
// refusal undoes the change and leaves its row. People without a role leave none: anybody could fill the log.
//
// Pictures, films and downloads of the console come by a GET that brings nothing but the cookie. Their endpoint asks
//   const member = operators.reader(request, 'admin-archive-file');
// for whose it is; nobody, a locked console or a missing right is refused.
import { any, type GenericSchema, safeParse } from 'valibot';
import type { Exchange, Trait, Traits } from '../../app/shared/action-traits.ts';
import type { ServerTime } from '../../app/shared/console/shell-actions.ts';
import { type Answers, type Caller, check, forbidden, SIGNED_OUT } from '../actions.ts';
import { type LogEntry, type LogOutcome, type LogTarget, type OperatorLog, openLog } from '../change-log.ts';
import { WrongWord } from '../command-line.ts';
import { type Ground, type Member, ReadyJson, Refused, type Request } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { cookieToken } from '../page-sign-in.ts';
import { seconds } from '../seconds.ts';
import type { RightName, Rights } from './access/policy.ts';
import { type AccessTickets, createAccessTickets } from './factor/access-tickets.ts';
import { openSecondFactor, type SecondFactor } from './factor/second-factor.ts';
import { openUnlocked, type Unlocked } from './factor/unlocked.ts';
import { openRoles, type Roles } from './roles.ts';

export interface Operator {
  readonly member: Member;
  readonly token: string;
  readonly rights: Rights;
  /** Whether the operator wants to know how things are now, past whatever is remembered for a while. */
  readonly anew: boolean;
}

export interface ActingOperator extends Operator {
  /** Notes what is changed, and its state before and after. If it is called again, only the newest words count. */
  log(target: LogTarget, before?: unknown, after?: unknown): void;
  /** `run` waits until the change is certain: it does what can't be undone, such as ending connections. */
  afterwards(run: () => void): void;
  /** The change goes on after the answer: its end writes this row of the log again, by the request it gives. */
  goesOn(): string;
  /** Somebody had done it before: the answer may say so kindly, but the log has no second success. */
  foundDone(): void;
}

interface Reading<In, Out> {
  readonly takes: GenericSchema<unknown, In>;
  /**
   * Very long answers are a `ReadyJson` in place of `Out`, and go out as they are: nobody waits while they are written.
   */
  run(fields: In, operator: Operator): Out | Promise<Out>;
}
/** The result is no promise: a transaction doesn't wait. */
type AtOnce<Out> = Out & { readonly then?: never };
export type Change<In, Out> = {
  readonly takes: GenericSchema<unknown, In>;
  /** Tells what the change is about: the log has this also where the change is refused at the door. */
  about?(fields: In): LogTarget;
  /** Whether the request only asks for something to sign: that changes nothing, and leaves no row. */
  readonly isQuestion?: (fields: unknown) => boolean;
} & (
  | { run(fields: In, operator: ActingOperator): AtOnce<Out>; readonly first?: never }
  | { first(fields: In, operator: ActingOperator): Promise<() => AtOnce<Out>>; readonly run?: never }
);

type AllActions<Actions> = { [Name in keyof Actions]: Exchange };
export type OperatorAnswers<Actions extends AllActions<Actions>, T extends Traits<Actions>> = {
  readonly [Name in keyof Actions]: T[Name] extends { readonly again: true }
    ? Reading<Actions[Name]['in'], Actions[Name]['out']>
    : Change<Actions[Name]['in'], Actions[Name]['out']>;
};

type OperatorTrait = Extract<Trait, { readonly for: 'operator' }>;
type AnyAnswer = Reading<object, object> | Change<object, object>;

export interface Operators extends Pick<Roles, 'rightsOf'> {
  readonly roles: Roles;
  readonly factor: SecondFactor;
  readonly unlocked: Unlocked;
  readonly tickets: AccessTickets;
  readonly log: OperatorLog;
  /** Whether this sign-in has to show the second factor first, or has to set one up. */
  isLocked(operator: Pick<Operator, 'member' | 'token' | 'rights'>): boolean;
  /** A role from the console needs a second factor. An operator from the server's start may be the only one. */
  mustHaveFactor(member: Pick<Member, 'id'>): boolean;
  /** Removes the second factor of somebody who has lost all that unlocks: the server's start names them. */
  resetFactor(username: string): void;
  /** Tells whose request it is, where that brings only the cookie. Refuses those who may not do this. */
  reader(request: Pick<Request, 'headers'>, right: RightName): Member;
  act(
    action: RightName,
    row: OperatorTrait,
    answer: AnyAnswer,
    fields: unknown,
    caller: Pick<Operator, 'member' | 'token'> & { readonly anew?: boolean },
  ): Promise<object>;
  /** An area's answers as an endpoint takes them, behind the door. */
  answers<Actions extends AllActions<Actions>, T extends { readonly [Name in keyof Actions]: OperatorTrait }>(
    rows: T,
    answers: OperatorAnswers<Actions, T>,
  ): Answers<Actions, T>;
}

const locked = () => Refused.of('Bestätige zuerst mit deinem zweiten Faktor, dass du es bist.', 428);

export function openOperators(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'folder' | 'command'>,
  fromStart?: readonly string[],
): Operators {
  const { database, clock, accounts } = ground;
  const factor = openSecondFactor(ground);
  const unlocked = openUnlocked(ground, clock);
  const roles = openRoles(ground, fromStart);
  const log = openLog(ground);

  function admit(action: RightName, { locked: passes }: OperatorTrait, operator: Operator, fields: unknown): void {
    const mayPass = () =>
      typeof passes === 'function'
        ? passes(fields as Readonly<Record<string, unknown>>, factor.isSetUp(operator.member.id))
        : passes;
    if (operators.isLocked(operator) && !mayPass()) throw locked();
    if (!operator.rights.effective[action]) throw forbidden();
  }

  async function change(
    answer: Change<object, object>,
    fields: unknown,
    operator: Operator,
    logStart: Omit<LogEntry, 'outcome'>,
    enter: () => void,
  ): Promise<object> {
    const write = answer.isQuestion?.(fields) ? () => {} : log.write;
    const parsedFields = answer.about && safeParse(answer.takes, fields);
    const target = parsedFields?.success ? answer.about?.(parsedFields.output) : undefined;
    let entry: LogEntry = { ...logStart, outcome: 'unknown', target };
    let end: LogOutcome = 'ok';
    const later: (() => void)[] = [];
    const acting: ActingOperator = {
      ...operator,
      log(target, before, after) {
        entry = { ...entry, target, before, after };
        write(entry);
      },
      afterwards: (run) => void later.push(run),
      goesOn() {
        end = 'unknown';
        return logStart.request;
      },
      foundDone() {
        end = 'denied';
      },
    };
    let result: object;
    try {
      enter();
      const checkedFields = check(answer.takes, fields);
      if (answer.first) write(entry);
      const run = answer.first ? await answer.first(checkedFields, acting) : () => answer.run(checkedFields, acting);
      result = inTransaction(database, () => {
        const out = run();
        write({ ...entry, outcome: end });
        return out;
      });
    } catch (error) {
      // The change never came: so its row has no state after it.
      const isDenied = error instanceof Refused && error.status < 500;
      write({ ...entry, after: undefined, outcome: isDenied ? 'denied' : 'failed' });
      throw error;
    }
    for (const run of later) run();
    return result;
  }

  const operators: Operators = {
    roles: {
      ...roles,
      give(account, role) {
        roles.give(account, role);
        unlocked.lockAll(account);
      },
    },
    rightsOf: roles.rightsOf,
    factor,
    unlocked,
    tickets: createAccessTickets(ground),
    log,
    isLocked(operator) {
      if (operator.rights.role === 'user' || unlocked.isOpen(operator)) return false;
      return factor.isSetUp(operator.member.id) || operators.mustHaveFactor(operator.member);
    },
    mustHaveFactor: roles.isGiven,
    resetFactor(username) {
      const account = accounts.named(username);
      if (!account) throw new WrongWord(`Whose second factor? There is no account called ${username}`);
      factor.remove(account.id);
      unlocked.lockAll(account.id);
      // The authenticator app was on the same phone, and without it nobody comes as far as the console.
      accounts.change(account.id, { authenticator: null });
    },
    reader(request, right) {
      const token = cookieToken(request);
      const member = token ? accounts.memberOf(token) : undefined;
      if (!member) throw new Refused(SIGNED_OUT, 401);
      const rights = roles.rightsOf(member);
      if (operators.isLocked({ member, token, rights })) throw locked();
      if (!rights.effective[right]) throw forbidden();
      return member;
    },
    async act(action, row, answer, fields, { member, token, anew = false }) {
      const rights = roles.rightsOf(member);
      if (rights.role === 'user') throw forbidden();
      const operator: Operator = { member, token, rights, anew };
      const enter = () => admit(action, row, operator, fields);
      if (row.again) {
        enter();
        const { takes, run } = answer as Reading<object, object>;
        const out = await run(check(takes, fields), operator);
        if (out instanceof ReadyJson) return out;
        return { ...out, serverTime: seconds(clock.now()) } satisfies ServerTime;
      }
      const begun = { request: newId(), actor: member.id, action, policy: roles.revision() };
      return change(answer as Change<object, object>, fields, operator, begun, enter);
    },
    answers: (rows, answers) =>
      Object.fromEntries(
        Object.entries<OperatorTrait>(rows).map(([name, row]) => [
          name,
          {
            // The door checks the fields, after the rights.
            takes: any(),
            run: (fields: unknown, caller: Caller<'operator'>) =>
              operators.act(name as RightName, row, answers[name as keyof typeof answers], fields, caller),
          },
        ]),
      ) as never,
  };
  return operators;
}
