// Which invitation this page sent last: how its mails fared can be asked for a while.
const PLACE = 'tivora-last-invitation';
const KEPT = 30 * 86_400_000;

export function rememberInvitation(requestId: string): void {
  try {
    localStorage.setItem(PLACE, JSON.stringify({ requestId, at: Date.now() }));
  } catch {
    // The mails go out all the same.
  }
}

export function lastInvitation(): string | undefined {
  try {
    const { requestId, at } = JSON.parse(localStorage.getItem(PLACE) ?? '{}');
    return typeof requestId === 'string' && Date.now() - at < KEPT ? requestId : undefined;
  } catch {
    return undefined;
  }
}
