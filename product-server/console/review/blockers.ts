// What is wrong with the web pages, those that people see and the next ones, and what to do about it.
import type { BlockerRow } from '../../../app/shared/console/review-workspace.ts';
import { AREAS } from '../../publishing/changes.ts';
import type { Review } from '../../publishing/review.ts';

const damaged = ({ base }: Review): BlockerRow[] =>
  base?.wrong.length
    ? [
        {
          code: 'published-files',
          message: 'Veröffentlichte Dateien sind nicht mehr, wie sie veröffentlicht wurden.',
          detail: 'Sie fehlen auf dem Server oder wurden dort verändert.',
          action:
            'Mit der nächsten Veröffentlichung kommen alle Dateien neu. Dieser Stand wird kein Wiederherstellungspunkt.',
          severity: 'attention',
          files: base.wrong,
        },
      ]
    : [];

/** Areas that changed aren't among these rows: the page itself tells what is wrong there. */
const broken = ({ areas }: Review): BlockerRow[] =>
  areas
    .filter(({ items, faults }) => items.length === 0 && faults.length > 0)
    .map(({ id, faults }) => ({
      code: 'component-check',
      area: id,
      message: `${AREAS.find((area) => area.id === id)?.label} · technische Prüfung noch offen`,
      detail: faults.join(' · '),
      action: 'Den Arbeitsstand neu bauen.',
    }));

export const blockersOf = (review: Review): BlockerRow[] => [...damaged(review), ...broken(review)];
