// Asks which page's Second Layer is meant: several tabs share one chat, and each may have a page of its own.
import { html } from 'lit-html';
import { cancel, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { bareAddress } from '../../../page/kit/place.ts';
import { t } from '../../../page/texts.ts';
import { withoutWww } from '../../../shared/addresses/hosts.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { LayerPage } from '../../../shared/workspace/workspace.ts';

export type Place = Pick<LayerPage, 'url' | 'title'>;
export type PlaceRecord = Place & Pick<LayerPage, 'layerPages'>;

/** An address without what makes no other page of it; nothing when it has no Second Layer. */
function identity({ url, title }: Place): string | undefined {
  const address = URL.parse(url);
  if (!address || !/^https?:$/.test(address.protocol) || address.username || address.password) return undefined;
  if (format(url, title).restricted) return undefined;
  address.protocol = 'https:';
  address.hostname = withoutWww(address.hostname);
  return address.href;
}

export function layerPageChoices({ url, title, layerPages }: PlaceRecord): readonly Place[] {
  const choices = new Map<string, Place>();
  for (const page of layerPages?.length ? layerPages : [{ url, title }]) {
    const key = identity(page);
    if (key !== undefined && !choices.has(key)) choices.set(key, page);
  }
  return [...choices.values()];
}

const nameOf = ({ url, title }: Place) => {
  const { name, fullAddress } = format(url, title);
  return `${name} · ${bareAddress(fullAddress)}`;
};

/** Asks only when there is a choice, and gives nothing when the user turns away. */
export function choosePage(choices: readonly Place[]): Promise<Place | undefined> {
  if (choices.length < 2) return Promise.resolve(choices[0]);
  return new Promise((resolve) => {
    const { signal } = openForm({
      heading: t('Welche Unterseite?'),
      send: t('Öffnen'),
      more: cancel,
      fields:
        () => html`<p>${t('Diese Tabs teilen den bisherigen Webseiten-Chat. Ihre Second Layer bleiben nach genauer Adresse getrennt.')}</p>
        <label class="field"><span>${t('Tab auswählen')}</span>
          <span class="pick wide"><select name="page">${choices.map((page, place) => html`<option value=${place}>${nameOf(page)}</option>`)}</select>${icon('open', 's')}</span></label>`,
      async submit(data) {
        resolve(choices[Number(data.get('page'))]);
        return { ok: true };
      },
    });
    signal.addEventListener('abort', () => resolve(undefined));
  });
}
