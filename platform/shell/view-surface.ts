// Puts the place where a website is seen into our page. Its script runs in a world of its own: the page's scripts see
// nothing of it.
import { randomBytes } from 'node:crypto';
import type { DevTools } from './devtools-pipe.ts';
import { type Command, forget } from './page-objects.ts';
import { installQuestions } from './question-script.ts';
import { type FromSurface, installSurface } from './surface-script.ts';

type SurfaceScript = ReturnType<typeof installSurface>;
export interface Surface {
  call<Name extends keyof SurfaceScript>(
    name: Name,
    ...values: Parameters<SurfaceScript[Name]>
  ): Promise<Awaited<ReturnType<SurfaceScript[Name]>>>;
  /** Moves the focus on into our own page, as if Tab had been pressed there. */
  leave(backwards: boolean): Promise<void>;
  close(): void;
}

const WORLD = 'site';

export async function openSurface(
  { devtools, session, target }: { readonly devtools: DevTools; readonly session: string; readonly target: string },
  hear: (message: FromSurface) => void,
): Promise<Surface> {
  const page: Command = (method, params) => devtools.send(method, params, session);
  const name = `site${randomBytes(8).toString('hex')}`;
  const off = devtools.on('Runtime.bindingCalled', (params, from) => {
    if (from === session && params.name === name) hear(JSON.parse(params.payload));
  });
  const { executionContextId: contextId } = await page('Page.createIsolatedWorld', {
    frameId: target,
    worldName: WORLD,
  });
  await page('Runtime.addBinding', { name, executionContextName: WORLD });
  const expression = `(${installSurface})(${JSON.stringify(name)}, ${installQuestions})`;
  const { result } = await page('Runtime.evaluate', { expression, contextId });
  const call: Surface['call'] = async (method, ...values) => {
    const reply = await page('Runtime.callFunctionOn', {
      objectId: result.objectId,
      functionDeclaration: `function (...values) { return this.${method}(...values); }`,
      arguments: values.map((value) => ({ value })),
      awaitPromise: true,
      returnByValue: true,
    });
    return reply.result.value;
  };
  return {
    call,
    async leave(backwards) {
      if (!(await call('leave'))) return;
      const tab = { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9, modifiers: backwards ? 8 : 0 };
      for (const type of ['rawKeyDown', 'keyUp']) await page('Input.dispatchKeyEvent', { type, ...tab });
    },
    close() {
      off();
      call('remove').catch(() => {});
      // Else our page would keep the removed surface, with a picture as large as the website.
      forget(page, result);
    },
  };
}
