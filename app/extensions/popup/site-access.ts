// Whether the browser lets the extension talk to our own hosts, and the way to ask for it.
import { MAKER_HOST, PRODUCT_HOST } from '../../shared/build-settings.ts';
import { optional, type Popup, write } from './page.ts';

/** Hints on pages come from the second host: giving access means all that needs it. */
const ACCESS = { origins: [`https://${PRODUCT_HOST}/*`, `https://${MAKER_HOST}/*`] };

export function createSiteAccess({ api, i18n, feedback }: Popup): void {
  const line = optional('site-access');
  const button = optional('ask-access');
  if (!line || !button) return;
  let newest = 0;

  async function show(): Promise<void> {
    const mine = ++newest;
    const granted = await api.permissions.contains(ACCESS).catch(() => undefined);
    if (mine !== newest || granted === undefined || !line || !button) return;
    write(line, i18n.t(granted ? 'siteAccessGranted' : 'siteAccessMissing'));
    line.hidden = false;
    button.hidden = granted;
  }
  const refresh = () => void show();

  button.addEventListener('click', async () => {
    const granted = await api.permissions.request(ACCESS).catch(() => false);
    feedback(granted ? '' : 'siteAccessMissing');
    refresh();
  });
  api.permissions.onAdded.addListener(refresh);
  api.permissions.onRemoved.addListener(refresh);
  i18n.onChange(refresh);
  refresh();
}
