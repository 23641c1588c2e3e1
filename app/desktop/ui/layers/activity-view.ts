// Answers to what the reader wrote, and where they were named.
import { html } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { timeTag } from '../../../page/kit/time.ts';
import { t } from '../../../page/texts.ts';
import type { ActivityNotification } from '../../../shared/layers/layer-actions.ts';
import { isOfLayers, kindOf, labelOf } from '../../../shared/notices/notification-kinds.ts';
import { face, memberName } from '../faces/avatars.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import { appState, onState } from '../ground/state.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { backToBoard } from './back-to-board.ts';
import { openElsewhere } from './found-rows.ts';
import { createNotificationList } from './notification-list.ts';
import type { View, ViewContext } from './views.ts';

export function openActivity(context: ViewContext): View {
  const { layer, signal, redraw, navigate } = context;
  async function open(notification: ActivityNotification): Promise<void> {
    const waits = stillWaiting();
    const { id } = notification;
    try {
      if (!(await pressOnce(`notification ${id}`, () => askServer('notification-read', { id })))) return;
    } catch (error) {
      if (!signal.aborted) sayWhy(context, error);
      return;
    }
    if (signal.aborted || !waits()) return;
    const { layer: where, content, comment } = notification;
    if (where !== layer.layer.id) void openElsewhere({ layer: where, id: content, comment });
    else void navigate('detail', { type: 'layer', id: where, item: content, ...(comment ? { comment } : {}) });
  }
  const news = createNotificationList({
    isOwn: isOfLayers,
    failed: (error) => sayWhy(context, error),
    row: (notification) => {
      const { actor, username, created, seen } = notification;
      return html`<button type="button" class="found ${seen ? '' : 'new'}" @click=${() => open(notification)}>
        ${face({ user: actor }, username, 's')}
        <span class="where">${seen ? '' : html`<span class="sr">${t('Ungelesen')}</span>`}${icon(kindOf(notification).icon, 's')} <b>${t(labelOf(notification))}</b> · ${memberName({ user: actor }, username)}</span>
        ${timeTag(created * 1000)}</button>`;
    },
    nothing: () => html`<p class="note">${t('Hier erscheinen Antworten und Erwähnungen.')}</p>`,
    further: () => t('Ältere Hinweise'),
    redraw,
    signal,
  });
  queueMicrotask(news.list.reload);
  let counted = appState()?.layers.unreadInLayers;
  onState(({ layers: { unreadInLayers } }) => {
    if (unreadInLayers === counted) return;
    counted = unreadInLayers;
    // The number may also have fallen, because something was read elsewhere.
    void news.list.refresh();
  }, signal);

  return {
    draw: () => html`<section class="finding">${backToBoard(context)}<header><h2>${t('Deine Aktivität')}</h2>
        <button type="button" class="btn small quiet" aria-disabled=${news.marking} @click=${news.markAll}>${t('Alle als gelesen markieren')}</button></header>
      ${news.list.draw()}</section>`,
  };
}
