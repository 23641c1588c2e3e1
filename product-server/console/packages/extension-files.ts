// The extension's packages as files, for operators who may see them. Each lies under its checksum, so nobody gets another
// one than they pressed for; one that has changed on the disk is no longer given away.
import { buffer } from 'node:stream/consumers';
import { CONSOLE_HOSTS } from '../../../app/shared/console/served.ts';
import { EXTENSION_PACKAGES } from '../../../app/shared/console/stores-actions.ts';
import { attachment } from '../../attachment.ts';
import { contentsOf } from '../../browsers/package-contents.ts';
import { type OpenEndpoint, Refused } from '../../endpoint.ts';
import { zip } from '../../zip.ts';
import { GUIDE, guideOf, packageFile, packetFile, packetOf } from './submission.ts';

const PLACE = new RegExp(`^${EXTENSION_PACKAGES}([0-9a-f]{64})/([^/]+)$`);
/** The headers of the guide: it is read beside the console, and has no scripts. */
const PAGE = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
};

export const openExtensionFiles: OpenEndpoint = ({ operators, extensions }) => ({
  path: EXTENSION_PACKAGES,
  hosts: CONSOLE_HOSTS,
  limit: 0,
  async answer(request) {
    operators.reader(request, 'admin-stores');
    const [, digest, file = ''] = PLACE.exec(request.url.pathname) ?? [];
    const extensionPackage = (await extensions.kept()).find(({ sha256 }) => sha256 === digest);
    const archive = request.method === 'GET' && extensionPackage && (await extensions.read(extensionPackage));
    if (archive) {
      const headers = attachment(file, 'application/zip');
      if (file === packageFile(extensionPackage)) return { headers, body: archive, onlyRead: true };
      if (file === packetFile(extensionPackage))
        return { headers, body: await buffer(zip(packetOf(extensionPackage, archive))), onlyRead: true };
      if (file === GUIDE)
        return { headers: PAGE, body: guideOf(extensionPackage, contentsOf(archive)), onlyRead: true };
    }
    throw Refused.of('Dieses Paket gibt es nicht mehr.', 404);
  },
});
