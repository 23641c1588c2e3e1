// Dialogues. Heading and buttons stand, what lies between them scrolls; what grows, grows downwards, so that no
// button moves away from under the pointer. The focus goes back to where it was.
//   const { close, redraw, signal } = openDialog({ heading, body: () => html`…`, foot: ({ close }) => html`…` })
// In the foot the main button comes first; the way out has the class `out`. For forms and questions: form.ts

import { html, nothing, type RootPart, render, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { leaveCursorAround } from './cursor.ts';
import { icon } from './icon.ts';
import { enterOnceIn, ignoreSecondClick } from './ignore-double-click.ts';
import { wayBack } from './keep-focus.ts';
import { giveTextCursorBack } from './text-cursor.ts';

/** Why the signal of a dialogue ended that none of its buttons closed, but Escape, say, or a click beside it. */
export const DISMISSED = 'dismissed';

export interface OpenDialog {
  readonly element: HTMLDialogElement;
  /** Ends when the dialogue closes. */
  readonly signal: AbortSignal;
  redraw(): void;
  close(): void;
  /** Closes the dialogue although nobody has left it: as with Escape, what was written in it isn't given up. */
  dismiss(): void;
}

export interface DialogContent {
  /** Small capitals above the heading. */
  readonly above?: string;
  readonly heading: string | (() => string);
  /** The dialogue's name for screen readers, where its heading is none. */
  readonly label?: string;
  /** Stands below the heading, and doesn't scroll. */
  intro?(): unknown;
  readonly className?: string;
  /** The id of a dialogue that the page's markup has. All others leave the page when they close. */
  readonly into?: string;
  body(dialog: OpenDialog): unknown;
  foot?(dialog: OpenDialog): unknown;
  /** Makes the dialogue a form. */
  readonly submit?: (event: SubmitEvent) => unknown;
  /** While this is true, the cross does nothing: it would promise to undo what is under way. */
  stays?(): boolean;
}

const closeButton = (close: () => void, stays = false): TemplateResult =>
  html`<button type="button" class="btn icon x" title=${t('Schließen')} aria-label=${t('Schließen')} ?disabled=${stays} @click=${close}>
    ${icon('close')}
  </button>`;

/** Brings an open dialogue in front: a message that came meanwhile may cover it, and its button ask for it. */
export function bringForward({ element }: OpenDialog): void {
  if (element.contains(document.activeElement)) return;
  element.close();
  element.showModal();
}

let opened = 0;

export function openDialog({
  above,
  heading,
  label,
  intro,
  className,
  into,
  body,
  foot,
  submit,
  stays,
}: DialogContent): OpenDialog {
  const existing = into ? document.getElementById(into) : null;
  const element = (existing ?? document.createElement('dialog')) as HTMLDialogElement;
  element.className = className ? `dialog ${className}` : 'dialog';
  const bodyId = `dialogue-${++opened}`;
  const ended = new AbortController();
  const { signal } = ended;
  // What was typed and not sent is gone with the earlier opening.
  if (existing) render(nothing, element);
  const dropSecondEnter = enterOnceIn(element, signal);
  const goBack = wayBack(element);
  let rootPart: RootPart | undefined;
  const end = (reason?: typeof DISMISSED) => {
    ended.abort(reason);
    ignoreSecondClick();
    dropSecondEnter();
    if (!existing) {
      element.remove();
      // Parts that follow the rest of the page would keep the dialogue in memory for ever.
      rootPart?.setConnected(false);
    }
    goBack();
    giveTextCursorBack();
  };
  const close = (reason?: typeof DISMISSED) => {
    if (signal.aborted) return;
    leaveCursorAround(() => element.close());
    end(reason);
  };
  const dialog: OpenDialog = {
    element,
    signal,
    close: () => close(),
    dismiss: () => close(DISMISSED),
    redraw() {
      if (signal.aborted) return;
      const title = typeof heading === 'string' ? heading : heading();
      element.ariaLabel = label ?? title;
      const middle = html`<div class="body" id=${bodyId}>${body(dialog)}</div>`;
      const content = html`${middle}${foot ? html`<footer>${foot(dialog)}</footer>` : nothing}`;
      rootPart = render(
        html`<header>${above ? html`<span class="eyebrow">${above}</span>` : nothing}<h2 tabindex="-1">${title}</h2>${intro?.() ?? nothing}</header>
          ${submit ? html`<form novalidate @submit=${submit}>${content}</form>` : html`<div class="rest">${content}</div>`}${closeButton(dialog.close, stays?.())}`,
        element,
      );
    },
  };
  // The event comes late: the page's own dialogue may be open again by now.
  element.addEventListener('close', () => element.open || end(DISMISSED), { signal });
  dialog.redraw();
  if (!existing) document.body.append(element);
  element.showModal();
  ignoreSecondClick();
  // The browser would give the focus to the middle as a whole, because that scrolls, or to the cross. A dialogue that
  // still has to load begins with its heading.
  const controls = [
    ...element.querySelectorAll<HTMLElement>('[autofocus], :is(.body, footer) :enabled, .body summary'),
  ];
  const usable = (control: HTMLElement) => control.checkVisibility();
  // Each control is asked in turn whether it can be seen: in a long list, every answer costs.
  const first = controls.find((control) => control.autofocus && usable(control)) ?? controls.find(usable);
  // Anyone who begins at a button below would hear nothing of what stands above it, such as what will be lost.
  if (first?.autofocus && first.closest('footer')) element.setAttribute('aria-describedby', bodyId);
  (first ?? element.querySelector('h2'))?.focus();
  return dialog;
}
