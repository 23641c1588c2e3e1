// The tab that the user looks at, and the eye that hides it.
import type { SanitizedTab } from '../../shared/addresses/tab-sanitizer.ts';
import { element, type Popup, write } from './page.ts';

export function createEye({ i18n, done, feedback, render }: Popup) {
  const eye = element('eye', HTMLButtonElement);
  let current: SanitizedTab | null = null;
  let busy = false;

  async function toggle(): Promise<void> {
    if (busy || !current || current.privacyRestricted) return;
    busy = true;
    eye.disabled = true;
    const isDone = await done({ type: 'visibility', tabId: Number(current.id), visible: !current.visible });
    // What the line said before spoke of another moment.
    feedback(isDone ? '' : 'visibilityFailed');
    busy = false;
    await render().catch(() => undefined);
  }
  eye.addEventListener('click', () => void toggle());

  /** `allowed`: nobody in Tivora keeps the tab back, which its eye alone doesn't change. */
  return (tab: SanitizedTab | null, sharing: boolean, allowed: boolean): void => {
    current = tab;
    const isProtected = tab?.privacyRestricted === true;
    const visible = tab?.visible === true;
    const named = tab && isProtected ? i18n.t('protectedTitle', new URL(tab.url).hostname) : tab?.title;
    write(element('tab-title', HTMLElement), named || i18n.t('currentTab'));
    write(element('tab-state', HTMLElement), i18n.t(stateOf(tab, sharing, allowed)));
    element('tab-dot', HTMLElement).classList.toggle('on', sharing && visible && allowed);
    eye.disabled = busy || !tab || isProtected;
    eye.dataset.on = String(visible);
    const name = i18n.t(isProtected ? 'protectedStatus' : visible ? 'hideTab' : 'showTab');
    eye.title = name;
    eye.removeAttribute('data-i18n-aria-label');
    eye.setAttribute('aria-label', name);
  };
}

function stateOf(tab: SanitizedTab | null, sharing: boolean, allowed: boolean): string {
  if (!sharing) return 'sharingOff';
  if (!tab) return 'publicAvailable';
  if (tab.privacyRestricted) return 'protectedStatus';
  if (!tab.visible) return 'hiddenStatus';
  return allowed ? 'visibleStatus' : 'hiddenInTivora';
}
