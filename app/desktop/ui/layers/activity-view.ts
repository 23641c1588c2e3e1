// Answers to what the reader wrote, and where they were named.
import { html } from 'lit-html';
import type { ActivityNotification } from '../../../shared/layers/layer-actions.ts';
import { createPagedList, type Page } from '../../../shared/page/kit/paged-list.ts';
import { timeTag } from '../../../shared/page/kit/time.ts';
import { t } from '../i18n/runtime.ts';
import { face, memberName } from '../people/avatars.ts';
import { askLayers } from './ask-layers.ts';
import { openElsewhere } from './found-rows.ts';
import { sayWhy } from './marks.ts';
import type { Around, View } from './views.ts';

/** The others belong to the conversations. */
const isOfLayers = ({ conversation, kind }: ActivityNotification) =>
  !conversation && kind !== 'friends' && kind !== 'profileReplies';

const labelOf = ({ kind }: ActivityNotification) =>
  kind === 'replies' ? t('Neue Antwort') : kind === 'mentions' ? t('Erwähnung') : t('Aktivität');

export function openActivity(around: Around): View {
  const { layer, signal, redraw, navigate } = around;
  let marking = false;
  /** How far the server's list has come: it counts the notices of the conversations, too. */
  let fetched = 0;

  async function load(shown: number): Promise<Page<ActivityNotification>> {
    if (shown === 0) fetched = 0;
    for (;;) {
      const { items, more } = await askLayers('notifications', { offset: fetched });
      fetched += items.length;
      const own = items.filter(isOfLayers);
      if (own.length || !more || !items.length) return { items: own, more };
    }
  }
  async function open(notice: ActivityNotification): Promise<void> {
    try {
      await askLayers('notification-read', { id: notice.id });
    } catch (error) {
      if (!signal.aborted) sayWhy(around, error);
      return;
    }
    if (signal.aborted) return;
    const { layer: where, content } = notice;
    if (where === layer.layer.id) void navigate('detail', { type: 'layer', id: where, item: content });
    else void openElsewhere({ layer: where, id: content });
  }
  async function markAll(): Promise<void> {
    if (marking) return;
    marking = true;
    redraw();
    try {
      for (let offset = 0, more = true; more && !signal.aborted; ) {
        const page = await askLayers('notifications', { offset });
        for (const notice of page.items.filter((each) => isOfLayers(each) && !each.seen)) {
          await askLayers('notification-read', { id: notice.id });
        }
        offset += page.items.length;
        more = page.more && page.items.length > 0;
      }
    } catch (error) {
      if (!signal.aborted) sayWhy(around, error);
    }
    marking = false;
    if (!signal.aborted) void news.reload();
  }

  const news = createPagedList<ActivityNotification>({
    load,
    key: ({ id }) => id,
    row: (notice) => {
      const { actor, username, created, seen } = notice;
      return html`<button type="button" class="found ${seen ? '' : 'new'}" @click=${() => open(notice)}>
        ${face({ user: actor }, username, 's')}
        <span class="where">${seen ? '' : html`<span class="sr">${t('Ungelesen')}</span>`}<b>${labelOf(notice)}</b> · ${memberName({ user: actor }, username)}</span>
        ${timeTag(created * 1000)}</button>`;
    },
    nothing: () => html`<p class="note">${t('Hier erscheinen Antworten und Erwähnungen.')}</p>`,
    redraw,
    signal,
  });
  queueMicrotask(news.reload);

  return {
    draw: () => html`<section class="finding"><header><h2>${t('Deine Aktivität')}</h2>
        <button type="button" class="btn small quiet" aria-disabled=${marking} @click=${markAll}>${t('Alle als gelesen markieren')}</button></header>
      ${news.draw()}</section>`,
  };
}
