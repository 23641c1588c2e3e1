import assert from 'node:assert/strict';
import { test } from 'node:test';
import { REVIEW_ACTIONS, type ReviewAction } from '../../../app/shared/console/review-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { openReviewAlone } from '../../../tests/review.ts';
import { giveFactor } from '../../../tests/second-factor.ts';
import { openLayers } from '../../server-actions.ts';

test('the owner alone reads and acts, unlocked and with the word of the page', async () => {
  const server = openAlone(openLayers, ['Mira=owner', 'Tomek=admin']);
  const review = openReviewAlone(server);
  const signIn = async (name: string) => {
    const { id } = await layAccount(server, name);
    return { id, ...review.as(server.accounts.signIn(id).token) };
  };
  const [mira, tomek, stranger] = [await signIn('Mira'), await signIn('Tomek'), review.as('')];
  const { status, workspace } = await mira.workspace();
  assert.deepEqual([status, workspace.working, workspace.transaction], [200, undefined, { txid: '' }]);
  for (const action of Object.keys(REVIEW_ACTIONS) as ReviewAction[]) {
    const asked = [mira.act(action, {}, { 'x-tivora-review': 'guessed' }), tomek.act(action), stranger.act(action)];
    assert.deepEqual(
      (await Promise.all(asked)).map((each) => each.status),
      [403, 403, 401],
      action,
    );
  }
  assert.deepEqual([(await tomek.workspace()).status, (await stranger.progress()).status], [403, 401]);
  giveFactor(server, mira.id);
  assert.deepEqual([(await mira.workspace()).status, (await mira.act('release-publish')).status], [428, 428]);
});
