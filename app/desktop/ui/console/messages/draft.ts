// A message to users as its writer's form has it: empty, read from the fields, and what is still missing in it.
import { MOST_ACCOUNTS, type OperatorMessageDraft } from '../../../../shared/console/messages-actions.ts';
import type { Surface } from '../../../../shared/support/help.ts';
import type { Severity } from '../../../../shared/support/service-messages.ts';
import { wordsIn } from './fields.ts';
import { actionIn, kindsOf, OTHER_LANGUAGES, PLATFORMS } from './words.ts';

export const HOUR = 3600;

export const emptyDraft = (isOwner: boolean): OperatorMessageDraft => ({
  id: '',
  revision: 0,
  texts: { de: { title: '', body: '' } },
  severity: 'info',
  messageAction: { kind: 'none' },
  targets: {
    mode: isOwner ? 'all' : 'users',
    userIds: [],
    platforms: Object.keys(PLATFORMS) as Surface[],
    minVersion: null,
    maxVersion: null,
  },
  ttl: 24 * HOUR,
});

interface Beside extends Pick<OperatorMessageDraft, 'id' | 'revision'> {
  readonly mode: OperatorMessageDraft['targets']['mode'];
  readonly chosen: readonly string[];
}

export function draftIn(data: FormData, { id, revision, mode, chosen }: Beside): OperatorMessageDraft {
  const others = OTHER_LANGUAGES.map((language) => [language, wordsIn(data, language)] as const);
  const text = (name: string) => String(data.get(name) ?? '').trim();
  return {
    id,
    revision,
    texts: {
      de: wordsIn(data, 'de'),
      ...Object.fromEntries(others.filter(([, { title, body }]) => title || body)),
    },
    severity: text('severity') as Severity,
    messageAction: actionIn(data),
    targets: {
      mode,
      userIds: mode === 'users' ? [...chosen] : [],
      platforms: kindsOf(data),
      minVersion: text('from') || null,
      maxVersion: text('to') || null,
    },
    ttl: Math.round(Number(data.get('hours')) * HOUR),
  };
}

export function complaintAbout({ targets }: OperatorMessageDraft): string | undefined {
  if (targets.platforms.length === 0) return 'Bitte mindestens eine Plattform wählen.';
  if (targets.mode === 'users' && targets.userIds.length === 0) return 'Bitte mindestens ein Konto auswählen.';
  return targets.userIds.length > MOST_ACCOUNTS ? 'Bitte höchstens 100 Konten auswählen.' : undefined;
}
