import assert from 'node:assert/strict';
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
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

test('certificates from a time when the clock was ahead, or that end before a server may, are made anew', (t) => {
  for (const days of [40, -300]) {
    const folder = mkdtempSync(join(tmpdir(), 'certificates-'));
    t.after(() => rmSync(folder, { recursive: true }));
    serverCertificate(folder, ['shop.example'], Date.now() + days * 86_400_000);
    const { certificate, authority } = serverCertificate(folder, ['shop.example']);
    for (const each of [certificate, authority]) {
      const { validFrom, validTo } = new X509Certificate(each);
      assert.ok(Date.parse(validFrom) < Date.now() && Date.parse(validTo) > Date.now() + 100 * 86_400_000, `${days}`);
    }
  }
});
