// "⚙" at what others have published, for anyone who may take it away; nobody else gets any of it.
//   moderatorButton('content', item, reload)
//   moderatorTextButton('comment', comment, reload)     for what has no title: its words say which it is
//   moderatorRatingsButton('content', id, title)     the stars that people gave it, one by one
import { html, nothing } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { directive } from 'lit-html/directive.js';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { RatedKind } from '../../../shared/layers/ratings.ts';
import type { ModerationKind } from '../../../shared/moderation/moderation-actions.ts';
import { openPublished } from '../ground/dialogues.ts';
import { openRemoval, type RemovableItem } from './remove-dialog.ts';
import { mayModerate, moderationRights, onRights } from './rights.ts';

interface ButtonParts {
  readonly kind: ModerationKind;
  readonly type: string | undefined;
  press(): void;
}

class ModeratorButton extends AsyncDirective {
  #wanted: ButtonParts | undefined;
  #stop = this.#follow();

  render(wanted: ButtonParts): unknown {
    this.#wanted = wanted;
    return this.#content();
  }
  override disconnected(): void {
    this.#stop();
  }
  override reconnected(): void {
    this.#stop = this.#follow();
    this.setValue(this.#content());
  }

  #follow() {
    return onRights(() => this.setValue(this.#content()));
  }
  #content(): unknown {
    const { kind, type, press } = this.#wanted ?? {};
    if (!kind || !mayModerate(kind, type)) return nothing;
    const action = kind === 'rating' ? t('Bewertungen verwalten') : t('Inhalt löschen');
    const words = t('Administration · {action}', { action });
    const click = (event: Event) => {
      event.stopPropagation();
      if (moderationRights().allowed) press?.();
    };
    return html`<button type="button" class="btn icon deeds tidy" title=${words} aria-label=${words} @click=${click}>${icon('gear', 's')}</button>`;
  }
}
const button = directive(ModeratorButton);

export const moderatorButton = (
  kind: ModerationKind,
  item: RemovableItem,
  done?: () => unknown,
  press: () => unknown = () => openRemoval(kind, item, done),
): unknown => button({ kind, type: item.type, press });

const EXCERPT = 160;

export const moderatorTextButton = (
  kind: ModerationKind,
  { id, body, username = '' }: { readonly id: string; readonly body: string; readonly username?: string },
  done: () => unknown,
): unknown => moderatorButton(kind, { id, title: body.slice(0, EXCERPT), username }, done);

export const moderatorRatingsButton = (kind: RatedKind, target: string, title: string): unknown =>
  moderatorButton('rating', { id: target }, undefined, () => openPublished({ targetKind: kind, target, title }));
