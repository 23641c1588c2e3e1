// A post is out: its author sees it, and can hand on its link.
import { html } from 'lit-html';
import { t, tAny } from '../../../page/texts.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { beginWith } from './board-scroll.ts';
import type { ViewContext } from './views.ts';

export async function confirmPublished(context: ViewContext, id: string, changed: boolean): Promise<void> {
  const text = changed ? t('Änderungen gespeichert.') : t('Beitrag veröffentlicht.');
  const tell = (label: string) =>
    context.say(text, undefined, html`<button type="button" class="btn soft small" @click=${copy}>${label}</button>`);
  async function copy(): Promise<void> {
    try {
      const { url } = await askServer('public-share-link', { kind: 'content', id });
      const reply = await request('copy-share-text', { url, title: '', includeTitle: false });
      if (reply.ok) tell(t('Beitragslink kopiert'));
      else context.say(tAny(reply.error || t('Bitte erneut versuchen.')), 'bad');
    } catch (error) {
      sayWhy(context, error);
    }
  }
  await context.navigate('detail', { type: 'layer', id: context.layer.layer.id, item: id });
  if (!changed) beginWith(context.boardScroll, 'posts', id);
  tell(t('Beitragslink kopieren'));
}
