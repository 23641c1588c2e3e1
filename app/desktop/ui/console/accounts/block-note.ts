// Why somebody is kept out, in the words that they read themselves: `blockNote(row.block)`.
import { html, nothing, type TemplateResult } from 'lit-html';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { Block } from '../../../../shared/console/users-actions.ts';

export const blockNote = (block: Block | undefined): TemplateResult | typeof nothing =>
  block
    ? html`<p class="told"><b>Zugang gesperrt:</b> ${block.reason || 'kein Grund genannt'} · bis ${block.until ? toTheMinute(block.until) : 'zur Aufhebung'}</p>`
    : nothing;
