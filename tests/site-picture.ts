// The element in which the main window shows a website's picture. Scripts of the window's own page can't reach it.
import type { Page } from 'playwright-core';

/** Gives what runs a function in the page, with that element as `this`. */
export async function sitePicture(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('DOM.enable');
  const { nodes } = await devtools.send('DOM.getFlattenedDocument', { depth: -1, pierce: true });
  const { backendNodeId = 0 } = nodes.findLast(({ nodeName }) => nodeName === 'CANVAS') ?? {};
  const { objectId = '' } = (await devtools.send('DOM.resolveNode', { backendNodeId })).object;
  return async <Result>(functionDeclaration: string, value?: unknown): Promise<Result> => {
    const order = { objectId, functionDeclaration, arguments: [{ value }], returnByValue: true, awaitPromise: true };
    return (await devtools.send('Runtime.callFunctionOn', order)).result.value;
  };
}
