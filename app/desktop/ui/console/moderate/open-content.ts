// A single public thing with all that belongs to it, beside the list: `openContent(page, { kind, id })`.
import { html } from 'lit-html';
import type { PublicPage, PublicView } from '../../../../shared/moderation/moderation-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { openReading, type Reading } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';
import { contentInfo } from './public-item.ts';

export const openContent = (page: Page, wanted: { readonly kind: PublicView; readonly id: string }): Reading =>
  openReading(page, {
    heading: 'Öffentlichen Inhalt prüfen',
    loading: 'Details werden geladen …',
    async load() {
      const { items } = (await page.ask('moderation-list', { kind: wanted.kind, id: wanted.id })) as PublicPage;
      const [item] = items;
      if (!item) throw UserError.of('Dieser Inhalt ist nicht mehr öffentlich verfügbar.');
      return item;
    },
    body: (item) => html`${contentInfo(page, item)}<p class="note ids">Inhaltskennung: ${item.id}</p>`,
  });
