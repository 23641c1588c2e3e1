import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { DiscoveryActions, SiteDiscovery } from '../../app/shared/console/discovery-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { pageAddress } from '../../app/shared/site-pages.ts';
import { createFetch } from '../../platform/network/client.ts';
import { layAccount } from '../../tests/accounts.ts';
import { webPages } from '../../tests/built-pages.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { temporary } from '../../tests/temporary.ts';
import { startProductServer } from '../server.ts';
import { openLayers } from '../server-actions.ts';

type Wanted = DiscoveryActions['admin-site-discovery-save']['in'];
const OFF = { enabled: false, publicProofs: false, purpose: 'Prüfsummen', network: 'undecided' } as const;

test('administrators read what search engines find, only owners change it, and chains stay off', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Adm=admin']);
  const { ask, accounts } = server;
  const [owner, admin] = await Promise.all(
    ['Mira', 'Adm'].map(async (name) => accounts.signIn((await layAccount(server, name)).id).token),
  );
  const readDiscovery = async (token = owner) =>
    (await ask('admin-site-discovery', {}, token)) as unknown as SiteDiscovery;
  assert.deepEqual([(await readDiscovery()).canEdit, (await readDiscovery(admin)).canEdit], [true, false]);
  const { revision } = (await readDiscovery()).settings;
  const save = (blockchain: object, token = owner) =>
    ask('admin-site-discovery-save', { section: 'blockchain', revision, blockchain } as Wanted, token);
  for (const [plan, token, status] of [
    [OFF, admin, 403],
    [{ ...OFF, enabled: true }, owner, 400],
    [OFF, owner, 200],
    [{ ...OFF, purpose: 'Anderes' }, owner, 409],
  ] as const) {
    assert.equal((await save(plan, token)).status, status);
  }
  assert.deepEqual((await readDiscovery()).settings.blockchain, OFF);
});

test('a title that an owner writes stands on the home page, and does no harm there', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), pages: await webPages(), roles: ['Mira=owner'] });
  t.after(server.close);
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const fetch = createFetch(server.mapping);
  const ask = async (fields: object) => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    const url = pageAddress('index', 'de').replace(/[^/]+$/, 'layers.php');
    const request = {
      url,
      method: 'POST' as const,
      headers,
      body: JSON.stringify(fields),
      timeout: 60_000,
      limit: 99_999,
    };
    return JSON.parse(String((await fetch(request)).body)) as SiteDiscovery;
  };
  const home = async () =>
    String((await fetch({ url: pageAddress('index', 'fr'), timeout: 60_000, limit: 999_999 })).body);
  const { settings, inspection } = await ask({ action: 'admin-site-discovery' });
  assert.deepEqual(
    inspection.pages.map(({ file, health }) => [file, health]),
    ['index.html', 'index.en.html', 'index.es.html', 'index.fr.html'].map((file) => [file, 'ok']),
  );
  assert.match(await home(), /<title>Tivora · Un chat sur chaque page<\/title>/);
  const fr = { keywords: '', title: '</title><script>{text}', description: '"Parler"' };
  const languages = { ...settings.languages, fr };
  await ask({ action: 'admin-site-discovery-save', section: 'seo', revision: settings.revision, languages });
  const page = await home();
  assert.match(page, /<title>&lt;\/title&gt;&lt;script&gt;\{text\}<\/title>/);
  assert.match(page, /content="&quot;Parler&quot;"/);
  assert.doesNotMatch(page, /name="keywords"/);
});
