/**
 * Gives a function that does one piece of work after another: each begins once all before it have ended, whatever came of
 * them. The first one waits for `ready`.
 */
export function createSerialQueue(
  ready: Promise<unknown> = Promise.resolve(),
): <Result>(work: () => Result | Promise<Result>) => Promise<Result> {
  let last = ready;
  return (work) => {
    const own = last.then(work);
    last = own.catch(() => {});
    return own;
  };
}
