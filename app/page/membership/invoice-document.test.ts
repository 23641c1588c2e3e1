import assert from 'node:assert/strict';
import { test } from 'node:test';
import { rows } from './invoice-document.ts';

test('an invoice has the days of the books, wherever it is read', (t) => {
  const { TZ } = process.env;
  t.after(() => {
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
  });
  for (const zone of ['Europe/London', 'America/New_York', 'Europe/Berlin']) {
    process.env.TZ = zone;
    const paid = Date.parse('2026-12-31T23:30:00Z') / 1000;
    const shown = Object.fromEntries(rows({ created: paid, period_start: paid, period_end: paid + 31 * 86_400 }));
    assert.deepEqual([shown.Datum, shown.Leistungszeitraum], ['01.01.2027', '01.01.2027 – 01.02.2027'], zone);
  }
});
