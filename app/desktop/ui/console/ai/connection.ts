// The last test of the connection, and where the provider tells what it charged.
import { html, type TemplateResult } from 'lit-html';
import type { ConnectionProof } from '../../../../shared/console/ai-actions.ts';
import { AI_LINKS } from '../../../../shared/console/ai-links.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { note } from '../blocks/note.ts';
import { facts, panel } from '../blocks/panel.ts';
import { count, outside } from './words.ts';

function tested({ passed, httpStatus, at, model, durationMs = 0, tokens }: ConnectionProof): TemplateResult {
  const seconds = (durationMs / 1000).toLocaleString('de-DE', { maximumFractionDigits: 3 });
  return facts(
    [
      ['Prüfung', passed ? `Erfolgreich · HTTP ${httpStatus}` : 'Nicht erfolgreich bestätigt'],
      ['Geprüft am', toTheMinute(at)],
      ['Modell', model || NONE],
      ['Dauer', `${seconds} Sekunden`],
      [
        'Tokens dieses Tests',
        tokens
          ? `${count(tokens.input)} Eingabe + ${count(tokens.output)} Ausgabe = ${count(tokens.total)}`
          : 'Nicht erfasst',
      ],
    ],
    ['Letzter Verbindungsnachweis', 'Ergebnis'],
  );
}

export const connectionPanel = (proof: ConnectionProof | undefined): TemplateResult =>
  panel(
    {
      title: 'Verbindung & Kosten',
      detail: 'Genaue Messgrenzen',
      health: proof && !proof.passed ? 'attention' : undefined,
    },
    proof
      ? tested(proof)
      : html`<p>Noch kein gespeicherter Verbindungsnachweis. Ein Seitenaufruf hier löst keinen kostenpflichtigen Test aus.</p>`,
    note(
      'Gesamtkosten, OpenAI-Projektguthaben und die Zahl aller historischen API-Aufrufe werden derzeit nicht vollständig gemessen. Aus dem Tageslimit oder einzelnen Tokenwerten wird kein Betrag geschätzt.',
    ),
    html`<div class="acts">${outside(AI_LINKS.usage, 'API-Nutzung bei OpenAI')}${outside(AI_LINKS.limits, 'Projektgrenzen bei OpenAI')}</div>`,
  );
