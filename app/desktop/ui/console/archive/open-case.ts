// One deleted thing: what it was, its files, whether it went rightly, and the way back.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ArchiveItem } from '../../../../shared/console/archive-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { isLayerId } from '../../../../shared/server-ids.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { openReading, type Reading } from '../blocks/dialogs.ts';
import { facts } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { badge } from '../blocks/signs.ts';
import type { Page } from '../page.ts';
import {
  APPEALS,
  appealOf,
  CONFLICT,
  ERASED,
  isShown,
  isWaiting,
  personText,
  REVIEWS,
  reviewOf,
} from './archive-words.ts';
import { createMedia, type Media } from './case-media.ts';
import { editCase } from './edit-case.ts';
import { restoreCase } from './restore-case.ts';

const mayRestore = (page: Page, { kind, canRestore, currentStateSHA }: ArchiveItem): boolean =>
  kind !== 'chat' && page.may('admin-archive-restore') && canRestore === true && isLayerId(currentStateSHA);

const contextOf = ({ context }: ArchiveItem): string =>
  (typeof context === 'string' ? context : context?.label || context?.url) || 'Öffentlicher Kontext';

function caseDetails(page: Page, item: ArchiveItem, media: Media): TemplateResult {
  const { preview, case: reviewed, deletionState, deletedBy, deletedAt, reason, restoredAt, restoreReason } = item;
  const isPending = deletionState === 'pending';
  const appeal = APPEALS[appealOf(reviewed)];
  return html`<h3 class="stand">${preview?.title || 'Gesicherter öffentlicher Inhalt'}</h3>
    <div class="quoted"><p class="told">${preview?.body || 'Keine gesicherte Textvorschau vorhanden.'}</p>${
      preview?.bodyTruncated ? html`<p class="note">Die Textvorschau ist begrenzt.</p>` : nothing
    }<p class="note">Kontext: ${contextOf(item)}</p></div>
    <section class="part proven">${facts(
      [
        ['Verfasser', personText(item.author)],
        [isPending ? 'Entfernung angefragt durch' : 'Gelöscht durch', personText(deletedBy)],
        ['Entfernung', isPending ? 'Noch nicht bestätigt' : 'Bestätigt'],
        ['Gelöscht am', toTheMinute(deletedAt)],
        ['Löschgrund', reason || 'Kein Grund erfasst'],
        ['Prüfstand', REVIEWS[reviewOf(reviewed)]],
        ['Einspruch', isWaiting(reviewed) ? badge(appeal, 'attention') : appeal],
        ['Vorgang', item.id],
      ],
      ['Angabe', 'Gesicherter Stand'],
    )}</section>
    ${media.list(item)}
    ${reviewed?.note ? html`<p class="part told"><span><b>Interne Prüfnotiz:</b> ${reviewed.note}</span></p>` : nothing}
    ${reviewed?.decision ? html`<p class="part told"><span><b>Entscheidung:</b> ${reviewed.decision}</span></p>` : nothing}
    ${restoredAt ? html`<p class="note">Wiederherstellung bestätigt: ${toTheMinute(restoredAt)}</p>` : nothing}
    ${
      mayRestore(page, item)
        ? nothing
        : html`<p class="note">${restoreReason || 'Eine sichere Wiederherstellung ist für diesen Vorgang nicht bestätigt.'}</p>`
    }`;
}

export function openCase(page: Page, id: string): Reading {
  const media = createMedia(page, () => dialog);
  /** Loads the case after a change, and then the list. */
  const reloadCaseAndList = async () => {
    await dialog.reload();
    await page.refresh();
  };
  const dialog: Reading = openReading(page, {
    heading: 'Archivierten Inhalt prüfen',
    async load() {
      try {
        const { item } = await page.ask('admin-archive-detail', { id });
        if (!page.may('admin-archive-detail') || !isShown(page, item)) {
          throw UserError.of('Dieser Inhalt gehört nicht zum erlaubten öffentlichen Prüfarchiv.');
        }
        media.forget();
        return item;
      } catch (error) {
        if (!(error instanceof UserError) || error.status !== 409) throw error;
        throw UserError.of(`${error.message} ${CONFLICT}`, { status: 409 });
      }
    },
    body: (item) =>
      item.accountErased
        ? html`<h3 class="stand">${ERASED}</h3>
          <p>Archivinhalt und Medien wurden entfernt. Dieser inhaltfreie Prüfvermerk erlaubt keine Wiederherstellung.</p>
          <p class="note ids">Vorgang: ${item.id}</p>`
        : caseDetails(page, item, media),
    foot(item, { close, reload }) {
      const button = (words: string, work: (event: Event) => unknown, look = 'line') =>
        html`<button type="button" class="btn ${look}" @click=${work}>${words}</button>`;
      const mayEdit = !item.accountErased && page.may('admin-archive-case-save');
      return html`${
        !item.accountErased && mayRestore(page, item)
          ? button('Wiederherstellung prüfen', () => restoreCase(page, item, reloadCaseAndList), 'main')
          : nothing
      }${button('Status neu laden', press(page, reload))}${
        mayEdit ? button('Prüfung & Einspruch bearbeiten', () => editCase(page, item, reloadCaseAndList)) : nothing
      }${button('Schließen', close, 'quiet out')}`;
    },
  });
  return dialog;
}
