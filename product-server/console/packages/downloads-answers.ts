// What operators are answered about the app's last versions, and the files themselves.
import { object } from 'valibot';
import {
  APP_DOWNLOADS,
  type AppVersionDownload,
  type DOWNLOADS_ACTIONS,
  type DownloadsActions,
  PACKAGE_KINDS,
} from '../../../app/shared/console/downloads-actions.ts';
import { CONSOLE_HOSTS } from '../../../app/shared/console/served.ts';
import { attachment } from '../../attachment.ts';
import { type Ground, type OpenEndpoint, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import type { KeptApp } from '../../updates/published-apps.ts';
import type { Area } from '../console-answers.ts';

const SOURCE =
  'Die Prüfsummen errechnet der Server aus seinen Kopien. Die des Installers muss die sein, die mit der Veröffentlichung signiert ist.';
const CHANGED = 'Die Kopie dieser Version fehlt auf dem Server oder ist verändert.';

const NAMES = {
  installer: (version: string) => `Tivora-Setup-${version}.exe`,
  zip: (version: string) => `Tivora-${version}.zip`,
} as const;

export function downloadsArea({ clock, apps }: Ground): Area<DownloadsActions, typeof DOWNLOADS_ACTIONS> {
  function itemOf(app: KeptApp): AppVersionDownload {
    const { version, build, published } = app;
    const files = PACKAGE_KINDS.map((kind) => [
      kind,
      { name: NAMES[kind](version), ...app[kind], url: `${APP_DOWNLOADS}${version}/${kind}` },
    ]);
    const isWhole = apps.isWhole(app);
    return {
      version,
      current: build === (apps.latest ?? apps.list()[0])?.build,
      publishedAt: seconds(published),
      files: isWhole ? Object.fromEntries(files) : {},
      ...(!isWhole && { health: 'critical', issues: [CHANGED] }),
    };
  }
  return {
    answers: {
      'admin-downloads': {
        takes: object({}),
        run() {
          const { latest } = apps;
          const list = apps.list();
          return {
            at: seconds(clock.now()),
            // The console has no program of its own.
            controlRoom: { items: [] },
            items: list.map(itemOf),
            checksumSource: SOURCE,
            ...(latest && { currentPublicationConfirmed: list.some(({ build }) => build === latest.build) }),
          };
        },
      },
    },
  };
}

const PLACE = new RegExp(`^${APP_DOWNLOADS}([\\d.]+)/(${PACKAGE_KINDS.join('|')})$`);

export const openAppDownloads: OpenEndpoint = ({ operators, apps }) => ({
  path: APP_DOWNLOADS,
  hosts: CONSOLE_HOSTS,
  limit: 0,
  answer(request) {
    operators.reader(request, 'admin-downloads');
    const [, wanted, found] = PLACE.exec(request.url.pathname) ?? [];
    const kind = PACKAGE_KINDS.find((each) => each === found);
    const app = apps.list().find(({ version }) => version === wanted);
    if (request.method !== 'GET' || !app || !kind || !apps.isWhole(app)) {
      throw Refused.of('Diese Version liegt nicht mehr auf dem Server.', 404);
    }
    const headers = { ...attachment(NAMES[kind](app.version)), 'Content-Length': String(app[kind].bytes) };
    return { headers, body: apps.read(app, kind), onlyRead: true };
  },
});
