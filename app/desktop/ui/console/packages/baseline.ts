// The owner's word on what they last handed in at a store. What they have begun to write stays as long as the console is
// open, whatever is drawn or opened meanwhile, and counts against the state in which they began.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { createSending, type Sending } from '../../../../page/kit/sending.ts';
import { statusLine } from '../../../../page/kit/status.ts';
import {
  BASELINE_LENGTHS,
  type BaselineStore,
  type StoreEntry,
  type SubmissionBaseline,
} from '../../../../shared/console/stores-actions.ts';
import { attempt } from '../blocks/attempt.ts';
import { fold } from '../blocks/panel.ts';
import type { Page } from '../page.ts';

interface Draft extends SubmissionBaseline {
  readonly revision: number;
}

const drafts = new Map<BaselineStore, Draft>();
const EMPTY: SubmissionBaseline = { known: false, version: '', submittedOn: '', evidence: '', packageSha256: '' };

/** Makes the form for one store. What it returns draws the form with the newest state that the server has sent. */
export function baselineEditor(page: Page, store: BaselineStore): (given: StoreEntry) => TemplateResult {
  let form: HTMLFormElement;
  let savedBaseline: Draft = { ...EMPTY, revision: 0 };

  /** Keeps what is being written. It is read from all fields: the form data would lack the locked ones. */
  function write({ currentTarget }: Event): void {
    form = currentTarget as HTMLFormElement;
    const value = (name: string) => (form.elements.namedItem(name) as HTMLInputElement).value;
    drafts.set(store, {
      known: (form.elements.namedItem('known') as HTMLInputElement).checked,
      version: value('version'),
      submittedOn: value('submittedOn'),
      evidence: value('evidence'),
      packageSha256: value('packageSha256'),
      revision: drafts.get(store)?.revision ?? savedBaseline.revision,
    });
    page.redraw();
  }

  async function save() {
    const { version, packageSha256, ...rest } = drafts.get(store) ?? savedBaseline;
    const fields = { store, ...rest, version: version.trim(), packageSha256: packageSha256.trim() };
    const answer = await attempt(page, form, () => page.ask('admin-store-baseline-save', fields), {
      conflict: 'Deine Eingaben bleiben stehen, bis du ihn lädst.',
    });
    if (answer) return { ...answer, error: answer.error || 'Der Nachweis konnte nicht gespeichert werden.' };
    drafts.delete(store);
    await page.refresh();
    sending.say('Einreichungsbasis gespeichert. Die externe Storefreigabe bleibt unverändert.');
    return undefined;
  }

  async function takeBack(): Promise<void> {
    drafts.delete(store);
    sending.say('');
    await page.refresh();
  }

  const sending: Sending = createSending({
    element: () => form,
    redraw: page.redraw,
    gone: () => page.signal.aborted,
    send: save,
    meanwhile: 'Nachweis wird gespeichert …',
  });

  function submit(event: SubmitEvent): Promise<void> {
    form = event.currentTarget as HTMLFormElement;
    return sending.submit(event);
  }

  return ({ submissionBaseline: reported = EMPTY, baselineRevision: revision = 0 }) => {
    savedBaseline = { ...reported, revision };
    const values = drafts.get(store) ?? savedBaseline;
    const id = (name: string) => `store-baseline-${name}-${store}`;
    const text = (name: keyof typeof BASELINE_LENGTHS, key: string, label: string, placeholder = '') =>
      html`<label class="field"><span>${label}</span><input class="input" id=${id(key)} name=${name} maxlength=${BASELINE_LENGTHS[name]}
        placeholder=${placeholder || nothing} ?disabled=${!values.known} .defaultValue=${reported[name]} .value=${live(values[name])}></label>`;
    return fold(
      `store-baseline:${store}`,
      'Letzte tatsächliche Einreichung bestätigen',
      html`<form class="stands" id=${id('form')} novalidate @input=${write} @submit=${submit}>
        <label class="check"><input type="checkbox" id=${id('known')} name="known" .defaultChecked=${reported.known}
          .checked=${live(values.known)}><span>Einreichung anhand meines Store-Dashboards bestätigt</span></label>
        <div class="fields">${text('version', 'version', 'Zuletzt eingereichte Plugin-Version', 'z. B. 0.27.1')}
          <label class="field"><span>Datum der tatsächlichen Einreichung</span><input class="input" type="date" id=${id('date')} name="submittedOn"
            ?disabled=${!values.known} .defaultValue=${reported.submittedOn} .value=${live(values.submittedOn)}></label>
          <label class="field all"><span>Beleg / Referenz aus dem Dashboard</span><textarea class="input" rows="3" id=${id('evidence')} name="evidence"
            maxlength=${BASELINE_LENGTHS.evidence} ?disabled=${!values.known} .defaultValue=${reported.evidence} .value=${live(values.evidence)}></textarea></label>
          <div class="all">${text('packageSha256', 'hash', 'Paket-SHA-256, falls bekannt')}</div></div>
        <p class="note">Diese persönliche Bestätigung ändert keine Storefreigabe und veröffentlicht nichts. Ein unbekannter Stand bleibt unbekannt.</p>
        <div class="acts"><button class="btn main small" aria-disabled=${sending.busy || nothing}>Einreichungsbasis speichern</button>${
          drafts.has(store)
            ? html`<button type="button" class="btn line small" @click=${takeBack}>Aktuellen Stand laden</button>`
            : nothing
        }</div>
        ${statusLine(sending.status)}
      </form>`,
    );
  };
}
