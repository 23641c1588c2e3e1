// A dialogue that sends something.
//   openForm({ heading, send: t('Speichern'), fields: () => html`<label class="field">…`,
//     submit: (data) => request('add-page', String(data.get('url'))) })
// While it sends, a second press does nothing, and nobody writes on in it. A refusal (`ok: false`) stays in the form,
// with its `error` below the buttons and its `field` marked; all else closes it. What was typed isn't lost to a click
// beside it. Once it is closed, a late refusal comes as a toast.
//   openConfirm({ heading, text, send: t('Löschen'), submit })   before something is deleted, left or blocked
import { html, nothing, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { type DialogContent, type OpenDialog, openDialog } from './dialog.ts';
import { type Answer, type Repeating, sendingIn } from './sending.ts';
import { statusLine } from './status.ts';

export interface OpenForm extends OpenDialog {
  /** The form sends, and has to stay: not any more once an attempt got no answer. */
  readonly holds: boolean;
  /** Says something below the buttons, until the next sending. */
  say(text: string, tone?: 'bad'): void;
}

export interface FormContent extends Omit<DialogContent, 'body' | 'foot' | 'submit'>, Repeating {
  /** The words of the main button. */
  readonly send: unknown;
  readonly danger?: boolean;
  fields(form: OpenForm): unknown;
  /** Buttons after the main one. */
  more?(form: OpenForm): unknown;
  /** Said while it sends. */
  readonly meanwhile?: string;
  /** Until this is true, there is nothing to send: the main button rests. */
  ready?(): boolean;
  submit(data: FormData, form: OpenForm): Promise<Answer>;
}

const entriesOf = (element: Element) => {
  const form = element.querySelector('form');
  return form ? JSON.stringify([...new FormData(form)].map(([name, value]) => [name, String(value)])) : '';
};

export function openForm(given: FormContent): OpenForm {
  const { send, danger, fields, more, meanwhile = '', repeats, ready = () => true, submit, ...content } = given;
  const sending = sendingIn(() => form, {
    send: (data) => submit(data, form),
    done: () => form.close(),
    meanwhile,
    repeats,
  });
  const asForm = (dialog: OpenDialog): OpenForm => ({
    ...dialog,
    say: sending.say,
    get holds() {
      return sending.holds;
    },
  });
  const form = asForm(
    openDialog({
      ...content,
      submit: (event) => (ready() ? sending.submit(event) : event.preventDefault()),
      body: (dialog) => fields(asForm(dialog)),
      foot: (
        dialog,
      ) => html`<button class="btn ${danger ? 'bad' : 'main'}" aria-disabled=${sending.busy || !ready() || nothing}>${send}</button>
        ${more?.(asForm(dialog))}${statusLine(sending.status)}`,
    }),
  );
  keepTyped(form);
  return form;
}

/** The way out in words, for `more`. It rests with the cross while the dialogue `stays`. */
export const cancel = ({ close }: Pick<OpenDialog, 'close'>, stays = false): TemplateResult =>
  html`<button type="button" class="btn quiet out" ?disabled=${stays} @click=${close}>${t('Abbrechen')}</button>`;

/**
 * Tells of something that was chosen and not typed, such as a picture, once it stands in the form as a hidden field.
 */
export const countAsTyped = ({ element }: Pick<OpenDialog, 'element'>): boolean =>
  element.dispatchEvent(new Event('input'));

/** A click beside the dialogue closes it only until something is typed. */
export function keepTyped({ element, signal }: OpenDialog): void {
  const untouched = entriesOf(element);
  const typed = () => {
    if (entriesOf(element) === untouched) delete element.dataset.explicitClose;
    else element.dataset.explicitClose = 'true';
  };
  element.addEventListener('input', typed, { signal });
  signal.addEventListener('abort', () => {
    delete element.dataset.explicitClose;
    element.ariaBusy = null;
  });
}

export interface Question extends Pick<FormContent, 'heading' | 'send' | 'submit' | 'repeats'> {
  readonly text: unknown;
}

/** The focus is on the way back: a key pressed too fast does no harm. */
export function openConfirm({ text, ...content }: Question): OpenForm {
  let form: OpenForm | undefined;
  const stays = () => form?.holds === true;
  form = openForm({
    ...content,
    stays,
    danger: true,
    className: 'question',
    fields: () => html`<p>${text}</p>`,
    more: ({ close }) =>
      html`<button type="button" class="btn quiet out" autofocus ?disabled=${stays()} @click=${close}>${t('Abbrechen')}</button>`,
  });
  return form;
}
