// Accounts as every list of the console shows them.
//   usersTable(page, rows)              a page's main list, each row with its button
//   usersTable(page, rows, true)        beside other things: no address, no id, no button
import { html, nothing, type TemplateResult } from 'lit-html';
import type { AdminUserRow } from '../../../../shared/console/users-actions.ts';
import { badge, roleBadge, stage } from '../blocks/signs.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { editUser } from './edit-user.ts';
import { openUser } from './open-user.ts';

export const presence = ({
  blocked,
  online,
}: {
  readonly blocked: boolean;
  readonly online: boolean;
}): TemplateResult =>
  blocked ? badge('Gesperrt', 'blocked') : online ? badge('Online', 'online') : badge('Offline', 'unknown');

/** The button in an account's row. Moderators may only look, so they get none. */
export const manageButton = (page: Page, words: string, press: () => unknown): TemplateResult =>
  page.role === 'moderator'
    ? html`<span class="muted">Nur Ansicht</span>`
    : html`<button type="button" class="btn line small" @click=${press}>${words}</button>`;

export function usersTable(page: Page, rows: readonly AdminUserRow[], compact = false): TemplateResult {
  const heads = ['Konto', 'Rolle', 'Stufe · XP', 'Status', ...(compact ? [] : ['Aktion'])];
  const cells = (row: AdminUserRow) => {
    const { id, username, email, role, progress } = row;
    const name = html`<button type="button" class="name" @click=${() => openUser(page, row)}>${username}</button>${
      compact ? nothing : html`<small>${email}</small><small>${id}</small>`
    }`;
    const shown = [name, roleBadge(role), stage(progress), presence(row)];
    return compact ? shown : [...shown, manageButton(page, 'Verwalten', () => editUser(page, row))];
  };
  return table(
    heads,
    rows.map((row) => ({ key: `user:${row.id}`, cells: cells(row) })),
    compact ? {} : { look: 'list', empty: 'Keine passenden Konten.' },
  );
}
