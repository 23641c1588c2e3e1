// How far somebody has come, on their profile; and what they put on show there.
import { html, nothing, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../page/kit/css-values.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { LevelProgress, Rewards } from '../../../shared/levels/level-state.ts';
import { groupOf, LEVEL_GROUPS } from '../../../shared/levels/levels.ts';
import { levelWords } from '../faces/level-mark.ts';
import { request } from '../ground/bridge.ts';
import { closeDialogsBehind } from '../ground/close-dialogs-behind.ts';
import { openRoadmap } from '../ground/dialogues.ts';
import { openPage } from '../ground/open-page.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { levelBar, points, wayToNext } from './standing.ts';

type ShownPlace = Rewards['showcase'][number];

/** The colours of the levels. With a level, its own group is marked. */
export function legend(level?: number): TemplateResult {
  const own = level === undefined ? undefined : groupOf(level);
  return html`<ul class="groups" aria-label=${t('Farbgruppen der Stufen')}>${LEVEL_GROUPS.map((group) => {
    const { from, to, name, color } = group;
    const levels = from === to ? from : `${from}–${to}`;
    return html`<li aria-current=${group === own ? 'true' : nothing} ${cssValues({ ring: color })}>${levels} · ${tAny(name)}</li>`;
  })}</ul>`;
}

export const levelCard = (
  progress: LevelProgress,
): TemplateResult => html`<section class="level" ${cssValues({ ring: progress.color })}>
    <h4>${levelWords(progress)}</h4><span>${points(progress.points)}</span>
    ${levelBar(progress)}
    <span>${progress.next === null ? t('Dein goldener Community-Ring.') : wayToNext(progress)}</span>
    <button type="button" class="link" @click=${() => openRoadmap(progress)}>${t('So steigst du auf')}</button>
    ${legend(progress.level)}
  </section>`;

/** A Second Layer's frame may open other Second Layers, but no whole pages. */
const open = async (page: { readonly url: string; readonly title: string }) =>
  globalThis.frameElement ? request('open-layer', page) : openPage(page);

/** Opens a recommended page in the window. The profile makes way for it. */
async function visit({ url, label }: ShownPlace): Promise<void> {
  const leave = closeDialogsBehind();
  const reply = await open({ url, title: label }).catch(() => undefined);
  // A Second Layer's own window has no place for another page, so the browser opens it.
  if (!reply) await requestOrTell('open-share-service', url);
  else if (!reply.ok) toast(tAny(reply.error || t('Bitte erneut versuchen.')), { tone: 'bad' });
  else if (!reply.behind) leave();
}

export function showcase(rewards: Rewards | undefined): TemplateResult | typeof nothing {
  if (!rewards) return nothing;
  const { title, showcase: places } = rewards;
  const row = (place: ShownPlace) => html`<li>
      <button type="button" class="link" dir="auto" title=${place.url}
        @click=${() => visit(place)}>${place.label}</button>
      ${place.note ? html`<small dir="auto">${place.note}</small>` : nothing}</li>`;
  return html`<section class="shelf">
    ${title ? html`<p class="note">${t('Auszeichnung · {title}', { title: tAny(title) })}</p>` : nothing}
    ${places.length ? html`<h4>${t('Mein Schaufenster')}</h4><ul>${places.map(row)}</ul>` : nothing}
  </section>`;
}
