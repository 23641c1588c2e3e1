// The lock lies on the profile folder itself: nothing is left behind, and no other user can take it first.
import { closeSync, lstatSync, mkdirSync, openSync, rmSync } from 'node:fs';
import { constants, tmpdir } from 'node:os';
import { join } from 'node:path';
import koffi from 'koffi';
import type { InstanceCalls } from '../first-instance.ts';

const ALONE = 2;
const AT_ONCE = 4;
/** The shortest limit among the systems that know such sockets. */
const LONGEST_PATH = 103;

export const instanceCalls: InstanceCalls = { lock, address, clear: (address) => rmSync(address, { force: true }) };

function lock(folder: string): boolean {
  const flock = koffi.load(null).func('int flock(int file, int how)');
  // The folder stays open, and so locked, until this process ends.
  const file = openSync(folder, 'r');
  if (flock(file, ALONE | AT_ONCE) === 0) return true;
  const taken = koffi.errno() === constants.errno.EAGAIN;
  closeSync(file);
  // Some network drives know no locks. Better two apps there than none.
  return !taken;
}

function address(name: string): string | undefined {
  const own = `tivora-${process.getuid?.()}`;
  const folders = [process.env.XDG_RUNTIME_DIR, join(tmpdir(), own), join('/tmp', own)];
  for (const folder of folders) {
    const path = join(folder ?? '', `${name}.sock`);
    if (folder && Buffer.byteLength(path) <= LONGEST_PATH && isPrivate(folder)) return path;
  }
  return undefined;
}

/** Whether only this user can write to the folder: other users could listen there in our place. */
function isPrivate(folder: string): boolean {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const { uid, mode } = lstatSync(folder);
    return uid === process.getuid?.() && (mode & 0o022) === 0;
  } catch {
    return false;
  }
}
