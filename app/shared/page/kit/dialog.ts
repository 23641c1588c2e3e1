// Dialogues: the page's own stand in its markup, others live for one question only.
import { html, render, type TemplateResult } from 'lit-html';
import { t } from '../../../desktop/ui/i18n/runtime.ts';
import { icon } from './icon.ts';

export interface OpenDialog {
  readonly element: HTMLDialogElement;
  /** Ends when the dialogue closes. */
  readonly signal: AbortSignal;
  redraw(): void;
  close(): void;
}

export interface DialogContent {
  /** Small capitals above the heading. */
  readonly above?: string;
  readonly heading: string;
  readonly className?: string;
  body(dialog: OpenDialog): TemplateResult;
}

export const closeButton = (close: () => void): TemplateResult =>
  html`<button type="button" class="btn icon x" title=${t('Schließen')} aria-label=${t('Schließen')} @click=${close}>
    ${icon('close')}
  </button>`;

/** Opens a dialogue that leaves the page when it closes. The focus goes back to where it was. */
export function openDialog({ above, heading, className = '', body }: DialogContent): OpenDialog {
  const element = document.createElement('dialog');
  element.className = `dialog ${className}`;
  element.setAttribute('aria-label', heading);
  const ended = new AbortController();
  const dialog: OpenDialog = {
    element,
    signal: ended.signal,
    close: () => element.close(),
    redraw() {
      const title = html`${above ? html`<span class="eyebrow">${above}</span>` : ''}
        <h2>${heading}</h2>`;
      render(html`<header>${title}</header>${body(dialog)}${closeButton(dialog.close)}`, element);
    },
  };
  element.addEventListener('close', () => {
    ended.abort();
    element.remove();
  });
  dialog.redraw();
  document.body.append(element);
  element.showModal();
  return dialog;
}
