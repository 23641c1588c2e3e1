// Makes a file with the bookings of some days. It stays there while the page is open, whatever is loaded meanwhile.
import { html, nothing, type TemplateResult } from 'lit-html';
import { complaint } from '../../../../page/kit/sending.ts';
import type { BillingActions } from '../../../../shared/console/billing-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { failureWords } from '../blocks/attempt.ts';
import { pick } from '../blocks/fields.ts';
import type { Page } from '../page.ts';

type ExportRequest = BillingActions['admin-billing-export']['in'];

const SEGMENTS: Readonly<Record<ExportRequest['segment'], string>> = {
  all: 'Privat und Unternehmen',
  private: 'Nur private Mitgliedschaften',
  organizations: 'Nur Unternehmen',
};
const MARK = '\uFEFF';
/** The earliest day that can be chosen: whoever types the year with two digits gets one long ago. */
const EARLIEST = '2000-01-01';

interface MadeFile {
  readonly name: string;
  readonly address: string;
}

function fileOf({ content, csv, filename }: BillingActions['admin-billing-export']['out']): MadeFile {
  const text = content ?? csv;
  if (text === undefined) throw UserError.of('Der Server hat keine Exportdatei geliefert.');
  const marked = text.startsWith(MARK) ? text : MARK + text;
  return {
    name: (filename || 'Tivora-Buchungen.csv').replace(/[^A-Za-z0-9_.-]/g, '_'),
    address: URL.createObjectURL(new Blob([marked], { type: 'text/csv;charset=utf-8' })),
  };
}

export function createExport(page: Page): () => TemplateResult {
  const today = new Date().toISOString().slice(0, 10);
  let file: MadeFile | undefined;
  let failure = '';
  let busy = false;
  const release = () => file && URL.revokeObjectURL(file.address);
  page.signal.addEventListener('abort', release);

  async function make(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (busy) return;
    const form = event.currentTarget as HTMLFormElement;
    const data = new FormData(form);
    const [from, to] = [String(data.get('from')), String(data.get('to'))];
    // A day that doesn't exist has no value, and without one the file would have all bookings on that side.
    const wrong = form.querySelector<HTMLInputElement>('input:invalid');
    failure = wrong ? complaint(wrong) : from && to && from > to ? 'Das Enddatum muss nach dem Anfang liegen.' : '';
    if (failure) return page.redraw();
    busy = true;
    page.redraw();
    try {
      const segment = String(data.get('segment')) as ExportRequest['segment'];
      const made = fileOf(await page.ask('admin-billing-export', { format: 'csv', from, to, segment }));
      release();
      file = made;
      // Anyone who has left the page needs no file.
      if (page.signal.aborted) release();
    } catch (error) {
      failure = failureWords(error);
      if (!(error instanceof UserError)) page.failed(error);
    } finally {
      busy = false;
      page.redraw();
    }
  }

  const day = (name: 'from' | 'to', label: string, value: string) =>
    html`<label class="field"><span>${label}</span><input class="input" type="date" min=${EARLIEST} id="billing-export-${name}"
      name=${name} .defaultValue=${value}></label>`;
  const link = () =>
    // The file is named, since other days may be chosen above it by now.
    file
      ? html`<a class="link" href=${file.address} download=${file.name}>CSV herunterladen</a> <small class="muted">${file.name}</small>`
      : nothing;
  return () => html`<form class="export" novalidate @submit=${make}>
    ${day('from', 'Von (einschließlich)', `${today.slice(0, 8)}01`)}${day('to', 'Bis (einschließlich)', today)}
    ${pick({ name: 'segment', id: 'billing-export-segment', label: 'Bereich', options: SEGMENTS, value: 'all' })}
    <button class="btn soft" ?disabled=${busy}>CSV für Buchhaltung erstellen</button>
    <p role="status">${failure} ${link()}</p></form>`;
}
