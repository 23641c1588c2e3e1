// Drag and drop: files that are dropped on the page, and pictures of the app that are dragged from one place to another.
//   dropTarget(element, async (file) => …, { signal })
//   dropTarget(element, add, { signal, all: true })        of several files, each in turn
//   await uploadFile(file, { layer, title })       again after a failure: the server stores it once

import { tellFailure } from '../../../page/kit/failure.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import { untilAnswered } from '../../../page/try-again.ts';
import type { UploadedFile } from '../../../shared/layers/board-actions.ts';
import { HEAD_BYTES, mediaTypeOf, UPLOAD_BYTES } from '../../../shared/layers/media-type.ts';
import { openedAddress } from '../../../shared/layers/picture-limits.ts';
import type { Canceled, UploadRequest } from '../../../shared/layers/upload-requests.ts';
import { isServerId } from '../../../shared/server-ids.ts';
import { UserError } from '../../../shared/user-error.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { sendOnce } from '../ground/send-once.ts';
import { profileNow } from '../ground/state.ts';
import type { UploadPatience } from './upload-patience.ts';

/** The id of a stored picture. */
const PICTURE = 'application/x-tivora-media';
const PICTURE_TYPE = /^image\/(png|jpeg|webp|gif)$/;
const NAME_LENGTH = 180;

/** The request's id for each file and purpose, as long as the file is there. */
const requests = new WeakMap<File, Map<string, string>>();

function requestFor(file: File, purpose: string): string {
  const known = requests.get(file) ?? new Map<string, string>();
  requests.set(file, known);
  const id = known.get(purpose) ?? newId();
  known.set(purpose, id);
  return id;
}

type Without<Request> = Request extends UploadRequest
  ? Omit<Request, 'requestId' | 'dropFile' | 'again' | 'choose'>
  : never;
type Options = Without<UploadRequest>;
type Uploaded = UploadedFile & { readonly ok: true };

function checkSize(file: File | undefined): asserts file is File {
  if (!file?.size || file.size > UPLOAD_BYTES) throw new UserError('Bitte eine Datei bis 25 MB wählen.');
}

/** Refuses a file that no gallery takes, before anybody has written about it. */
export async function checkMedium(file: File): Promise<void> {
  checkSize(file);
  const head = await file.slice(0, HEAD_BYTES).arrayBuffer();
  if (!mediaTypeOf(new Uint8Array(head))) throw new UserError('Bitte JPG, PNG, WebP, GIF, MP4 oder WebM wählen.');
}

export async function uploadFile(file: File | undefined, options: Options, patience?: UploadPatience) {
  checkSize(file);
  const profile = profileNow();
  // With other words, it is still the same upload.
  const purpose = { ...options, title: '', body: '', draft: undefined };
  const ownId = requestFor(file, `${profile}|${JSON.stringify(purpose)}`);
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (profileNow() !== profile) {
    throw new UserError('Das aktive Konto wurde gewechselt. Bitte die Datei erneut auswählen.');
  }
  // Windows gives this ending to many a saved JPEG.
  const name = shortName(file.name).replace(/\.jfif$/i, '.jpg');
  const dropFile = { name, type: file.type, bytes };
  // Dropped once more after a lost answer, it is another object, and the same file.
  const place = JSON.stringify(['upload', purpose, file.name, file.size, file.lastModified]);
  return sendOnce(place, '', ownId, (requestId) => upload({ ...options, requestId, dropFile }, patience));
}

const ask = (asked: UploadRequest) => done(request('upload', asked), t('Upload fehlgeschlagen.'));

/** Without a file, the user is asked for one, and may choose none. */
export function uploadOrCancel(asked: UploadRequest, patience?: UploadPatience) {
  const profile = profileNow();
  const send = async (again: boolean) => {
    if (profileNow() !== profile) {
      throw new UserError('Das aktive Konto wurde gewechselt. Bitte die Datei erneut auswählen.');
    }
    return ask(again ? { ...asked, again } : asked) as Promise<Uploaded | Canceled>;
  };
  return patience ? untilAnswered(send, patience.signal, patience.wait) : send(false);
}

/** A file that the user has chosen, and that the app has ready. */
export interface ChosenFile {
  readonly name: string;
  upload(): Promise<Uploaded>;
}

/** Asks the user for a file, and gives nothing when they choose none. That may take minutes: nothing is sent before. */
export async function chooseFile(
  asked: UploadRequest & { readonly requestId: string },
): Promise<ChosenFile | undefined> {
  const reply = await ask({ ...asked, choose: true });
  if ('canceled' in reply) return undefined;
  // These pages may be newer than the program, which then has sent it already.
  if (!('chosen' in reply)) return { name: reply.name, upload: async () => reply };
  return { name: reply.chosen, upload: () => upload({ ...asked, again: true }) };
}

