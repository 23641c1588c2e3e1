// This page's drafts, and the moments at which they must be safe.
import { request } from '../bridge.ts';
import { t } from '../i18n/runtime.ts';
import { createDraftCache, type Flushed } from './draft-cache.ts';

export const drafts = createDraftCache({
  list: () => request('drafts'),
  write: (draft) => request('save-draft', draft),
});

const EDITORS = 'dialog[data-editor]:not([data-own-draft]) textarea:not([readonly], :disabled)';

/** Keeps what stands in open editors. Each opened dialogue is a draft of its own. */
export function capture(): void {
  for (const field of document.querySelectorAll<HTMLTextAreaElement>(EDITORS)) {
    const dialog = field.closest('dialog') as HTMLDialogElement;
    dialog.dataset.draftId ??= crypto.randomUUID();
    const index = [...dialog.querySelectorAll('textarea')].indexOf(field);
    const key = `editor:${dialog.dataset.draftId}:${index}`;
    const title = dialog.querySelector('h2')?.textContent?.trim() || t('Beitrag');
    if (field.value.trim()) drafts.set(key, { text: field.value, title, kind: 'editor' });
    else if (drafts.get(key) !== undefined) drafts.remove(key);
  }
}

/** An editor's texts are published: its drafts have done their work. */
export function committed(node: Element): void {
  const id = node.closest<HTMLElement>('dialog')?.dataset.draftId;
  if (!id) return;
  for (const [key] of drafts.entries()) if (key.startsWith(`editor:${id}:`)) drafts.remove(key);
}

/** Before the page goes: no more input, and everything typed is with the main process. */
export function prepareRestart(): Promise<Flushed> {
  document.documentElement.inert = true;
  capture();
  window.dispatchEvent(new Event('tivora-save-drafts'));
  return drafts.flush();
}

export function keepDraftsSafe(): void {
  document.addEventListener('input', ({ target }) => (target as Element).matches?.(EDITORS) && capture(), true);
  const save = () => {
    capture();
    void drafts.flush();
  };
  window.addEventListener('pagehide', save);
  document.addEventListener('visibilitychange', () => document.hidden && save());
}
