// Members write to each other, with an app each and a server between them.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { shareTarget } from '../app/shared/addresses/share-target.ts';
import type { MessagePage } from '../app/shared/conversations/conversation-actions.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { type LaidAccount, layAccount } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { until } from './waiting.ts';

const ask = async <Name extends keyof ServerActions>(
  app: MemoryApp,
  action: Name,
  fields: ServerActions[Name]['in'],
) => {
  const reply = await app.call('layer-request', { action, ...fields });
  assert.ok(reply.ok, JSON.stringify(reply));
  return reply as unknown as ServerActions[Name]['out'];
};

test('a message opens a free place by itself, and never another person’s conversation', async (t) => {
  const server = await openServer(t);
  async function signIn(app: MemoryApp, { email, password, username }: LaidAccount): Promise<void> {
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    await app.until(({ account }) => account?.username === username);
  }
  async function member(name: string): Promise<MemoryApp> {
    const app = await openApp(t, { server, name });
    await signIn(app, await layAccount(server, name));
    return app;
  }
  const [mira, jonas, lea] = [await member('Mira'), await member('Jonas'), await member('Lea')];
  await mira.call('workspace', { close: 'inbox' });
  const write = async (from: MemoryApp, body: string) => {
    const { id } = await ask(from, 'conversation-create', { type: 'dm', username: 'Mira' });
    await ask(from, 'message-send', { conversation: id, body, files: [] });
    return id;
  };
  // What was there before her app looked first is no news.
  const first = await write(jonas, 'Hallo');
  await mira.until(({ layers }) => layers?.unread === 1);
  await write(jonas, 'Bist du da?');
  await mira.until(({ workspace }) => workspace.conversation === first);
  const second = await write(lea, 'Ich auch');
  await mira.until(({ layers }) => layers?.unread === 3);
  assert.equal((await mira.state()).workspace.conversation, first);

  assert.ok((await mira.call('open-inbox', second)).ok);
  const page: MessagePage = await ask(mira, 'messages', { conversation: second });
  assert.deepEqual(
    page.items?.map(({ body }) => body),
    ['Ich auch'],
  );
  await ask(mira, 'conversation-read', { conversation: second });
  await mira.until(({ layers }) => layers?.unread === 2);

  // Somebody follows a link to a conversation before they have signed in.
  const guest = await openApp(t, { server });
  assert.ok((await guest.call('open-link', shareTarget({ type: 'messages', id: second }))).ok);
  assert.equal((await guest.state()).workspace.conversation, '');
  await signIn(guest, await layAccount(server, 'Tomek'));
  assert.equal((await guest.state()).workspace.conversation, second);
});

test('a message brings the hidden window, but not where its pane is minimised', async (t) => {
  const server = await openServer(t);
  const [mira, jonas] = [await openApp(t, { server, name: 'Mira' }), await openApp(t, { server, name: 'Jonas' })];
  for (const app of [mira, jonas]) await app.until(({ connected }) => connected);
  await mira.call('open-community', true);
  await mira.window.hide();
  await mira.call('unseen-panes', ['inbox']);
  await jonas.call('send-community-message', 'Ist jemand da?');
  await mira.until(({ globalChat }) => globalChat.unread === 1);
  assert.equal(mira.window.visible, false);
  await mira.call('unseen-panes', []);
  await jonas.call('send-community-message', 'Hallo?');
  await until(() => mira.window.visible);
});
