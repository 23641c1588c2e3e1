// Dialogues of a page: they close with it. Reading opens at the right edge, deciding happens in the middle.
//   openEdit(page, {
//     heading: `Konto verwalten · ${row.username}`, send: 'Änderungen speichern',
//     fields: () => html`${pick({ name: 'role', … })}`,
//     about: row.id,                                                                    unsent words come back for it
//     submit: (data, id) => page.ask('…', { id, revision: row.revision, role: … }),     `id` stays the same for each try
//     conflict: 'Keine Änderung überschrieben.',                                        after a 409 the input stays …
//     reload: { label: 'Aktuellen Stand laden', run: … },                               … and this is the main button
//     reload: withOwnChoices(…),                    or the newest state, with one's own choices set again: `own-choices.ts`
//     more: ({ run }) => html`<button type="button" …>`,
//     told: () => ({ text: answer.message, label: 'Stand übernehmen' }) })              the answer takes the form's place
//   openQuestion(page, { heading, text, send: 'Löschen', submit })                      before something is gone
//   openReading(page, { heading, loading: 'Wird geladen …', load, body: (found) => html`…`, foot: (found, dialog) => … })
// While something is sent, the way out rests: it would promise to undo what is under way. Escape closes a dialogue all the
// same, as does anybody once the answer is late, and a message then tells how it ended.
import { html, nothing } from 'lit-html';
import { type DialogContent, type OpenDialog, openDialog } from '../../../../page/kit/dialog.ts';
import { keepTyped } from '../../../../page/kit/form.ts';
import { sendingIn } from '../../../../page/kit/sending.ts';
import { statusLine } from '../../../../page/kit/status.ts';
import { toast } from '../../../../page/kit/toast.ts';
import { live } from '../../../../page/live.ts';
import { newId } from '../../../../page/new-id.ts';
import type { Page } from '../page.ts';
import { attempt, failureWords, forgetSecrets, isLocked } from './attempt.ts';
import { keepWords } from './kept-words.ts';

/** After so many milliseconds an answer counts as late: it may never come. */
const LATE = 10_000;
const IS_LATE = 'Der Server braucht länger. Schließt du hier, läuft es weiter, und eine Meldung sagt, wie es ausging.';
/** Said when a further button takes long. Only its failure is told later: the list shows the rest. */
const MAY_FAIL =
  'Der Server braucht länger. Schließt du hier, läuft es weiter. Gelingt es nicht, sagt es eine Meldung.';

/** A dialogue that closes with its page. The row from which it was opened looks chosen meanwhile. */
function open(page: Page, content: DialogContent): OpenDialog {
  const row = document.activeElement?.closest<HTMLElement>('.admin-view :is(tr, .rows > *)');
  const dialog = openDialog(content);
  // The page was left while the dialogue's content was still loading.
  if (page.signal.aborted) dialog.close();
  page.signal.addEventListener('abort', dialog.close, { signal: dialog.signal });
  if (row) {
    // Only rows of a table can be called selected.
    const choose = (on: boolean) => {
      if (row.matches('tr')) row.ariaSelected = on ? 'true' : null;
      else row.toggleAttribute('data-chosen', on);
    };
    choose(true);
    dialog.signal.addEventListener('abort', () => choose(false));
  }
  return dialog;
}

/** Where there is nothing to fill in, the focus is on the way out: a key pressed too fast does no harm. */
function beginAtWayOut({ element }: OpenDialog): void {
  if (!document.activeElement?.closest('footer')) return;
  element.setAttribute('aria-describedby', element.querySelector('.body')?.id ?? '');
  element.querySelector<HTMLElement>('.out')?.focus();
}

export interface Edit extends OpenDialog {
  /** Runs a further button's work: nothing else is sent meanwhile, and what goes wrong stands in the dialogue. */
  run(work: () => Promise<unknown>): Promise<void>;
  /** Shows a text in the dialogue's own status line. */
  say(text: string): void;
}

