import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createProfileRequests } from './profile-requests.ts';

test('a profile is read once in a while, and anew after whatever may have changed it', async () => {
  let [time, identity] = [0, 'mira'];
  const sentRequests: string[] = [];
  const { request } = createProfileRequests(
    {
      ask: async (action, fields) => ({ number: sentRequests.push(`${action} ${JSON.stringify(fields)}`) }),
      identity: () => identity,
    },
    () => time,
  );
  const get = (fields: object = { user: 'a', preview: false }) => request('profile-get', fields);

  const [one, other] = await Promise.all([get(), get()]);
  assert.equal(one, other);
  await get({ preview: false, user: 'a' });
  assert.equal(sentRequests.length, 2);
  for (const action of ['profile-posts', 'friends-online']) await request(action, {});
  assert.equal(await get(), one);

  await request('release-mail-get', {});
  assert.notEqual(await get(), one);
  time = 15_000;
  const again = await get();
  assert.deepEqual([again, sentRequests.length], [{ number: 7 }, 7]);

  for (let user = 0; user < 24; user++) await get({ user });
  assert.notEqual(await get(), again);

  const late = get({ user: 'b' });
  identity = 'tomek';
  await assert.rejects(late, /Das Konto wurde gewechselt/);
  const before = sentRequests.length;
  await get({ user: 'b' });
  assert.equal(sentRequests.length, before + 1);
});

test('a write forgets what is still under way', async () => {
  const answers: ((reply: object) => void)[] = [];
  const { request } = createProfileRequests({
    ask: (action) => (action === 'block' ? Promise.resolve({}) : new Promise((done) => answers.push(done as never))),
    identity: () => '',
  });
  const before = request('profile-get', {});
  await request('block', {});
  const after = request('profile-get', {});
  assert.equal(answers.length, 2);
  answers[1]?.({ new: true });
  answers[0]?.({ new: false });
  assert.deepEqual([await before, await after], [{ new: false }, { new: true }]);
  assert.deepEqual(await request('profile-get', {}), { new: true });
});

test('what was read while somebody changed something is read again afterwards', async () => {
  const { promise, resolve } = Promise.withResolvers<object>();
  let relationship = 'incoming';
  const { request } = createProfileRequests({
    ask: async (action) => (action === 'friendship' ? ((await promise) as never) : { relationship }),
    identity: () => '',
  });
  const accepting = request('friendship', {});
  await request('profile-get', {});
  relationship = 'friends';
  resolve({});
  await accepting;
  assert.deepEqual(await request('profile-get', {}), { relationship });
});
