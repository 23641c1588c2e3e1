// Giving accounts a role. The list is asked for when somebody looks for an account, and by itself only where it failed.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from '../../../../page/live.ts';
import type { Role } from '../../../../shared/console/roles.ts';
import { type AdminUserRow, USERS_PAGE, type UsersActions } from '../../../../shared/console/users-actions.ts';
import { failureWords } from '../blocks/attempt.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import { filters } from '../blocks/filters.ts';
import { muted } from '../blocks/note.ts';
import { atPanel, pagerButton, placed } from '../blocks/pager.ts';
import { panel } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import { type Activation, type Page, type View, view } from '../page.ts';
import { roleName } from './wording.ts';

const RIGHT = 'admin-user-update';
const FILTERS = { admin: 'Administratoren', moderator: 'Moderatoren', owner: 'Inhaber', all: 'Alle Konten' };
const ROLES: Readonly<Record<Exclude<Role, 'owner'>, string>> = {
  user: 'Nutzer',
  moderator: 'Moderator · öffentliche Inhalte',
  admin: 'Administrator · Systemübersicht und Moderation',
};

function giveRole(
  page: Page,
  { id, username, role, revision, blocked }: AdminUserRow,
  reload: () => Promise<unknown>,
): void {
  if (!page.maySensitive(RIGHT)) return;
  openEdit(page, {
    heading: `Rolle ändern · ${username}`,
    className: 'small',
    send: 'Rolle speichern',
    fields: () => html`${pick({ name: 'role', label: 'Neue Rolle', options: ROLES, value: role })}
      <p class="note">Eine Änderung beendet bestehende Verwaltungsfreigaben dieses Kontos. Die Inhaberrolle und Sicherheitsregeln sind nicht über dieses Menü veränderbar. Der bisherige Sperrstatus bleibt erhalten.</p>`,
    async submit(data) {
      const chosen = String(data.get('role')) as Exclude<Role, 'owner'>;
      await page.ask(RIGHT, { user: id, revision, role: chosen, blocked: blocked === true });
      await reload();
    },
    reload: {
      label: 'Aktuellen Stand laden',
      async run({ close }) {
        close();
        void reload();
      },
    },
  });
}

type AccountPage = UsersActions['admin-users']['out'] & { readonly offset: number };

const notices = (page: Page): TemplateResult =>
  panel(
    { title: 'Benachrichtigungen einstellen', detail: 'Betriebsregeln und persönliche Auswahl getrennt' },
    html`<p class="note">Versionsmails werden ausschließlich für tatsächlich veröffentlichte PC-App- oder Web-App-Änderungen versendet. Der Inhaber kann Versand und beide App-Bereiche unter E-Mail-Dienste getrennt ein- und ausschalten. Bestehende Einwilligungen der Empfänger werden dadurch nicht ersetzt.</p>`,
    page.role === 'owner' && page.mayOpen('mail')
      ? html`<button type="button" class="btn line small" @click=${() => page.go('mail')}>Versionsmails konfigurieren</button>`
      : nothing,
    html`<p class="note">Persönliche Versionsneuigkeiten, Gratulationsmails und Chatklänge stellst du im eigenen Konto bzw. unter Auszeichnungen &amp; Stufen ein. Anmelde- und Sicherheitscodes können nicht durch einen globalen Komfortschalter abgeschaltet werden. Gemessene Zustellzustände sind Nachweise und keine frei einstellbaren Werte.</p>`,
  );

export interface RoleSettings extends View<unknown> {
  /** Called when the server answers again: a list that couldn't be loaded is asked for once more. */
  back(): void;
}

/** Opens the settings of roles. `activation` says why roles can't be given right now, where that is known. */
export function open(page: Page, activation?: () => Activation): RoleSettings {
  const query = { search: '', filter: 'admin' as keyof typeof FILTERS, offset: 0 };
  let foundUsers: AccountPage | undefined;
  let failure = '';
  const list = live({
    load: () => placed(query.offset, page.ask('admin-users', { ...query })),
    owner: () => page.key,
    draw(reply) {
      foundUsers = reply;
      failure = '';
      page.redraw();
    },
    failed(error) {
      foundUsers = undefined;
      failure = failureWords(error);
      page.redraw();
    },
    signal: page.signal,
  });
  void list.refresh();

  const reload = () => Promise.all([list.refresh(), page.refresh()]);
  function deed(row: AdminUserRow): TemplateResult {
    if (row.role === 'owner') return muted('Feste Inhaberkennung · geschützt');
    if (!page.maySensitive(RIGHT)) return muted('Nur Inhaber kann Rollen ändern');
    return html`<button type="button" class="btn line small" @click=${() => giveRole(page, row, reload)}>Rolle einstellen</button>`;
  }
  function turn(words: string, to: number, rests: boolean): TemplateResult {
    const go = () => {
      query.offset = to;
      return list.refresh();
    };
    return pagerButton(words, go, { rests, begin: atPanel });
  }
  const results = ({ items, more, offset }: AccountPage) =>
    html`${table(
      ['Konto', 'Aktuelle Rolle', 'Verwaltung'],
      items.map((row) => ({ key: row.id, cells: [html`<b>${row.username}</b>`, roleName(row.role), deed(row)] })),
      { look: 'list dense', empty: 'Keine passenden Konten.' },
    )}<div class="acts">${turn('← Zurück', offset - USERS_PAGE, offset === 0)}${turn('Weitere Konten →', offset + USERS_PAGE, !more)}</div>`;

  const back = () => {
    if (failure) void list.refresh();
  };
  const drawn = view({
    draw() {
      const { ready, reason } = activation?.() ?? { ready: page.maySensitive(RIGHT) || !page.may(RIGHT), reason: '' };
      return html`${panel(
        {
          title: 'Rollen tatsächlich verwalten',
          detail: 'Vorhandene Konten ändern · feste Sicherheitsgrenzen bleiben erhalten',
        },
        html`<p class="note">${
          page.role === 'owner'
            ? 'Wähle einen Verwaltungsbereich oder suche ein Konto. Jede Rollenänderung wird auf dem Server geprüft und protokolliert. Neue Administratoren müssen ihren eigenen Authenticator einrichten.'
            : 'Deine Rolle darf keine Teamrechte vergeben. Der Inhaber verwaltet die Zuordnung der Verwaltungsrollen.'
        }</p>`,
        filters({
          search: {
            label: 'Konten für Rollenverwaltung suchen',
            placeholder: 'Benutzername, E-Mail oder Kennung',
            length: 100,
          },
          choices: [{ name: 'filter', label: 'Rollenfilter', options: FILTERS, list: true }],
          values: query,
          change(values) {
            Object.assign(query, values, { offset: 0 });
            return list.refresh();
          },
        }),
        ready
          ? nothing
          : html`<p class="alert">${reason || 'Rollenänderungen sind bis zur passenden öffentlichen Servertechnik gesperrt.'}</p>`,
        foundUsers ? results(foundUsers) : html`<p role="status">${failure}</p>`,
      )}${notices(page)}`;
    },
  });
  return { ...drawn, back };
}
