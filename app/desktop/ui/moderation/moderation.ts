// What scripts outside this app find as `TivoraModeration`.
import { render } from 'lit-html';
import type { RatedKind } from '../../../shared/layers/ratings.ts';
import type { ModerationKind } from '../../../shared/moderation/moderation-actions.ts';
import { openPublished } from '../ground/dialogues.ts';
import { openReport } from '../sharing/report-form.ts';
import { openControlRoom } from './control-room.ts';
import { moderatorButton, moderatorRatingsButton } from './moderator-button.ts';
import type { RemovableItem } from './remove-dialog.ts';
import { followRights, moderationRights } from './rights.ts';

/** Two calls give one button. */
function add(box: HTMLElement, button: unknown): void {
  if ([...box.children].some((child) => child.matches('.tidy-place, .tidy'))) return;
  const place = document.createElement('span');
  place.className = 'tidy-place';
  render(button, place);
  box.append(place);
}

export function openModeration() {
  followRights();
  return {
    get allowed() {
      return moderationRights().allowed;
    },
    get role() {
      return moderationRights().role;
    },
    get administration() {
      return moderationRights().administration;
    },
    open: () => openControlRoom(),
    content: openPublished,
    report: openReport,
    decorate: (
      box: HTMLElement,
      item: RemovableItem,
      kind: ModerationKind,
      done?: () => unknown,
      action?: () => unknown,
    ) => add(box, moderatorButton(kind, item, done, action)),
    ratings: (box: HTMLElement, kind: RatedKind, target: string, title: string) =>
      add(box, moderatorRatingsButton(kind, target, title)),
  };
}
