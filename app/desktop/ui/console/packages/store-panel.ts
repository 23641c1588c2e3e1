// One browser's store: what it has published, what is prepared for it, and what was handed in.
import { html, nothing, type TemplateResult } from 'lit-html';
import { bytes, toTheSecond } from '../../../../shared/console/formats.ts';
import { STORE_STATES, type StoreEntry, type SubmissionBaseline } from '../../../../shared/console/stores-actions.ts';
import { timeText } from '../../../../shared/formats.ts';
import { LANGUAGE_NAMES } from '../../../../shared/texts/language.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { facts, panel } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';
import { checksum, fileLink, protectedDownloadButton } from './package-file.ts';
import { resubmission } from './resubmission.ts';

const DAY = 86_400;
const UNCONFIRMED = 'Nicht bestätigt';

const note = (text: unknown) => (text ? html`<p class="note">${text}</p>` : nothing);
/** A moment as text. Some stores only tell the day, so no time is made up. */
const moment = (at: number) => (at % DAY === 0 ? timeText(at * 1000, 'date') : toTheSecond(at));
const proof = (holds: boolean, words: string, doubt: string) => (holds ? words : badge(doubt, 'blocked'));

function storeFacts(entry: StoreEntry): TemplateResult {
  const { state, publishedStoreVersion, downloadVersion, preparedVersion } = entry;
  const words = wordFor(STORE_STATES, state);
  return facts(
    [
      ['Im Store veröffentlicht', publishedStoreVersion || 'Noch nicht bestätigt'],
      ['Öffentlicher Produktdownload', downloadVersion || 'Kein eigenes Paket'],
      ['Für die Vorschau vorbereitet', preparedVersion || 'Noch nicht vorbereitet'],
      ['Storeverfahren', state === 'published' ? words : badge(words, 'attention')],
    ],
    ['Stand', 'Version / Status'],
    'one',
  );
}

function speech(given: NonNullable<StoreEntry['interface']>): TemplateResult {
  const { locales, localeSelection, wireProtocol, capabilityVersion, capabilities = [] } = given;
  const languages = locales.map((code) => wordFor(LANGUAGE_NAMES, code)).join(' · ');
  return html`<h3>Plugin-Sprachen & Schnittstelle</h3>${facts(
    [
      ['Oberfläche', languages || 'Noch nicht bestätigt'],
      [
        'Sprachwahl',
        localeSelection === 'browser-or-popup' ? 'Automatisch nach Browser · manuell im Plugin-Popup' : UNCONFIRMED,
      ],
      ['Wire-Protokoll', wireProtocol === 2 ? 'Version2 · bestehende Verbindung bleibt kompatibel' : UNCONFIRMED],
      ['Fähigkeitenversion', capabilityVersion || UNCONFIRMED],
    ],
    ['Eigenschaft', 'Vorbereiteter Stand'],
    'one',
  )}${note(capabilities.join(' · '))}${note(
    'Neue Berechtigungen oder neue Programmfunktionen können weiterhin ein geprüftes Store-Update benötigen. Die Schnittstelle lädt keinen entfernten Programmcode.',
  )}`;
}

const earlierMaterial = (assets: NonNullable<StoreEntry['assets']>) =>
  html`<h3>Frühere Einreichungsunterlagen</h3>${checksum(
    html`<p>${assets.imageCount} Store-Bilder · Logo, Größen, Texte und Datenschutzzuordnung · ${bytes(assets.bytes)}</p>
      <p>Dokumentierter App-Stand dieser früheren Unterlagen: ${assets.rendererVersion || 'nicht bestätigt'}</p>`,
    assets.sha256,
  )}`;

function handedIn({ known, version, submittedOn }: Partial<SubmissionBaseline> = {}): string {
  if (!known) return 'Unbekannt · keine spätere Einreichung aus einem vorbereiteten Paket abgeleitet.';
  const day = submittedOn && timeText(Date.parse(`${submittedOn}T12:00`), 'date');
  return [version, day, 'vom Inhaber anhand eines Belegs bestätigt'].filter(Boolean).join(' · ');
}

function links(page: Page, entry: StoreEntry): TemplateResult {
  const { package: prepared, assets, instructionsUrl, storeUrl, resubmission: packet } = entry;
  const store = fileLink(storeUrl, 'Store-Eintrag öffnen');
  if (!isOnWeb())
    return html`<div class="acts">${prepared ? protectedDownloadButton(page, 'stores') : nothing}${store}</div>`;
  return html`<div class="acts">
    ${fileLink(prepared?.verified ? prepared.url : undefined, 'Vorbereitetes Paket herunterladen', 'soft')}
    ${fileLink(assets?.verified ? assets.downloadUrl : undefined, 'Frühere Bilder und Unterlagen herunterladen')}
    ${fileLink(assets?.galleryUrl, 'Frühere Bilderübersicht ansehen')}
    ${fileLink(assets?.instructionsUrl, 'Frühere Einreichungsschritte')}
    ${fileLink(assets ? undefined : instructionsUrl, 'Einreichungsanleitung ansehen')}
    ${store}
    ${fileLink(packet?.verified ? packet.downloadUrl : undefined, 'Neueinreichung: Plugin, alle Bilder und Dokumente herunterladen')}
    ${fileLink(packet?.instructionsUrl, 'Neueinreichung: Anleitung und vier Sprachtexte')}
  </div>`;
}

/** The panel of one store. `editor` is there for readers who may confirm what was handed in. */
export function storePanel(page: Page, entry: StoreEntry, editor: TemplateResult | undefined): TemplateResult {
  const { id, name, platform, state, package: prepared, assets, resubmission: packet } = entry;
  const isBroken = [prepared, assets, packet].some((part) => part?.verified === false);
  return panel(
    { title: name, detail: platform, health: isBroken ? 'critical' : state === 'published' ? 'ok' : 'attention' },
    storeFacts(entry),
    note(entry.note),
    entry.checkedAt ? note(`Storestand geprüft: ${moment(entry.checkedAt)}`) : nothing,
    prepared
      ? checksum(
          html`<p>${bytes(prepared.bytes)} · ${proof(prepared.verified, 'Prüfsumme stimmt', 'Prüfsumme nicht bestätigt')}</p>`,
          prepared.sha256,
        )
      : nothing,
    entry.interface ? speech(entry.interface) : nothing,
    state === 'prepared'
      ? note(
          `Das Paket ist lokal vorbereitet. Der aktuelle Entwurfs- oder Prüfstatus im ${id === 'firefox' ? 'Firefox' : 'Google'}-Dashboard wurde nicht bestätigt.`,
        )
      : nothing,
    assets ? earlierMaterial(assets) : nothing,
    hasBaseline(entry)
      ? html`<h3>Letzte tatsächliche Einreichung</h3><p>${handedIn(entry.submissionBaseline)}</p>${note(
          'Veröffentlichtes Storeplugin, lokal vorbereitetes ZIP und Einreichungsbasis werden getrennt geführt.',
        )}${editor ?? nothing}`
      : nothing,
    packet ? resubmission(packet, entry) : nothing,
    links(page, entry),
  );
}

export const hasBaseline = ({ id, baselineRevision }: StoreEntry): boolean =>
  ['chromium', 'firefox'].includes(id) && baselineRevision !== undefined;
