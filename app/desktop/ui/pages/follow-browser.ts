// Goes along when the user looks at another tab of a browser, but never pulls the window away from what is being written.
import type { AppState } from '../../../shared/app-state.ts';
import { reachableFrames } from '../../../shared/page/kit/reachable-frames.ts';
import { request } from '../bridge.ts';
import { appState, onState } from '../state.ts';

const AGAIN = 1000;
const WRITTEN = 'textarea, [contenteditable="true"]';
const TYPED = `${WRITTEN}, input:not([type]), input[type="text"], input[type="search"]`;

const isShown = (element: Element) => element.checkVisibility() && !element.closest('dialog:not([open])');

function isEditingIn(page: Document, ignorePageAddress: boolean): boolean {
  const focused = page.hasFocus() ? page.activeElement : null;
  const address = ignorePageAddress && focused?.id === 'page-address';
  if (focused?.matches(TYPED) && isShown(focused) && !address) return true;
  const some = (selector: string, test: (element: HTMLElement) => boolean = () => true) =>
    [...page.querySelectorAll<HTMLElement>(selector)].some((element) => isShown(element) && test(element));
  return (
    some('dialog[open]:not(#second-layer-dialog), [aria-modal="true"]') ||
    some(WRITTEN, (element) => Boolean(('value' in element ? String(element.value) : element.textContent)?.trim())) ||
    some('input[type="file"]', (element) => Boolean((element as HTMLInputElement).files?.length))
  );
}

export const isEditing = ({ ignorePageAddress = false } = {}): boolean =>
  isEditingIn(document, ignorePageAddress) || reachableFrames().some((frame) => isEditingIn(frame.document, false));

const targetOf = ({ browserFollowTarget: target, paused }: AppState) => (paused ? undefined : target?.key);

export function followBrowser(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asking = false;
  let asked: number | undefined;
  let askedAt = 0;

  async function follow(): Promise<void> {
    clearTimeout(timer);
    const state = appState();
    const key = state && targetOf(state);
    if (asking || key === undefined || document.hidden) return;
    // The same wish at most once a second: its refusal brings a snapshot, and that would ask again.
    const early = key === asked ? askedAt + AGAIN - performance.now() : 0;
    if (early > 0 || isEditing()) {
      timer = setTimeout(follow, early > 0 ? early : AGAIN);
      return;
    }
    asking = true;
    asked = key;
    askedAt = performance.now();
    await request('follow-browser', { key }).catch(() => {});
    asking = false;
    void follow();
  }
  onState(() => void follow());
  document.addEventListener('visibilitychange', () => void follow());
  void follow();
}
