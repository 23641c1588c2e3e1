// What the server keeps for its operators: documents and logs to read, databases and backups to know of.
import { html } from 'lit-html';
import { bytes, number, toTheMinute } from '../../../../shared/console/formats.ts';
import { LIBRARY_STEP, type LibraryArea, type LibraryItem } from '../../../../shared/console/library-actions.ts';
import { filters } from '../blocks/filters.ts';
import { pager, placed } from '../blocks/pager.ts';
import { figure, nothingHere, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { named, num, table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';
import { openDocument } from './document.ts';

/** The filter outlives a visit of another page; the place in the list doesn't. */
const filter = { category: 'all', search: '', offset: 0 };

function area([label, { bytes: size, count, versions }]: [string, LibraryArea]) {
  const told = versions.length > 0 ? ` · ${number(versions.length)} Versionen: ${versions.join(', ')}` : '';
  return figure({ label, value: bytes(size), note: `${number(count)} ${count === 1 ? 'Datei' : 'Dateien'}${told}` });
}

const rows = (page: Page, items: readonly LibraryItem[]) =>
  table(
    [named('Datum'), 'Datei', 'Bereich', num('Größe'), 'Ansicht'],
    items.map(({ id, at, name, category, bytes: size, readable }) => ({
      key: id,
      cells: [
        toTheMinute(at),
        name,
        category,
        bytes(size),
        readable
          ? html`<button type="button" class="btn line small" aria-label=${`${name}: Öffnen`}
              @click=${press(page, () => openDocument(page, id))}>Öffnen</button>`
          : 'Inventar',
      ],
    })),
    { look: 'list dense' },
  );

export const open: Open = (page) => {
  filter.offset = 0;
  const change = (values: Partial<typeof filter>) => {
    Object.assign(filter, { offset: 0 }, values);
    return page.refresh();
  };
  return view({
    load: () => placed(filter.offset, page.ask('admin-library', { ...filter })),
    draw({ summary, items, more, offset }) {
      const areas = Object.fromEntries(Object.keys(summary).map((name) => [name, name]));
      return html`<div class="sheet"><div class="row areas">${Object.entries(summary).map(area)}</div></div>
        ${filters({
          choices: [
            {
              name: 'category',
              label: 'Bereich',
              options: { all: 'Alle Bereiche', ...areas },
              list: true,
              first: true,
            },
          ],
          search: { label: 'Dokumente suchen', placeholder: 'Dateiname oder Version', length: 200 },
          values: filter,
          // Another area is searched for the same words as before, whatever was typed since and not sent.
          change: ({ category = 'all', search = '' }) =>
            change(category === filter.category ? { search } : { category }),
        })}
        ${panel(
          { title: 'Dokumente & Speicher', detail: 'Chronologisch · neueste Datei zuerst' },
          items.length > 0 ? rows(page, items) : nothingHere('Keine passenden Dateien gefunden.'),
        )}
        ${pager(
          offset,
          more,
          LIBRARY_STEP,
          (next) => change({ offset: next }),
          'Datenbanken und vollständige Sicherungen sind hier als Inventar sichtbar. Eine Wiederherstellung erfolgt über den geschützten Serverzugang. Dokumente öffnen ohne aktive Skripte oder externe Ressourcen. Protokolle werden begrenzt gelesen.',
        )}`;
    },
  });
};
