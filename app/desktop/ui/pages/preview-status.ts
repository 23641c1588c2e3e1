// The web app's preview can't see the tabs of the browser it runs in: it says so, in place of "not connected".

import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';

export interface PreviewBrowserStatus {
  readonly count: string;
  readonly detail: string;
  readonly pairLabel: string;
  readonly pairHint: string;
}

/** Pages added by hand and the home page are no browsers. */
export const isBrowser = ({ id }: AppState['browsers'][number]): boolean => id !== MANUAL && id !== 'tivora-home';

export function previewStatus(state: AppState): PreviewBrowserStatus | undefined {
  const { capabilities, pluginConnected, bridgeReady, browsers } = state;
  if (capabilities.platform !== 'web' || !document.querySelector('meta[name="tivora-preview-base"]')) return undefined;
  if (pluginConnected || bridgeReady || browsers.some(isBrowser)) return undefined;
  return {
    count: t('Lokale Browser-Tabs hier nicht angebunden'),
    detail: t(
      'Diese Web-Vorschau zeigt keine lokalen Browser-Tabs. Ein in der Windows-App verbundenes Plugin bleibt davon unabhängig. Webseiten kannst du hier manuell öffnen.',
    ),
    pairLabel: t('Browser-Verbindung erklären'),
    pairHint: t(
      'Diese Web-Vorschau erhält noch keine Tabs von deinem Browser. Prüfe die bestehende Browser-Verbindung in der Windows-App. Im normalen Browser kann eine freigegebene Web-App-Verbindung des Plugins verwendet werden.',
    ),
  };
}
