import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PersonalData } from '../../shared/account/account-record.ts';
import type { AskManage } from './asking.ts';
import { savePersonalChanges } from './personal-changes.ts';

const opened: PersonalData = {
  birthDate: '1990-05-06',
  firstName: 'Mira',
  lastName: 'Weiss',
  street: 'Uferweg',
  houseNumber: '3',
  addressLine2: '',
  postalCode: '01796',
  city: 'Pirna',
  country: 'Deutschland',
};
const moved = { street: 'Hauptstraße', houseNumber: '7', postalCode: '01829', city: 'Wehlen' };

test('a form with personal data takes back nothing that another device has changed, and mixes no two addresses', async () => {
  let stored = opened;
  let isAnswerLost = false;
  const ask = (async (action: string, fields: { profile: PersonalData }) => {
    if (action === 'profile-read') return { profile: stored };
    stored = fields.profile;
    if (isAnswerLost) throw new Error('lost');
    return {};
  }) as unknown as AskManage;

  const save = savePersonalChanges(ask, opened);
  stored = { ...opened, ...moved };
  isAnswerLost = true;
  await assert.rejects(save({ ...opened, birthDate: '1990-06-05' }), /lost/);
  isAnswerLost = false;
  await save({ ...opened, birthDate: '1990-06-05' });
  assert.deepEqual(stored, { ...opened, ...moved, birthDate: '1990-06-05' });
  await assert.rejects(save({ ...opened, houseNumber: '3a' }), /Anschrift inzwischen woanders/);
  assert.equal(stored.city, 'Wehlen');
  await save({ ...opened, houseNumber: '3a' });
  assert.deepEqual([stored.street, stored.houseNumber], ['Uferweg', '3a']);

  stored = opened;
  const retry = savePersonalChanges(ask, opened);
  isAnswerLost = true;
  await assert.rejects(retry({ ...opened, ...moved }), /lost/);
  isAnswerLost = false;
  await retry(opened);
  assert.deepEqual(stored, opened, 'taken back, though its first answer was lost');
});
