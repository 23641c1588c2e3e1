// What a member recommends on their profile, in their own words.
import { html, type TemplateResult } from 'lit-html';
import { openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { versionOf } from '../../../shared/changed-elsewhere.ts';
import {
  LABEL_LENGTH,
  SHOWCASE_NOTE_LENGTH,
  SHOWCASE_URL_LENGTH,
  type ShowcasePlace,
} from '../../../shared/levels/level-state.ts';
import { mergedRows } from '../../../shared/own-changes.ts';
import { AUDIENCES, type Audience } from '../../../shared/people/profile.ts';
import { audienceName } from '../faces/audiences.ts';
import { mergedAnew } from '../ground/change-since.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { askLevels } from './ask-levels.ts';
import { nameMissing } from './name-missing.ts';

const EMPTY: ShowcasePlace = { label: '', url: '', note: '', audience: 'private' };

function place(index: number, stored: ShowcasePlace): TemplateResult {
  const readers = AUDIENCES.toReversed().map(
    (audience) =>
      html`<option value=${audience} ?selected=${audience === stored.audience}>${audienceName(audience)}</option>`,
  );
  return html`<fieldset>
    <label class="field"><span>${t('Titel {number}', { number: index + 1 })}</span>
      <input class="input" name="label-${index}" dir="auto" maxlength=${LABEL_LENGTH} value=${stored.label}></label>
    <label class="field"><span>${t('Webadresse')}</span>
      <input class="input" name="url-${index}" inputmode="url" placeholder="https://" maxlength=${SHOWCASE_URL_LENGTH} value=${stored.url}></label>
    <label class="field"><span>${t('Deine Empfehlung')}</span>
      <textarea class="input" name="note-${index}" dir="auto" rows="2" maxlength=${SHOWCASE_NOTE_LENGTH}>${stored.note}</textarea></label>
    <label class="field"><span>${t('Wer darf das sehen?')}</span>
      <span class="pick wide"><select name="audience-${index}">${readers}</select>${icon('open', 's')}</span></label>
  </fieldset>`;
}

export async function openShowcase(changed: () => void): Promise<void> {
  const waits = stillWaiting();
  const { benefits, settings } = await askLevels('xp-state', {});
  if (!waits()) return;
  const places = Array.from({ length: benefits.showcase }, (_, index) => index);
  const shown = places.map((index) => settings.showcase[index] ?? EMPTY);
  const versions = [shown];
  const form = openForm({
    heading: t('Dein Profil-Schaufenster'),
    className: 'places',
    intro: () =>
      html`<p class="note">${t('Empfiehl Webseiten und Lieblingsinhalte mit deinen eigenen Worten. Leere Plätze bleiben unsichtbar. Prüfe vor dem Teilen, dass die Adresse keine privaten Zugangsdaten enthält.')}</p>`,
    send: t('Schaufenster speichern'),
    repeats: true,
    fields: () => shown.map((stored, index) => place(index, stored)),
    async submit(data) {
      const text = (name: string, index: number) => String(data.get(`${name}-${index}`) ?? '');
      const all = places.map((index) => ({
        label: text('label', index),
        url: text('url', index),
        note: text('note', index),
        audience: text('audience', index) as Audience,
      }));
      const refused = nameMissing(
        all.map(({ label, url, note }) => ({ label, filled: `${url}${note}`.trim() !== '' })),
        settings.showcase,
        (number) => t('Titel {number}', { number }),
      );
      if (refused) return refused;
      const isSamePlace = (one: ShowcasePlace, other: ShowcasePlace) =>
        (one.url !== '' && one.url === other.url) || one.label === other.label;
      await mergedAnew(async () => {
        const { settings: now } = await askLevels('xp-state', {});
        const showcase = mergedRows(all, versions, now.showcase, isSamePlace).filter(
          ({ label }) => label.trim() !== '',
        );
        versions.push(all);
        await askLevels('xp-save', { showcase, since: versionOf(now) });
      });
      committed(form.element);
      toast(t('Schaufenster gespeichert.'));
      changed();
      return { ok: true };
    },
  });
  form.element.dataset.editor = '';
  keepWords(form, `showcase:${versionOf(shown)}`);
  closeWithAccount(form);
}
