import assert from 'node:assert/strict';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { PERSONAL_DATA } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from '../account/actions.ts';
import { openCancellationPage } from './cancellation-page.ts';

function openForm() {
  const server = openAlone(openAccount);
  const { answer } = openCancellationPage(server);
  const cancel = (email: string, reason = '', request = '') =>
    answer({
      method: 'POST',
      host: '',
      url: new URL('https://a.example'),
      headers: {},
      sender: '',
      body: Readable.from([Buffer.from(String(new URLSearchParams({ name: 'Mira', email, reason, request })))]),
    });
  return { server, cancel };
}

test('a reason may be as long as its field takes it, in however many lines', async () => {
  const { server, cancel } = openForm();
  for (const [breaks, letters] of [
    [500, 0],
    [499, 1],
  ] as const) {
    await cancel('mira@post.example', `x${'\r\n'.repeat(breaks)}${'x'.repeat(500)}`);
    assert.equal(server.letters.length, letters);
  }
});

test('with every address that an account can have, a contract can be ended', async () => {
  const { server, cancel } = openForm();
  const password = 'Mira mag Tee';
  const profileFields = { profileVersion: 2, accountType: 'private', profile: PERSONAL_DATA };
  for (const [typed, mailed] of [
    ['Mira+tivora@post.example', 'mira+tivora@post.example'],
    ["mira.o'neill@post.example", "mira.o'neill@post.example"],
    // One browser sends it as it was typed, the other as the mail needs it.
    ['mira@Müller.example', 'mira@xn--mller-kva.example'],
    ['mira@xn--mller-kva.example', 'mira@xn--mller-kva.example'],
  ] as const) {
    const fields = { email: typed, username: 'Mira', password, passwordConfirmation: password, ...profileFields };
    server.pass(60_000);
    assert.equal((await server.ask('register-code', fields)).status, 200, typed);
    await cancel(typed);
    const to = server.letters.slice(-2).map((letter) => letter.to.toLowerCase());
    assert.deepEqual(to, [mailed, mailed]);
  }
});

test('pressed twice, the form ends one contract; who goes back and corrects it is heard anew', async () => {
  const { server, cancel } = openForm();
  const answered: number[] = [];
  for (const email of ['mira@pots.example', 'mira@pots.example', 'mira@post.example']) {
    await cancel(email, '', 'a'.repeat(32));
    answered.push(server.letters.length);
  }
  assert.deepEqual(answered, [1, 1, 2]);
});

test('on a full disk, the form comes back with what was typed, and can be sent again', async () => {
  const { server, cancel } = openForm();
  const press = () => cancel('mira@post.example', 'Umzug nach Pirna', 'a'.repeat(32));
  server.database.exec('PRAGMA query_only = ON');
  // However often they try, they don't hear that many contracts were ended from here.
  for (let attempt = 0; attempt < 21; attempt++) {
    const { status, body } = await press();
    assert.deepEqual([status, /role="alert".*Umzug nach Pirna/s.test(String(body))], [503, true]);
  }
  server.database.exec('PRAGMA query_only = OFF');
  assert.match(String((await press()).body), /K-000001/);
});
