// What the user allows. During the first use the boxes are a proposal: nothing is stored before the user's choice.
import { isSharing } from '../builds.ts';
import { element, optional, type Popup, write } from './page.ts';

/** Features that are still to come. Stored as false, or they would start one day without anybody's consent. */
const LATER = { webEnabled: false, activityEnabled: false, quoteEnabled: false, appearanceEnabled: false };

export const GRANTS = ['enabled', 'nativeEnabled', 'followEnabled'] as const;
type Grant = (typeof GRANTS)[number];
type Stored = Readonly<Record<string, unknown>>;

export function createGrants({ api, build, i18n, feedback, render }: Popup) {
  const share = element('share', HTMLButtonElement);
  const boxes = [...document.querySelectorAll<HTMLInputElement>('[data-grant]')];
  const proposed: Record<Grant, boolean> = { enabled: true, nativeEnabled: true, followEnabled: true };
  let stored: Stored = {};
  let busy = false;

  const isSetUp = () => !build.asksFirst || stored.grantSetupComplete === true;
  const isOn = (grant: Grant) => (isSetUp() ? stored[grant] !== false : proposed[grant]);
  const grantOf = (box: HTMLInputElement) => GRANTS.find((grant) => grant === box.dataset.grant) ?? 'enabled';

  function show(): void {
    for (const node of document.querySelectorAll<HTMLElement>('[data-setup]')) node.hidden = isSetUp();
    for (const id of ['apply', 'decline']) optional(id)?.toggleAttribute('disabled', busy);
    for (const box of boxes) {
      box.checked = isOn(grantOf(box));
      box.disabled = busy;
    }
    const sharing = isSharing(build, stored);
    share.setAttribute('aria-checked', String(isOn('enabled')));
    share.disabled = busy;
    const state = sharing ? 'onBrowser' : 'offBrowser';
    write(element('share-state', HTMLElement), i18n.t(isSetUp() ? state : 'permissionsAwaiting'));
    if (!build.asksFirst) {
      write(element('share-help', HTMLElement), i18n.t(sharing ? 'publicOnly' : 'otherBrowsersUnchanged'));
    }
  }

  async function save(values: Stored): Promise<void> {
    busy = true;
    show();
    try {
      await api.storage.local.set(values);
      feedback('');
    } catch {
      feedback('settingFailed');
    }
    busy = false;
    await render().catch(() => feedback('reopen'));
  }

  function choose(grant: Grant, on: boolean): void {
    if (busy) return;
    if (isSetUp()) return void save({ [grant]: on });
    proposed[grant] = on;
    show();
  }

  function complete(values: Readonly<Record<Grant, boolean>>): void {
    if (!busy && !isSetUp()) void save({ ...values, ...LATER, grantSetupComplete: true });
  }

  share.addEventListener('click', () => choose('enabled', !isOn('enabled')));
  for (const box of boxes) box.addEventListener('change', () => choose(grantOf(box), box.checked));
  optional('apply')?.addEventListener('click', () => complete(proposed));
  optional('decline')?.addEventListener('click', () =>
    complete({ enabled: false, nativeEnabled: false, followEnabled: false }),
  );

  return (now: Stored): void => {
    stored = now;
    show();
  };
}
