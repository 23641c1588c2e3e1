// Where favourites are listed, members who have collections choose among them.
import { html, render } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';
import { askLevels } from './ask-levels.ts';

/** The key by which a collection knows a favourite. */
export const memberKey = ({ kind, layer }: AccountFavorite): string => `${kind}:${layer ?? ''}`;

/** Puts the choice first into the host, and lists what was chosen. Without collections there is nothing to choose. */
export async function collectionFilter(
  host: HTMLElement,
  all: readonly AccountFavorite[],
  list: (items: readonly AccountFavorite[]) => void,
): Promise<void> {
  const { collections } = (await askLevels('xp-state', {})).settings;
  if (!collections.length) return;
  const place = document.createElement('span');
  place.className = 'pick wide';
  const choose = (event: Event) => {
    const chosen = collections[Number((event.target as HTMLSelectElement).value)];
    list(chosen ? all.filter((favourite) => chosen.members.includes(memberKey(favourite))) : all);
  };
  render(
    html`<select aria-label=${t('Favoriten-Sammlung')} @change=${choose}>
      <option value="-1">${t('Alle Favoriten')}</option>
      ${collections.map(({ label }, index) => html`<option value=${index}>${label}</option>`)}</select>${icon('open', 's')}`,
    place,
  );
  host.prepend(place);
}
