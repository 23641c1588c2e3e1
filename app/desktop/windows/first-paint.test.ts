import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import { firstPaint } from './first-paint.ts';

const markup = readFileSync('app/desktop/ui/index.html', 'utf8');

test('the document itself has the sizes, hidden parts and colours that its scripts will give it', () => {
  const frame = { sizes: { left: 300, right: '1px}' }, hidden: { left: true, top: true } };
  const look = { 'color-theme': 'dark', 'tivora-frame-v1': JSON.stringify(frame) };
  const { document, styles } = firstPaint(markup, null, look);
  assert.match(document, /data-theme="dark".*<body class="window hide-left hide-top" data-window-surface="main">/s);
  const css = /<style>([^<]*)<\/style>/.exec(document)?.[1] ?? '';
  assert.match(css, /--frame-left:300px;--frame-right:280px;/);
  assert.equal(styles, `'sha256-${createHash('sha256').update(css).digest('base64')}'`, 'or the policy keeps them out');
  assert.match(firstPaint(markup, 'inbox', look).document, /<body class="window" data-window-surface="inbox">/);
});
