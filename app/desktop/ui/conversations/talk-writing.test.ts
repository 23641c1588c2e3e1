// Whatever happens while somebody writes: their words reach the conversation that they meant, once, and nobody else.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import fc from 'fast-check';
import { openDesktop } from '../../../../tests/desktop.ts';
import { settled } from '../../../../tests/waiting.ts';
import { type ConversationMessage, MESSAGE_PAGE } from '../../../shared/conversations/conversations.ts';
import { UserError } from '../../../shared/user-error.ts';
import { defaultWorkspace, type WorkspaceRecord } from '../../../shared/workspace/workspace.ts';
import { createTalkWriting, type TalkWriting, type TalkWritingParts } from './talk-writing.ts';

const TALKS = ['a', 'b', 'c'].map((letter) => letter.repeat(32));
const PEOPLE = ['mira', 'jonas'] as const;
type Fate = 'arrives' | 'refused' | 'lost' | 'answer lost';

interface Pending {
  readonly author: string;
  readonly action: string;
  readonly fields: { readonly conversation: string; readonly body?: string };
  readonly done: (value: unknown) => void;
  readonly fail: (error: Error) => void;
}

/** Whoever writes may be another one by the time a draft is read. */
const draftsIn = (stored: () => Map<string, unknown>): TalkWritingParts['drafts'] => ({
  get: (key) => stored().get(key),
  set: (key, value) => void stored().set(key, structuredClone(value)),
  remove: (key) => void stored().delete(key),
  flush: async () => ({ ok: true, error: '' }),
});

async function openModel() {
  const { config, workspace, call } = await openDesktop([]);
  const said = new Map<string, ConversationMessage[]>(TALKS.map((talk) => [talk, []]));
  const people = new Map(
    PEOPLE.map((name) => [
      name as string,
      { drafts: new Map<string, unknown>(), record: defaultWorkspace() as WorkspaceRecord },
    ]),
  );
  let account: string = PEOPLE[0];
  let pending: Pending[] = [];
  let writing: TalkWriting;
  /** Where the writer believes to write. */
  let meant = '';
  const meantWords: string[] = [];
  const here = () => people.get(account) ?? assert.fail();
  const open = () => config.workspace.conversation;
  const page = (talk: string) => (said.get(talk) ?? []).slice(-MESSAGE_PAGE);

  function say(author: string, conversation: string, body: string): number {
    const all = said.get(conversation) ?? assert.fail();
    const sequence = all.length + 1;
    all.push({ sequence, author, conversation, body, files: [] } as unknown as ConversationMessage);
    return sequence;
  }
  function begin(): void {
    config.workspace = here().record;
    meant = open();
    writing = createTalkWriting({
      account: () => account,
      drafts: draftsIn(() => here().drafts),
      ask: (action, fields) =>
        new Promise((done, fail) => pending.push({ author: account, action, fields, done: done as never, fail })),
      sent() {},
      failed: (error) => assert.ok(error instanceof UserError, String(error)),
      changed() {},
    });
    // Nobody writes before the newest page is there.
    for (const talk of TALKS) writing.heard(talk, page(talk));
  }
  /** Gives the answer to whoever waits, or only the server its message. */
  function answer({ action, fields, author, done, fail }: Pending, fate: Fate, told = true): void {
    const { conversation, body = '' } = fields;
    const arrives = fate === 'arrives' || fate === 'answer lost';
    const value =
      action === 'messages'
        ? { items: page(conversation) }
        : arrives
          ? { sequence: say(author, conversation, body) }
          : {};
    if (!told) return;
    if (fate === 'arrives') done(value);
    else fail(new UserError('Bitte erneut versuchen.', fate === 'refused' ? { status: 429 } : {}));
  }

  begin();
  return {
    said,
    meantWords,
    open: (talk: string) =>
      call('workspace', { conversation: talk, privateMode: 'split' }, 'main').then(() => (meant = talk)),
    type(word: string) {
      if (!open()) return;
      meant ||= open();
      const text = `${account}>${TALKS.indexOf(meant)}:${word} `;
      meantWords.push(text);
      writing.write(open(), writing.draft(open()).text + text);
    },
    send: () => void (open() && writing.send(open())),
    refresh: () => open() && writing.heard(open(), page(open())),
    arrive(talk: string) {
      say('lea', talk, 'Hallo');
      workspace.openInbox(talk, true);
    },
    async answerOne(which: number, fate: Fate) {
      const [one] = pending.splice(which % (pending.length || 1), 1);
      if (one) answer(one, fate);
      await settled();
    },
    /** The page stays for a moment, and what it asked may be answered. */
    switchAccount() {
      account = PEOPLE[1 - PEOPLE.indexOf(account as (typeof PEOPLE)[number])] ?? '';
      config.workspace = here().record;
      meant = open();
      for (const talk of TALKS) writing.heard(talk, page(talk));
    },
    /** What was asked before may arrive; nobody hears of it. */
    async restart(fate: Fate) {
      await settled();
      for (const one of pending) answer(one, fate, false);
      pending = [];
      begin();
    },
    /** The line is good again, and everybody presses until nothing is left. */
    async finish() {
      const answerAll = async () => {
        do {
          for (const one of pending.splice(0)) answer(one, 'arrives');
          await settled();
        } while (pending.length);
      };
      await answerAll();
      for (account of PEOPLE) {
        begin();
        for (const talk of TALKS) {
          for (let press = 0; press < 3; press++) {
            void writing.send(talk);
            await answerAll();
          }
          assert.equal(writing.draft(talk).text, '');
        }
      }
    },
  };
}

