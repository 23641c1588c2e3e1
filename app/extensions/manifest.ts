// What the browsers are told about the extension. One permission more would switch it off for everybody
// at the next update, until they agree.
import { BUILT, pluginLabel } from '../shared/browsers/plugin-versions.ts';
import { FIREFOX_ID, MAKER_HOST, PRODUCT_HOST } from '../shared/build-settings.ts';
import type { Build } from './builds.ts';

/** Gives the extension its id wherever it is installed: the one that the app's pairing host admits. */
const KEY =
  'MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAl16VPWCrfli3+RwAToDn2YiE0clCL5Z58eisq+tNCGmaNLxDpq59gF9+9aWjs5dyd5XRKSdOfEAeQpSHh8AMcjYTWV2D7iGw1IJo+8r88RXgXEnrO1u33xDrpF8gdJhW5Ut6auSARgU3oMSssGh3uVW5b5ATQMpxGuPWAuOqjfgi/8rCJV/DSH+MhjMvKwb7LfPefBPF5mXKSMQLCQDFRhL9pufputJXhu97HgQ6gN2pwXEKybEarA8FlWnCLc91CJYzWqK5oCI/BGcJ/4KnsHkVbQsd6dPzywcV2D5OsI4jQAlzuB00YzugrRtV4TW4IUA3C/QFkbesmA8iFW914wIDAQAB';

const product = `https://${PRODUCT_HOST}`;
const maker = `https://${MAKER_HOST}`;

const shared = {
  manifest_version: 3,
  name: '__MSG_extensionName__',
  description: '__MSG_extensionDescription__',
  default_locale: 'en',
  permissions: ['tabs', 'storage', 'alarms', 'nativeMessaging', 'scripting', 'contextMenus'],
  icons: { 128: 'icon.png' },
  incognito: 'not_allowed',
  content_scripts: [
    {
      matches: [`${product}/app/*`, `${maker}/app/*`],
      js: ['protocol.js', 'web-bridge.js'],
      run_at: 'document_start',
      all_frames: false,
    },
  ],
};
const action = { default_title: '__MSG_actionTitle__', default_popup: 'popup.html', default_icon: 'icon.png' };
const policy = (...hosts: readonly string[]) => ({
  extension_pages: `script-src 'self'; object-src 'none'; connect-src ${hosts.join(' ')}`,
});

/** `bridge` is the app's address on this machine. */
export function manifestFor(platform: Build['platform'], bridge: string): object {
  const version = { version: BUILT[platform], version_name: pluginLabel(platform, BUILT[platform]) };
  return platform === 'chromium'
    ? {
        ...shared,
        ...version,
        minimum_chrome_version: '120',
        host_permissions: [`${product}/*`, `${maker}/*`],
        background: { service_worker: 'background.js' },
        action,
        content_security_policy: policy(bridge, maker, product),
        key: KEY,
      }
    : {
        ...shared,
        ...version,
        browser_specific_settings: {
          gecko: {
            id: FIREFOX_ID,
            strict_min_version: '140.0',
            data_collection_permissions: {
              required: ['browsingActivity', 'authenticationInfo', 'personallyIdentifyingInfo', 'websiteActivity'],
              // Firefox can be asked for this one alone, and so it can be given again after it was taken away.
              optional: ['locationInfo'],
            },
          },
        },
        host_permissions: ['http://127.0.0.1/*', `${maker}/*`, `${product}/app/*`],
        background: { scripts: ['background.js'] },
        action: { ...action, default_area: 'navbar' },
        content_security_policy: policy(bridge, bridge.replace('ws:', 'http:'), maker),
      };
}
