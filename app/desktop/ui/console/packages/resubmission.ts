// What would go to a store next, and what it changes since the last time.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ResubmissionPacket, StoreEntry } from '../../../../shared/console/stores-actions.ts';
import { LANGUAGE_NAMES, LANGUAGES } from '../../../../shared/texts/language.ts';
import { fold } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';

const UNKNOWN =
  'Die letzte Einreichung ist unbekannt. Bitte die Basis anhand des Store-Dashboards bestätigen. Der Vergleich zum veröffentlichten 0.27.1-Paket liegt separat in den Unterlagen und ist kein erfundener Einreichungsverlauf.';
const MISSING =
  'Für die ausgewählte Version oder Prüfsumme fehlt ein passendes archiviertes Paket. Es wird kein unbestätigtes Änderungsdelta behauptet.';

function delta({ selectedDelta, deltaState }: ResubmissionPacket, store: string, version: string): TemplateResult {
  if (!selectedDelta) return html`<p class="note">${deltaState === 'baseline-unknown' ? UNKNOWN : MISSING}</p>`;
  const { baselineVersion, notes } = selectedDelta;
  return html`<p class="note">Vergleich ${baselineVersion} → ${version} · Basis vom Inhaber gemeldet.</p>
    ${LANGUAGES.map((language) =>
      fold(
        `store-notes:${store}:${language}`,
        LANGUAGE_NAMES[language],
        html`<textarea class="input" rows="5" readonly lang=${language} aria-label=${`Release Notes ${LANGUAGE_NAMES[language]}`}
          .defaultValue=${(notes[language] ?? []).join('\n')}></textarea>`,
      ),
    )}`;
}

export function resubmission(packet: ResubmissionPacket, { id, preparedVersion }: StoreEntry): TemplateResult {
  const { verified, metadata: { pluginVersion, images = [] } = {} } = packet;
  const version = pluginVersion || preparedVersion || 'unbekannt';
  return html`<h3>Neueinreichung · aktuelles Pluginpaket</h3>
    <p>${
      verified
        ? 'Paket und Unterlagen im aktuellen Arbeitsstand geprüft.'
        : html`<span class="badge blocked">Paket oder Unterlagen sind noch nicht vollständig bestätigt.</span>`
    }</p>
    <p class="note">Plugin ${version} · Texte und Hinweise in Deutsch, Englisch, Spanisch und Französisch.</p>
    ${fold(`store-changes:${id}`, 'Änderungen seit der bestätigten Einreichung', delta(packet, id, version))}
    ${fold(
      `store-images:${id}`,
      'Bildgrößen und enthaltene Unterlagen',
      images.length > 0
        ? table(
            ['Datei', 'Größe', 'Sprache / Typ'],
            images.map(({ file, width, height, language, kind }) => ({
              key: file,
              cells: [file, `${width} × ${height}`, `${language || 'alle'} · ${kind || 'Bild'}`],
            })),
          )
        : nothing,
    )}`;
}
