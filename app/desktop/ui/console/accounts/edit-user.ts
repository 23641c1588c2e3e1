// Giving an account a role, and shutting it out: `editUser(page, row)`.
import { html, nothing } from 'lit-html';
import type { AdminUserRow } from '../../../../shared/console/users-actions.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { pick, tick } from '../blocks/fields.ts';
import { willRest } from '../blocks/resting.ts';
import type { Page } from '../page.ts';
import { blockNote } from './block-note.ts';
import { restrict } from './restrict.ts';

/** The roles that can be given. Nobody is made an owner here. */
const ROLES = {
  user: 'Nutzer',
  moderator: 'Moderator · öffentliche Inhalte',
  admin: 'Administrator · Systemübersicht und Inhalte',
};

export function editUser(page: Page, row: AdminUserRow): Edit {
  const { id, username, email, role, contracts } = row;
  let { blocked, block, revision } = row;
  const isOwner = role === 'owner';
  const mayChange = page.may('admin-user-update') && !isOwner;
  /** Shows whether the account is blocked now. The editor stays open below the dialogue that has changed it. */
  async function locked(): Promise<void> {
    const { user } = await page.ask('admin-user-detail', { user: id });
    ({ blocked, block } = user);
    // A role that somebody else gave meanwhile isn't saved over.
    if (user.role === role) revision = user.revision;
    edit.redraw();
  }
  // If the new state can't be loaded, the editor closes: it would show what no longer holds.
  const lock = () =>
    restrict(page, `u:${id}`, username, {
      lifting: blocked,
      block,
      contracts,
      done: () => void locked().catch(() => edit.close()),
    });
  const edit = openEdit(page, {
    heading: `Konto verwalten · ${username}`,
    ...(email && { intro: () => html`<p class="note">${email}</p>` }),
    fields: () =>
      html`${blockNote(block)}${pick({ name: 'role', label: 'Rolle', options: isOwner ? { owner: 'Inhaber' } : ROLES, value: role, disabled: !mayChange })}
        ${tick({ name: 'blocked', label: 'Konto sperren · aktive Anmeldungen werden beendet', value: blocked, disabled: !mayChange, note: mayChange && !blocked && willRest(contracts) })}
        <p class="note">Passwörter und persönliche Nachrichten werden nicht angezeigt. Gleichzeitige Änderungen anderer Administratoren werden vor dem Speichern geprüft.</p>`,
    ...(mayChange && { send: 'Änderungen speichern' }),
    async submit(data) {
      const chosen = String(data.get('role')) as keyof typeof ROLES;
      await page.ask('admin-user-update', { user: id, revision, role: chosen, blocked: data.has('blocked') });
      await page.refresh();
    },
    conflict: 'Keine Änderung überschrieben. Prüfe den aktuellen Kontostand.',
    reload: {
      label: 'Aktuellen Kontostand laden',
      async run({ close }) {
        const { user } = await page.ask('admin-user-detail', { user: id });
        close();
        editUser(page, user);
      },
    },
    more: () =>
      page.may('admin-restrict') && !isOwner
        ? html`<button type="button" class="btn ${blocked ? 'line' : 'bad'}" @click=${lock}>${blocked ? 'Sperre aufheben' : 'Zugang sperren'}</button>`
        : nothing,
    leave: 'Schließen',
  });
  return edit;
}
