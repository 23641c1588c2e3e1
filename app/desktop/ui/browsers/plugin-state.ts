// How the extensions of the connected browsers stand beside those in the stores.

import { clock } from '../../../page/kit/time.ts';
import { t } from '../../../page/texts.ts';
import type { AppState, ConnectedPlugin } from '../../../shared/app-state.ts';
import { isNewer, pluginLabel } from '../../../shared/browsers/plugin-versions.ts';

type State = Pick<AppState, 'plugins' | 'pluginConnected' | 'pluginVersionCatalog'>;

const publishedFor = ({ pluginVersionCatalog }: State, { platform }: ConnectedPlugin) =>
  pluginVersionCatalog?.versions[platform] ?? null;

const nameOf = ({ platform, version }: ConnectedPlugin) =>
  version ? pluginLabel(platform, version) : t('Unbekannte Version');

function isOlder(state: State, plugin: ConnectedPlugin): boolean {
  const published = publishedFor(state, plugin);
  return plugin.version !== '' && published !== null && isNewer(published, plugin.version);
}

/** The extensions that need an update, or whose version isn't known. */
export const outdated = (state: State): readonly ConnectedPlugin[] =>
  state.plugins.filter((plugin) => !plugin.version || isOlder(state, plugin));

export const versionsOf = ({ plugins }: State): string => [...new Set(plugins.map(nameOf))].join(' / ');

export function pluginStatus(state: State): string {
  const { plugins, pluginConnected } = state;
  const version = versionsOf(state);
  if (!pluginConnected) return t('Verbinden');
  if (plugins.some((plugin) => isOlder(state, plugin))) return t('{version} · Aktualisieren', { version });
  if (plugins.some((plugin) => !plugin.version)) return t('{version} · Version prüfen', { version });
  if (plugins.some((plugin) => !publishedFor(state, plugin))) return t('{version} · Testversion', { version });
  const isAhead = plugins.some((plugin) => isNewer(plugin.version, publishedFor(state, plugin) ?? ''));
  return isAhead ? t('{version} · Beta · Store aktuell', { version }) : t('{version} · Aktuell', { version });
}

export function pluginTitle({ plugins, pluginVersionCatalog }: State): string {
  if (plugins.length === 0) {
    return t('Browser-Plugin installieren oder verbinden. Manuelle Webseiten funktionieren auch ohne Plugin.');
  }
  const at = pluginVersionCatalog?.checkedAt;
  const checked = at ? clock(at) : t('bestätigter Store-Stand dieser App');
  return [
    plugins.map((plugin) => `${plugin.name || 'Browser'} · ${nameOf(plugin)}`).join(' / '),
    t('Veröffentlichter Store-Katalog: {checked}', { checked }),
    t('Browser-Folgen und Sichtbarkeit im Plugin einstellen.'),
  ].join(' · ');
}
