// The help assistant's three actions. They know a conversation by a cookie of their own, and ask with it for a word that
// is made of it: so a restart of the server ends none, and other sites' pages can't ask in anybody's name. Neither
// questions nor recordings are kept.
import { createHmac, randomBytes } from 'node:crypto';
import {
  array,
  exactOptional,
  type GenericSchema,
  type InferOutput,
  maxLength,
  minLength,
  object,
  picklist,
  pipe,
  regex,
  string,
  trim,
  union,
} from 'valibot';
import {
  HELP_COOKIE,
  type HelpAnswer,
  type HelpStatus,
  type HelpTurn,
  HISTORY,
  LONGEST_QUESTION,
  LONGEST_REMEMBERED,
  SOURCE_CHECKS,
  SOURCE_TOKEN,
} from '../../app/shared/support/help.ts';
import { catalogue } from '../../app/shared/texts/catalog.ts';
import { LANGUAGES, type Language, translate } from '../../app/shared/texts/language.ts';
import { check } from '../actions.ts';
import { type Ground, type Member, Refused, type Reply, type Request } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { COOKIE_RULES, cookieToken, isPage, isSame, refuseForeignOrigin } from '../page-sign-in.ts';
import { createRateLimit } from '../rate-limits.ts';
import { openPosts } from './find-posts.ts';
import { findSections } from './find-section.ts';
import { afterName, guideText, linkTo, TOPICS } from './guide-answer.ts';
import { openHelpOutside, type Visitor } from './help-outside.ts';
import { HELP_SERIAL } from './help-settings.ts';

const QUESTIONS = 20;
/**
 * Questions from one network address in a minute: several people may sit behind it, and anyone who drops the cookie
 * comes no further than they.
 */
const QUESTIONS_FROM_ONE_PLACE = 60;
const MINUTE = 60_000;
const COOKIE = new RegExp(`(?:^|; )${HELP_COOKIE}=([0-9a-f]{48})(?:;|$)`);
/** A second section is worth a link when it fits nearly as well as the first. */
const ALIKE = 0.75;
const STEPS = ['CREATE TABLE help_keys (key TEXT NOT NULL)'];

export const migrateHelp = (database: Ground['database']): void => migrate(database, 'help', STEPS);

const language: GenericSchema<unknown, Language> = picklist(LANGUAGES);
const text = pipe(string(), trim(), minLength(1), maxLength(LONGEST_QUESTION));
const tokens = pipe(array(pipe(string(), regex(SOURCE_TOKEN))), minLength(1), maxLength(SOURCE_CHECKS));
const turn: GenericSchema<unknown, HelpTurn> = object({
  role: picklist(['user', 'assistant']),
  content: pipe(string(), maxLength(LONGEST_REMEMBERED)),
});
const questionFields = object({
  language,
  question: union([text, object({ sourceChecks: tokens })]),
  history: pipe(array(turn), maxLength(HISTORY)),
  communityCursor: exactOptional(pipe(string(), regex(/^\d{1,6}$/))),
});
const recordingFields = object({ language, audioWavBase64: pipe(string(), regex(/^[A-Za-z0-9+/]+={0,2}$/)) });

/** Gives nothing for requests that aren't for the help. */
export type AnswerHelp = (
  request: Request,
  fields: Readonly<Record<string, unknown>> | undefined,
) => Promise<Reply> | undefined;

