// A dialogue that sends something.
//   openForm({ heading, send: t('Speichern'), fields: () => html`<label class="field">…`,
//     submit: (data) => request('add-page', String(data.get('url'))) })
// While it sends, a second press does nothing. A refusal (`ok: false`) stays in the form, with its `error` below the
// buttons and its `field` marked; all else closes it. What was typed isn't lost to a click beside it. Once it is
// closed, a late refusal comes as a toast.
//   openConfirm({ heading, text, send: t('Löschen'), submit })   before something is deleted, left or blocked
import { html, nothing } from 'lit-html';
import { t, tAny } from '../../../desktop/ui/i18n/runtime.ts';
import { type DialogContent, type OpenDialog, openDialog } from './dialog.ts';
import { statusLine } from './status.ts';
import { toast } from './toast.ts';

export interface OpenForm extends OpenDialog {
  /** Below the buttons, until the next sending. */
  say(text: string, tone?: 'bad'): void;
}

type Answer =
  { readonly ok: boolean; readonly error?: string | undefined; readonly field?: string | undefined } | undefined;

export interface FormContent extends Omit<DialogContent, 'body' | 'foot' | 'submit'> {
  /** The main button. */
  readonly send: unknown;
  readonly danger?: boolean;
  fields(form: OpenForm): unknown;
  /** Buttons after the main one. */
  more?(form: OpenForm): unknown;
  submit(data: FormData, form: OpenForm): Promise<Answer>;
}

/** What one writes into. */
const TYPED = ':is(input, textarea):enabled:not([type=checkbox], [type=radio])';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const fieldsOf = (element: Element) => [...element.querySelectorAll<Field>('input, textarea, select')];
const entriesOf = (element: Element) => {
  const form = element.querySelector('form');
  return form ? JSON.stringify([...new FormData(form)].map(([name, value]) => [name, String(value)])) : '';
};

/** The field that needs the user: in sight, with the focus, and marked until it changes. */
function mark(field: Field | undefined): void {
  if (!field) return;
  const fold = field.closest('details');
  if (fold) fold.open = true;
  field.ariaInvalid = 'true';
  field.focus();
  field.addEventListener('input', () => (field.ariaInvalid = null), { once: true });
}

function complaint(field: Field): string {
  const name = field.labels?.[0]?.querySelector('span')?.textContent?.trim() ?? field.ariaLabel ?? '';
  return field.validity.valueMissing
    ? t('Bitte ausfüllen: {field}', { field: name })
    : t('Bitte prüfen: {field}', { field: name });
}

export function openForm({ send, danger, fields, more, submit, ...content }: FormContent): OpenForm {
  let said: { readonly text: string; readonly tone?: 'bad' | undefined } = { text: '' };
  let busy = false;
  const say = (text: string, tone?: 'bad') => {
    said = { text, tone };
    form.redraw();
  };

  async function sending(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (busy) return;
    const { element } = form;
    const wrong = fieldsOf(element).find((field) => !field.checkValidity());
    if (wrong) {
      say(complaint(wrong), 'bad');
      return mark(wrong);
    }
    busy = true;
    element.ariaBusy = 'true';
    say('');
    const data = new FormData(event.target as HTMLFormElement);
    const answer = await submit(data, form).catch((error: Error): Answer => ({ ok: false, error: error.message }));
    busy = false;
    if (!form.signal.aborted) element.ariaBusy = null;
    if (!answer || answer.ok) return form.close();
    const error = tAny(answer.error || t('Bitte erneut versuchen.'));
    if (form.signal.aborted) return toast(error, { tone: 'bad' });
    say(error, 'bad');
    element.querySelector('footer > .status')?.scrollIntoView({ block: 'nearest' });
    const texts = fieldsOf(element).filter((field) => field.matches(TYPED));
    mark(answer.field ? texts.find(({ name }) => name === answer.field) : texts.length === 1 ? texts[0] : undefined);
  }

  const asForm = (dialog: OpenDialog): OpenForm => ({ ...dialog, say });
  const form = asForm(
    openDialog({
      ...content,
      submit: sending,
      body: (dialog) => fields(asForm(dialog)),
      foot: (
        dialog,
      ) => html`<button class="btn ${danger ? 'bad' : 'main'}" aria-disabled=${busy || nothing}>${send}</button>
        ${more?.(asForm(dialog))}${statusLine(said)}`,
    }),
  );
  const untouched = entriesOf(form.element);
  const typed = () => {
    if (entriesOf(form.element) === untouched) delete form.element.dataset.explicitClose;
    else form.element.dataset.explicitClose = 'true';
  };
  form.element.addEventListener('input', typed, { signal: form.signal });
  form.signal.addEventListener('abort', () => {
    delete form.element.dataset.explicitClose;
    form.element.ariaBusy = null;
  });
  return form;
}

export interface Question extends Pick<FormContent, 'heading' | 'send' | 'submit'> {
  readonly text: unknown;
}

/** The focus is on the way back: a key pressed too fast does no harm. */
export const openConfirm = ({ heading, text, send, submit }: Question): OpenForm =>
  openForm({
    heading,
    send,
    submit,
    danger: true,
    className: 'question',
    fields: () => html`<p>${text}</p>`,
    more: ({ close }) =>
      html`<button type="button" class="btn quiet out" autofocus @click=${close}>${t('Abbrechen')}</button>`,
  });
