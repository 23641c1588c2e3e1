// The pages that the extension opens: in the app when it answers, else on the web.

import { sectionIn } from '../shared/browsers/target-section.ts';
import { MAKER_HOST, PRODUCT_HOST } from '../shared/build-settings.ts';
import { guideFile } from '../shared/site-pages.ts';
import type { BrowserApi, BrowserTab } from './browser-api.ts';
import type { Build } from './builds.ts';
import { type Environment, isReachable } from './environment.ts';
import type { I18n } from './i18n.ts';
import type { Protocol, ProtocolFailure } from './protocol.ts';
import type { Tabs } from './tabs.ts';
import type { AskApp } from './web-app/ask-app.ts';
import type { View } from './worker-requests.ts';

const WINDOW = { type: 'popup', width: 1280, height: 900 } as const;
const NOTICE = { type: 'popup', width: 430, height: 540 } as const;

export type QuoteNotice = 'quote-protected' | 'quote-too-long' | 'quote-open-failed';

export interface OpenPagesParts {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly i18n: I18n;
  readonly protocol: Protocol;
  readonly ask: AskApp['ask'];
  readonly clean: Tabs['clean'];
  /** What the user looks at, if others may know of it. */
  publicTab(): Promise<BrowserTab | undefined>;
}

export function createOpenPages(
  { api, build, i18n, protocol, ask, clean, publicTab }: OpenPagesParts,
  environment: Pick<Environment, 'fetch'>,
) {
  const host = build.platform === 'firefox' ? MAKER_HOST : PRODUCT_HOST;
  const open = (url: string) => api.windows.create({ url, ...WINDOW });

  return {
    webApp: () => open(`https://${host}/app/`),

    async target(view: View, wanted: unknown): Promise<{ ok: true; destination: 'app' | 'web' } | ProtocolFailure> {
      const section = sectionIn(wanted);
      const found = await publicTab();
      const tab = found ? await clean(found) : null;
      if (!tab || tab.privacyRestricted) return protocol.failure('public-target-required');
      const { url, title } = tab;
      const answer = await ask({ type: 'open-target', url, title, view, section });
      if (answer?.ok === true) return { ok: true, destination: 'app' };
      await open(`https://${host}/app/#${new URLSearchParams({ url, view, section })}`);
      return { ok: true, destination: 'web' };
    },

    quote: (quote: string, source: string) =>
      open(`https://${PRODUCT_HOST}/app/index.html#${new URLSearchParams({ quote, source })}`),

    /** Tells why a selected text can't be discussed. */
    notice: (code: QuoteNotice) =>
      api.windows.create({ url: api.runtime.getURL(`popup.html#${code}`), ...NOTICE }).catch(() => undefined),

    /** Nobody has asked for this page, so it comes only where it can be reached. */
    async guide() {
      const url = `https://${host}/${guideFile(await i18n.ready)}#browser-schalter`;
      if (await isReachable(environment, url)) await api.tabs.create({ url }).catch(() => undefined);
    },
  };
}

export type OpenPages = ReturnType<typeof createOpenPages>;
