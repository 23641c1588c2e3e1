// Writing a comment. The form lies at the lower edge of the discussion, so that one can read while writing; what it
// answers stays in view.
import { html, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { type CursorWish, wishForCursor } from '../../../page/kit/cursor.ts';
import { createSending } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import { COMMENT_LENGTH, type LayerComment } from '../../../shared/layers/layer-contents.ts';
import { nameWithin } from '../faces/avatars.ts';
import { askServer } from '../ground/ask-server.ts';
import { committed, sentFrom } from '../ground/drafts.ts';
import { type KeptWords, keptWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';
import { moderatorBox, saysAsModerator } from '../moderation/moderator-box.ts';
import { onRights } from '../moderation/rights.ts';
import { whoWrote } from './comments.ts';
import type { Around } from './views.ts';

export interface CommentForm {
  /** The comment that is answered or changed. */
  readonly about: LayerComment | undefined;
  draw(): TemplateResult | '';
  settle(): void;
  write(about?: LayerComment, change?: boolean): void;
}

export interface Written {
  readonly id: string;
  readonly commentsOffset?: number;
}

export function createCommentForm(
  around: Around,
  content: string,
  done: (written: Written, wish?: CursorWish) => void,
): CommentForm {
  let open:
    | {
        readonly about: LayerComment | undefined;
        readonly change: boolean;
        readonly opener: Element | null;
        readonly requestId: string;
        readonly kept: KeptWords;
        /** The same as long as the same words go on, whomever they answer by now. */
        readonly words: object;
      }
    | undefined;
  let fresh = false;
  let written: Written | undefined;
  let sent: CursorWish | undefined;
  const element = () => document.querySelector<HTMLDialogElement>('.answer') as HTMLDialogElement;

  /** Once it is published, with the wish of the press that did it. */
  function close(wish = wishForCursor()): void {
    const opener = open?.opener;
    open = undefined;
    around.redraw();
    if (opener instanceof HTMLElement && opener.isConnected) wish.give(opener, { preventScroll: true });
  }

  const sending = createSending({
    element,
    redraw: around.redraw,
    gone: () => around.signal.aborted || !open,
    meanwhile: t('Bitte warten …'),
    async send(data) {
      sent = wishForCursor();
      const body = String(data.get('body'));
      if (!body.trim()) return { ok: false, error: t('Schreibe zuerst einen Text.') };
      const about = open?.about;
      // Until the answer is there, another discussion's form may stand in its place, or none.
      const form = element();
      if (open?.change && about) {
        await askServer('comment-edit', { id: about.id, body, asModerator: false, ...sentFrom(form) });
        written = { id: about.id };
      } else
        written = await sendOnce(`comment:${content}`, [about?.id, body], open?.requestId ?? newId(), (requestId) =>
          askServer('comment', {
            content,
            parent: about?.id ?? null,
            body,
            asModerator: saysAsModerator(data),
            requestId,
            ...sentFrom(form),
          }),
        );
      committed(form);
      return { ok: true };
    },
    done() {
      close(sent);
      if (written) done(written, sent);
    },
  });

  around.signal.addEventListener('abort', onRights(around.redraw), { once: true });

  /** Who only looks something up elsewhere finds their words again, and so does who pressed Escape. */
  function keepWords(): void {
    const field = element()?.querySelector('textarea');
    if (open && !sending.busy && field?.value.trim() && field.value !== field.defaultValue) open.kept.note(element());
  }
  around.signal.addEventListener('abort', keepWords, { once: true });

  const leave = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || sending.busy) return;
    event.stopPropagation();
    keepWords();
    close();
  };

  return {
    get about() {
      return open?.about;
    },
    draw() {
      if (!open) return '';
      const { about, change, kept } = open;
      const refused = ({ currentTarget }: Event) => kept.note(currentTarget as HTMLElement);
      const heading = change
        ? t('Kommentar bearbeiten')
        : about
          ? nameWithin((name) => t('Antwort an {name}', { name }), whoWrote(about), about.username ?? '')
          : t('Kommentar schreiben');
      return html`${keyed(
        open.words,
        html`<dialog class="answer" open data-editor data-of-page aria-labelledby="answer-heading"
          @keydown=${leave} @refused=${refused}>
          <form novalidate @submit=${sending.submit}>
            <h3 id="answer-heading" class="cut">${heading}</h3>
            <label class="field"><span>${t('Text · @Benutzername erwähnen')}</span>
              <textarea class="input" name="body" rows="4" dir="auto" required maxlength=${COMMENT_LENGTH} .defaultValue=${change ? (about?.body ?? '') : ''}></textarea></label>
            ${change ? '' : moderatorBox()}
            <div class="acts"><button class="btn main" aria-disabled=${sending.busy}>${t('Veröffentlichen')}</button>
              <button type="button" class="btn quiet out" ?disabled=${sending.busy} @click=${() => close()}>${t('Abbrechen')}</button></div>
            ${statusLine(sending.status)}
          </form></dialog>`,
      )}`;
    },
    settle() {
      if (!fresh) return;
      fresh = false;
      const field = element().querySelector('textarea') as HTMLTextAreaElement;
      if (field.value === field.defaultValue) open?.kept.bring(element());
      field.focus({ preventScroll: true });
      element().scrollIntoView({ block: 'nearest' });
      document.querySelector('.msg.at')?.scrollIntoView({ block: 'nearest' });
    },
    write(about, change = false) {
      const field = element()?.querySelector('textarea');
      const isSame = open && about?.id === open.about?.id && change === open.change;
      // What was typed to change one comment has no place at another.
      const stays = (open?.change || change) && field?.value !== field?.defaultValue;
      if (sending.busy || isSame || stays || !around.mayWrite()) return field?.focus();
      // Who answers another comment after all takes along what they have written.
      const words = open && !open.change && !change ? open.words : {};
      const kept = keptWords(change && about ? `comment-edit:${about.id}` : `comment:${content}`);
      open = { about, change, opener: document.activeElement, requestId: newId(), kept, words };
      if (field) field.ariaInvalid = null;
      fresh = true;
      sending.say('');
    },
  };
}
