// An answer's text with its paragraphs, lists, bold words and code. Nothing in it ever becomes markup.
import { html, type TemplateResult } from 'lit-html';

const BULLET = /^\s*[-*]\s+(.*)$/;
const NUMBER = /^\s*\d+[.)]\s+(.*)$/;
const SPAN = /(\*\*[^*\n]+\*\*|`[^`\n]+`)/;

const inline = (text: string): unknown[] =>
  text.split(SPAN).map((part) => {
    if (/^\*\*[^*]+\*\*$/.test(part)) return html`<b>${part.slice(2, -2)}</b>`;
    return /^`[^`]+`$/.test(part) ? html`<code>${part.slice(1, -1)}</code>` : part;
  });

type Block = { readonly kind: 'ul' | 'ol'; readonly items: string[] } | { readonly kind: 'p'; readonly text: string };

function blocksOf(text: string): Block[] {
  const blocks: Block[] = [];
  let open = false;
  for (const line of text.split(/\r?\n/)) {
    const [kind, item] = BULLET.test(line)
      ? (['ul', BULLET.exec(line)?.[1]] as const)
      : NUMBER.test(line)
        ? (['ol', NUMBER.exec(line)?.[1]] as const)
        : [];
    const last = blocks.at(-1);
    if (kind && open && last?.kind === kind) last.items.push(item ?? '');
    else if (kind) blocks.push({ kind, items: [item ?? ''] });
    else if (line.trim()) blocks.push({ kind: 'p', text: line });
    open = kind !== undefined;
  }
  return blocks;
}

export const formattedAnswer = (text: string): TemplateResult[] =>
  blocksOf(text).map((block) => {
    if (block.kind === 'p') return html`<p>${inline(block.text)}</p>`;
    const items = block.items.map((item) => html`<li>${inline(item)}</li>`);
    return block.kind === 'ul' ? html`<ul>${items}</ul>` : html`<ol>${items}</ol>`;
  });
