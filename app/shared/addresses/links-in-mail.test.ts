import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mailLinkIn } from './links-in-mail.ts';

test('whatever a mail program would make a link of is found, and ordinary sentences are left alone', () => {
  for (const link of [
    'https://boese.example/konto',
    'www.boese.example',
    'boese.example/konto',
    'BOESE.Example',
    'boese.example.',
    '(boese.example),',
    'boese.example:8443',
    'hilfe@boese.example',
    'bücher.example',
    'пример.рф',
    'xn--e1afmkfd.xn--p1ai',
    't.me',
    '192.0.2.7/konto',
    '\\\\boese\\konto',
  ]) {
    assert.equal(mailLinkIn(`Bestätige es\nhier: ${link} heute`), link);
  }
  for (const text of [
    'Komm um 8.30 Uhr, z.B. morgen. Ich freue mich … bis dann!',
    'Na los...komm! @Jo auch, u.a. mit 3.000 anderen: und/oder so.',
    'Ruf an: 06.12.34.56.78 oder 0351/123456.',
    'Dr.Müller kommt auch.',
    '',
  ]) {
    assert.equal(mailLinkIn(text), undefined, text);
  }
});
