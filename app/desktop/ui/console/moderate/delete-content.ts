// Takes something away for everybody: `deleteContent(page, item)`.
import { html, nothing } from 'lit-html';
import type { PublicItem } from '../../../../shared/moderation/moderation-actions.ts';
import type { PublicKind } from '../../../../shared/moderation/public-parts.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';
import { authorOf, beginning, headingOf } from './public-item.ts';

/** What is deleted along with the chosen thing. */
const ALONG: Readonly<Partial<Record<PublicKind, string>>> = {
  content: 'Zugehörige Kommentare und direkt gespeicherte Medien werden ebenfalls entfernt.',
  rating:
    'Alle Kriterien dieser Bewertung werden entfernt. Bei einer Webseitenbewertung wird auch die dazugehörige schriftliche Rezension entfernt.',
  chat: 'Die Nachricht wird aus Chat-Historie und aktivem Serverspeicher entfernt. Bereits geöffnete Chatansichten zeigen den neuen Stand nach erneutem Öffnen oder Neuladen.',
};

export function deleteContent(page: Page, item: PublicItem): Edit | undefined {
  const { kind, id, deletion } = item;
  if (!page.may('moderation-delete') || deletion?.ready === false) return undefined;
  return openEdit(page, {
    heading: 'Öffentlichen Inhalt endgültig löschen?',
    className: 'small',
    danger: true,
    fields: () => html`<h3 class="stand">${headingOf(item)}</h3>
      <p class="note">Verfasser: ${authorOf(item)}</p>${beginning(item.body)}
      <p class="note">Der ausgewählte Inhalt wird für alle entfernt. Diese Aktion wird protokolliert und lässt sich nicht rückgängig machen.</p>
      ${ALONG[kind] ? html`<p class="note">${ALONG[kind]}</p>` : nothing}`,
    send: 'Für alle löschen',
    async submit() {
      const { deleted } = await page.ask('moderation-delete', { kind, id });
      if (deleted !== true) throw UserError.of('Der Server hat die Löschung noch nicht bestätigt.');
      void page.refresh();
    },
  });
}