export function openHelp(ground: Ground): AnswerHelp {
  const { clock, database, memberOf, networkOf, ownerOf, searchInLine } = ground;
  const outside = openHelpOutside(ground);
  const posts = openPosts(ground);
  const inConversation = createRateLimit(clock, QUESTIONS, MINUTE);
  const fromPlace = createRateLimit(clock, QUESTIONS_FROM_ONE_PLACE, MINUTE);
  const key = storedKey(database);
  const wordFor = (conversation: string) => createHmac('sha256', key).update(conversation).digest('hex');

  /** The member who asks, by their page's cookie or their app's token. An ended sign-in counts as none. */
  function memberIn(request: Request): Member | undefined {
    const token = isPage(request) ? cookieToken(request) : request.headers.authorization?.replace(/^Bearer /, '');
    return token ? memberOf(token) : undefined;
  }

  async function answer(
    question: string,
    { history, language, communityCursor }: Omit<InferOutput<typeof questionFields>, 'question'>,
    visitor: Visitor,
    member: Member | undefined,
  ): Promise<HelpAnswer> {
    const say = (german: string) => translate(german, language, catalogue);
    const findPosts = (offset: number) =>
      searchInLine(ownerOf(member, visitor.network), () => posts.find(question, language, offset, member));
    if (communityCursor) {
      const more = await findPosts(Number(communityCursor));
      return more ?? { answer: say('Mehr gibt es dazu nicht.'), mode: 'clarification', links: [], localOnly: true };
    }
    const sections = findSections(question, language);
    const alike = sections.filter(({ score }) => score >= ALIKE * (sections[0]?.score ?? 0));
    const links = alike.slice(0, 2).map(({ section }) => linkTo(section.id, language));
    const guide = sections.slice(0, 3).map(({ section }) => guideText(section, language));
    const told = await outside.answer({ question, history, language, guide }, visitor);
    if (told !== undefined) return { answer: told, mode: 'ai', links, sourceWatch: null };
    const [best] = sections;
    if (best) {
      const steps = guideText(best.section, language);
      return { answer: member ? afterName(steps) : steps, mode: 'guide', links, sourceWatch: null };
    }
    return (
      (await findPosts(0)) ?? {
        answer: say(
          'Dazu finde ich nichts. Frag mich nach etwas, das du in Tivora tun möchtest, oder mit anderen Worten.',
        ),
        mode: 'clarification',
        links: [],
      }
    );
  }

  async function transcribe(fields: unknown, visitor: Visitor): Promise<{ readonly text: string }> {
    const { audioWavBase64, language } = check(recordingFields, fields);
    return { text: await outside.transcribe(Buffer.from(audioWavBase64, 'base64'), language, visitor) };
  }

  const status = (): HelpStatus => ({
    topics: TOPICS,
    serial: HELP_SERIAL,
    enabled: outside.isOn,
    voiceEnabled: outside.listens,
    voiceConfigured: outside.listens,
  });

  async function react(request: Request, action: string, fields: Readonly<Record<string, unknown>>): Promise<Reply> {
    refuseForeignOrigin(request);
    const knownConversation = COOKIE.exec(request.headers.cookie ?? '')?.[1];
    const conversation = knownConversation ?? randomBytes(24).toString('hex');
    const csrf = wordFor(conversation);
    const headers = knownConversation ? {} : { 'Set-Cookie': `${HELP_COOKIE}=${conversation}; ${COOKIE_RULES}` };
    if (action === 'help-assistant-status') return { headers, body: { ok: true, ...status(), csrf } };
    if (!knownConversation || !isSame(request.headers['x-tivora-help-csrf'], csrf)) {
      const error = 'Bitte versuche es noch einmal.';
      // The refusal brings what the next attempt needs.
      return { status: 403, headers, body: { ok: false, error, csrf } };
    }
    const checkedFields = action === 'help-assistant-ask' ? check(questionFields, fields) : undefined;
    if (typeof checkedFields?.question === 'object') {
      return { body: { ok: true, current: checkedFields.question.sourceChecks.map(posts.isCurrent) } };
    }
    const network = networkOf(request);
    if (inConversation.isReached(conversation) || fromPlace.isReached(network)) {
      throw new Refused('Das waren viele Fragen auf einmal. Bitte warte eine Minute.', 429);
    }
    inConversation.count(conversation);
    fromPlace.count(network);
    const out = checkedFields
      ? await answer(String(checkedFields.question), checkedFields, { conversation, network }, memberIn(request))
      : await transcribe(fields, { conversation, network });
    return { body: { ok: true, ...out } };
  }

  return (request, fields) => {
    const action = fields?.action;
    const isOurs = typeof action === 'string' && /^help-assistant-(?:status|ask|transcribe)$/.test(action);
    return fields && isOurs ? react(request, action, fields) : undefined;
  };
}

function storedKey(database: Ground['database']): string {
  const stored = database.prepare('SELECT key FROM help_keys').get()?.key;
  if (typeof stored === 'string') return stored;
  const key = randomBytes(32).toString('hex');
  database.prepare('INSERT INTO help_keys VALUES (?)').run(key);
  return key;
}
