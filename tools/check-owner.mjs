// Whose the folders are that our commands write into. After one with `sudo` they are root's, and the next one without would
// break off in the middle of its work. Plain JavaScript without dependencies, as `run.mjs`.
import { accessSync, constants, existsSync, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Ends this command if somebody else's files are in its way, and says how its user gets them back. */
export function checkOwner(root, folders) {
  for (const folder of folders) {
    for (const path of placesIn(join(root, folder))) if (isForeign(path)) tellOwner(root, path);
  }
}

/** What isn't there yet is made in the folder around it. */
function* placesIn(folder) {
  if (!existsSync(folder)) return yield dirname(folder);
  yield folder;
  for (const name of readdirSync(folder)) yield join(folder, name);
}

function isForeign(path) {
  try {
    accessSync(path, constants.W_OK);
    return false;
  } catch (error) {
    return error.code === 'EACCES' && statSync(path).uid !== process.getuid?.();
  }
}

function tellOwner(root, path) {
  const made = ['build', '.cache', 'node_modules', 'tools/bench/node_modules'].map((folder) => join(root, folder));
  const wanted = path === root ? [root] : made.filter(existsSync);
  const words = wanted.map((each) => `'${each.replaceAll("'", "'\\''")}'`).join(' ');
  const owner = statSync(path).uid === 0 ? 'root, as after a command with sudo' : 'somebody else';
  console.error(`${path} belongs to ${owner}. This gives you back all that our commands have made:
  sudo chown -R ${process.getuid()}:${process.getgid()} ${words}`);
  process.exit(1);
}
