// The dialogue that sets how far the owner's PC may go on its own.
import { html } from 'lit-html';
import { MIRROR_BUDGETS, type MirrorSettings, type MirrorValues } from '../../../../shared/console/mirror-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { type FieldSpecs, fields, valuesIn } from '../blocks/fields.ts';
import { ownerPassword } from '../blocks/owner-password.ts';
import type { Page } from '../page.ts';

const FIELDS: FieldSpecs = {
  enabled: { label: 'Automatische lokale Synchronisierung', type: 'boolean' },
  ...Object.fromEntries(Object.entries(MIRROR_BUDGETS).map(([name, spec]) => [name, { ...spec, type: 'number' }])),
};

export function editMirror(page: Page, settings: MirrorSettings): void {
  const { revision } = settings;
  const password = ownerPassword(['enabled'], settings, 'Zum erstmaligen Einschalten dein Inhaberpasswort');
  const dialog = openEdit(page, {
    heading: 'Lokale Sicherung · Automatik und Budgets',
    send: 'Einstellungen speichern',
    leave: 'Schließen',
    fields: () => html`${fields(FIELDS, settings)}${password.field()}
      <p class="note">Bei ausgeschaltetem PC wartet die lokale Synchronisierung. Der Server sichert unabhängig weiter. Langsame oder fehlgeschlagene Gesundheitsproben pausieren den Arbeiter; die Budgets ändern keine Serverrechte.</p>`,
    async submit(data) {
      // All values are numbers, but for the switch.
      const values = valuesIn(FIELDS, data) as unknown as MirrorValues;
      await page.ask('admin-backup-mirror-settings', { revision, values, ...password.typed(data) });
      await page.refresh();
    },
    conflict: 'Deine Eingaben bleiben sichtbar. Bitte den Dialog schließen und neu laden, bevor du erneut speicherst.',
  });
  password.watch(dialog);
}