export interface EditContent extends Omit<DialogContent, 'body' | 'foot' | 'submit' | 'stays' | 'into'> {
  fields(edit: Edit): unknown;
  /** What the dialogue is about: words that were never sent come back when it opens for the same thing. */
  readonly about?: string;
  /** The main button's label; without one there is nothing to save. */
  readonly send?: string;
  /** Whether the form can be sent; until then the main button rests. */
  ready?(dialog: OpenDialog): boolean;
  readonly danger?: boolean;
  submit?(data: FormData, id: string): Promise<unknown>;
  readonly conflict?: string;
  /** Loads what holds now. After `true` the same form goes on with it; otherwise the button stays. */
  readonly reload?: { readonly label: string; run(edit: Edit): Promise<unknown> };
  /** Further buttons, between the main one and the way out. */
  more?(edit: Edit): unknown;
  /** What the way out is called. */
  readonly leave?: string;
  /** The answer in words, which takes the form's place until its reader goes on. */
  told?(): { readonly text: string; readonly label: string; goOn?(): unknown };
  /** Said while the form is being sent. */
  readonly meanwhile?: string;
  /** Whether the work under way changes anything: while a button only reads, the dialogue may be left. */
  changes?(): boolean;
}

export function openEdit(page: Page, content: EditContent): Edit {
  const { fields, send, ready, danger = false, submit, conflict, reload, more, leave = 'Abbrechen', ...rest } = content;
  const { meanwhile, changes = () => true, told: confirmation, about, ...frame } = rest;
  const id = newId();
  let outdated = false;
  let closes = true;
  let isReloading = false;
  let isLate = false;
  let isConfirmed = false;
  /** After a conflict the page loads anew: anyone who closes the dialogue and opens it again finds what holds now. */
  function conflicted(): void {
    outdated = true;
    void page.refresh();
  }
  async function trying(work: () => Promise<unknown>, late: string) {
    const timer = setTimeout(() => {
      isLate = true;
      sending.say(late);
    }, LATE);
    const answer = await attempt(page, edit.element, work, { conflict, conflicted });
    clearTimeout(timer);
    if (isLate) sending.say('');
    isLate = false;
    return answer;
  }
  const sending = sendingIn(() => edit, {
    send: (data) =>
      trying(async () => {
        await submit?.(data, id);
        words?.forget();
        const { open, ariaLabel } = edit.element;
        if (!open) toast(confirmation?.().text ?? `Erledigt: ${ariaLabel?.replace(/\?$/, '')}`);
      }, IS_LATE),
    done() {
      if (!closes) return;
      if (!confirmation) return edit.close();
      isConfirmed = true;
      edit.redraw();
      edit.element.querySelector<HTMLElement>('footer .main')?.focus();
    },
    ...(meanwhile && { meanwhile }),
  });
  const stays = () => sending.busy && !isReloading && !isLate && changes();
  async function run(work: () => Promise<unknown>): Promise<void> {
    if (sending.busy) return;
    closes = false;
    await sending.run(() => trying(work, MAY_FAIL));
    closes = true;
  }
  const editActions = { run, say: (text: string) => sending.say(text) };
  const main = (words: string, rests = false) =>
    html`<button class="btn ${danger ? 'bad' : 'main'}" aria-disabled=${sending.busy || nothing} ?disabled=${rests}>${words}</button>`;
  const load = (edit: Edit, { label, run: work }: NonNullable<EditContent['reload']>) => {
    const loading = async () => {
      outdated = (await work(edit)) !== true;
    };
    async function reloadNow(): Promise<void> {
      isReloading = true;
      await run(loading);
      isReloading = false;
    }
    return html`<button type="button" class="btn main reload" @click=${reloadNow}>${label}</button>`;
  };

  function goOn(): void {
    edit.close();
    confirmation?.().goOn?.();
  }

  const edit = open(page, {
    ...frame,
    stays,
    submit: sending.submit,
    body: (dialog) =>
      isConfirmed
        ? html`<p role="status">${confirmation?.().text}</p>`
        : html`${statusLine(sending.status)}${fields({ ...dialog, ...editActions })}`,
    foot(dialog) {
      if (isConfirmed)
        return html`<button type="button" class="btn main" @click=${goOn}>${confirmation?.().label}</button>`;
      return html`${send ? main(send, ready?.(dialog) === false) : nothing}${outdated && reload ? load({ ...dialog, ...editActions }, reload) : nothing}${more?.(
        { ...dialog, ...editActions },
      )}<button type="button" class="btn quiet out" ?disabled=${stays()} @click=${dialog.close}>${isLate ? 'Schließen' : leave}</button>`;
    },
  });
  beginAtWayOut(edit);
  keepTyped(edit);
  const words = about === undefined ? undefined : keepWords(edit.element, about);
  if (words?.cameBack) sending.say('Deine Worte von vorhin stehen noch da. Gespeichert sind sie nicht.');
  edit.signal.addEventListener('abort', () => forgetSecrets(edit.element));
  return { ...edit, ...editActions };
}

