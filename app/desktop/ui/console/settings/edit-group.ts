// The dialogue that sets a group of how the service runs.
import { html, nothing } from 'lit-html';
import type { FeatureCenter, OperatingGroup, OperatingValues } from '../../../../shared/console/operating-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { fields, valuesIn } from '../blocks/fields.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import { ownerPassword } from '../blocks/owner-password.ts';
import type { Page } from '../page.ts';

const NOTES: Readonly<Partial<Record<OperatingGroup, string>>> = {
  recovery:
    'Automatische Entstörung hält die festen Sicherheitsgrenzen ein. Beim erneuten Aktivieren ist dein Inhaberpasswort nötig. Ausschalten benötigt keine zusätzliche Passworteingabe.',
  backup:
    'Der aktivierte Zeitplan startet vollständige Sicherungen selbstständig auf dem Server, auch ohne PC und KI. Wiederholungen sind begrenzt; ein laufender Auftrag wird nicht doppelt gestartet. Die Mindestaufbewahrung ist eine Planungsvorgabe. Es wird nichts automatisch gelöscht. Gemeinsame Blöcke bleiben erhalten, solange ein bestätigtes Manifest sie benötigt. Das Warnalter markiert eine alte oder noch fehlende bestätigte Systemsicherung.',
  sessions:
    'Die Anmeldedauer wird bei der nächsten authentifizierten Anfrage einer Sitzung geprüft; eine verkürzte Dauer kann diese dann beenden. Das Gerätelimit gilt ab der nächsten neuen Anmeldung. Die Browser-Cookie-Dauer wird bei der nächsten erfolgreichen Kontoanfrage erneuert. Der persönliche Authenticator im Control Room behält seine eigene Freigabedauer.',
  monitoring:
    'Änderungen werden ab dem nächsten Monitorlauf wirksam. Die Farbe zeigt den tatsächlichen Messwert und dessen Alter.',
};
const NOTE =
  'Der neue Aktualisierungsabstand wird in dieser Verwaltungsansicht übernommen. Es läuft höchstens eine Abfrage je Ansicht gleichzeitig.';
const HOURS =
  'Sicherungsfenster · Europe/Berlin einschließlich Sommer- und Winterzeit. Arbeitsvorgänge haben immer Vorrang. Außerhalb des Fensters bleiben bestätigte Zwischenstände erhalten.';
const HOURS_LOCKED =
  'Das gemeinsame Zeitfenster wird nach der passenden Produktbereitstellung einstellbar. Die übrigen Einstellungen bleiben bedienbar.';

/** Switches that let something happen by itself: switching one on needs the owner's password. */
const AUTOMATICS: Readonly<Partial<Record<OperatingGroup, string>>> = {
  recovery: 'recoveryEnabled',
  backup: 'systemBackupAutomaticEnabled',
};

function refuseHours({ systemBackupWindowStartMinute: start, systemBackupWindowEndMinute: end }: OperatingValues) {
  if (Number(start) >= Number(end)) {
    throw UserError.of('Das Ende des Sicherungsfensters muss nach dem Beginn liegen.');
  }
}

/** Opens the dialogue of a group. `saved` hears from when on the change counts, once the page shows it. */
export function editGroup(
  page: Page,
  { groups, settings, preview = false, backupPolicyCapability: { windowEditable, reason } }: FeatureCenter,
  group: OperatingGroup,
  saved: (applies: string) => void,
): Edit {
  const { title, fields: specs } = groups[group];
  const automatic = AUTOMATICS[group];
  const password = ownerPassword(
    automatic === undefined ? [] : [automatic],
    settings,
    'Inhaberpasswort · nur zum Aktivieren der Automatik',
  );
  const hours = () =>
    html`<p class="note">${HOURS}</p>${windowEditable ? nothing : html`<p class="note">${reason || HOURS_LOCKED}</p>`}`;
  const dialog = openEdit(page, {
    heading: title,
    send: preview ? 'Nur Vorschau · Speichern gesperrt' : 'Speichern',
    ready: () => !preview,
    fields: () =>
      html`<p class="note">${NOTES[group] ?? NOTE}</p>${group === 'backup' ? hours() : nothing}${fields(specs, settings)}${
        automatic === undefined ? nothing : password.field()
      }`,
    async submit(data) {
      const { revision } = settings;
      // All settings of the group are sent, also the locked ones. None of them is a text.
      const kept = Object.keys(specs).map((key) => [key, settings[key]]);
      const values = { ...Object.fromEntries(kept), ...valuesIn(specs, data) } as OperatingValues;
      if (group === 'backup') refuseHours(values);
      const reply = await page.ask('admin-feature-save', { group, revision, values, ...password.typed(data) });
      // The console's own pace may be among the changed settings.
      window.dispatchEvent(new CustomEvent('tivora-control-settings', { detail: reply.settings }));
      await page.refresh();
      saved(reply.applies);
    },
    conflict: 'Deine noch offenen Eingaben werden nicht überschrieben.',
    reload: withOwnChoices(async () => {
      const newest = await page.ask('admin-feature-center', {});
      return () => editGroup(page, newest, group, saved);
    }),
  });
  password.watch(dialog);
  return dialog;
}
