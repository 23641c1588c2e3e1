// Long files pass through memory in many small parts, which stay until the engine has time to clear up: that can be a
// long while, and many megabytes.
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

const COLLECT_AFTER = 4_194_304;

type Collect = (how: { readonly type: 'minor' }) => void;
let collect: Collect | undefined;

/** The engine offers its collector only to programs that ask by a flag, and to contexts that are made after that. */
function collector(): Collect {
  setFlagsFromString('--expose-gc');
  const found = runInNewContext('gc') as Collect;
  setFlagsFromString('--no-expose-gc');
  return found;
}

/** Tell the result how many bytes have passed: now and then it frees the young memory, in a millisecond. */
export function freesParts(): (passed: number) => void {
  let since = 0;
  return (passed) => {
    since += passed;
    if (since < COLLECT_AFTER) return;
    since = 0;
    collect ??= collector();
    collect({ type: 'minor' });
  };
}
