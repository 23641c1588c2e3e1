// Tests of real windows, on a screen that exists only in memory.
import * as node from 'node:test';
import { openTestScreen, SCREEN_PROGRAMS, type TestScreen } from '../platform/shell/test-screen.ts';

/** The screen closes with its test, whatever fails in there, and after all that has windows on it. */
export function test(name: string, run: (t: node.TestContext, screen: TestScreen) => Promise<void>): void {
  node.test(name, async (t) => {
    const screen = await openTestScreen();
    if (!screen) return t.skip(`needs ${SCREEN_PROGRAMS.join(', ')}`);
    // An inner test is over once all that it has started has ended.
    await t.test('with windows', (inner) => run(inner, screen)).finally(screen.close);
  });
}
