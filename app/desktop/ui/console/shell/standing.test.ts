import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createStanding } from './standing.ts';

test('the side bar tells of the services that were measured, whatever else a page calls its services', () => {
  const standing = createStanding();
  standing.told({ health: 'ok', checkedAt: 1, message: 'Alle aktuellen Dienstproben erfolgreich' }, 1);
  standing.came({ services: [{ label: 'Postausgang', status: 'Bereit', at: 1 }] }, 5000);
  assert.equal(standing.state.health, 'ok');
  standing.came({ services: {} }, 5000);
  assert.equal(standing.state.health, 'attention');
});
