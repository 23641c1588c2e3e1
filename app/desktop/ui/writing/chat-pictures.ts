// A picture for a public chat. It is published in the page's Second Layer, and the message brings its link.
//
//   dropped ──Enter──▶ published ──▶ its link joins the words, and these are sent
//                          │
//                          ├── the line was silent meanwhile: the words wait for their author's next Enter
//                          └── another chat is shown, or no room is left: the link waits in the drafts
import { html, nothing, render } from 'lit-html';
import { tellFailure } from '../../../page/kit/failure.ts';
import { composed } from '../../../page/kit/put-text.ts';
import { t } from '../../../page/texts.ts';
import { untilAnswered } from '../../../page/try-again.ts';
import { TEXT_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';
import { drafts } from '../ground/drafts.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState, onState, profileNow } from '../ground/state.ts';
import { checkMedium, dropTarget, shortName, uploadFile } from './drop-media.ts';
import { type UploadPatience, uploadPatience } from './upload-patience.ts';

/** Longer words leave no room for a link. */
const WORDS = 1750;

interface Picture {
  readonly file: File;
  /** The page whose chat it was dropped on. */
  readonly url: string;
  readonly link?: string;
}

/** The pictures by their chat. They outlive the field, which comes and goes with its pane. */
const pictures = new Map<string, Picture>();

/** The words that go with a picture, unless its sender writes others. */
const nameOf = ({ name }: File): string => t('Bild: {file}', { file: name });

const linkTo = (file: string): string => {
  const address = new URL('layers.php', appState()?.config.serverUrl);
  address.search = String(new URLSearchParams({ file, media: 'image' }));
  return address.href;
};

async function publish({ file, url }: Picture, check: () => void): Promise<string> {
  // The layer is only looked up: this window doesn't read there.
  const { layer } = await askServer('open', { url, title: new URL(url).hostname, unseen: true });
  check();
  const stored = await uploadFile(file, { layer: layer.id, title: shortName(file.name), body: '' });
  return linkTo(stored.file);
}

/** `contextOf` names the chat that is shown now. */
export function publicComposer(
  form: HTMLFormElement,
  input: HTMLInputElement | HTMLTextAreaElement,
  urlOf: () => string,
  contextOf: () => string = urlOf,
): { dispose(): void } {
  const ended = new AbortController();
  const { signal } = ended;
  const hint = document.createElement('div');
  hint.className = 'picture-ready';
  form.after(hint);
  /** The picture that is on its way. */
  let sending: { readonly context: string; readonly patience: UploadPatience } | undefined;

  /** Each chat may have a field of its own in this form. */
  const field = () => (input.isConnected ? input : (form.querySelector('textarea') ?? input));
  const write = (text: string) => {
    field().value = text;
    field().dispatchEvent(new Event('input', { bubbles: true }));
  };
  function refresh(): void {
    const context = contextOf();
    const picture = pictures.get(context);
    const waiting = sending?.patience.waits ? sending : undefined;
    // In another chat, nobody is kept waiting for it: it stays prepared where it belongs.
    if (waiting && waiting.context !== context) waiting.patience.giveUp();
    const remove = () => {
      waiting?.patience.giveUp();
      pictures.delete(context);
      // The name of this picture would stand beside the next one.
      if (picture && field().value === nameOf(picture.file)) write('');
      refresh();
    };
    const named =
      appState()?.chatIdentity === 'guest'
        ? html`<span>${t('Dort steht dein Benutzername dabei, auch wenn du hier als Gast schreibst.')}</span>`
        : nothing;
    const ready = html`<span>${waiting ? t('Noch nicht angekommen. Tivora versucht es weiter, solange diese Ansicht offen ist.') : t('Bild bereit · wird beim Senden auch im Second Layer dieser Webseite veröffentlicht.')}</span>
      ${named}<button type="button" class="btn small quiet" ?disabled=${sending !== undefined && !waiting}
        @click=${remove}>${t('Anhang entfernen')}</button>`;
    render(picture ? ready : nothing, hint);
  }

  const chatNow = () => ({ context: contextOf(), url: urlOf() });

  /** Takes a picture, unless it can't be published: it would hold back whatever is written beside it. */
  async function take(file: File, { context, url }: ReturnType<typeof chatNow>): Promise<void> {
    if (!file.type.startsWith('image/')) throw new UserError('Hier kannst du ein Bild ablegen.');
    if (appState()?.anonymous) throw new UserError('Anonym lesen ist aktiv. Öffentliche Uploads sind pausiert.');
    if (!requireAccount()) return;
    await checkMedium(file);
    if (pictures.has(context)) throw new UserError('Sende oder entferne zuerst das vorbereitete Bild.');
    pictures.set(context, { file, url });
    if (contextOf() === context && !field().value.trim()) write(nameOf(file));
    refresh();
  }

  async function send(context: string, picture: Picture, patience: UploadPatience): Promise<void> {
    const words = field().value;
    if (words.length > WORDS) {
      throw new UserError('Bitte für den Bildlink etwas Platz in der Nachricht lassen.');
    }
    const draftName = `uploaded:${context}`;
    let { link } = picture;
    if (!link) {
      const check = () => {
        if (contextOf() === context) return;
        throw new UserError('Der Chat wurde gewechselt. Das Bild bleibt im ursprünglichen Chat vorbereitet.');
      };
      link = await untilAnswered(() => publish(picture, check), patience.signal, patience.wait);
      pictures.set(context, { ...picture, link });
      drafts.set(draftName, {
        text: link,
        title: 'Veröffentlichtes Bild · Link noch nicht gesendet',
        url: picture.url,
      });
    }
    // Nobody says anything in a chat minutes after their author has pressed Enter.
    if (patience.waits) return;
    await composed(field());
    if (contextOf() !== context) {
      throw new UserError(
        'Das Bild wurde im ursprünglichen Second Layer veröffentlicht. Sein Link liegt in deinen gesicherten Entwürfen.',
      );
    }
    // What was written since then is the next message.
    const next = field().value.startsWith(words) ? field().value.slice(words.length).trimStart() : '';
    const text = `${(next ? words : field().value).trim()}\n${link}`;
    if (text.length > TEXT_LENGTH) {
      throw new UserError('Das Bild ist bereit. Bitte die Nachricht kürzen, damit sein Link hineinpasst.');
    }
    write(text);
    pictures.delete(context);
    drafts.remove(draftName);
    refresh();
    form.requestSubmit();
    if (next) write(next);
  }

  // This comes before the chat's own sending.
  form.addEventListener(
    'submit',
    (event) => {
      const context = contextOf();
      const picture = pictures.get(context);
      if (!picture) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (sending) return;
      const patience = uploadPatience(refresh, signal);
      sending = { context, patience };
      // What is on its way can't be taken back.
      refresh();
      send(context, picture, patience)
        .catch(patience.forgive)
        .catch(tellFailure)
        .finally(() => {
          sending = undefined;
          refresh();
        });
    },
    { capture: true, signal },
  );
  // All files are taken, so that whoever drops a second picture is told to send the first.
  dropTarget(form, take, { signal, all: true, placeOf: chatNow });

  const dispose = () => {
    ended.abort();
    hint.remove();
  };
  onState(() => (form.isConnected ? refresh() : dispose()), signal);
  refresh();
  return { dispose };
}

/** For a composer that is drawn again and again: to be called after each drawing. */
export function takePictures(field: string, urlOf: () => string, chatOf: () => string): () => void {
  let known: HTMLFormElement | null | undefined;
  return () => {
    const input = document.getElementById(field) as HTMLTextAreaElement | null;
    const form = input?.closest('form');
    if (!input || !form || form === known) return;
    known = form;
    publicComposer(form, input, urlOf, () => `${profileNow()}|${chatOf()}`);
  };
}
