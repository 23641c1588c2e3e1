// A part of the change log as a file. It is made in memory, and saved by whoever asks for it.
import { html } from 'lit-html';
import {
  ACTIVITY_EXPORT,
  type ActivityActions,
  type ActivityFilters,
} from '../../../../shared/console/activity-actions.ts';
import { isCommunication, redacted } from '../../../../shared/console/redaction.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

const RIGHT = 'admin-activity-export';
/** Milliseconds until the file is given up: its download may only just begin when the dialogue closes. */
const RELEASED_AFTER = 1000;

type Reply = ActivityActions[typeof RIGHT]['out'];

function contentOf({ items, truncated, nextCursor }: Reply): string {
  const shown = items.map((item) => redacted(isCommunication(item.action) ? { ...item, before: {}, after: {} } : item));
  const file = { format: 'json', items: shown, truncated: truncated === true, nextCursor: nextCursor ?? null };
  return JSON.stringify(file, null, 2);
}

export async function offerExport(page: Page, filters: ActivityFilters): Promise<void> {
  if (!page.may(RIGHT)) return;
  const reply = await page.ask(RIGHT, { ...filters });
  if (page.signal.aborted || !page.may(RIGHT)) return;
  const { format, items, truncated } = reply;
  if (format !== 'json' || !Array.isArray(items) || items.length > ACTIVITY_EXPORT) {
    throw UserError.of('Der begrenzte Export wurde nicht bestätigt.');
  }
  const address = URL.createObjectURL(new Blob([contentOf(reply)], { type: 'application/json' }));
  const rest = truncated === true ? ' · weitere Einträge sind separat verfügbar.' : '.';
  const { signal } = openEdit(page, {
    heading: 'Protokollausschnitt exportieren',
    className: 'small',
    fields: () => html`<p>${items.length} freigegebene Einträge${rest}</p>`,
    more: () =>
      html`<a class="btn main" href=${address} download="Tivora-Aktivitaet.json">Geprüften JSON-Ausschnitt speichern</a>`,
    leave: 'Schließen',
  });
  signal.addEventListener('abort', () => setTimeout(() => URL.revokeObjectURL(address), RELEASED_AFTER));
}
