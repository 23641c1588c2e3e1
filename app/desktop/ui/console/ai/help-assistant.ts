// The public help assistant: what it may use, what it knows, and how it is set up.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  HELP_BOUNDS,
  type HelpAssistantOverview,
  type HelpAssistantSettings,
  MODEL_LENGTH,
} from '../../../../shared/console/ai-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { orSay } from '../blocks/attempt.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { type FieldSpec, fields, valuesIn } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { facts, figure, panel } from '../blocks/panel.ts';
import type { Page } from '../page.ts';
import { count, high } from './words.ts';

const SERIAL = 'KI.0.26.68.0';

const flag = (label: string): FieldSpec => ({ label, type: 'boolean' });
const model = (label: string): FieldSpec => ({ label, type: 'text', max: MODEL_LENGTH });
const figureOf = (name: keyof typeof HELP_BOUNDS, label: string): FieldSpec => {
  const [min, max] = HELP_BOUNDS[name];
  return { label, type: 'number', min, max };
};

const FIELDS: Readonly<Record<keyof HelpAssistantSettings, FieldSpec>> = {
  enabled: flag('KI-Hilfe im Frontend anbieten'),
  walkthroughEnabled: flag('Neue Zugänge automatisch zur Einführung einladen'),
  model: model('Modellkennung für Antworten'),
  voiceEnabled: flag('Spracheingabe mit Mikrofon anbieten'),
  voiceModel: model('Modell zur Spracherkennung'),
  voiceDailySeconds: figureOf('voiceDailySeconds', 'Reservierbare Audiosekunden pro UTC-Tag'),
  voiceVisitorDailySeconds: figureOf('voiceVisitorDailySeconds', 'Audiosekunden je Browser/App und UTC-Tag'),
  voiceMonthlySeconds: figureOf('voiceMonthlySeconds', 'Audiosekunden im UTC-Monat'),
  maxDailyCalls: figureOf('maxDailyCalls', 'Höchstens Aufrufversuche pro UTC-Tag'),
  perVisitorDaily: figureOf('perVisitorDaily', 'Höchstens Aufrufversuche je Browser und UTC-Tag'),
  monthlyTokenLimit: figureOf('monthlyTokenLimit', 'Harte monatliche Tokenreserve'),
  maxOutputTokens: figureOf('maxOutputTokens', 'Höchstens Ausgabetokens pro Antwort'),
};

export function configureHelp(page: Page, { settings, revision }: HelpAssistantOverview): void {
  openEdit(page, {
    heading: 'Produkthilfe & Rundgänge einstellen',
    className: 'wide',
    fields: () =>
      html`${note(
        'Die Kennung folgt dem gemeinsamen Versionsformat. Antworten, Spracheingabe und Feedback haben eigene Projektschlüssel. Verwalte sie im Bereich API-Zugänge je Funktion. Lokale Kontingente bleiben getrennt; es wird kein Schlüssel aus der Codex-Anmeldung übernommen.',
      )}${fields(FIELDS, settings)}`,
    send: 'Einstellungen speichern',
    async submit(data) {
      const values = valuesIn(FIELDS, data);
      for (const name of ['model', 'voiceModel']) values[name] = String(values[name]).trim();
      const wanted = { ...(values as unknown as HelpAssistantSettings), ...(revision !== undefined && { revision }) };
      const saved = page.ask('admin-help-assistant-save', wanted);
      await orSay('Die Einstellung konnte nicht gespeichert werden.', saved);
      await page.refresh();
    },
    conflict: 'Schließe dafür diesen Dialog, und öffne ihn neu; nichts wurde überschrieben.',
  });
}

function voice({ settings, voicePublished }: HelpAssistantOverview): string {
  if (!settings.voiceEnabled) return 'Ausgeschaltet';
  return voicePublished
    ? 'Aktiv · bis zu 30 Sekunden je Aufnahme'
    : 'Im Arbeitsstand aktiviert · öffentliche Freigabe steht aus';
}

export function helpAssistantPanel(page: Page, overview: HelpAssistantOverview | undefined): unknown {
  if (!overview) return nothing;
  const { settings, usage, knowledge, voiceUsage, scope, deploymentNote, costNote } = overview;
  const serial = settings.serial || SERIAL;
  const isFine = settings.configured && settings.enabled && usage?.remaining > 0 && usage.monthlyTokensRemaining > 0;
  const missing = high('Eigener Schlüssel fehlt');
  const rows: readonly (readonly [string, unknown])[] = [
    ['Kennung', `${serial} · gemeinsames Versionsformat`],
    ['API-Zugang Antworten', settings.credentialSource || missing],
    ['API-Zugang Sprache', settings.voiceCredentialSource || missing],
    [
      'Zugangsmigration',
      settings.credentialMigrationRequired
        ? 'Alter gemeinsamer Zugang wird nicht mehr verwendet; eigenen Projektschlüssel eintragen'
        : 'Zweckgebundene Zugänge',
    ],
    ['Veröffentlichtes Produkt', overview.publicProductVersion || 'Nicht bestätigt'],
    ['Vorbereiteter Hilfestand', overview.preparedProductVersion || knowledge?.version || NONE],
    ['Spracheingabe', voice(overview)],
    ['Sprachmodell', settings.voiceModel || NONE],
    ['Reservierte Sprachsekunden heute', voiceUsage?.usedSeconds ?? 0],
    ['Sprachsekunden heute noch frei', voiceUsage?.remainingSeconds ?? 0],
    ['Sprachsekunden im Monat noch frei', voiceUsage?.monthlyRemainingSeconds ?? 0],
    ['Modell', settings.model || 'Nicht eingerichtet'],
    ['KI-Hilfe', settings.enabled ? 'Aktiviert' : 'Pausiert'],
    [
      'Rundgänge',
      settings.walkthroughEnabled ? 'Automatisch für neue Zugänge angeboten' : 'Automatisches Angebot ausgeschaltet',
    ],
    ['Wissensstand', knowledge?.version || NONE],
    ['Dokumentrevision', knowledge?.revision || NONE],
    ['Letzte Kontingentprüfung', toTheMinute(usage?.at)],
  ];
  const figures = {
    'Fragen heute': usage?.used,
    'Heute noch frei': usage?.remaining,
    'Tokenrest im Monat': usage?.monthlyTokensRemaining,
    Dokumentabschnitte: knowledge?.documents,
  };
  const settle: TemplateResult = html`<div class="acts"><button type="button" class="btn line small"
    @click=${() => configureHelp(page, overview)}>Produkthilfe &amp; Rundgänge einstellen</button></div>`;
  return html`<div class="worker">${panel(
    {
      title: `Tivora-KI · ${serial}`,
      detail: 'Eigener Frontend-Assistent · öffentliche Dokumentation',
      health: isFine ? 'ok' : 'attention',
    },
    html`<div class="tally">${Object.entries(figures).map(([label, value]) => figure({ label, value: count(value) }))}</div>`,
    facts(rows, ['Einstellung / Nachweis', 'Stand']),
    [scope, deploymentNote, costNote].filter(Boolean).map((text) => note(text)),
    page.may('admin-help-assistant-save') ? settle : nothing,
  )}</div>`;
}
