// Where members write to each other. Words and files belong to their conversation from the first letter on, and go only
// when the server has them.
import { html, type TemplateResult } from 'lit-html';
import { live as current } from 'lit-html/directives/live.js';
import { MESSAGE_LENGTH, MOST_FILES } from '../../../shared/conversations/conversations.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { enterToSend } from '../../../shared/page/kit/enter-to-send.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { UserError } from '../../../shared/user-error.ts';
import { type DraftCache, textOf } from '../drafts/draft-cache.ts';
import { t } from '../i18n/runtime.ts';
import { askLayers } from '../layers/ask-layers.ts';
import { dropTarget, tellFailure, uploadFile } from '../layers/drop-media.ts';
import { openUpload } from '../layers/upload-dialog.ts';
import { record } from './voice.ts';

interface Draft {
  readonly text: string;
  readonly files: readonly string[];
}

export interface TalkComposer {
  /** `last` is the newest message that the reader knows of. */
  draw(conversation: string, to: TemplateResult, last: number): TemplateResult;
  settle(): void;
}

/** The title is stored data, and the same in every language. */
const TITLE = 'Persönlich & Gruppen';
const keyOf = (conversation: string) => `private:${conversation}`;
const isId = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{32}$/.test(value);

export function createTalkComposer(parts: {
  readonly drafts: Pick<DraftCache, 'get' | 'set' | 'remove'>;
  readonly account: () => string;
  sent(conversation: string): void;
  redraw(): void;
}): TalkComposer {
  const { drafts, account, sent, redraw } = parts;
  const sending = new Set<string>();
  let shown = '';
  let target: HTMLFormElement | null | undefined;
  /** The newest message before an attempt of which nobody knows whether it arrived. */
  const unsure = new Map<string, Draft & { readonly after: number }>();

  function draftOf(conversation: string): Draft {
    const kept = drafts.get(keyOf(conversation));
    const files = isRecord(kept) && Array.isArray(kept.files) ? kept.files.filter(isId).slice(0, MOST_FILES) : [];
    return { text: textOf(kept), files };
  }
  function keep(conversation: string, { text, files }: Draft): void {
    if (text || files.length) drafts.set(keyOf(conversation), { text, files, title: TITLE });
    else drafts.remove(keyOf(conversation));
    redraw();
  }
  /** What was written and added meanwhile stays. */
  function takeAway(conversation: string, gone: Draft): void {
    const { text, files } = draftOf(conversation);
    const rest = text.startsWith(gone.text) ? text.slice(gone.text.length).replace(/^\n/, '') : text;
    keep(conversation, { text: rest, files: files.filter((file) => !gone.files.includes(file)) });
  }

  async function newestPage(conversation: string) {
    return (await askLayers('messages', { conversation })).items ?? [];
  }
  /** The answer to an earlier attempt was lost: it may stand there already. */
  async function arrived(conversation: string): Promise<boolean> {
    const attempt = unsure.get(conversation);
    if (!attempt) return false;
    const items = await newestPage(conversation);
    unsure.delete(conversation);
    const found = items.some(
      ({ author, body, files, sequence }) =>
        sequence > attempt.after &&
        author === account() &&
        body === attempt.text &&
        files
          .map(({ id }) => id)
          .toSorted()
          .join() === attempt.files.toSorted().join(),
    );
    if (found) takeAway(conversation, attempt);
    return found;
  }

  async function send(conversation: string, after: number): Promise<void> {
    const draft = draftOf(conversation);
    if (sending.has(conversation) || (!draft.text.trim() && !draft.files.length)) return;
    const owner = account();
    sending.add(conversation);
    redraw();
    try {
      if (!(await arrived(conversation)) && account() === owner) {
        try {
          await askLayers('message-send', { conversation, body: draft.text, files: draft.files });
        } catch (error) {
          if (!(error instanceof UserError) || error.status === undefined)
            unsure.set(conversation, { ...draft, after });
          throw error;
        }
        if (account() === owner) takeAway(conversation, draft);
      }
      sent(conversation);
    } catch (error) {
      tellFailure(error);
    }
    sending.delete(conversation);
    redraw();
  }

  async function add(conversation: string, bring: () => Promise<{ readonly file: string } | undefined>): Promise<void> {
    if (draftOf(conversation).files.length >= MOST_FILES) return tellFailure(new UserError('Höchstens 8 Anhänge.'));
    const owner = account();
    const stored = await bring();
    if (!stored || account() !== owner) return;
    const { text, files } = draftOf(conversation);
    keep(conversation, { text, files: [...files, stored.file] });
  }

  /** A dropped file belongs to the conversation that it fell on. */
  async function take(file: File): Promise<void> {
    const conversation = shown;
    if (draftOf(conversation).files.length >= MOST_FILES) throw new UserError('Bis zu acht Anhänge.');
    await add(conversation, () => uploadFile(file, { conversation }));
  }

  return {
    settle() {
      const form = document.getElementById('private-message')?.closest('form');
      if (form && form !== target) dropTarget(form, take);
      target = form;
    },
    draw(conversation, to, last) {
      shown = conversation;
      const { text, files } = draftOf(conversation);
      const idle = sending.has(conversation) || (!text.trim() && !files.length);
      const write = ({ target }: Event) =>
        keep(conversation, { ...draftOf(conversation), text: (target as HTMLTextAreaElement).value });
      const submit = (event: Event) => {
        event.preventDefault();
        if (!idle) void send(conversation, last);
      };
      return html`<form class="composer" @submit=${submit}>
        <div class="box">${to}
          <textarea id="private-message" dir="auto" rows="3" maxlength=${MESSAGE_LENGTH} placeholder=${t('Deine Nachricht')}
            aria-label=${t('Deine Nachricht')} .value=${current(text)} @input=${write} @keydown=${enterToSend}></textarea>
          ${files.length ? html`<ul class="ready">${files.map(() => html`<li>${icon('clip', 's')}${t('Anhang bereit.')}</li>`)}</ul>` : ''}
          <div class="tools">
            <button type="button" class="btn small" title=${t('Datei hinzufügen')} aria-label=${t('Datei hinzufügen')}
              @click=${() => add(conversation, () => openUpload({ conversation }))}>${icon('clip')}<span class="t">${t('Datei hinzufügen')}</span></button>
            <button type="button" class="btn small" title=${t('Sprachnachricht')} aria-label=${t('Sprachnachricht')}
              @click=${() => add(conversation, () => record(conversation))}>${icon('mic')}<span class="t">${t('Sprachnachricht')}</span></button>
            <button class="btn main" aria-label=${t('Senden')} ?disabled=${idle}><span class="t">${t('Senden')}</span>${icon('send')}</button>
          </div>
        </div></form>`;
    },
  };
}
