// A form shows what held when it opened, and another device may have changed that since. Only what was changed in the
// form counts; all else stays as it is stored now.
//   { ...now, ...ownChanges(here, versions) }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/**
 * `versions` has what stood there when the form opened, and all that was sent from it. An answer may have been lost:
 * whoever then takes something back has chosen that, too.
 */
export function ownChanges<Parts extends object>(here: Parts, versions: readonly Parts[]): Partial<Parts> {
  const names = Object.keys(here) as (keyof Parts)[];
  const isChanged = (name: keyof Parts) => versions.some((version) => !isSame(here[name], version[name]));
  return Object.fromEntries(names.filter(isChanged).map((name) => [name, here[name]])) as Partial<Parts>;
}

/** Merges a list whose rows have an address or a name by which they are found again. Empty rows are free. */
export function mergedRows<Row extends object>(
  /** Has as many rows as each of the versions. */
  here: readonly Row[],
  versions: readonly (readonly Row[])[],
  now: readonly Row[],
  isSameRow: (one: Row, other: Row) => boolean,
): readonly Row[] {
  const unmatched = new Set(now);
  const merged = here.flatMap((row, index) => {
    const before = versions.flatMap((rows) => rows[index] ?? []);
    const latest = [...unmatched].find((each) => before.some((version) => isSameRow(each, version)));
    const changes = ownChanges(row, before);
    if (latest) unmatched.delete(latest);
    // What another device has removed comes back only if it was changed here.
    else return Object.keys(changes).length > 0 ? row : [];
    return { ...latest, ...changes };
  });
  return [...merged, ...unmatched];
}

/**
 * Merges data with an address, which is one whole: half of it from here and half from there would be nobody's. Where
 * another device has changed it, too, `refuse` throws once: anyone who saves again then has decided.
 */
export function mergeWithAddress<Data extends object>(
  shown: Data,
  address: readonly (keyof Data)[],
  refuse: () => never,
): (here: Data, now: Data) => Data {
  const addressIn = (data: Data) => JSON.stringify(address.map((name) => data[name] ?? ''));
  const versions = [shown];
  const knownAddresses = [addressIn(shown)];
  return (here, now) => {
    const [own, latest] = [addressIn(here), addressIn(now)];
    const isChanged = knownAddresses.some((known) => known !== own);
    if (isChanged && ![own, ...knownAddresses].includes(latest)) {
      knownAddresses.push(latest);
      refuse();
    }
    const merged = { ...now, ...ownChanges(here, versions) };
    for (const name of address) merged[name] = (isChanged ? here : now)[name];
    versions.push(here);
    knownAddresses.push(own);
    return merged;
  };
}
