// Opens a document to read: it runs nothing, and loads nothing from anywhere.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { LibraryActions } from '../../../../shared/console/library-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

const RULE =
  '<meta http-equiv="Content-Security-Policy" content="default-src \'none\'; style-src \'unsafe-inline\'; img-src data:">';

type Document = LibraryActions['admin-document']['out'];

function content({ name, mime }: Document, bytes: Uint8Array<ArrayBuffer>, address: string): TemplateResult {
  if (mime === 'application/pdf')
    return html`<a class="btn line" href=${address} download=${name}>PDF herunterladen</a>`;
  const text = new TextDecoder().decode(bytes);
  return mime === 'text/html'
    ? html`<iframe class="read-only" title=${name} sandbox="" referrerpolicy="no-referrer" srcdoc=${RULE + text}></iframe>`
    : html`<pre class="raw" tabindex="0">${text}</pre>`;
}

/** Opens a document in a dialogue; fails where there is nothing to read. */
export async function openDocument(page: Page, id: string): Promise<void> {
  const file = await page.ask('admin-document', { id });
  const bytes = Uint8Array.from(atob(file.content), (letter) => letter.charCodeAt(0));
  const address = URL.createObjectURL(new Blob([bytes], { type: file.mime }));
  const shown = content(file, bytes, address);
  const dialog = openEdit(page, {
    heading: file.name,
    className: 'wide',
    leave: 'Schließen',
    fields: () =>
      html`${file.tail ? html`<p class="note">Es werden die letzten 128 KiB des Protokolls gezeigt.</p>` : nothing}${shown}`,
  });
  dialog.signal.addEventListener('abort', () => URL.revokeObjectURL(address));
}
