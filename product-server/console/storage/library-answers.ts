// What operators are answered about the documents and files that the server keeps for them.
import { exactOptional, maxLength, object, pipe, string } from 'valibot';
import {
  type LIBRARY_ACTIONS,
  LIBRARY_STEP,
  type LibraryActions,
} from '../../../app/shared/console/library-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { offset } from '../../schemas.ts';
import type { Area } from '../console-answers.ts';
import { createInventory } from './inventory.ts';
import { type LibraryEntry, libraryOf } from './library.ts';

const text = pipe(string(), maxLength(200));

const summaryOf = (items: readonly LibraryEntry[]): LibraryActions['admin-library']['out']['summary'] =>
  Object.fromEntries(
    [...Map.groupBy(items, ({ category }) => category)].map(([category, own]) => [
      category,
      { bytes: own.reduce((sum, { bytes }) => sum + bytes, 0), count: own.length, versions: [] },
    ]),
  );

export function libraryArea(ground: Ground): Area<LibraryActions, typeof LIBRARY_ACTIONS> {
  const inventory = createInventory(ground.backups.place);
  const find = async () => libraryOf(ground, (await inventory()).backups);
  const missingDocument = () => Refused.of('Dieses Dokument gibt es nicht mehr.', 404);
  return {
    answers: {
      'admin-library': {
        takes: object({ search: exactOptional(text), category: exactOptional(text), offset }),
        async run({ search = '', category = 'all', offset }) {
          const allItems = await find();
          const words = search.trim().toLocaleLowerCase('de');
          const matchingItems = allItems
            .filter((item) => category === 'all' || item.category === category)
            .filter(({ name }) => name.toLocaleLowerCase('de').includes(words));
          const end = offset + LIBRARY_STEP;
          return {
            summary: summaryOf(allItems),
            items: matchingItems.slice(offset, end).map(({ read: _, ...item }) => item),
            more: matchingItems.length > end,
          };
        },
      },
      'admin-document': {
        takes: object({ id: text }),
        async run({ id }) {
          const item = (await find()).find((each) => each.id === id);
          if (!item?.read) throw missingDocument();
          const document = await item.read().catch((error: NodeJS.ErrnoException) => {
            throw error.code === 'ENOENT' ? missingDocument() : error;
          });
          return { name: item.name, ...document };
        },
      },
    },
  };
}
