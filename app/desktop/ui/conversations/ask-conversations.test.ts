// A member with many conversations on a slow line: the latest are there, and the others still on their way.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { ConversationPart } from '../../../shared/conversations/conversation-actions.ts';
import type { Conversation } from '../../../shared/conversations/conversations.ts';

const idOf = (name: string) => Buffer.from(name.padEnd(16)).toString('hex');
const talk = (name: string, change: Partial<Conversation> = {}): Conversation => ({
  id: idOf(name),
  type: 'group',
  name,
  muted: false,
  owner: idOf('Jonas'),
  members: ['Mira', 'Jonas'].map((username) => ({ user: idOf(username), username, status: 'active' })),
  status: 'active',
  unread: 0,
  activity: 1_790_000_000,
  ...change,
});
const PARTS: readonly ConversationPart[] = [
  [talk('Jonas', { type: 'dm' }), talk('Elbe-Runde')],
  [talk('Chor'), talk('Ruderclub', { status: 'invited' })],
  [talk('Skat')],
].map((items, index) => ({ revision: `part ${index}`, items }));

let alone: AlonePage;
/** The answers that are still on their way. Each brings one part more, or fails. */
const underWay: ((arrives: boolean) => void)[] = [];
const questions: { readonly known: readonly string[]; readonly most: number }[] = [];

async function conversations(question: (typeof questions)[number]) {
  const { known } = question;
  questions.push(question);
  if (known.length && !(await new Promise<boolean>((done) => underWay.push(done)))) {
    return { ok: false, error: 'Keine Verbindung.' };
  }
  const missing = PARTS.findIndex(({ revision }) => !known.includes(revision));
  if (missing < 0) return { ok: true };
  const parts = PARTS.slice(0, missing + 1).map((part) => (known.includes(part.revision) ? part.revision : part));
  // As long as if there were many.
  return { ok: true, parts, ...(missing < PARTS.length - 1 && { more: true }), others: ' '.repeat(question.most) };
}
async function answer(arrives: boolean): Promise<void> {
  const done = await until(() => underWay.shift());
  done(arrives);
}

let unread = 0;
/** Each push tells of other news, after which the window asks at once. */
const state = (open = '', username = 'Mira') =>
  someState({
    account: { id: idOf(username), username } as never,
    mainView: 'messages',
    layers: { ...someState().layers, unread: ++unread },
    workspace: { ...someState().workspace, slots: ['websites', 'inbox'], privateMode: 'split', conversation: open },
  });

before(async () => {
  alone = await openPage();
  const opened = { items: [], headRevision: 'one', conversation: talk('Chor'), members: [] };
  alone.answers['layer-request'] = async (request: { readonly action: string } & (typeof questions)[number]) =>
    request.action === 'conversations' ? conversations(request) : { ok: true, ...opened };
});
after(() => alone.close());

test('while only the latest conversations are there, nothing looks as if these were all', async () => {
  const { page } = alone;
  const side = page.locator('#personal-chats');
  const names = () => side.locator('#conversation-list .talk b').allTextContents();
  const tabs = () => page.locator('#conversation-tabs .layer-tab').allTextContents();
  const showsMore = () => side.getByText('Wird geladen …').isVisible();
  const none = side.getByText('Keine passenden Unterhaltungen.');
  const filter = (name: string) => side.getByRole('button', { name, exact: true }).click();

  await alone.push(state());
  await until(async () => (await names()).join() === 'Jonas,Elbe-Runde');
  await until(showsMore);
  // A notification opens what the list doesn't have yet.
  for (const name of ['Skat', 'Chor']) await alone.push(state(idOf(name)));
  await filter('Ungelesen');
  await until(showsMore);
  assert.equal(await none.count(), 0);
  await filter('Alle');

  await answer(true);
  await until(async () => (await names()).join() === 'Jonas,Elbe-Runde,Chor,Ruderclub');
  assert.deepEqual(
    (await tabs()).map((text) => text.trim().split(/\s+/).at(-1)),
    ['Unterhaltung', 'Chor'],
  );
  // The line breaks off: what is there stays, and the rest comes with the next news.
  await answer(false);
  const failed = questions.at(-1);
  await page.fill('.inbox-search input', 'skat');
  await page.press('.inbox-search input', 'Enter');
  const search = page.locator('.message-search');
  await search.getByText('Wird geladen …').waitFor();
  await alone.push(state(idOf('Chor')));
  await answer(true);
  assert.ok(Number(questions.at(-1)?.most) < Number(failed?.most), 'a slow line is asked for less');
  await search.locator('.talk', { hasText: 'Skat' }).waitFor();
  assert.equal(await search.getByText('Wird geladen …').count(), 0);
  await page.keyboard.press('Escape');
  await page.fill('.inbox-search input', '');
  await until(async () => (await names()).length === 5);
  assert.equal(await showsMore(), false);
  await filter('Ungelesen');
  await none.waitFor();
});

test('who signs in next begins with nothing of the last one’s conversations', async () => {
  questions.length = 0;
  await alone.push(state('', 'Lea'));
  assert.deepEqual((await until(() => questions[0])).known, []);
});
