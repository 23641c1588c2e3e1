// Guests: people without an account, each with an id that stays when their name changes.
import { html } from 'lit-html';
import { number, toTheSecond } from '../../../../shared/console/formats.ts';
import {
  type GuestRow,
  USERS_PAGE,
  USERS_SEARCH_LENGTH,
  type UsersActions,
} from '../../../../shared/console/users-actions.ts';
import { filters } from '../blocks/filters.ts';
import { muted } from '../blocks/note.ts';
import { pager, placed } from '../blocks/pager.ts';
import { panel } from '../blocks/panel.ts';
import { named, table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';
import { accountFilter } from './account-filter.ts';
import { restrict } from './restrict.ts';
import { manageButton, presence } from './users-table.ts';

function policyNote({ policy, counts }: UsersActions['admin-guests']['out']): string | undefined {
  if (!policy) return undefined;
  const { enabled, inactiveAfterDays, retention } = policy;
  return `Gastverwaltung · ${enabled ? 'Aktiv' : 'Zur Freigabe vorbereitet'}: ${number(counts?.active)} aktive Gastprofile · ${number(counts?.inactive)} archivierte inaktive Gastprofile. Nach ${inactiveAfterDays} Tagen ohne Aktivität wird ein Gast automatisch archiviert. ${retention || 'Verfasste Nachrichten bleiben erhalten.'}`;
}

const row = (page: Page, guest: GuestRow) => {
  const { id, name, seen, blocked, block, restrictionPeer } = guest;
  const lock = () => restrict(page, blocked ? restrictionPeer : id, name, { lifting: blocked, block });
  const words = blocked ? 'Sperre aufheben' : 'Sperren';
  const who = html`<b class="name">${name}</b><small>${id}</small>`;
  return {
    key: id,
    cells: [
      who,
      toTheSecond(seen),
      presence(guest),
      page.may('admin-restrict') ? manageButton(page, words, lock) : muted('Nur Ansicht'),
    ],
  };
};

export const open: Open = (page) =>
  view({
    load: () =>
      placed(
        accountFilter.offset,
        page.ask('admin-guests', { search: accountFilter.search, offset: accountFilter.offset }),
      ),
    draw: (reply) => html`${filters({
      search: { label: 'Gäste suchen', placeholder: 'Gastname oder feste Kennung', length: USERS_SEARCH_LENGTH },
      values: accountFilter,
      note: policyNote(reply),
      change(values) {
        Object.assign(accountFilter, values, { offset: 0 });
        return page.refresh();
      },
    })}
    ${panel(
      { title: 'Gäste · stabile Kennungen' },
      table(
        ['Gast / Kennung', named('Zuletzt gesehen'), 'Status', 'Aktion'],
        reply.items.map((guest) => row(page, guest)),
        { look: 'list', empty: accountFilter.search ? 'Kein passender Gast.' : 'Noch keine Gäste.' },
      ),
    )}
    ${pager(
      reply.offset,
      reply.more,
      USERS_PAGE,
      (offset) => {
        accountFilter.offset = offset;
        return page.refresh();
      },
      'Eine Kennung bezeichnet eine App-Installation oder ein Browserprofil, keine nachgewiesene Person. Namensänderungen verändern diese Kennung nicht.',
    )}`,
  });
