// A post is out: its author sees it, and can hand on its link.
import { html } from 'lit-html';
import { t, tAny } from '../../../page/texts.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { beginWith } from './board-scroll.ts';
import type { Around } from './views.ts';

export async function confirmPublished(around: Around, id: string, changed: boolean): Promise<void> {
  const text = changed ? t('Änderungen gespeichert.') : t('Beitrag veröffentlicht.');
  const tell = (label: string) =>
    around.say(text, undefined, html`<button type="button" class="btn soft small" @click=${copy}>${label}</button>`);
  async function copy(): Promise<void> {
    try {
      const { url } = await askServer('public-share-link', { kind: 'content', id });
      const reply = await request('copy-share-text', { url, title: '', includeTitle: false });
      if (reply.ok) tell(t('Beitragslink kopiert'));
      else around.say(tAny(reply.error || t('Bitte erneut versuchen.')), 'bad');
    } catch (error) {
      sayWhy(around, error);
    }
  }
  await around.navigate('detail', { type: 'layer', id: around.layer.layer.id, item: id });
  if (!changed) beginWith(around.left, 'posts', id);
  tell(t('Beitragslink kopieren'));
}
