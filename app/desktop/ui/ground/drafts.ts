// This page's drafts, and the moments at which they must be safe.
import { reachableFrames } from '../../../page/kit/reachable-frames.ts';
import { t } from '../../../page/texts.ts';
import { valueWithoutGone } from '../../../shared/workspace/unsent-words.ts';
import { request } from './bridge.ts';
import { createDraftCache, type Flushed } from './draft-cache.ts';
import { onState } from './state.ts';

export const drafts = createDraftCache({
  list: () => request('drafts'),
  write: (draft) => request('save-draft', draft),
});

let gone: readonly string[] | undefined;
onState(({ sending }) => {
  if (sending.gone === gone) return;
  gone = sending.gone;
  drafts.amend((value) => valueWithoutGone(value, sending.gone));
});

interface WrittenAt {
  readonly url: string;
  /** The post that is open there. */
  readonly content?: string | undefined;
}
let shownPage = (): WrittenAt | undefined => undefined;
/** In a Second Layer: what it shows now. Editors with `data-of-page` are about that, and their drafts lead back to it. */
export function writeAbout(shown: typeof shownPage): void {
  shownPage = shown;
}
export const hostWrittenAbout = (): string | undefined => URL.parse(shownPage()?.url ?? '')?.hostname;

const EDITORS = 'dialog[data-editor]:not([data-own-draft]) textarea:not([readonly], :disabled)';

/** Keeps what stands in open editors. Each opened dialogue is a draft of its own. */
export function capture(): void {
  for (const field of document.querySelectorAll<HTMLTextAreaElement>(EDITORS)) {
    const dialog = field.closest('dialog') as HTMLDialogElement;
    dialog.dataset.draftId ??= crypto.randomUUID();
    const index = [...dialog.querySelectorAll('textarea')].indexOf(field);
    const key = `editor:${dialog.dataset.draftId}:${index}`;
    const title = dialog.dataset.draftTitle || dialog.querySelector('h2, h3')?.textContent.trim() || t('Beitrag');
    // What is published already was typed before.
    const typed = field.value.trim() && field.value !== field.defaultValue;
    const place = dialog.dataset.ofPage === undefined ? undefined : shownPage();
    if (typed) drafts.set(key, { text: field.value, title, kind: 'editor', ...place });
    else if (drafts.get(key) !== undefined) drafts.remove(key);
  }
}

/** An editor's texts are published: its drafts have done their work. */
export function committed(node: Element): void {
  const id = node.closest<HTMLElement>('dialog')?.dataset.draftId;
  if (!id) return;
  for (const [key] of drafts.entries()) if (key.startsWith(`editor:${id}:`)) drafts.remove(key);
}

/** The event is for composers of scripts outside this app: ours keep every word as it is typed. */
function save(): Promise<Flushed> {
  capture();
  window.dispatchEvent(new Event('tivora-save-drafts'));
  return drafts.flush();
}

/** Before the page goes: no more input, and everything typed is with the main process. */
export function prepareRestart(): Promise<Flushed> {
  document.documentElement.inert = true;
  return save();
}

interface DraftPage extends Window {
  readonly TivoraDrafts?: { capture(): void; flush(): Promise<Flushed>; leave(): void };
}

/** The page may stay or go: the main process wants everything typed, also that of the page's frames. */
export async function saveEverywhere(): Promise<void> {
  const frames = reachableFrames().map((frame: DraftPage) => {
    frame.TivoraDrafts?.capture();
    frame.dispatchEvent(new Event('tivora-save-drafts'));
    return frame.TivoraDrafts?.flush();
  });
  await Promise.allSettled([save(), ...frames]);
}

/** The page goes at this moment. */
export function leave(): void {
  capture();
  drafts.leave();
}

export function keepDraftsSafe(): void {
  document.addEventListener('input', ({ target }) => (target as Element).matches?.(EDITORS) && capture(), true);
  window.addEventListener('pagehide', () => {
    leave();
    // A window that closes waits for its own page, and not for the frames in it.
    for (const frame of reachableFrames() as readonly DraftPage[]) frame.TivoraDrafts?.leave();
  });
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) return;
    capture();
    void drafts.flush();
  });
}
