import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../tests/waiting.ts';
import { NO_WORDS } from '../../shared/workspace/words-draft.ts';
import { createFirstWords } from './first-words.ts';

/** Somebody at a chat’s field, in which `text` stands already. */
function sit(text = '') {
  let time = 0;
  const { begin, seen, mayGo } = createFirstWords(() => time);
  const draft = { ...NO_WORDS, text };
  const gone: string[] = [];
  let tells: ((asks?: boolean) => void)[] = [];
  const answer = (asks?: boolean) => () => {
    for (const tell of tells) tell(asks);
    tells = [];
  };
  const deeds: Readonly<Record<string, () => void>> = {
    '(presses the page)': () => begin('room', draft, () => new Promise((tell) => tells.push(tell))),
    '(presses “Chat”)': () => begin('room', draft),
    '(clicks)': seen,
    '(sends what came back)': () => say('what came back', []),
    '(page asks for a password)': answer(true),
    '(page asks for none)': answer(false),
    '(nobody will know)': answer(),
  };
  function say(words: string, texts = [text + words]): void {
    void (mayGo('room', texts) ?? Promise.resolve(true)).then((goes) => goes && gone.push(words));
  }
  /** What is in the chat after all that. */
  return async (steps: readonly string[]) => {
    for (const step of steps) {
      (deeds[step] ?? (() => say(step)))();
      await settled();
      time += 2000;
    }
    return gone;
  };
}

test('a single word waits until its page or its writer shows that it is no password', async () => {
  for (const [gone, ...steps] of [
    [['Hallo'], '(presses “Chat”)', 'Hallo'],
    [['Hallo'], '(presses the page)', 'Hallo', '(page asks for none)'],
    [[], '(presses the page)', 'Hallo'],
    [[], '(presses the page)', 'mira', 'geheim', '(page asks for a password)'],
    [[], '(presses the page)', 'mira\ngeheim', '(page asks for a password)'],
    // A form may come later than the first word.
    [['Hallo'], '(presses the page)', 'Hallo', '(page asks for none)', 'geheim', '(page asks for a password)'],
    [[], '(presses the page)', 'mira', '(presses the page)', 'geheim', '(page asks for a password)'],
    // What waits goes out first.
    [['Hallo', 'Wie geht es?'], '(presses the page)', 'Hallo', 'Wie geht es?'],
    [['Wie geht es?', 'Gut'], '(presses the page)', 'Wie geht es?', 'Gut'],
    [['Mira Muster'], '(presses the page)', 'Mira Muster', 'geheim', '(page asks for a password)'],
    [['Hallo', 'Moin'], '(presses the page)', 'Hallo', '(clicks)', 'Moin'],
    [['Hallo', 'Moin'], '(presses the page)', 'Hallo', '(presses “Chat”)', 'Moin'],
    // Two words may be a name and a password, whatever their writer does in fright.
    [['Hallo'], '(presses the page)', 'Hallo', '(nobody will know)'],
    [[], '(presses the page)', 'mira', 'geheim', '(nobody will know)'],
    [[], '(presses the page)', 'mira', 'geheim', '(clicks)', 'Oh je, das war falsch', '(page asks for a password)'],
    [['Hallo', 'Moin', 'Wie geht es?'], '(presses the page)', 'Hallo', 'Moin', 'Wie geht es?', '(page asks for none)'],
    [['what came back'], '(presses the page)', 'Hallo', '(page asks for a password)', '(sends what came back)'],
  ] as const) {
    assert.deepEqual(await sit()(steps), gone, steps.join(', '));
  }
});

test('only what is typed after the press tells a sentence from a password', async () => {
  const after = sit('Wie geht ');
  assert.deepEqual(await after(['(presses the page)', 'geheim', '(page asks for a password)']), []);
  assert.deepEqual(await after(['(presses the page)', 'es euch denn?']), ['es euch denn?']);
  // Whoever begins with the same words later has typed them.
  const steps = ['(presses the page)', 'mira', '(page asks for a password)', 'es?'];
  assert.deepEqual(await sit('Wie geht ')(steps), ['es?']);
  assert.deepEqual(await sit('Wir treffen uns um')(['(presses the page)', ' acht']), [' acht']);
});
