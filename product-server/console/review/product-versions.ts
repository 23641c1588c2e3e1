// Which version of each part of the product people have with these web pages. The app and the extension come with their
// own start: what they are, they stay.
import { BUILT, pluginLabel } from '../../../app/shared/browsers/plugin-versions.ts';
import { TivoraControlVersion as control } from '../../../app/shared/console/control-version.ts';
import type { ProductVersions } from '../../../app/shared/console/review-workspace.ts';
import { releaseInfo, versionLabel } from '../../../app/shared/updates/release-info.ts';
import { siteLabel } from '../../publishing/states.ts';

export function versionsWith(
  website: string | undefined,
  app: { readonly version: string } | undefined,
): ProductVersions {
  const plugin = (platform: 'chromium' | 'firefox') => ({
    label: pluginLabel(platform, BUILT[platform]),
    version: BUILT[platform],
  });
  return {
    ...(website !== undefined && { website: { label: siteLabel(website), version: website } }),
    ...(app && { windows: { label: versionLabel(app.version, releaseInfo.build), version: app.version } }),
    chromium: plugin('chromium'),
    firefox: plugin('firefox'),
    controlroom: { label: control.label, version: control.version },
  };
}
