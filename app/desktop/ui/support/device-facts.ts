// What goes along with feedback: the device as the main process knows it, and how the page stands at this moment.
import type { AppState } from '../../../shared/app-state.ts';
import { diagnostics, type FeedbackDiagnostics } from '../../../shared/support/feedback-diagnostics.ts';
import { request } from '../ground/bridge.ts';

/** Newer browsers tell the system in `userAgentData`, the others in `platform`. */
function systemName(): string {
  const { platform, userAgentData } = navigator as Navigator & {
    readonly userAgentData?: { readonly platform: string };
  };
  return userAgentData?.platform || platform || 'nicht verfügbar';
}

function fromPage(state: AppState | undefined) {
  const [, browser = 'nicht verfügbar', browserVersion = ''] =
    /(Edg|Firefox|Chrome|Version)\/([\d.]+)/.exec(navigator.userAgent) ?? [];
  const client = state?.capabilities.platform === 'web' ? 'Web-App' : 'PC-App';
  return { client, os: systemName(), browser, browserVersion };
}

/** The facts exactly as they are sent: anyone who agrees to that has seen all of them. */
export async function deviceFacts(state: AppState | undefined): Promise<FeedbackDiagnostics> {
  const context = await request('feedback-diagnostics').catch(() => undefined);
  const { documentElement } = document;
  const isConnected = (is: boolean | undefined) => (is ? 'verbunden' : 'nicht verbunden');
  return diagnostics({
    ...fromPage(state),
    ...(context?.ok && context.diagnostics),
    width: innerWidth,
    height: innerHeight,
    screenWidth: screen.width,
    screenHeight: screen.height,
    pixelRatio: devicePixelRatio,
    scale: Number(getComputedStyle(documentElement).zoom) || 1,
    language: navigator.language,
    theme: documentElement.dataset.theme || 'hell',
    connection: isConnected(state?.connected),
    pluginConnection: isConnected(state?.pluginConnected),
    plugins: state?.plugins.map(({ name, version }) => ({ browser: name, version })),
  });
}
