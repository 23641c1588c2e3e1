// Whose membership it is, and how the page reaches the server. The same dialogues run in the app and on the web: each
// page says once how it does these things, and again when somebody else is signed in.
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import type { MembershipActions } from '../../shared/membership/memberships.ts';
import { UserError } from '../../shared/user-error.ts';

export interface MembershipHost {
  readonly user: Pick<AccountRecord, 'id'> | null | undefined;
  /** Where the server is; the page's own origin when absent. */
  readonly serverUrl?: string;
  request(value: { readonly action: string; readonly [field: string]: unknown }): Promise<unknown>;
  /** Opens pages of the payment provider. Without it they open beside this one. */
  openExternal?(address: string): Promise<unknown>;
  /** Opens other pages of ours. */
  openPage?(address: string): Promise<{ readonly ok: boolean } | undefined>;
  /** Lets somebody sign in who isn't yet. */
  signIn?(): unknown;
}

/** How a dialogue, and what it opens, asks the server: it ends with the account that it began with. */
export type AskPlan = <Name extends keyof MembershipActions>(
  action: Name,
  fields: MembershipActions[Name]['in'],
) => Promise<MembershipActions[Name]['out']>;

let host: MembershipHost | undefined;
let identity = '';
let generation = new AbortController();

const identityOf = ({ user, serverUrl = location.origin }: MembershipHost) => (user ? `${user.id}|${serverUrl}` : '');

export function configure(given: MembershipHost): void {
  host = given;
  if (identityOf(given) === identity) return;
  identity = identityOf(given);
  generation.abort();
  generation = new AbortController();
}

export const hostOfNow = (): MembershipHost | undefined => host;
/** Ends when somebody else is signed in. */
export const accountSignal = (): AbortSignal => generation.signal;

const refusal = (reply: unknown) => (isRecord(reply) && typeof reply.error === 'string' ? reply.error : '');

export function createAsk(): AskPlan {
  const mine = accountSignal();
  const stay = () => {
    if (mine.aborted || !host?.user) throw UserError.of('Dein Konto wurde inzwischen gewechselt.');
  };
  return async (action, fields) => {
    stay();
    const reply = await host?.request({ ...fields, action });
    stay();
    if (isRecord(reply) && reply.ok !== false) return reply;
    const { status } = fieldsOf(reply);
    throw UserError.of(
      refusal(reply) || 'Die Anfrage konnte nicht bestätigt werden.',
      typeof status === 'number' ? { status } : {},
    );
  };
}

/** Some browsers open nothing beside this page once the server was asked: then the other page takes its place. */
function openInBrowser(address: string): void {
  const page = window.open('', '_blank');
  if (page) {
    page.opener = null;
    page.location.replace(address);
  } else location.assign(address);
}

function refuseUnopened(reply: unknown): void {
  if (isRecord(reply) && reply.ok === false) throw UserError.of(refusal(reply) || 'Bitte erneut versuchen.');
}

export async function openAtProvider(address: string): Promise<void> {
  if (!host?.openExternal) return openInBrowser(address);
  refuseUnopened(await host.openExternal(address));
}

export async function openPage(address: string): Promise<{ readonly ok: boolean } | undefined> {
  if (host?.openPage) return host.openPage(address);
  window.open(address, '_blank', 'noopener,noreferrer');
  return { ok: true };
}

/** Opens a page of ours, and fails when that doesn't open. */
export const readPage = async (address: string): Promise<void> => refuseUnopened(await openPage(address));
