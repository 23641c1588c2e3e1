// Packages for Windows: the Control Room's own program, and the last published versions of the app.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  APP_DOWNLOADS,
  type AppVersionDownload,
  type DownloadsReport,
  PACKAGE_KINDS,
} from '../../../../shared/console/downloads-actions.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { note } from '../blocks/note.ts';
import { nothingHere, panel, row, sheet } from '../blocks/panel.ts';
import { isOnWeb } from '../host.ts';
import { type Open, type Page, view } from '../page.ts';
import { controlProgram } from './control-program.ts';
import { packageFile, protectedDownloadButton } from './package-file.ts';

const LABELS: Readonly<Record<string, string>> = {
  installer: 'Windows-Installer herunterladen',
  zip: 'ZIP herunterladen',
};
const PLACE = new RegExp(`^${APP_DOWNLOADS}\\d+\\.\\d+\\.\\d+/(${PACKAGE_KINDS.join('|')})$`);

function card({ version, current, health, publishedAt, issues = [], files }: AppVersionDownload): TemplateResult {
  const offered = Object.entries(files).filter(([kind, { url }]) => PLACE.exec(url)?.[1] === kind);
  return panel(
    {
      title: `Tivora ${version}`,
      detail: current ? 'Aktuelle veröffentlichte Version' : 'Frühere veröffentlichte Version',
      health: health ?? 'ok',
    },
    note(`Veröffentlicht: ${toTheSecond(publishedAt)}`),
    issues.map((issue) => html`<p class="status err">${issue}</p>`),
    offered.map(([kind, file], at) => packageFile(file, LABELS[kind] ?? '', current && at === 0)),
  );
}

function versions(page: Page, report: DownloadsReport): unknown {
  const { automatic, at, currentPublicationConfirmed, items, checksumSource = '' } = report;
  const isOpen = currentPublicationConfirmed === false;
  const intro = panel(
    {
      title: 'Downloads · letzte drei veröffentlichte App-Versionen',
      detail: 'Automatisch aus abgeschlossenen Veröffentlichungen',
      health: isOpen ? 'attention' : 'ok',
    },
    note(
      automatic || 'Hier erscheinen die letzten drei tatsächlich veröffentlichten App-Versionen.',
      'Installationsdatei und ZIP gehören jeweils zur angegebenen Version. Vorbereitete Arbeitsstände werden hier nicht als veröffentlichte Downloads angeboten.',
      `Zuletzt aktualisiert: ${toTheSecond(at)}`,
    ),
    isOpen
      ? html`<p>Der Abschlussnachweis der aktuellen Veröffentlichung fehlt noch. Bis dahin werden nur zuvor vollständig bestätigte Versionen angeboten.</p>`
      : nothing,
    isOnWeb()
      ? items.length > 0
        ? nothing
        : nothingHere(
            'In diesem Bestand ist noch kein vollständiger Nachweis einer veröffentlichten App-Version verfügbar.',
          )
      : protectedDownloadButton(page, 'downloads'),
  );
  if (!isOnWeb()) return intro;
  return html`${intro}${items.length > 0 ? row(...items.map(card)) : nothing}${panel(
    { title: 'Prüfung und automatische Aktualisierung' },
    note(
      checksumSource,
      'Nach einer erfolgreichen Veröffentlichung aktualisiert sich diese Liste automatisch. Die vorherigen Versionen bleiben über ihren festen Paketnachweis zugeordnet. Ein Download installiert oder setzt die App nicht automatisch zurück.',
    ),
  )}`;
}

export const open: Open = (page) =>
  view({
    load: () => page.ask('admin-downloads', {}),
    draw: (report: DownloadsReport) =>
      sheet(
        controlProgram(page, report.controlRoom),
        report.controlProgramOnly === true ? nothing : versions(page, report),
      ),
  });
