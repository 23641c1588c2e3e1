// The token that couples a browser with this app.

const LONGEST = 256;

/** Takes what a person typed or pasted: capitals, blanks and hyphens don't matter. */
export function normalizePairing(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > LONGEST) return undefined;
  const token = value.replace(/[\s-]/g, '').toLowerCase();
  return /^(?:[0-9a-f]{32}|[0-9a-f]{64})$/.test(token) ? token : undefined;
}

/** The token in groups of four, for reading and typing. */
export const displayPairing = (token: string): string => (token.toUpperCase().match(/.{1,4}/g) ?? []).join(' ');
