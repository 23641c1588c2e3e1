// What operators are answered about the documents and files that the server keeps for them.
import { exactOptional, maxLength, object, pipe, string } from 'valibot';
import type { LIBRARY_ACTIONS, LibraryActions } from '../../../app/shared/console/library-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { offset } from '../../shapes.ts';
import type { Area } from '../console-answers.ts';

const text = exactOptional(pipe(string(), maxLength(200)));

export function libraryArea(_: Ground): Area<LibraryActions, typeof LIBRARY_ACTIONS> {
  return {
    answers: {
      'admin-library': {
        takes: object({ search: text, category: text, offset }),
        run: () => ({ summary: {}, items: [], more: false }),
      },
      'admin-document': {
        takes: object({ id: pipe(string(), maxLength(100)) }),
        run() {
          throw Refused.of('Dieses Dokument gibt es nicht mehr.', 404);
        },
      },
    },
  };
}
