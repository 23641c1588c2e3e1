import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { copyTree, hashTree, tree } from './profile-tree.ts';

let root = '';
beforeEach(() => {
  root = fs.mkdtempSync(join(tmpdir(), 'tree-'));
});
afterEach(() => fs.rmSync(root, { recursive: true, force: true }));
const sha = (text: string) => createHash('sha256').update(text).digest('hex');

test('the digest covers names, sizes and bytes, in an order that no language changes', () => {
  assert.equal(hashTree(root).sha256, sha('D\0\n'));
  fs.mkdirSync(join(root, 'a'));
  fs.writeFileSync(join(root, 'a/b'), 'x');
  fs.writeFileSync(join(root, 'a-b'), '');
  fs.writeFileSync(join(root, 'Z'), 'äö');
  const file = (path: string, content: string) => `F\0${path}\0${Buffer.byteLength(content)}\0${sha(content)}\n`;
  const expected = sha(`D\0\nD\0a\n${file('Z', 'äö')}${file('a-b', '')}${file(`a${sep}b`, 'x')}`);
  assert.equal(hashTree(root).sha256, expected);

  fs.utimesSync(join(root, 'Z'), 1, 1);
  const listing = hashTree(root);
  assert.equal(copyTree(root, `${root}-copy`, listing).sha256, expected);
  fs.rmSync(`${root}-copy`, { recursive: true });
  fs.appendFileSync(join(root, 'Z'), '.');
  assert.throws(() => copyTree(root, `${root}-copy`, listing), /nicht mit dem Original/);
  assert.throws(() => copyTree(root, `${root}-copy`, listing), /bereits belegt/);
  fs.rmSync(`${root}-copy`, { recursive: true });
});

test('links and what is nested without end are no profile, but what a killed browser left is', () => {
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    fs.symlinkSync('host-7', join(root, name));
  }
  assert.deepEqual(tree(root), { dirs: [''], files: [], bytes: 0 });
  fs.symlinkSync(tmpdir(), join(root, 'link'));
  assert.throws(() => tree(root), /Verknüpfung/);
  fs.rmSync(join(root, 'link'));
  fs.mkdirSync(join(root, 'a/'.repeat(40)), { recursive: true });
  assert.equal(tree(root).dirs.length, 41);
  fs.mkdirSync(join(root, 'a/'.repeat(41)));
  assert.throws(() => tree(root), /verschachtelt/);
});
