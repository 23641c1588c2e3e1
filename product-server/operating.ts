// Operating settings, how the service runs: one record for all of it, which owners change in the console, a group at a
// time. A new group is a row below: the code that does the thing reads `operatingOf(settings).now().values`, and
// `admin-feature-save` changes it.
import { boolean, type GenericSchema, literal, object } from 'valibot';
import { DISPLAY_BOUNDS } from '../app/shared/console/display-settings.ts';
import type { OperatingGroup, SettingsFieldSpec } from '../app/shared/console/operating-actions.ts';
import { whole } from './schemas.ts';
import type { Setting, Settings } from './settings.ts';

/** What the console's form shows of a field, what its value has to be like, and what it is before anybody sets one. */
interface Field<Value> extends SettingsFieldSpec {
  readonly schema: GenericSchema<Value>;
  readonly start: Value;
}

export interface Group {
  readonly title: string;
  readonly fields: Readonly<Record<string, Field<boolean> | Field<number>>>;
  /** Switches that go on only with the owner's password. */
  readonly guarded?: readonly string[];
  /** What is wrong with its values, where each alone is right. */
  wrong?(values: Readonly<Record<string, boolean | number>>): string | undefined;
  /** From when on a change counts, for the one who made it. */
  readonly applies: string;
}

const flag = (label: string, start: boolean): Field<boolean> => ({ label, type: 'boolean', schema: boolean(), start });
const figure = (
  label: string,
  unit: string,
  { least, most, usual }: Readonly<Record<'least' | 'most' | 'usual', number>>,
): Field<number> => ({ label, type: 'number', unit, min: least, max: most, schema: whole(least, most), start: usual });
/** A minute of the day in Berlin. */
const time = (label: string, start: number): Field<number> => ({
  label,
  type: 'number',
  display: 'time',
  schema: whole(0, 1439),
  start,
});

export const OPERATING_GROUPS = {
  control: {
    title: 'Anzeige der Verwaltung',
    fields: {
      pollMs: figure('Aktualisierungsabstand', 'Millisekunden', DISPLAY_BOUNDS.pollMs),
      requestTimeoutMs: figure('Längste Wartezeit einer Anfrage', 'Millisekunden', DISPLAY_BOUNDS.requestTimeoutMs),
    },
    applies: 'Der neue Stand gilt ab sofort.',
  },
  sessions: {
    title: 'Anmeldungen',
    fields: {
      sessionDays: figure('Anmeldedauer · 0 bis zur Abmeldung', 'Tage', { least: 0, most: 3650, usual: 0 }),
      sessionDevices: figure('Geräte je Konto · 0 ohne Grenze', 'Geräte', { least: 0, most: 100, usual: 0 }),
      // Browsers keep no cookie for longer.
      cookieDays: figure('Browser-Cookie', 'Tage', { least: 1, most: 400, usual: 400 }),
    },
    applies: 'Der neue Stand gilt ab der nächsten Anfrage oder Anmeldung.',
  },
  monitoring: {
    title: 'Dienstüberwachung',
    fields: {
      monitorSeconds: figure('Abstand der Messungen', 'Sekunden', { least: 30, most: 300, usual: 60 }),
      slowMs: figure('Langsam ab', 'Millisekunden', { least: 100, most: 10_000, usual: 3000 }),
    },
    applies: 'Der neue Stand gilt ab dem nächsten Monitorlauf.',
  },
  recovery: {
    title: 'Automatische Entstörung',
    fields: {
      // The server doesn't repair itself: this only says so.
      recoveryEnabled: {
        label: 'Entstörung',
        type: 'boolean',
        readOnly: true,
        schema: literal(false),
        start: false,
      },
    },
    guarded: ['recoveryEnabled'],
    applies: 'Hier ändert sich nichts.',
  },
  backup: {
    title: 'Systemsicherung',
    fields: {
      systemBackupAutomaticEnabled: flag('Automatische Systemsicherung', false),
      systemBackupIntervalHours: figure('Mindestabstand', 'Stunden', { least: 1, most: 720, usual: 24 }),
      systemBackupWindowStartMinute: time('Sicherungsfenster, Beginn', 0),
      systemBackupWindowEndMinute: time('Sicherungsfenster, Ende', 1439),
      systemBackupRetentionDays: figure('Geplante Mindestaufbewahrung', 'Tage', { least: 1, most: 3650, usual: 30 }),
      systemBackupWarningHours: figure('Warnalter', 'Stunden', { least: 1, most: 8760, usual: 48 }),
    },
    guarded: ['systemBackupAutomaticEnabled'],
    wrong: ({ systemBackupWindowStartMinute: start = 0, systemBackupWindowEndMinute: end = 0 }) =>
      start < end ? undefined : 'Das Ende des Sicherungsfensters muss nach dem Beginn liegen.',
    applies: 'Der neue Stand gilt ab sofort, auch für eine laufende Sicherung.',
  },
  releaseMail: {
    title: 'Versionsneuigkeiten per E-Mail',
    fields: {
      releaseMailEnabled: flag('Versionsneuigkeiten insgesamt versenden', false),
      releaseMailAppEnabled: flag('Neuigkeiten zur PC-App', false),
      releaseMailWebEnabled: flag('Neuigkeiten zur Web-App', false),
    },
    guarded: ['releaseMailEnabled', 'releaseMailAppEnabled', 'releaseMailWebEnabled'],
    applies:
      'Der neue Stand gilt ab der nächsten veröffentlichten Version. Zur Web-App gibt es noch keine solchen Mails.',
  },
} as const satisfies Readonly<Record<OperatingGroup, Group>>;

type AnyFields = (typeof OPERATING_GROUPS)[OperatingGroup]['fields'];
type Keys<Fields> = Fields extends unknown ? keyof Fields : never;
type ValueOf<Fields, Key> = Fields extends { readonly [Own in Key & string]: Field<infer Value> } ? Value : never;
export type Operating = { readonly [Key in Keys<AnyFields>]: ValueOf<AnyFields, Key> };

const FIELDS = Object.values<Group>(OPERATING_GROUPS).flatMap(({ fields }) => Object.entries(fields));
const SCHEMA = object(Object.fromEntries(FIELDS.map(([key, { schema }]) => [key, schema])));
const START = Object.fromEntries(FIELDS.map(([key, { start }]) => [key, start]));

export const operatingOf = (settings: Settings): Setting<Operating> =>
  settings.of('operating', SCHEMA, START) as unknown as Setting<Operating>;
