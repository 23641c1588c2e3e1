// Puts a deleted thing back. That is asked for only once: after any failure, only the case tells what holds.
import { html, nothing } from 'lit-html';
import { newId } from '../../../../page/new-id.ts';
import { beginningOf } from '../../../../shared/clean-text.ts';
import type { ArchiveItem } from '../../../../shared/console/archive-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';
import { CONFLICT } from './archive-words.ts';

/** How many letters of the text stand in place of a missing title. */
const BEGINNING = 160;
const ONCE = 'Es wird nichts automatisch wiederholt. Prüfe den aktuellen Vorgang.';

export function restoreCase(
  page: Page,
  { id, version, preview, currentStateSHA: expectedStateSHA }: ArchiveItem,
  afterChange: () => Promise<unknown>,
): Edit {
  const request = { id, version, requestId: newId(), expectedStateSHA };
  let state: 'asked' | 'failed' | 'restored' = 'asked';

  async function restore(): Promise<void> {
    await edit.run(async () => {
      try {
        const { restored } = await page.ask('admin-archive-restore', request);
        if (restored !== true) throw UserError.of('Wiederherstellung noch nicht bestätigt.');
        state = 'restored';
      } catch (error) {
        state = 'failed';
        const { message, status } = error instanceof UserError ? error : UserError.of('Bitte erneut versuchen.');
        throw UserError.of([message, status === 409 && CONFLICT, ONCE].filter(Boolean).join(' '));
      }
    });
    if (state !== 'restored') return;
    edit.close();
    await afterChange();
  }
  const check = () => {
    edit.close();
    void afterChange();
  };
  const edit: Edit = openEdit(page, {
    heading: 'Öffentlichen Inhalt wiederherstellen?',
    meanwhile: 'Der Server prüft den Inhalt …',
    fields: () => html`<h3 class="stand">${preview?.title || beginningOf(preview?.body ?? '', BEGINNING) || id}</h3>
      <p class="note">Der Server prüft erneut den Verfasser, den öffentlichen Kontext, alle Medien und den genauen Inhaltsstand. Eine Prüfung oder ein angenommener Einspruch allein stellt noch keinen Inhalt wieder her.</p>`,
    more: () =>
      html`${
        state === 'asked'
          ? html`<button type="button" class="btn main" @click=${restore}>Wiederherstellung bestätigen</button>`
          : nothing
      }<button type="button" class="btn line" @click=${check}>Nur Status prüfen</button>`,
  });
  return edit;
}
