// What lies behind a dialogue is gone for screen readers, and once it closes, the browser tells all of it as if it were
// new: each line that says how something went, and the whole history of a chat. So whatever was heard before comes back
// silently.
import { reachableFrames } from './reachable-frames.ts';

const SPOKEN = ':is([role="status"], [role="log"], [aria-live], output):not(:empty)';
/** After this many milliseconds, screen readers know again what is there. */
const KNOWN = 1000;

/** For an element that comes back with words that were heard already. What changes in it meanwhile is told as ever. */
export function returnSilently(region: Element): void {
  const before = region.ariaLive;
  if (before === 'off') return;
  region.ariaLive = 'off';
  // A drawing may say anew whether the element speaks.
  const isDecided = ({ type, target }: MutationRecord) => type === 'attributes' && target === region;
  const changes = new MutationObserver((records) => speakAgain(!records.some(isDecided)));
  changes.observe(region, { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-live'] });
  const timer = setTimeout(speakAgain, KNOWN, true);
  function speakAgain(asBefore: boolean): void {
    clearTimeout(timer);
    changes.disconnect();
    if (asBefore) region.ariaLive = before;
  }
}

const regionsBehind = (dialog: Element) =>
  [window, ...reachableFrames()]
    .flatMap(({ document: page }) => [...page.querySelectorAll(SPOKEN)])
    .filter((region) => !dialog.contains(region));

export function returnSilentlyBehindDialogs(): void {
  /** What had been said when a dialogue opened. */
  const heard = new WeakMap<Element, ReadonlyMap<Element, string | null>>();
  const toggle = ({ target: dialog, newState }: ToggleEvent) => {
    if (!(dialog instanceof HTMLDialogElement)) return;
    if (newState === 'open') {
      heard.set(dialog, new Map(regionsBehind(dialog).map((region) => [region, region.textContent])));
    } else if (dialog.matches(':modal')) {
      for (const region of regionsBehind(dialog)) {
        const isHistory = region.role === 'log';
        if (isHistory || heard.get(dialog)?.get(region) === region.textContent) returnSilently(region);
      }
      heard.delete(dialog);
    }
  };
  document.addEventListener('beforetoggle', toggle, true);
}
