// The help in the app's windows: it loads when somebody first asks for it. The main process carries its questions.
import { askFromPage } from '../../page/support/ask-from-page.ts';
import { createHelpAssistant } from '../../page/support/help-assistant.ts';
import type { HelpHost } from '../../page/support/help-host.ts';
import { locale } from '../../page/texts.ts';
import { request } from './ground/bridge.ts';
import { appState, onState } from './ground/state.ts';
import { openLink } from './writing/media-links.ts';

const viewer = async () => (await request('state')).account?.username ?? '';
const isWeb = appState()?.capabilities.platform === 'web';

const host: HelpHost = {
  ...(isWeb
    ? { ...askFromPage('webapp'), surface: 'webapp', origin: location.origin }
    : { send: (value) => request('help', value), surface: 'pcapp' }),
  viewer,
  language: locale,
  openLink,
  whenSomebodyElse(run, signal) {
    const before = appState()?.account?.id;
    onState(({ account }) => account?.id !== before && run(), signal);
  },
};
Object.assign(globalThis, createHelpAssistant(host));
