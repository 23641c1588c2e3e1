import assert from 'node:assert/strict';
import { test } from 'node:test';
import { money, timeText } from './formats.ts';

test('each language writes days, times and money as its readers do', () => {
  const at = new Date(2026, 2, 4, 6, 4).getTime();
  const written = (language: string) => [
    ...(['clock', 'date', 'dayMonth', 'day'] as const).map((form) => timeText(at, form, language)),
    money(490, 'EUR', language).replace(/\s/, ' '),
  ];
  assert.deepEqual(['de', 'en', 'es', 'fr'].map(written), [
    ['06:04', '04.03.2026', '04.03.', 'Mittwoch, 4. März', '4,90 €'],
    ['06:04', '04/03/2026', '04/03', 'Wednesday 4 March', '€4.90'],
    ['06:04', '04/03/2026', '4/3', 'miércoles, 4 de marzo', '4,90 €'],
    ['06:04', '04/03/2026', '04/03', 'mercredi 4 mars', '4,90 €'],
  ]);
});
