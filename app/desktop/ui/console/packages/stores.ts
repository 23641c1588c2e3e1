// The extension in the browsers' stores: what is published there, what is prepared, and what the owner handed in.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { BASELINE_STORES, type StoreEntry, type StoresReport } from '../../../../shared/console/stores-actions.ts';
import { fold, panel, row, sheet } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import { type Open, view } from '../page.ts';
import { baselineEditor } from './baseline.ts';
import { hasBaseline, storePanel } from './store-panel.ts';

const history = (changes: StoresReport['baselineHistory']) =>
  changes.length === 0
    ? []
    : [
        panel(
          { title: 'Nachweise zur Einreichungsbasis' },
          fold(
            'store-baselines',
            `Letzte ${changes.length} Änderungen an der bestätigten Basis anzeigen`,
            table(
              ['Zeit', 'Store', 'Bestätigte Basis', 'Quelle'],
              changes.map(({ at, store, known, version }, place) => ({
                key: changes.length - place,
                cells: [toTheSecond(at), store, known ? version : 'Unbekannt', 'Inhaberbeleg · keine externe Freigabe'],
              })),
            ),
          ),
        ),
      ];

export const open: Open = (page) => {
  const editors = new Map(BASELINE_STORES.map((store) => [store as string, baselineEditor(page, store)]));
  const editorOf = (entry: StoreEntry) =>
    hasBaseline(entry) && page.may('admin-store-baseline-save') ? editors.get(entry.id)?.(entry) : undefined;
  return view({
    load: () => page.ask('admin-stores', {}),
    draw: ({ at, automaticUpdates, stores, baselineHistory }: StoresReport) =>
      html`${panel(
        {
          title: 'Store-Pakete & Veröffentlichungen',
          detail: 'Produktdownload und Storefreigabe bleiben getrennt',
          look: 'intro',
        },
        html`<p class="note">Hier stehen vorbereitete Pakete, ihre Prüfsummen und die tatsächlich bestätigten Storestände. Eine Paketprüfung reicht noch nicht als externe Storefreigabe. ${automaticUpdates} Zuletzt abgerufen: ${toTheSecond(at)}</p>`,
      )}${sheet(
        stores.length > 0
          ? row(
              repeat(
                stores,
                ({ id }) => id,
                (entry) => storePanel(page, entry, editorOf(entry)),
              ),
            )
          : nothing,
        row(
          ...history(baselineHistory),
          panel(
            { title: 'Weitere Stores ergänzen' },
            html`<p class="note">Zusätzliche Stores werden hier getrennt mit Paket, Zielplattform, Prüfstand und Einreichungsstatus aufgenommen. Noch nicht eingerichtete Plattformen erscheinen ausdrücklich als offen.</p>`,
          ),
        ),
      )}`,
  });
};
