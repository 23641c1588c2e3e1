import assert from 'node:assert/strict';
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { serverCertificate } from './certificates.ts';

test('whichever files a killed writer had replaced, the next start serves what clients trust', (t) => {
  const folders = [0, 1].map(() => mkdtempSync(join(tmpdir(), 'certificates-'))) as [string, string];
  t.after(() => folders.forEach((folder) => void rmSync(folder, { recursive: true })));
  const [folder, other] = folders;
  const make = (at: string) => serverCertificate(at, ['shop.example']);
  for (const replaced of [['authority.key'], ['authority.key', 'authority.pem'], ['server.key']]) {
    const before = make(folder);
    assert.deepEqual(make(folder), before);
    make(other);
    for (const name of replaced) copyFileSync(join(other, name), join(folder, name));
    const { certificate, key, authority } = make(folder);
    const served = new X509Certificate(certificate);
    assert.ok(served.checkPrivateKey(createPrivateKey(key)), `${replaced}`);
    assert.ok(served.verify(new X509Certificate(authority).publicKey), `${replaced}`);
  }
});

/** The same certificate with another end. */
function endingSoon(certificate: string): string {
  const content = Buffer.from(certificate.replaceAll(/-----.*-----/g, ''), 'base64').toString('latin1');
  const changed = Buffer.from(content.replace('99991231', '20270101'), 'latin1').toString('base64');
  return `-----BEGIN CERTIFICATE-----\n${changed.match(/.{1,64}/g)?.join('\n')}\n-----END CERTIFICATE-----\n`;
}

test('certificates never end, and where older ones did, apps that run go on trusting the server', (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'certificates-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const before = serverCertificate(folder, ['shop.example']);
  for (const name of ['authority.pem', 'server.pem']) {
    const file = join(folder, name);
    writeFileSync(file, endingSoon(readFileSync(file, 'utf8')));
    assert.match(new X509Certificate(readFileSync(file)).validTo, /2027/);
  }
  const { certificate, authority, authorityPin } = serverCertificate(folder, ['shop.example']);
  for (const each of [certificate, authority]) {
    const { validFrom, validTo } = new X509Certificate(each);
    assert.deepEqual([validFrom, validTo], ['Jan  1 00:00:00 1970 GMT', 'Dec 31 23:59:59 9999 GMT']);
  }
  assert.equal(authorityPin, before.authorityPin);
  assert.ok(new X509Certificate(certificate).verify(new X509Certificate(before.authority).publicKey));
});
