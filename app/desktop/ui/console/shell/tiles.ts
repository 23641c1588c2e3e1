// A press on a panel or a figure tells all that it says, and leads to the page that it is about.
import { html, nothing } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../../page/kit/dialog.ts';
import { type ConsolePage, isPage, PAGES } from '../../../../shared/console/pages.ts';
import type { Page } from '../page.ts';

const TILES = '.metric, .ai-stat, .ai-agent, .agent-report, .panel';
/** Elements in a tile that have a press of their own. */
const CONTROLS =
  'button, a, input, select, textarea, label, form, summary, iframe, video, audio, [contenteditable]:not([contenteditable="false"])';
/** Keys open a tile only from where its name stands. */
const HEADS = '.panel > header, .metric, .ai-stat, .ai-agent, .agent-report';
const NAMES = 'h2, h3, .metric span, .stat-label';
const TEXT_LENGTH = 5000;

/** Which page a title is about: the first whose words stand in it. */
const ROUTES: readonly (readonly [page: ConsolePage, words: readonly string[]])[] = [
  ['seo', ['SEO', 'Sichtbarkeit', 'Metadaten']],
  ['blockchain', ['Blockchain']],
  ['payments', ['Zahlung', 'Anbieterzug', 'Wallet']],
  ['memberships', ['Mitgliedschaft', 'Identität']],
  ['accounting', ['Buchhaltung', 'Rechnung', 'Gutschrift']],
  ['ai', ['Codex', 'KI,', 'Arbeiter', 'Arbeitsauftrag', 'Kontingent', 'Credits', 'Projektstatus']],
  ['projectchat', ['Rückfragen', 'Projektchat']],
  ['storage', ['Sicher', 'Speicher', 'Dateisystem', 'Medienvolumen']],
  ['users', ['Nutzer', 'Registrierte Konten', 'Konten & Rollen']],
  ['content', ['Second Layer', 'Community · Inhalte', 'Veröffentlichte Inhalte', 'Öffentlich']],
  ['system', ['System', 'Dienst', 'Clients', 'Antwortzeit', 'Probe', 'Datenbank', 'Verbundene Version']],
];

export interface TileParts {
  /** The pages that the reader may open. */
  pages(): readonly ConsolePage[];
  current(): ConsolePage;
  go(page: ConsolePage): void;
}

export function detailPage(title: string, { pages, current }: Omit<TileParts, 'go'>): ConsolePage {
  const page = ROUTES.find(([, words]) => words.some((word) => title.includes(word)))?.[0];
  return page && pages().includes(page) ? page : current();
}

/** Opens a dialogue with all that a part of a page says, and the way to the page that it is about. */
export function openDetails(
  { title, text, page }: { readonly title: string; readonly text: string; readonly page: ConsolePage },
  { mayOpen, go }: Pick<Page, 'mayOpen' | 'go'>,
): OpenDialog {
  return openDialog({
    heading: title,
    className: 'tile-details',
    body: () => html`<p>${text || 'Für diese Kachel sind momentan keine weiteren Angaben gemeldet.'}</p>`,
    foot: ({ close }) => {
      const leave = () => {
        close();
        go(page);
      };
      const main = html`<button type="button" class="btn main" @click=${leave}>Hauptansicht · ${PAGES[page].label}</button>`;
      return html`${mayOpen(page) ? main : nothing}<button type="button" class="btn quiet out" @click=${close}>Schließen</button>`;
    },
  });
}

/**
 * A tile's words as they stand there, line by line, without what is folded away and what can only be pressed or chosen.
 */
function wordsOf(body: HTMLElement): string {
  const controls = new Set(
    [...body.querySelectorAll('.btn, option')].map(({ textContent }) => textContent.trim().replaceAll(/\s+/g, ' ')),
  );
  // biome-ignore lint/performance/useDomNodeTextContent: only this leaves out what isn't seen
  const lines = body.innerText.split('\n').map((line) =>
    line
      .split('\t')
      .map((cell) => cell.trim())
      .filter((cell) => cell && !controls.has(cell))
      .join(' · '),
  );
  return lines.filter(Boolean).join('\n');
}

/** Whether somebody presses a button that rests: it lets the pointer through to what lies around it. */
const isOnRestingButton = ({ clientX: x, clientY: y }: MouseEvent, around: Element): boolean =>
  [...around.querySelectorAll('.btn:is(:disabled, [aria-disabled="true"])')].some((button) => {
    const { left, right, top, bottom } = button.getBoundingClientRect();
    return x >= left && x <= right && y >= top && y <= bottom;
  });

/** Opens the details of the tile in which somebody presses the pointer or a key. */
export function openInfoTile(event: MouseEvent | KeyboardEvent, parts: TileParts): void {
  const target = event.target as Element;
  const isKey = event instanceof KeyboardEvent;
  if (event.defaultPrevented || (isKey ? !['Enter', ' '].includes(event.key) : event.button !== 0)) return;
  // The name of a panel is a button, so that the keyboard gets there.
  const control = target.closest(CONTROLS);
  if (control && (isKey || !control.matches('.tile-head'))) return;
  if (!isKey && isOnRestingButton(event, target)) return;
  const tile = target.closest<HTMLElement>(TILES);
  if (!tile || tile.onclick || (isKey && !target.closest(HEADS))) return;
  if (!isKey && window.getSelection()?.toString()) return;
  event.preventDefault();
  const title = tile.dataset.detailTitle || tile.querySelector(NAMES)?.textContent.trim() || 'Informationen';
  const body = tile.querySelector<HTMLElement>(':scope > .body') ?? tile;
  const wanted = tile.dataset.detailPage ?? '';
  const page = isPage(wanted) ? wanted : detailPage(title, parts);
  const text = wordsOf(body).slice(0, TEXT_LENGTH);
  openDetails({ title, text, page }, { go: parts.go, mayOpen: (each) => parts.pages().includes(each) });
}
