// What readers of the log get to see of its values: no secrets, and nothing without end.

const DEPTH = 8;
const MOST = 100;
const LENGTH = 4000;
const PROTECTED =
  /password|secret|token|cookie|authorization|command|stdout|stderr|session|credential|api[-_ ]?key|private.*path/i;

export function redacted(value: unknown, depth = 0): unknown {
  if (depth > DEPTH) return 'Begrenzt';
  if (typeof value === 'string') return value.slice(0, LENGTH);
  if (Array.isArray(value)) return value.slice(0, MOST).map((each) => redacted(each, depth + 1));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).slice(0, MOST);
  return Object.fromEntries(
    entries.map(([key, each]) => [key, PROTECTED.test(key) ? 'Geschützt' : redacted(each, depth + 1)]),
  );
}

/** Finds entries about what people said to each other: nothing of that is shown, whatever they hold. */
export const isCommunication = (action: string): boolean => /chat|conversation/i.test(action);
