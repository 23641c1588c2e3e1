// The newest accounts on the overview. They have a request of their own: when it fails, all else stays as it is.
import { html, nothing } from 'lit-html';
import { live } from '../../../../page/live.ts';
import type { AdminUserRow } from '../../../../shared/console/users-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { accountFilter } from '../accounts/account-filter.ts';
import { usersTable } from '../accounts/users-table.ts';
import { panel } from '../blocks/panel.ts';
import type { Page } from '../page.ts';

const SHOWN = 7;

export interface LatestAccounts {
  /** Loads the list anew, one request at a time: callers who ask meanwhile get its answer. */
  refresh(): void;
  draw(): unknown;
}

export function latestAccounts(page: Page): LatestAccounts {
  let rows: readonly AdminUserRow[] | undefined;
  let failure = '';
  const news = live({
    load: () => page.ask('admin-users', { offset: 0 }),
    owner: () => page,
    draw({ items }) {
      const newest = items.slice(0, SHOWN);
      // Mostly the accounts are the same, and the page was drawn a moment ago.
      const isSame = !failure && JSON.stringify(newest) === JSON.stringify(rows);
      rows = newest;
      failure = '';
      if (!isSame) page.redraw();
    },
    failed(error) {
      const message = error instanceof UserError ? error.message.replace(/\.$/, '') : 'Keine aktuelle Antwort';
      failure = `Nutzerliste nicht erneuert: ${message}. Letzte bestätigte Werte bleiben erhalten.`;
      page.redraw();
    },
    signal: page.signal,
  });
  function openAll(): void {
    Object.assign(accountFilter, { search: '', filter: 'all' });
    page.go('users');
  }
  return {
    refresh: () => void (!page.may('admin-users') || news.busy || news.refresh()),
    draw: () =>
      page.may('admin-users') &&
      panel(
        {
          title: 'Nutzerverwaltung',
          detail: 'Konten & Rollen',
          health: failure ? 'attention' : undefined,
          deeds: page.mayOpen('users')
            ? html`<button type="button" class="btn quiet small" @click=${openAll}>Alle öffnen</button>`
            : nothing,
        },
        rows ? usersTable(page, rows, true) : failure ? nothing : html`<p class="note">Nutzer werden geladen …</p>`,
        failure ? html`<p class="note">${failure}</p>` : nothing,
      ),
  };
}
