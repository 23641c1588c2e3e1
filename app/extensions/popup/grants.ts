// What the user allows. During the first use the boxes are a proposal: nothing is stored before the user's choice.
import { ignoreSecondClick } from '../../page/kit/ignore-double-click.ts';
import { isSharing } from '../builds.ts';
import { HINTS_CONSENT } from '../switches.ts';
import { element, type Fields, optional, type Popup, write } from './page.ts';

export const GRANTS = [
  'enabled',
  'nativeEnabled',
  'webEnabled',
  'followEnabled',
  'activityEnabled',
  'quoteEnabled',
  'appearanceEnabled',
] as const;
export type Grant = (typeof GRANTS)[number];
type Choice = Readonly<Record<Grant, boolean>>;

const choiceOf = (of: (grant: Grant) => boolean) => Object.fromEntries(GRANTS.map((grant) => [grant, of(grant)]));

export function createGrants({ api, build, i18n, feedback, render }: Popup) {
  const share = element('share', HTMLButtonElement);
  const boxes = [...document.querySelectorAll<HTMLInputElement>('[data-grant]')];
  const proposed = choiceOf(() => true) as Record<Grant, boolean>;
  let settings: Fields = {};
  let busy = false;

  const isSetUp = () => !build.asksFirst || settings.grantSetupComplete === true;
  /**
   * Whether something is allowed by what is stored. Hints on pages are the only thing that nobody has who didn't choose
   * it.
   */
  const isStored = (grant: Grant) =>
    grant === 'activityEnabled' ? settings[grant] === true : settings[grant] !== false;
  const isOn = (grant: Grant) => (isSetUp() ? isStored(grant) : proposed[grant]);
  const grantOf = (box: HTMLInputElement) => GRANTS.find((grant) => grant === box.dataset.grant) ?? 'enabled';

  function show(): void {
    for (const node of document.querySelectorAll<HTMLElement>('[data-setup]')) node.hidden = isSetUp();
    for (const id of ['apply', 'decline']) optional(id)?.toggleAttribute('disabled', busy);
    for (const box of boxes) {
      box.checked = isOn(grantOf(box));
      box.disabled = busy;
    }
    const sharing = isSharing(build, settings);
    share.setAttribute('aria-checked', String(isOn('enabled')));
    share.disabled = busy;
    const state = sharing ? 'onBrowser' : 'offBrowser';
    write(element('share-state', HTMLElement), i18n.t(isSetUp() ? state : 'permissionsAwaiting'));
    if (!build.asksFirst) {
      write(element('share-help', HTMLElement), i18n.t(sharing ? 'publicOnly' : 'otherBrowsersUnchanged'));
    }
  }

  async function save(values: Fields, agreed?: Promise<boolean>): Promise<void> {
    busy = true;
    show();
    try {
      // The browser's question may close this page: its answer counts all the same.
      await api.storage.local.set(values);
      const refused = agreed && !(await agreed.catch(() => false));
      if (refused) await api.storage.local.set({ activityEnabled: false });
      feedback(refused ? 'activityOff' : '');
    } catch {
      feedback('settingFailed');
    }
    busy = false;
    await render().catch(() => feedback('reopen'));
  }

  function choose(grant: Grant, on: boolean): void {
    if (busy) return;
    if (isSetUp()) {
      // The browser is asked within the click: after any wait, it refuses to ask.
      const asks = build.asksConsent && grant === 'activityEnabled' && on;
      return void save({ [grant]: on }, asks ? api.permissions.request(HINTS_CONSENT) : undefined);
    }
    proposed[grant] = on;
    show();
  }

  function complete(values: Choice): void {
    if (busy || isSetUp()) return;
    // Both buttons go, and all below them moves up, under the pointer.
    ignoreSecondClick();
    void save({ ...values, grantSetupComplete: true });
  }

  share.addEventListener('click', () => choose('enabled', !isOn('enabled')));
  for (const box of boxes) box.addEventListener('change', () => choose(grantOf(box), box.checked));
  optional('apply')?.addEventListener('click', () => complete(proposed));
  optional('decline')?.addEventListener('click', () => complete(choiceOf(() => false) as Choice));

  return {
    choose,
    show(now: Fields): void {
      settings = now;
      show();
    },
  };
}