test('any order of openings, arrivals, sends, failures, restarts and accounts brings each word where it was meant, once', async () => {
  const talk = fc.constantFrom(...TALKS);
  const fate = fc.constantFrom<Fate>('arrives', 'arrives', 'refused', 'lost', 'answer lost');
  const act = fc.oneof(
    { weight: 3, arbitrary: fc.record({ do: fc.constant('type' as const), word: fc.constantFrom('ja', 'nein') }) },
    { weight: 3, arbitrary: fc.record({ do: fc.constantFrom('send' as const, 'refresh' as const) }) },
    { weight: 3, arbitrary: fc.record({ do: fc.constant('answer' as const), which: fc.nat(5), fate }) },
    fc.record({ do: fc.constantFrom('open' as const, 'arrive' as const), talk }),
    fc.record({ do: fc.constant('restart' as const), fate }),
    fc.record({ do: fc.constant('switch' as const) }),
  );
  await fc.assert(
    fc.asyncProperty(fc.array(act, { minLength: 5, maxLength: 60 }), async (acts) => {
      const model = await openModel();
      for (const each of acts) {
        if (each.do === 'type') model.type(each.word);
        else if (each.do === 'send') model.send();
        else if (each.do === 'refresh') model.refresh();
        else if (each.do === 'answer') await model.answerOne(each.which, each.fate);
        else if (each.do === 'open') await model.open(each.talk);
        else if (each.do === 'arrive') model.arrive(each.talk);
        else if (each.do === 'restart') await model.restart(each.fate);
        else model.switchAccount();
      }
      await model.finish();
      const words = TALKS.flatMap((id, index) =>
        (model.said.get(id) ?? []).flatMap(({ author, body }) => {
          const own = body.match(/\S+ /g) ?? [];
          if (author !== 'lea')
            assert.ok(
              own.every((word) => word.startsWith(`${author}>${index}:`)),
              `${author} in ${index}: ${body}`,
            );
          return author === 'lea' ? [] : own;
        }),
      );
      assert.deepEqual(words.toSorted(), model.meantWords.toSorted());
    }),
    { numRuns: 500 },
  );
});

test('who presses again before the first words are there has sent all, and goes on with the next', async () => {
  const [talk = ''] = TALKS;
  const stored = new Map<string, unknown>();
  const sent: unknown[] = [];
  let answer = () => {};
  const writing = createTalkWriting({
    account: () => 'mira',
    drafts: draftsIn(() => stored),
    ask(_, fields) {
      sent.push('body' in fields && fields.body);
      return new Promise((done) => (answer = () => done({ sequence: sent.length } as never)));
    },
    sent() {},
    failed: assert.fail,
    changed() {},
  });
  const write = (text: string) => writing.write(talk, writing.draft(talk).text + text);
  write('Ja.');
  void writing.send(talk);
  void writing.send(talk);
  write('Um acht?');
  void writing.send(talk);
  write('Oder neun?');
  void writing.send(talk);
  write('Ich');
  assert.equal(writing.draft(talk).text, 'Ich', 'what was sent has left the field');
  for (let reply = 0; reply < 4; reply++) {
    await settled();
    answer();
  }
  await settled();
  assert.deepEqual(
    [sent, writing.draft(talk).text, writing.isSending(talk)],
    [['Ja.', 'Um acht?', 'Oder neun?'], 'Ich', false],
  );
});

test('files that are added while others are under way stay for the next message, however many they are', async () => {
  const [talk = ''] = TALKS;
  const stored = new Map<string, unknown>();
  const told: unknown[] = [];
  let answer: Pick<Pending, 'done' | 'fail'> | undefined;
  const writing = createTalkWriting({
    account: () => 'mira',
    drafts: draftsIn(() => stored),
    ask: (_, fields) =>
      new Promise((done, fail) => {
        told.push('files' in fields && fields.files.length);
        answer = { done: done as never, fail };
      }),
    sent() {},
    failed: (error) => told.push((error as Error).message),
    changed() {},
  });
  const attach = (from: number, to: number) => {
    for (let file = from; file < to; file++) writing.attach(talk, file.toString(16).padStart(32, '0'));
  };
  attach(0, 6);
  void writing.send(talk);
  await settled();
  attach(6, 10);
  assert.equal(writing.draft(talk).files.length, 4);
  answer?.fail(new UserError('Bitte erneut versuchen.', { status: 403 }));
  await settled();
  assert.equal(writing.draft(talk).files.length, 10);
  await writing.send(talk);
  assert.deepEqual(told, [6, 'Bitte erneut versuchen.', 'Höchstens 8 Anhänge.']);
  for (const file of writing.draft(talk).files.slice(0, 2)) writing.detach(talk, file);
  void writing.send(talk);
  await settled();
  answer?.done({ sequence: 1 });
  await settled();
  assert.deepEqual([told.at(-1), writing.draft(talk).files], [8, []]);
});

test('words whose answer was lost go out again as the same request, and others as another', async () => {
  const stored = new Map<string, unknown>();
  const requests: unknown[] = [];
  const open = () =>
    createTalkWriting({
      account: () => 'mira',
      drafts: draftsIn(() => stored),
      async ask(action, fields) {
        if (action === 'messages') return { items: [] } as never;
        requests.push('requestId' in fields && fields.requestId);
        throw new UserError('Bitte erneut versuchen.', { status: requests.length === 1 ? 502 : 429 });
      },
      sent() {},
      failed() {},
      changed() {},
    });
  const [talk = ''] = TALKS;
  open().write(talk, 'Hallo');
  await open().send(talk);
  // Still under way when the app starts anew.
  const again = open();
  await again.send(talk);
  again.write(talk, 'Hallo Jonas');
  await again.send(talk);
  const [first, second, third] = requests;
  assert.ok(first);
  assert.deepEqual([second === first, third === first], [true, false]);
});
