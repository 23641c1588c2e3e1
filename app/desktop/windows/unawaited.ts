/**
 * For what happens to windows while nobody waits for it. It fails when the window closes or its browser dies
 * meanwhile; both are noticed elsewhere, and neither may end the app.
 */
export function unawaited(act: Promise<unknown>): void {
  act.catch(() => {});
}
