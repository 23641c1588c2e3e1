// The cursor belongs to whoever writes. By the time an answer has come, they may write elsewhere, maybe in a password
// field: so no page gives the focus away after an `await`. The kit does, and knows whether anybody still waits for it.
import { readFileSync } from 'node:fs';
import type { Node } from 'typescript/ast';
import {
  isAwaitExpression,
  isBlock,
  isCallExpression,
  isFunctionLike,
  isIfStatement,
  isPropertyAccessExpression,
  isReturnStatement,
  isThrowStatement,
} from 'typescript/ast/is';
import { API } from 'typescript/sync';
import { projectFiles } from './files.ts';

const PAGES = /^app\/(?:page\/(?!kit\/)|web\/|extensions\/|desktop\/ui\/).*(?<!\.test)\.ts$/;
const USE_THIS = 'after an `await`, `wishForCursor()` of `app/page/kit/cursor.ts` gives the focus';

/** They run what they are given once the answer is there. */
const CONTINUATIONS = ['then', 'catch', 'finally'];

const methodCalled = (node: Node) =>
  isCallExpression(node) && isPropertyAccessExpression(node.expression) ? node.expression.name.text : '';

/** What stands below such a branch runs only where that was passed over. */
function leaves(node: Node): boolean {
  const last = isBlock(node) ? node.statements.at(-1) : node;
  return isIfStatement(node.parent) && last !== undefined && (isReturnStatement(last) || isThrowStatement(last));
}

/** The ends of all calls of `focus` in it that come after an answer. */
function lateCalls(source: Node): number[] {
  const found: number[] = [];
  /** Takes and tells whether the function has waited before, and after, this part of it. */
  function read(node: Node, hasWaited: boolean): boolean {
    const isFunction = isFunctionLike(node);
    let waited = isFunction ? CONTINUATIONS.includes(methodCalled(node.parent)) : hasWaited;
    node.forEachChild((child) => {
      waited = read(child, waited);
    });
    if (isFunction || leaves(node)) return hasWaited;
    if (waited && methodCalled(node) === 'focus') found.push(node.end);
    return waited || isAwaitExpression(node);
  }
  source.forEachChild((statement) => void read(statement, false));
  return found;
}

const parser = new API();
const places = projectFiles('.ts')
  .filter((file) => PAGES.test(file))
  .map((file) => ({ file, text: readFileSync(file, 'utf8') }))
  .filter(({ text }) => text.includes('.focus('))
  .flatMap(({ file, text }) =>
    lateCalls(parser.createSourceFile(`/${file}`, text).sourceFile).map(
      (end) => `${file}:${text.slice(0, end).split('\n').length}`,
    ),
  );
parser.close();
for (const place of places) console.error(`${place}: ${USE_THIS}`);
process.exitCode = places.length === 0 ? 0 : 1;