export interface Question extends Pick<EditContent, 'heading' | 'submit'> {
  readonly text: unknown;
  readonly send: string;
}

export const openQuestion = (page: Page, { text, ...question }: Question): Edit =>
  openEdit(page, { ...question, danger: true, className: 'small', fields: () => html`<p>${text}</p>` });

/** Asks a question before something goes on: whether its reader agreed. */
export const agreed = (page: Page, question: Omit<Question, 'submit'>): Promise<boolean> =>
  new Promise((done) => {
    const edit = openQuestion(page, { ...question, submit: async () => done(true) });
    edit.signal.addEventListener('abort', () => done(false));
  });

export interface ReadingContent<Found> extends Pick<DialogContent, 'heading' | 'intro' | 'className'> {
  /** Said until the content is there. */
  readonly loading?: string;
  /** Whether `loading` goes on standing there after a failure. */
  readonly keeps?: true;
  /** What the way out is called: it is there from the beginning, beside all else. */
  readonly leave?: string;
  /** The dialogue is broad and opens in the middle, since it doesn't belong to a row. */
  readonly wide?: true;
  load(): Promise<Found>;
  body(found: Found, dialog: Reading): unknown;
  /** Buttons below the content; they include a way out where `leave` names none. */
  foot?(found: Found, dialog: Reading): unknown;
}

export interface Reading extends OpenDialog {
  /** Loads the content again, after a change that was made in the dialogue. */
  reload(): Promise<boolean>;
}

export function openReading<Found>(page: Page, content: ReadingContent<Found>): Reading {
  const {
    loading = 'Wird geladen …',
    keeps = false,
    leave,
    wide,
    className = '',
    load,
    body,
    foot,
    ...frame
  } = content;
  let loaded: { readonly value: Found } | undefined;
  let failure = '';
  const withReload = (dialog: OpenDialog): Reading => ({ ...dialog, reload: () => news.refresh() });
  const dialog = open(page, {
    ...frame,
    className: `${wide ? 'wide' : 'beside'} ${className}`.trim(),
    body: (now) =>
      html`${statusLine({ text: failure, tone: 'bad' })}${
        loaded
          ? body(loaded.value, withReload(now))
          : failure && !keeps
            ? nothing
            : html`<p class="note" role="status">${loading}</p>`
      }`,
    foot: (now) =>
      html`${loaded ? foot?.(loaded.value, withReload(now)) : nothing}${
        leave ? html`<button type="button" class="btn line" @click=${now.close}>${leave}</button>` : nothing
      }${
        // There is always a way out: nobody has to wait for the content, or stays with what couldn't be read.
        !leave && !(foot && loaded)
          ? html`<button type="button" class="btn quiet out" @click=${now.close}>Schließen</button>`
          : nothing
      }`,
  });
  const news = live({
    async load() {
      const worked = page.trying();
      const value = await load().catch(async (error) => {
        if (!isLocked(error)) throw error;
        // The second factor is asked for. Anyone who has given it reads what they wanted to.
        await page.whenOpen();
        return load();
      });
      worked();
      return value;
    },
    owner: () => dialog,
    draw(value) {
      loaded = { value };
      failure = '';
      dialog.redraw();
    },
    failed(error) {
      page.failed(error);
      failure = failureWords(error);
      dialog.redraw();
    },
    signal: dialog.signal,
  });
  void news.refresh();
  return withReload(dialog);
}
