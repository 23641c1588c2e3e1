// Accounts with their points; a press on one shows what they were for.
import { html, nothing } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { number } from '../../../../shared/console/formats.ts';
import { HOLDERS_PAGE, type XpAccountRow } from '../../../../shared/console/points-actions.ts';
import { ROLE_NAMES } from '../../../../shared/console/roles.ts';
import { USERS_SEARCH_LENGTH } from '../../../../shared/console/users-actions.ts';
import { filters } from '../blocks/filters.ts';
import { atPanel, pagerButton } from '../blocks/pager.ts';
import { nothingHere, panel, sheet } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import type { Overview, PointsControls } from './points-filter.ts';

const COLOUR = /^#[0-9a-f]{6}$/i;

function level({ calculatedProgress, progress }: XpAccountRow) {
  const { level = '—', name = 'Noch nicht bestätigt', color = '' } = calculatedProgress ?? progress ?? {};
  return html`<span class="stage" ${cssValues({ ring: COLOUR.test(color) ? color : undefined })}>Stufe ${level} · ${name}</span>`;
}

export function holders(
  { page, filter, change }: PointsControls,
  { users, moreUsers, target, offset }: Overview,
  choose: (row: XpAccountRow) => unknown,
) {
  const isOwner = page.role === 'owner';
  const row = (user: XpAccountRow) => {
    const { id, username, role, totals } = user;
    const { points, communityPoints, workPoints, legacyWorkPoints, legacyWorkIncluded } = totals;
    const old = legacyWorkIncluded ? 'bisher im Profil enthalten' : 'nur historisch';
    const chosen = id === target;
    return {
      key: id,
      chosen,
      cells: [
        html`<button type="button" class="name" @click=${() => choose(user)}>${username || id}</button>${
          chosen ? html`<small>Nachweise ausgewählt</small>` : nothing
        }`,
        ROLE_NAMES[role] ?? role,
        level(user),
        number(points),
        number(communityPoints),
        number(workPoints),
        html`<span class="muted">${number(legacyWorkPoints)} · ${old}</span>`,
        user.synchronized
          ? badge('Profilstand abgeglichen', 'online')
          : badge('Profilabgleich noch offen', 'attention'),
      ],
    };
  };
  const heads = [
    'Konto',
    'Rolle',
    'Berechnete Stufe',
    num('XP gesamt'),
    num('Community'),
    num('Arbeit · belegt'),
    'Historische Arbeit',
    'Profilstand',
  ];
  const turn = (label: string, step: number) =>
    pagerButton(label, () => change({ offset: Math.max(0, offset + step) }), { begin: atPanel });
  return html`${sheet(
    panel(
      {
        title: isOwner ? 'XP & Stufen der Konten' : 'Deine XP & Stufe',
        detail: 'Berechneter Fortschritt und gespeicherter Profilstand',
      },
      isOwner
        ? filters({
            search: {
              label: 'XP-Konten durchsuchen',
              placeholder: 'Nach Nutzernamen suchen',
              length: USERS_SEARCH_LENGTH,
            },
            values: filter,
            change: ({ search = '' }) => change({ search, offset: 0 }),
          })
        : nothing,
      users.length > 0
        ? html`<div class="holders">${table(heads, users.map(row), { look: 'list dense' })}</div>`
        : nothingHere('Keine passenden Konten.'),
    ),
  )}
  <div class="below">${offset > 0 ? turn('← Vorherige Konten', -HOLDERS_PAGE) : nothing}${
    moreUsers ? turn('Weitere Konten →', HOLDERS_PAGE) : nothing
  }<p class="note">Historische Arbeit wird getrennt ausgewiesen. Freigabehäkchen, wiederholte Sitzungen und mehrere Kacheln derselben Quelle erzeugen keine zusätzlichen Umsetzungspunkte. Ein offener Profilabgleich wird nicht als bereits übernommene Profilstufe dargestellt.</p></div>`;
}
