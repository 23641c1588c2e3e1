// A search for the accounts that a message is for.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { failureText } from '../../../../page/kit/failure.ts';
import { icon } from '../../../../page/kit/icon.ts';
import type { AdminUserRow } from '../../../../shared/console/users-actions.ts';
import type { Page } from '../page.ts';

/** The names of the chosen accounts by their ids, in the order in which they were chosen. */
export type ChosenAccounts = ReadonlyMap<string, string>;

export interface Chooser {
  readonly chosen: ChosenAccounts;
  /** Chooses the accounts of a stored draft. Their names aren't known here, so their ids stand in. */
  set(ids: readonly string[]): void;
  draw(): unknown;
}

/** Makes the search. `changed` hears of accounts that come and go, but not of searches. */
export function createChooser(page: Page, changed: () => void, before: ChosenAccounts = new Map()): Chooser {
  let chosen = before;
  let foundUsers: readonly AdminUserRow[] | undefined;
  let failure = '';
  let busy = false;

  async function find(place: HTMLElement): Promise<void> {
    if (busy) return;
    busy = true;
    page.redraw();
    const search = place.querySelector('input')?.value ?? '';
    try {
      ({ items: foundUsers } = await page.ask('admin-users', { search, offset: 0 }));
      failure = '';
    } catch (error) {
      failure = failureText(error);
    }
    busy = false;
    page.redraw();
  }
  const change = (next: ChosenAccounts) => {
    chosen = next;
    changed();
    page.redraw();
  };
  const add = ({ id, username }: AdminUserRow) => change(new Map([...chosen, [id, username]]));
  const remove = (id: string) => change(new Map([...chosen].filter(([each]) => each !== id)));
  const placeOf = ({ currentTarget }: Event) => (currentTarget as Element).closest('.find') as HTMLElement;
  /** Searches with the Enter key, which would save the form around the field otherwise. */
  function enter(event: KeyboardEvent): void {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    void find(placeOf(event));
  }

  function results() {
    if (failure) return html`<p class="note" role="alert">${failure}</p>`;
    if (!foundUsers) return nothing;
    if (foundUsers.length === 0) return html`<p class="note" role="status">Keine passenden Konten.</p>`;
    return html`<div class="acts">${repeat(
      foundUsers,
      ({ id }) => id,
      (user) => html`<button type="button" class="btn line small" @click=${() => add(user)}>${user.username}</button>`,
    )}</div>`;
  }

  return {
    get chosen() {
      return chosen;
    },
    set(ids) {
      chosen = new Map(ids.map((id) => [id, id]));
      foundUsers = undefined;
      failure = '';
    },
    draw: () =>
      html`<div class="all chooser"><div class="find"><input type="search" placeholder="Benutzername oder ID"
          aria-label="Konten für Meldung suchen" maxlength="200" @keydown=${enter}><button type="button" class="btn small quiet"
          aria-disabled=${busy || nothing} @click=${(event: Event) => find(placeOf(event))}>Konten suchen</button></div>
        ${results()}
        <p class="chosen">${
          chosen.size === 0
            ? 'Noch kein Konto ausgewählt.'
            : repeat(
                chosen,
                ([id]) => id,
                ([id, name]) =>
                  html`<span class="chip">${name}<button type="button" aria-label="${name} ×" title="Entfernen"
                    @click=${() => remove(id)}>${icon('close', 'xs')}</button></span>`,
              )
        }</p></div>`,
  };
}
