// What every card at a name shows: who it is, a line about them, and what one can do.
//   const show = cardContent(card, person({ … }, 'l'), name);
//   show({ status: t('Profil wird geladen …') });   show({ status, entries })   changes what it names
import { html } from 'lit-html';
import { failureText, tellFailure } from '../../../page/kit/failure.ts';
import type { NameCard } from '../../../page/kit/name-card.ts';
import { type MenuEntries, type MenuEntry, menuRows } from '../../../page/kit/options-menu.ts';

interface Content {
  readonly name: string;
  readonly status: string;
  readonly entries: MenuEntries;
  /** Further actions, behind a "⋯". */
  readonly menu?: unknown;
}

export function cardContent(card: NameCard, face: unknown, name: string): (change: Partial<Content>) => void {
  let content: Content = { name, status: '', entries: [] };
  let busy = false;

  /** Runs one entry at a time. Afterwards the card closes, or says why it failed. */
  async function act({ run }: MenuEntry): Promise<void> {
    if (busy) return;
    busy = true;
    show({});
    try {
      await run();
      card.close();
    } catch (error) {
      // Whoever has closed the card believes it done.
      if (card.signal.aborted) return tellFailure(error);
      busy = false;
      show({ status: failureText(error) });
    }
  }
  function show(change: Partial<Content>): void {
    if (card.signal.aborted) return;
    content = { ...content, ...change };
    card.draw(html`<div class="who">${face}
        <div><b dir="auto">${content.name}</b><small role="status">${content.status}</small></div>${content.menu}</div>
      <div class="menu" aria-busy=${busy}>${menuRows(content.entries, act)}</div>`);
  }
  return show;
}
