import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Language } from '../../shared/texts/language.ts';
import { nativeTranslator, preferredSystemLanguage, resolveLanguage } from './native-ui-language.ts';

test('only the first system language counts, and a preference beats it', () => {
  const first = (...languages: string[]) => preferredSystemLanguage({ languages: () => languages });
  assert.equal(first('it-IT', 'de-DE'), 'en');
  assert.equal(first('de-CH'), 'de');
  assert.equal(first(), 'en');
  assert.equal(resolveLanguage(' FR_ca ', 'de'), 'fr');
  assert.equal(resolveLanguage('klingon', 'es'), 'es');
});

test('the language is asked for at each text, and the catalogue loaded only when it is not German', () => {
  let language: Language = 'de';
  let loads = 0;
  const t = nativeTranslator(
    () => language,
    () => {
      loads++;
      return { '{count} ungelesen': { en: '{count} unread', es: '', fr: 'non lus : {count}' } };
    },
  );
  const unread = (values?: Record<string, unknown>) => t.any('{count} ungelesen', values);
  assert.equal(unread({ count: 3 }), '3 ungelesen');
  assert.equal(loads, 0);
  language = 'en';
  assert.equal(unread({ count: 3 }), '3 unread');
  assert.equal(unread(), '{count} unread');
  assert.equal(unread({ count: '{count}' }), '{count} unread');
  language = 'es';
  assert.equal(unread({ count: 3 }), '3 ungelesen', 'a missing form falls back to German');
  assert.equal(t.any('Vom Server'), 'Vom Server');
  assert.equal(t.any(7), 7);
});

test('the shipped catalogue serves the main process', () => {
  const t = nativeTranslator(() => 'en');
  assert.equal(t('Die App-Sprache konnte nicht gespeichert werden.'), 'The app’s language couldn’t be saved.');
});
