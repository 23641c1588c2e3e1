// What belongs to a post beside its words: new files, which stay private until it is published, and pictures and films
// that the layer has already.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { failureText, tellFailure } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { toast } from '../../../page/kit/toast.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import { LATE } from '../../../page/try-again.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { openedAddress } from '../../../shared/layers/picture-limits.ts';
import { MOST_MEDIA } from '../../../shared/layers/submission.ts';
import { createSerialQueue } from '../../../shared/serial-queue.ts';
import { NO_ANSWER, UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import { type ChosenFile, chooseFile, dropTarget, shortName, uploadFile } from '../writing/drop-media.ts';
import { openMediaPicker } from '../writing/media-picker.ts';
import { type ComingFile, createWaitingFiles, type WaitingFiles } from '../writing/waiting-files.ts';
import { type DraftFile, draftFileOf, type PostDraft } from './post-draft.ts';
import type { ViewContext } from './views.ts';

/** Draws a picture that is too large to be drawn unasked: the post's author has chosen it. */
function drawAnyway({ currentTarget }: Event): void {
  const picture = currentTarget as HTMLImageElement;
  const opened = openedAddress(window.Tivora.mediaURL(/[0-9a-f]{32}/.exec(picture.src)?.[0] ?? ''));
  if (!picture.src.endsWith(opened)) picture.src = opened;
}

type Upload = ReturnType<ChosenFile['upload']>;

export interface AttachmentParts {
  readonly context: ViewContext;
  /** The media that the post has already. They stay. */
  readonly published: readonly MediaFile[];
  draft(): PostDraft;
  keep(change: Partial<PostDraft>): void;
  /** Fails once somebody else is signed in, or another layer is shown. */
  check(): void;
  redraw(): void;
  element(): HTMLElement;
}

export interface Attachments {
  /** A file is on its way. */
  readonly busy: boolean;
  /** Whether a file got no answer yet. It goes on by itself. */
  readonly waits: boolean;
  draw(locked: boolean): TemplateResult;
  takeDrops(signal: AbortSignal): void;
}

export function createAttachments(parts: AttachmentParts): Attachments {
  const { context, draft, keep, check, redraw, published } = parts;
  const most = MOST_MEDIA - published.length;
  let busy = false;
  /** The file that is on its way. */
  let coming: ComingFile | undefined;
  let status: { text: string; tone?: 'bad' } = { text: '' };

  const say = (text: string, tone?: 'bad') => {
    status = { text, ...(tone ? { tone } : {}) };
    redraw();
  };
  const sayWaiting = () => say(t('Noch nicht angekommen. Tivora versucht es weiter, solange diese Ansicht offen ist.'));
  const checkRoom = () => {
    const { attachments, draftFiles } = draft();
    if (attachments.length + draftFiles.length >= most) throw new UserError('Bitte höchstens acht Medien wählen.');
  };

  const sayWhy = (error: unknown) => {
    // Whoever has closed the form believes the file in their draft.
    if (formEnd?.aborted) tellFailure(error);
    else say(failureText(error), 'bad');
  };
  /** Tells in a message why a dropped file failed, because the next one takes the line below the media. */
  const tellAside = (error: unknown) => {
    say('');
    tellFailure(error);
  };
  const inTurn = createSerialQueue();
  const uploads = new Map<ComingFile, Upload>();
  /** Files that go on by themselves; there as soon as the form is open. */
  let waiting: WaitingFiles | undefined;
  let formEnd: AbortSignal | undefined;

  /** One thing at a time, and nothing once the post is on its way. */
  async function alone(work: () => Promise<void>, failed = sayWhy): Promise<void> {
    if (busy || draft().submission) return;
    busy = true;
    parts.element().ariaBusy = 'true';
    try {
      check();
      await work();
    } catch (error) {
      failed(error);
    } finally {
      busy = false;
      coming = undefined;
      parts.element().ariaBusy = null;
      redraw();
    }
  }

  const placeOf = (name: string) => {
    const { layerId: layer, draftId } = draft();
    return { layer, draftId, title: name, body: '' };
  };
  /** The app takes one file at a time, and those that go on by themselves count, too. */
  function begin(file: ComingFile): Upload {
    const upload = inTurn(() =>
      file instanceof File ? uploadFile(file, placeOf(shortName(file.name))) : file.upload(),
    );
    uploads.set(file, upload);
    upload.catch(() => uploads.delete(file));
    return upload;
  }
  /** A late file counts as one without an answer, and waits with those. So does one that comes after it. */
  function inTime(upload: Upload): Upload {
    const time = waiting?.files.length ? 0 : LATE;
    const late = new Promise<never>((_, fail) => setTimeout(fail, time, UserError.of('', { status: NO_ANSWER })));
    return Promise.race([upload, late]);
  }

  /** What is late is still on its way, and isn't sent a second time. */
  async function attach(
    file: ComingFile,
    isWanted = () => true,
    upload = uploads.get(file) ?? begin(file),
  ): Promise<void> {
    checkRoom();
    const reply = await upload;
    check();
    const added = draftFileOf(reply);
    if (!added || reply.draftId !== draft().draftId || reply.content) {
      throw new UserError('Der private Anhang konnte nicht bestätigt werden.');
    }
    if (!isWanted()) return void (await discard(added));
    const others = draft().draftFiles.filter((each) => each.file !== added.file);
    keep({ draftFiles: [...others, added] });
    say(t('Privater Anhang bereit.'));
  }

  /** Without a dropped file, its author is asked for one. */
  function add(dropped?: File): Promise<void> {
    let file: ComingFile | undefined = dropped;
    const failed = (error: unknown) => {
      if (file && waiting?.take(file, error)) sayWaiting();
      else if (dropped) tellAside(error);
      else sayWhy(error);
    };
    return alone(async () => {
      checkRoom();
      coming = file;
      say(t('Datei wird vorbereitet …'));
      file ??= await chooseFile({ ...placeOf('Anhang'), requestId: newId() });
      if (!file) return say('');
      coming = file;
      redraw();
      await attach(file, undefined, inTime(begin(file)));
    }, failed);
  }

  function giveUp(file: ComingFile): void {
    waiting?.remove(file);
    if (!waiting?.files.length) say('');
  }

  const discard = ({ file }: DraftFile) =>
    askServer('draft-media-discard', { draftId: draft().draftId, files: [file] });

  const remove = (removed: DraftFile) =>
    alone(async () => {
      keep({ draftFiles: draft().draftFiles.filter((each) => each.file !== removed.file) });
      say('');
      // Nobody waits for this: the server forgets by itself what isn't published.
      pressOnce(`draft file ${removed.file}`, () => discard(removed)).catch(() => {});
    });

  function choose(): void {
    if (busy || draft().submission) return;
    const picker = openMediaPicker(context.layer.layer.id, {
      chosen: draft().attachments,
      room: most - draft().draftFiles.length,
      take(attachments) {
        check();
        keep({ attachments });
        say('');
      },
    });
    // The list of media closes with the editor, when somebody turns to another Second Layer.
    parts.element().addEventListener('close', picker.close, { signal: picker.signal });
  }

  const preview = (kind: MediaFile['kind'], file: string) =>
    kind === 'image'
      ? html`<img src=${window.Tivora.mediaURL(file)} alt="" @error=${drawAnyway}>`
      : html`<span class="film">${icon('play')}</span>`;
  const removal = (name: string, run: () => unknown, off = false) =>
    html`<button type="button" class="btn icon small" title=${t('Entfernen')} aria-label=${name ? `${t('Entfernen')}: ${name}` : t('Anhang entfernen')}
      ?disabled=${off} @click=${run}>${icon('close', 's')}</button>`;
  const row = (picture: TemplateResult, name: string, button: unknown = nothing) =>
    html`<li>${picture}<small><span class="cut" title=${name}>${name}</span>${button}</small></li>`;
  const underWay = html`<span class="wait"></span>`;
  const arriving = () => (coming ? row(underWay, coming.name) : html`<li>${underWay}</li>`);

  return {
    get busy() {
      return busy;
    },
    get waits() {
      return waiting !== undefined && waiting.files.length > 0;
    },
    draw(locked) {
      const { attachments, draftFiles } = draft();
      const count = published.length + attachments.length + draftFiles.length;
      const off = locked || busy;
      const { files: waitingFiles = [] } = waiting ?? {};
      const heading =
        count === 0
          ? t('Anhänge sind optional.')
          : count === 1
            ? t('1 Anhang ausgewählt')
            : t('{count} Anhänge ausgewählt', { count });
      return html`<section class="media" aria-label=${t('Anhänge')}>
        <h3>${heading}</h3>
        ${
          count || busy || waitingFiles.length
            ? html`<ul class="picked">${published.map(({ kind, id, name }) => row(preview(kind, id), name))}${repeat(
                draftFiles,
                ({ file }) => file,
                (file) =>
                  row(
                    preview(file.kind, file.file),
                    file.name,
                    removal(file.name, () => remove(file), off),
                  ),
              )}${repeat(
                waitingFiles,
                (file) => file,
                (file) =>
                  row(
                    underWay,
                    file.name,
                    removal(file.name, () => giveUp(file)),
                  ),
              )}${busy ? arriving() : nothing}</ul>`
            : nothing
        }
        ${statusLine(status)}
        <div class="more">
          <button type="button" class="btn line wraps" ?disabled=${off} @click=${choose}>${t('Vorhandene Medien auswählen')}</button>
          <button type="button" class="btn line wraps" ?disabled=${off} @click=${() => add()}>${t('Datei zum Entwurf hinzufügen')}</button>
          ${
            attachments.length
              ? html`<button type="button" class="btn quiet wraps" ?disabled=${off} @click=${() => [keep({ attachments: [] }), redraw()]}>${t('Galerieauswahl leeren')}</button>`
              : nothing
          }
        </div>
        <p class="note">${t('Neue Anhänge bleiben bis zur Veröffentlichung privat. JPG, PNG, WebP, GIF, MP4 oder WebM · bis 25 MB pro Datei.')}</p>
      </section>`;
    },
    takeDrops(signal) {
      const opened = createWaitingFiles({ send: attach, refused: tellAside, changed: redraw, signal });
      waiting = opened;
      formEnd = signal;
      signal.addEventListener('abort', () => {
        const names = opened.files.map(({ name }) => name).join(', ');
        if (names) toast(t('Nicht im Entwurf: {names}', { names }), { tone: 'bad' });
      });
      const take = (file: File) => {
        // The buttons rest while another one is on its way, and a drop comes all the same.
        if (busy) throw new UserError('Bitte den laufenden Upload abwarten.');
        return add(file);
      };
      dropTarget(parts.element(), take, { signal, all: true });
    },
  };
}
