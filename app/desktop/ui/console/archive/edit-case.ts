// Whether a deletion was right, and what becomes of its author's appeal.
import { html, nothing } from 'lit-html';
import {
  type ArchiveItem,
  CASE_NOTE_LENGTH,
  type ContentAppealState,
  type ReviewState,
} from '../../../../shared/console/archive-actions.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import type { Page } from '../page.ts';
import { APPEALS, appealOf, CONFLICT, REVIEWS, reviewOf } from './archive-words.ts';

const noteField = (name: string, label: string, value = '') =>
  html`<label class="field"><span>${label}</span><textarea class="input" name=${name} rows="3" maxlength=${CASE_NOTE_LENGTH}
    .defaultValue=${value}></textarea></label>`;

export const editCase = (page: Page, item: ArchiveItem, afterChange: () => Promise<unknown>): Edit => {
  const { id } = item;
  /** What the server has saved of the case: after a conflict, somebody else's state. */
  let { version, case: reviewed } = item;
  let overtaken = false;
  const standing = () =>
    [REVIEWS[reviewOf(reviewed)], APPEALS[appealOf(reviewed)], reviewed?.note, reviewed?.decision]
      .filter(Boolean)
      .join(' · ');
  return openEdit(page, {
    heading: 'Prüfung & Inhaltseinspruch bearbeiten',
    about: id,
    fields: () => html`${overtaken ? html`<p class="told">Inzwischen: ${standing()}</p>` : nothing}
      <div class="fields">
        ${pick({ name: 'status', label: 'Prüfstand', options: REVIEWS, value: reviewOf(reviewed) })}
        ${pick({ name: 'appeal', label: 'Einspruchsstand', options: APPEALS, value: appealOf(reviewed) })}</div>
      ${noteField('note', 'Interne Prüfnotiz', reviewed?.note)}${noteField('decision', 'Entscheidungsbegründung', reviewed?.decision)}`,
    send: 'Entscheidung speichern',
    async submit(data, requestId) {
      await page.ask('admin-archive-case-save', {
        id,
        version,
        requestId,
        status: String(data.get('status')) as ReviewState,
        appeal: String(data.get('appeal')) as ContentAppealState,
        note: String(data.get('note')),
        decision: String(data.get('decision')),
      });
      void afterChange();
    },
    conflict: CONFLICT,
    reload: {
      label: 'Aktuellen Stand laden',
      async run() {
        ({ version, case: reviewed } = (await page.ask('admin-archive-detail', { id })).item);
        overtaken = true;
        // Anyone who agrees with the new state only closes this dialogue, and finds the case behind it up to date.
        void afterChange();
        return true;
      },
    },
  });
};
