import assert from 'node:assert/strict';
import { test } from 'node:test';
import { adminActions } from './admin-actions.ts';
import { allowedFromStatus, navigationGroups } from './pages.ts';

test('an action that moves into its area’s table stays among those that the console may send', () => {
  assert.equal(adminActions.size, 118);
});

test('each page stands in one group, and opens for whom the server lists it', () => {
  const grouped = navigationGroups.flatMap(({ pages }) => pages);
  assert.deepEqual([grouped.length, new Set(grouped).size], [36, 36]);
  const security = ['security-passkey', 'security-password', 'security-authenticator'];
  for (const [role, pages, allowed] of [
    ['admin', ['settings', 'access', 'security'], ['access', ...security]],
    ['admin', ['feature-center', 'toString', 'users'], ['users']],
    ['owner', ['feature-center'], ['feature-center']],
  ] as const) {
    assert.deepEqual(allowedFromStatus({ role, pages: pages as never }), allowed);
  }
});
