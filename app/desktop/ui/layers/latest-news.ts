// Answers and mentions that wait in any Second Layer, also while none is open: a badge that leads to the latest.
import { html, type TemplateResult } from 'lit-html';
import { count, unreadWords } from '../../../page/kit/count.ts';
import { tellFailure } from '../../../page/kit/failure.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { isOfLayers } from '../../../shared/notices/notification-kinds.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { openElsewhere } from './found-rows.ts';

async function openLatest(): Promise<void> {
  const waits = stillWaiting();
  try {
    for (let offset = 0, more = true; more; ) {
      const page = await askServer('notifications', { offset });
      // Anyone who writes by now stays with their words: the badge still leads there.
      if (!waits()) return;
      const latest = page.items.find((notification) => isOfLayers(notification) && !notification.seen);
      if (latest) {
        await openElsewhere({ ...latest, id: latest.content });
        const { id } = latest;
        return void (await pressOnce(`notification ${id}`, () => askServer('notification-read', { id })));
      }
      offset += page.items.length;
      more = page.more && page.items.length > 0;
    }
  } catch (error) {
    tellFailure(error);
  }
}

export function latestNews({ layers: { unreadInLayers } }: AppState): TemplateResult | '' {
  if (!unreadInLayers) return '';
  const name = `${t('Antworten und Erwähnungen')} · ${unreadWords(unreadInLayers)}`;
  return html`<button type="button" class="unread" title=${name} aria-label=${name} @click=${openLatest}>${count(unreadInLayers)}</button>`;
}
