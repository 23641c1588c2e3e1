// Appeals by people whose access is blocked. Answering one and lifting the block are two things.
import { html, nothing } from 'lit-html';
import { type AccessAppeal, ANSWER_LENGTH, type AnsweredState } from '../../../../shared/console/appeals-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { blockNote } from '../accounts/block-note.ts';
import { restrict } from '../accounts/restrict.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import { panel } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { named, table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';

const ANSWERS: Readonly<Record<AnsweredState, string>> = {
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
  rejected: 'Abgelehnt',
};
const STATES: Readonly<Record<AccessAppeal['status'], string>> = { open: 'Offen', ...ANSWERS };

const rows = () => [...document.querySelectorAll<HTMLElement>('[data-dashboard-page="appeals"] tbody tr')];

/** Keeps the focus in its place when an answered appeal moves to the end: its reader goes on with the next one. */
function stayAt(id: string): () => void {
  const at = rows().findIndex((row) => row.dataset.dashboardKey === id);
  return () => {
    const here = document.activeElement?.closest('tr');
    if (here?.dataset.dashboardKey === id) rows()[at]?.querySelector('button')?.focus({ preventScroll: true });
  };
}

function answer(page: Page, { id, name, body, status, response, block, peer, revision }: AccessAppeal): void {
  const mayAnswer = page.may('admin-appeal-update');
  /** The appeal as somebody else has answered it since this was opened. */
  let newest: AccessAppeal | undefined;
  let lifted = false;
  const lift = () =>
    restrict(page, peer, name, {
      lifting: true,
      block,
      done() {
        lifted = true;
        edit.redraw();
      },
    });
  const edit = openEdit(page, {
    heading: `Einspruch · ${name}`,
    about: id,
    fields: () => html`${lifted ? nothing : blockNote(block)}<p class="quoted told">${body}</p>
      ${newest ? html`<p class="note told">Inzwischen „${STATES[newest.status]}“ · ${newest.response || 'ohne Antwort'}</p>` : ''}
      <label class="field"><span>Antwort · für die betroffene Person sichtbar</span>
        <textarea class="input" name="response" rows="5" maxlength=${ANSWER_LENGTH} ?readonly=${!mayAnswer} .defaultValue=${response ?? ''}></textarea></label>
      ${pick({ name: 'status', label: 'Bearbeitungsstand', options: ANSWERS, value: status === 'open' ? 'working' : status, disabled: !mayAnswer })}`,
    ...(mayAnswer && { send: 'Antwort speichern' }),
    async submit(data) {
      const state = String(data.get('status')) as AnsweredState;
      const answered = { id, response: String(data.get('response')), status: state };
      try {
        await page.ask('admin-appeal-update', { ...answered, revision: newest?.revision ?? revision });
      } catch (error) {
        if (error instanceof UserError && error.status === 409) {
          const { items } = await page.ask('admin-appeals', {});
          newest = items.find((item) => item.id === id) ?? newest;
        }
        throw error;
      }
      void page.refresh().then(stayAt(id));
    },
    conflict: 'Deine Antwort steht noch hier. Speicherst du noch einmal, ersetzt sie die andere.',
    more: () =>
      page.may('admin-restrict')
        ? html`<button type="button" class="btn line" aria-disabled=${lifted || nothing} @click=${lifted ? nothing : lift}
            >${lifted ? 'Sperre aufgehoben' : 'Sperre aufheben'}</button>`
        : '',
  });
}

export const open: Open = (page) =>
  view({
    load: () => page.ask('admin-appeals', {}),
    draw: ({ items }) => html`${panel(
      { title: 'Einsprüche', detail: 'Neueste zuerst · offene Einsprüche zuerst', look: 'repeats' },
      table(
        [named('Eingang'), 'Person / Kennung', 'Einspruch', 'Status', 'Aktion'],
        items.map((item) => ({
          key: item.id,
          cells: [
            toTheMinute(item.created),
            html`<b class="name">${item.name}</b>`,
            html`<p class="told appealed">${item.body}</p>`,
            badge(STATES[item.status] ?? item.status, item.status === 'open' ? 'attention' : ''),
            html`<button type="button" class="btn line small" @click=${() => answer(page, item)}>Bearbeiten</button>`,
          ],
        })),
        { look: 'list', empty: 'Noch keine Einsprüche.' },
      ),
    )}
    <div class="below"><p class="note">Ein erledigter Einspruch hebt eine Sperre nicht automatisch auf. Nutze dafür „Sperre aufheben“. Antworten erscheinen unter Konto → Sperre & Einspruch.</p></div>`,
  });
