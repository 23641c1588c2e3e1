// What is long and seldom read: a panel that its own heading folds away. Nothing in it is drawn before it opens.
//   folded({ key: 'history', title: 'Arbeitsgeschichte' }, () => html`…`)
//   html`<details><summary>…</summary><div>${whenOpen(() => rows())}</div></details>`     the same for any other fold
import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { type ChildPart, directive } from 'lit-html/directive.js';
import { icon } from '../../../../page/kit/icon.ts';

type Draw = () => unknown;

class WhenOpen extends AsyncDirective {
  #fold: HTMLDetailsElement | null = null;
  #draw: Draw = () => nothing;

  render(_draw: Draw) {
    return noChange;
  }
  override update({ parentNode }: ChildPart, [draw]: [Draw]) {
    this.#draw = draw;
    if (!this.#fold) {
      this.#fold = (parentNode as Element).closest('details');
      this.#fold?.addEventListener('toggle', ({ target }) => {
        if (target === this.#fold && this.#fold?.open) this.setValue(this.#draw());
      });
    }
    // While the fold is closed its content stays as it was: folds in it are still open when it opens again.
    return this.#fold?.open ? draw() : noChange;
  }
}
export const whenOpen = directive(WhenOpen);

export interface Folded {
  readonly key: string;
  readonly title: string;
  /** Small print beside the title. */
  readonly detail?: string;
}

export const folded = ({ key, title, detail }: Folded, draw: Draw): TemplateResult =>
  html`<section class="panel folded" data-detail-title=${title}><details data-state-key=${key}>
    <summary>${icon('shut', 's')}<h2>${title}</h2>${detail ? html`<small>${detail}</small>` : nothing}</summary>
    <div class="body">${whenOpen(draw)}</div></details></section>`;
