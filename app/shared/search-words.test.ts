import assert from 'node:assert/strict';
import { test } from 'node:test';
import { holdsWords } from './search-words.ts';

test('words are found in every language, however they were typed', () => {
  for (const [text, ...searches] of [
    ['İstanbul’da buluşalım', 'istanbul', 'İSTANBUL', 'I\u0307stanbul', 'BULUŞ'],
    ['İyi akşamlar', 'İYİ', 'iyi AKŞAM'],
    ['Öl und Grüße', 'öl', 'O\u0308L', 'grüße'],
    ['Déjà vu à Besançon', 'DÉJÀ', 'besançon vu'],
    ['Mañana en Córdoba', 'MAÑANA', 'córdoba'],
    ['王小明在北京', '小明', '王小明', '王 小明', '小明 王'],
    ['geschrieben von Mira', '@mira'],
  ] as const) {
    for (const typed of searches) assert.ok(holdsWords(text, typed), `${typed} in ${text}`);
  }
  assert.ok(!holdsWords('İstanbul', 'ıstanbul'), 'An ı is another letter');
});
