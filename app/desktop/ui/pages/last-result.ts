/** Computes anew only when one of the arguments is another one than the last time. */
export function lastResult<Arguments extends readonly unknown[], Result>(
  compute: (...given: Arguments) => Result,
): (...given: Arguments) => Result {
  let last: { readonly given: Arguments; readonly result: Result } | undefined;
  return (...given) => {
    if (!last || given.some((value, at) => value !== last?.given[at])) last = { given, result: compute(...given) };
    return last.result;
  };
}
