/**
 * Takes what is done to a window while nobody waits for it. That fails when the window closes or its browser dies
 * meanwhile; both are noticed elsewhere, and neither may end the app. A bug stays a failure that nobody caught.
 */
export function unawaited(act: Promise<unknown>): void {
  act.catch((error: unknown) => {
    if (error instanceof TypeError || error instanceof ReferenceError || error instanceof RangeError) throw error;
  });
}
