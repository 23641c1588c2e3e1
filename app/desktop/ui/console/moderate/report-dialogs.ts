// The dialogues in which operators decide about a report: where it stands, and whether the reported thing is deleted.
import { html, nothing } from 'lit-html';
import { number } from '../../../../shared/console/formats.ts';
import {
  NOTE_LENGTH,
  type ReportedContentItem,
  type ReportState,
  type ReportsActions,
} from '../../../../shared/console/reports-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { pick, tick } from '../blocks/fields.ts';
import type { Page } from '../page.ts';
import { reportedThing, STATES } from './report-words.ts';

export const editReport = (page: Page, item: ReportedContentItem): Edit => {
  const { source, id, version, status, details, staffNote = '', others } = item;
  const othersWaiting = others?.waiting ?? 0;
  return openEdit(page, {
    heading: 'Meldung bearbeiten',
    about: id,
    fields: () => html`${reportedThing(item)}
      <p class="told"><b>${item.categoryLabel || item.category}:</b> ${details || 'Keine zusätzliche Begründung.'}</p>
      <p class="note ids">Quelle: ${source} · Änderungsstand ${version}</p>
      ${pick({ name: 'status', label: 'Bearbeitungsstand', options: STATES, value: status })}
      <label class="field"><span>Interne Moderationsnotiz · keine persönlichen Geheimnisse</span>
        <textarea class="input" name="staffNote" rows="4" maxlength=${NOTE_LENGTH}
          .defaultValue=${staffNote}></textarea></label>
      ${
        othersWaiting > 0
          ? tick({
              name: 'others',
              label:
                othersWaiting === 1
                  ? 'Diesen Stand auch der anderen Meldung dazu geben, die noch wartet'
                  : `Diesen Stand auch den ${number(othersWaiting)} anderen Meldungen dazu geben, die noch warten`,
              note: 'Ihre Notizen bleiben. Was erst danach gemeldet wird, wartet weiter.',
            })
          : nothing
      }`,
    send: 'Bearbeitung speichern',
    async submit(data) {
      const typed = String(data.get('staffNote'));
      const chosen = String(data.get('status')) as ReportState;
      const forAll = others && data.has('others') && { others: others.seen };
      await page.ask('admin-content-report-update', {
        ...{ source, id, version, status: chosen, staffNote: typed },
        ...forAll,
      });
      void page.refresh();
    },
    conflict:
      'Deine Notiz bleibt erhalten. Schließe diesen Dialog und lade die Meldung erneut; Änderungen anderer Personen werden nicht überschrieben.',
  });
};

/** Whether the server offers this very deletion, and the reader may do it. */
export const mayDelete = (page: Page, { canDelete, deleteAction }: ReportedContentItem): boolean =>
  page.may('admin-content-report-delete') &&
  canDelete === true &&
  deleteAction?.action === 'admin-content-report-delete';

/**
 * Whether a medium belongs to a post: the server deletes the whole post, but the dialogue's title is only the medium's
 * name.
 */
const goesWithPost = ({ kind, publicTarget }: ReportedContentItem) =>
  kind === 'media' && publicTarget?.moderationKind === 'content';
const WITH_POST =
  'Dieses Medium gehört zu einem Beitrag im Second Layer. Gelöscht wird der ganze Beitrag: sein Text, alle seine Medien und alle Kommentare.';

const AGAIN = 'Eine erneute Bestätigung verwendet dieselbe Löschanfrage.';
const OWN_WORDS = [409, 428];

export function deleteReported(page: Page, item: ReportedContentItem): Edit | undefined {
  if (!mayDelete(page, item)) return undefined;
  const { source, id, version } = item;
  /** The request as it was first sent: each further press sends the very same. */
  let request: ReportsActions['admin-content-report-delete']['in'] | undefined;
  return openEdit(page, {
    heading: 'Gemeldeten Inhalt endgültig löschen?',
    about: id,
    danger: true,
    fields: () => html`${reportedThing(item)}
      <p class="note">Der ausgewählte Inhalt wird für alle entfernt. Alle dazugehörigen offenen Meldungen werden erledigt. Die Inhaltsvorschau und der Moderationsverlauf bleiben als Beleg erhalten. Diese Aktion wird protokolliert.</p>
      ${goesWithPost(item) ? html`<p>${WITH_POST}</p>` : nothing}
      <label class="field"><span>Interne Löschbegründung · optional</span>
        <textarea class="input" name="staffNote" rows="3" maxlength=${NOTE_LENGTH}
          ?readonly=${request !== undefined}></textarea></label>`,
    send: 'Inhalt für alle löschen',
    meanwhile: 'Löschung wird bestätigt …',
    async submit(data, requestId) {
      request ??= { source, id, version, staffNote: String(data.get('staffNote')), requestId };
      try {
        const { deleted } = await page.ask('admin-content-report-delete', request);
        if (deleted !== true) throw UserError.of('Der Server hat die Löschung noch nicht bestätigt.');
      } catch (error) {
        if (!(error instanceof UserError) || OWN_WORDS.includes(error.status ?? 0)) throw error;
        const { status, message } = error;
        throw UserError.of(`${message} ${AGAIN}`, status === undefined ? {} : { status });
      }
      void page.refresh();
    },
    conflict: 'Die Meldung hat sich geändert. Deine Notiz bleibt erhalten; lade den aktuellen Stand erneut.',
  });
}