export async function upload(asked: UploadRequest, patience?: UploadPatience) {
  const reply = await uploadOrCancel(asked, patience);
  if ('canceled' in reply) throw new UserError('Keine Datei ausgewählt.');
  return reply;
}

/** Shortens a file's name, but keeps its ending, which tells what it is. */
export function shortName(name: string): string {
  if (name.length <= NAME_LENGTH) return name;
  const ending = /\.[^.]{1,10}$/.exec(name)?.[0] ?? '';
  return name.slice(0, NAME_LENGTH - ending.length).toWellFormed() + ending;
}

const brings = ({ dataTransfer }: DragEvent) =>
  dataTransfer?.types.some((type) => type === 'Files' || type === PICTURE) === true;

async function storedPicture(id: string): Promise<File> {
  const unavailable = () => new UserError('Dieses Bild ist nicht verfügbar.');
  const reply = await fetch(window.Tivora.mediaURL(id), { redirect: 'error' }).catch(() => undefined);
  const type = reply?.headers.get('content-type') ?? '';
  const ending = PICTURE_TYPE.exec(type)?.[1];
  if (!reply?.ok || !reply.body || !ending) {
    void reply?.body?.cancel();
    throw unavailable();
  }
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  // Leaving the loop ends the reading.
  for await (const part of reply.body) {
    size += part.length;
    if (size > UPLOAD_BYTES) throw new UserError('Bilder dürfen höchstens 25 MB groß sein.');
    parts.push(part);
  }
  return new File(parts, `Tivora-Bild.${ending}`, { type });
}

async function droppedFiles({ dataTransfer }: DragEvent): Promise<readonly File[]> {
  const files = [...(dataTransfer?.files ?? [])];
  const id = dataTransfer?.getData(PICTURE) ?? '';
  return files.length || !isServerId(id) ? files : [await storedPicture(id)];
}

interface DropOptions<Place> {
  readonly signal?: AbortSignal;
  readonly all?: true;
  /** What the element stands for at the moment of the drop: a picture may be long in coming. */
  placeOf?(): Place;
}

/** What is dropped while others are still being taken is left out. `take` gives false to have no more of them. */
export function dropTarget<Place>(
  element: HTMLElement,
  take: (file: File, place: Place) => unknown,
  { signal, all, placeOf }: DropOptions<Place> = {},
): void {
  let busy = false;
  const highlight = (on: boolean) => element.classList.toggle('drop-here', on);
  const over = (event: DragEvent) => {
    if (!brings(event)) return;
    event.preventDefault();
    event.stopPropagation();
    highlight(true);
  };
  async function drop(event: DragEvent): Promise<void> {
    if (!brings(event)) return;
    event.preventDefault();
    event.stopPropagation();
    highlight(false);
    if (busy) return tellFailure(new UserError('Bitte den laufenden Upload abwarten.'));
    busy = true;
    const profile = profileNow();
    const place = placeOf?.() as Place;
    try {
      const files = await droppedFiles(event);
      for (const file of all ? files : files.slice(0, 1)) {
        if (profileNow() !== profile) {
          throw new UserError('Das aktive Konto wurde gewechselt. Bitte die Datei erneut ablegen.');
        }
        // A file that can't be taken keeps back none of the others.
        const more = await Promise.resolve()
          .then(() => take(file, place))
          .catch(tellFailure);
        if (more === false) break;
      }
    } catch (error) {
      tellFailure(error);
    } finally {
      busy = false;
    }
  }
  const options = signal ? { signal } : {};
  element.addEventListener('dragenter', over, options);
  element.addEventListener('dragover', over, options);
  element.addEventListener('drop', (event) => void drop(event), options);
  element.addEventListener(
    'dragleave',
    ({ relatedTarget }) => element.contains(relatedTarget as Node | null) || highlight(false),
    options,
  );
}

/** A picture that is dragged tells which one it is. */
export function letPicturesTravel(): void {
  document.addEventListener('dragstart', ({ target, dataTransfer }) => {
    if (!(target instanceof HTMLImageElement)) return;
    const id = /[0-9a-f]{32}/.exec(target.src)?.[0];
    const address = id && new URL(window.Tivora.mediaURL(id), location.href).href;
    if (address && [address, openedAddress(address)].includes(target.src)) dataTransfer?.setData(PICTURE, id);
  });
}
