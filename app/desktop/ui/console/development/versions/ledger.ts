// All versions with their changes, from the state that is being prepared to the first one.
import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../../page/kit/icon.ts';
import { counted } from '../../../../../shared/console/formats.ts';
import type { LedgerChange, LedgerRelease } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { ownOf } from '../../../../../shared/word-for.ts';
import { filters } from '../../blocks/filters.ts';
import { folded, whenOpen } from '../../blocks/folded.ts';
import { nothingHere } from '../../blocks/panel.ts';
import { areaLabel } from '../approval/areas.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { goToArea } from '../ground/jump.ts';
import { isPreview, tabLink, when } from '../ground/links.ts';
import { type FoundRelease, findReleases, type LedgerFilter } from './ledger-search.ts';

const STATES: Readonly<Record<string, string>> = {
  published: 'Historie bis zur veröffentlichten Basis',
  included: 'Im aktuellen Prüfstand zugeordnet',
};
const stateLabel = (state: string) => ownOf(STATES, state) ?? 'Zuordnung / Prüfung offen';
const healthOf = (state: string) => (state === 'open' ? 'attention' : 'ok');

const SEARCH = {
  label: 'Versionshistorie durchsuchen',
  placeholder: 'Version, Änderung oder Prüfbereich suchen',
  length: 200,
  live: true,
} as const;
const CHOICE = {
  name: 'filter',
  label: 'Versionshistorie nach Freigabestand filtern',
  list: true,
  options: {
    all: 'Alle Versionen',
    pending: 'Noch unveröffentlicht / offen',
    published: 'Historie bis zur veröffentlichten Basis',
  },
} as const;

function changeRow(
  { areas }: ReviewWorkspace['release'],
  page: DevelopmentPage,
  { version }: LedgerRelease,
  { id, text, sourceVersion, basisState, itemLinks = [], reviewRequired }: LedgerChange,
): TemplateResult {
  const go = (area: string, item: string) => () => {
    if (!goToArea(area, item, 'center'))
      page.say('Dieser Nachweis gehört zu einem unveränderten Bereich und benötigt kein neues Häkchen.');
  };
  return html`<li data-health=${healthOf(basisState)}><p>${text}</p><small>Quellversion ${sourceVersion || version || 'unbekannt'} · ${id}</small>
    <span class="state">${stateLabel(basisState)}</span>${
      itemLinks.length > 0
        ? html`<div class="acts">${itemLinks.map(
            ({ area, item, title, approved }) =>
              html`<button type="button" class="btn line small" @click=${go(area, item)}>${approved ? '✓' : '○'} ${areaLabel(
                areas.find((each) => each.id === area) ?? { id: area },
              )} · ${title}</button>`,
          )}</div>`
        : reviewRequired
          ? html`<p class="missing">Noch keinem konkreten Prüfpunkt zugeordnet.</p>`
          : nothing
    }</li>`;
}

function releaseRow(workspace: ReviewWorkspace, page: DevelopmentPage, found: FoundRelease): TemplateResult {
  const { release, changes = [] } = found;
  const isFound = found.changes !== undefined;
  const { id, version, title, basisState, date, at, sourceStatus, artifactLinks = [], open = [] } = release;
  const inside =
    () => html`<p class="note">${date || when(at)} · Ursprünglicher Stand: ${sourceStatus || 'Nicht gesondert bezeichnet'} ${artifactLinks
      .filter(({ path }) => isPreview(path))
      .map(({ path, label }) => tabLink(path, label || 'Historischen Arbeitsstand ansehen', 'quiet'))}</p>
    <ul>${repeat(
      changes,
      (change) => change.id,
      (change) => changeRow(workspace.release, page, release, change),
    )}</ul>${
      open.length > 0
        ? html`<h3>Im ursprünglichen Eintrag offen</h3>${open.map((note) => html`<p class="note">${note}</p>`)}`
        : nothing
    }`;
  // A release that isn't found is hidden, not taken away: shown again it costs nothing, and is as its reader left it.
  return html`<details class="fold version" data-state-key=${`version-${id}`} data-health=${healthOf(basisState)} ?hidden=${!isFound}>
    <summary>${icon('shut', 's')}<b>${version || 'Ohne Versionskennung'}</b><span class="cut">${title} · ${counted(changes.length, 'Änderung', 'Änderungen')}</span><small>${stateLabel(basisState)}</small></summary>
    <div class="inside">${whenOpen(() => (isFound ? inside() : noChange))}</div></details>`;
}

function content(workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { counts, missingIds = [], infrastructureNote } = workspace.versionHistory ?? { counts: {} };
  const { releases = 0, changes = 0, covered = 0, required = 0 } = counts;
  const choice = page.keep('ledger', () => ({ search: '', filter: 'all' as LedgerFilter }));
  const foundReleases = findReleases(workspace, choice.search, choice.filter);
  return html`<p class="note">Jede gespeicherte Änderungsposition bleibt mit ihrer Quellversion sichtbar. Frühere Veröffentlichungen sind lesbar; noch unveröffentlichte Änderungen verweisen auf ihre konkreten Prüfpunkte im aktuellen Arbeitsstand.</p>
    ${
      missingIds.length > 0
        ? html`<p class="missing">Veröffentlichung gesperrt: ${counted(missingIds.length, 'Änderungsposition', 'Änderungspositionen')} ohne Prüfpunkt.</p>`
        : nothing
    }${infrastructureNote ? html`<p class="note">${infrastructureNote}</p>` : nothing}
    ${filters({
      search: SEARCH,
      choices: [CHOICE],
      values: choice,
      note: `${[
        counted(releases, 'Versionsstand', 'Versionsstände'),
        counted(changes, 'Änderungsposition', 'Änderungspositionen'),
        `${covered} von ${counted(required, 'noch unveröffentlichten Position', 'noch unveröffentlichten Positionen')}`,
      ].join(' · ')} zugeordnet.`,
      change(values) {
        Object.assign(choice, values);
        page.redraw();
      },
    })}
    <div class="versions">${repeat(
      foundReleases,
      ({ release }) => release.id,
      (each) => releaseRow(workspace, page, each),
    )}${foundReleases.some(({ changes }) => changes) ? nothing : nothingHere('Keine Version passt zu deiner Suche.')}</div>`;
}

export const ledger = (workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult | typeof nothing =>
  workspace.versionHistory?.enabled === true
    ? folded(
        {
          key: 'versions',
          title: 'Alle Versionen · vollständige Änderungshistorie',
          detail: `${counted(workspace.versionHistory.counts.releases ?? 0, 'Version', 'Versionen')} · aufklappen`,
        },
        () => content(workspace, page),
      )
    : nothing;
