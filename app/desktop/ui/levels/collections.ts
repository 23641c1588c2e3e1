// Favourites, arranged in collections of one's own; and the choice among them where favourites are listed.
import { html, type TemplateResult } from 'lit-html';
import { openForm } from '../../../page/kit/form.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { versionOf } from '../../../shared/changed-elsewhere.ts';
import { type FavouriteCollection, LABEL_LENGTH } from '../../../shared/levels/level-state.ts';
import { mergedRows } from '../../../shared/own-changes.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';
import { favouriteKindWords } from '../faces/favourite-kinds.ts';
import { mergedAnew } from '../ground/change-since.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { keepWords } from '../ground/kept-words.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { askLevels } from './ask-levels.ts';
import { memberKey } from './collection-filter.ts';
import { nameMissing } from './name-missing.ts';

function collection(index: number, stored: FavouriteCollection, all: readonly AccountFavorite[]): TemplateResult {
  const number = index + 1;
  const member = (favourite: AccountFavorite) => {
    const key = memberKey(favourite);
    return html`<label class="check"><input type="checkbox" name="members-${index}" value=${key}
        ?checked=${stored.members.includes(key)}>
      <span class="cut" dir="auto" title=${favourite.url}>${favourite.title || favourite.url} · ${favouriteKindWords(favourite.kind)}</span></label>`;
  };
  return html`<fieldset>
    <label class="field"><span>${t('Sammlung {number}', { number })}</span>
      <input class="input" name="label-${index}" dir="auto" maxlength=${LABEL_LENGTH} value=${stored.label}></label>
    <div class="members" role="group" tabindex="-1" aria-label=${t('Favoriten auswählen (mehrere möglich)')}>
      <p class="note">${all.length ? t('Favoriten auswählen (mehrere möglich)') : t('Markiere einen Second Layer oder Webseiten-Chat mit ☆ Favorit.')}</p>${all.map(member)}</div>
  </fieldset>`;
}

export async function openCollections(): Promise<void> {
  const waits = stillWaiting();
  const [{ benefits, settings }, { items }] = await Promise.all([
    askLevels('xp-state', {}),
    askLevels('favorites', {}),
  ]);
  if (!waits()) return;
  const places = Array.from({ length: benefits.collections }, (_, index) => index);
  const keys = items.map(memberKey);
  const shown = places.map((index): FavouriteCollection => {
    const { label = '', members = [] } = settings.collections[index] ?? {};
    return { label, members: keys.filter((key) => members.includes(key)) };
  });
  const versions = [shown];
  const form = openForm({
    heading: t('Deine Favoriten-Sammlungen'),
    className: 'places',
    intro: () =>
      html`<p class="note">${t('Nur für dich: Ordne gespeicherte Favoriten in Sammlungen. Ein Favorit kann in mehreren Sammlungen liegen.')}</p>`,
    send: t('Sammlungen speichern'),
    repeats: true,
    fields: () => shown.map((stored, index) => collection(index, stored, items)),
    async submit(data) {
      const all = places.map((index) => ({
        label: String(data.get(`label-${index}`)).trim(),
        members: data.getAll(`members-${index}`).map(String),
      }));
      const refused = nameMissing(
        all.map(({ label, members }) => ({ label, filled: members.length > 0 })),
        settings.collections,
        (number) => t('Sammlung {number}', { number }),
      );
      if (refused) return refused;
      const isSameCollection = (one: FavouriteCollection, other: FavouriteCollection) => one.label === other.label;
      await mergedAnew(async () => {
        const { settings: now } = await askLevels('xp-state', {});
        const collections = mergedRows(all, versions, now.collections, isSameCollection).filter(
          ({ label }) => label !== '',
        );
        versions.push(all);
        await askLevels('xp-save', { collections, since: versionOf(now) });
      });
      toast(t('Sammlungen gespeichert.'));
      return { ok: true };
    },
  });
  keepWords(form, `collections:${versionOf(shown)}`);
  closeWithAccount(form);
}
