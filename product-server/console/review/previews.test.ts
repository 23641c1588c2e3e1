import assert from 'node:assert/strict';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { PRODUCT_HOST } from '../../../app/shared/build-settings.ts';
import { layAccount, PERSONAL_DATA } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { layPages } from '../../../tests/page-states.ts';
import { openPreviewsWithTrial } from '../../endpoints.ts';

const HOUR = 3_600_000;
const DOCUMENT = '<meta charset="utf-8"><a href="https://tivora.example/">Tivora</a>';

async function openRoom(t: { after(run: () => unknown): void }) {
  const site = layPages({ 'konto.html': DOCUMENT });
  const server = openAlone(openPreviewsWithTrial, ['Mira=owner', 'Tomek=admin'], { pages: site.pages });
  const endpoint = openPreviewsWithTrial(server);
  t.after(server.publishing.close);
  t.after(() => endpoint.close?.());
  site.build({ 'konto.html': `${DOCUMENT}<h1>Neu</h1>` });
  await server.publishing.look();
  const id = server.publishing.review().state?.id;
  async function ask(path: string, token = '', fields?: object) {
    const { headers = {}, ...reply } = await endpoint.answer({
      method: fields ? 'POST' : 'GET',
      host: PRODUCT_HOST,
      url: new URL(path, `https://${PRODUCT_HOST}`),
      headers: { cookie: `__Host-tivora=${token}`, 'x-tivora-browser': '1', origin: 'null' },
      body: Readable.from([Buffer.from(JSON.stringify(fields ?? {}))]),
    });
    return { status: 200, ...reply, headers };
  }
  const signIn = async (name: string) => server.accounts.signIn((await layAccount(server, name)).id).token;
  return { ...server, root: `/review.php/c/${id}/`, ask, signIn };
}

test('only the owner gets into a preview, and for an hour', async (t) => {
  const { root, ask, signIn, accounts, pass } = await openRoom(t);
  const [mira, tomek] = [await signIn('Mira'), await signIn('Tomek')];
  assert.equal((await ask(`${root}konto.html`)).status, 401);
  assert.equal((await ask(`${root}konto.html`, tomek)).status, 403);
  const { Location = '' } = (await ask(`${root}konto.html`, mira)).headers;
  const own = Location.replace('konto.html', '');
  const page = await ask(Location);
  assert.ok(String(page.body).includes(`<a href="${own}">Tivora</a><h1>Neu</h1>`));
  assert.match(String((await ask(own)).body), /<a href="konto.html">/, 'without a start page');
  for (const wrong of ['files.json', '..%2fkonto.html', 'none.html'])
    assert.equal((await ask(own + wrong)).status, 404, wrong);
  assert.equal((await ask(Location.replace(/\.\w{32}/, `.${'0'.repeat(32)}`))).status, 410);
  const other = accounts.signIn(accounts.memberOf(mira)?.id ?? '').token;
  const { Location: others = '' } = (await ask(`${root}konto.html`, other)).headers;
  accounts.signOut(other);
  assert.deepEqual([(await ask(others)).status, (await ask(Location)).status], [410, 200], 'signed out');
  pass(HOUR / 2);
  await ask(`${root}konto.html`, mira);
  pass(HOUR / 2);
  assert.equal((await ask(Location)).status, 410, 'whatever is opened meanwhile');
});

test('somebody who registers in a preview stays signed in there, and has no account anywhere else', async (t) => {
  const { root, ask, signIn, accounts, code } = await openRoom(t);
  const { Location = '' } = (await ask(`${root}auth.php`, await signIn('Mira'))).headers;
  async function post(action: string, fields = {}) {
    const { status, headers, body } = await ask(Location, '', { action, ...fields });
    assert.deepEqual([headers['Access-Control-Allow-Origin'], headers['Set-Cookie']], ['null', undefined], action);
    return { status, ...(body as { readonly requestId?: string; readonly user?: { readonly id: string } }) };
  }
  assert.equal((await post('me')).status, 401);
  // The owner's own name and address are free: nobody has them on this server.
  const { requestId } = await post('register-code', {
    ...{ email: 'mira@post.example', username: 'Mira', accountType: 'private' },
    ...{ password: 'Zehn Zeichen', passwordConfirmation: 'Zehn Zeichen' },
    ...{ profileVersion: 2, profile: PERSONAL_DATA },
  });
  const { user } = await post('code-login', { requestId, code: code() });
  assert.equal((await post('me')).user?.id, user?.id);
  assert.equal(accounts.find(user?.id ?? ''), undefined);
});
