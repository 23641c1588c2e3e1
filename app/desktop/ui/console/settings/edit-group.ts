// The dialogue that sets a group of how the service runs.
import { html } from 'lit-html';
import type { FeatureCenter, OperatingGroup, OperatingValues } from '../../../../shared/console/operating-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { fields, valuesIn } from '../blocks/fields.ts';
import type { Page } from '../page.ts';

const NOTES: Readonly<Partial<Record<OperatingGroup, string>>> = {
  sessions:
    'Die Anmeldedauer wird bei der nächsten authentifizierten Anfrage einer Sitzung geprüft; eine verkürzte Dauer kann diese dann beenden. Das Gerätelimit gilt ab der nächsten neuen Anmeldung. Die Browser-Cookie-Dauer wird bei der nächsten erfolgreichen Kontoanfrage erneuert. Der persönliche Authenticator im Control Room behält seine eigene Freigabedauer.',
  monitoring:
    'Änderungen werden ab dem nächsten Monitorlauf wirksam. Die Farbe zeigt den tatsächlichen Messwert und dessen Alter.',
};
const NOTE =
  'Der neue Aktualisierungsabstand wird in dieser Verwaltungsansicht übernommen. Es läuft höchstens eine Abfrage je Ansicht gleichzeitig.';

/** `saved` hears from when on the change counts, once the page shows it. */
export function editGroup(
  page: Page,
  { groups, settings }: FeatureCenter,
  group: OperatingGroup,
  saved: (applies: string) => void,
): void {
  const { title, fields: specs } = groups[group];
  openEdit(page, {
    heading: title,
    send: 'Speichern',
    fields: () => html`<p class="note">${NOTES[group] ?? NOTE}</p>${fields(specs, settings)}`,
    async submit(data) {
      const { revision } = settings;
      // No text is among them.
      const values = valuesIn(specs, data) as OperatingValues;
      const reply = await page.ask('admin-feature-save', { group, revision, values });
      // The console's own pace is among them.
      window.dispatchEvent(new CustomEvent('tivora-control-settings', { detail: reply.settings }));
      await page.refresh();
      saved(reply.applies);
    },
    conflict: 'Deine noch offenen Eingaben werden nicht überschrieben.',
    reload: {
      label: 'Aktuellen Stand laden',
      async run({ close }) {
        if (await page.refresh()) close();
      },
    },
  });
}
