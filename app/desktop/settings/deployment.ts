// The connection that an installation is shipped with: `connection.json` beside the program.

import { validServer } from '../../shared/addresses/urls.ts';
import { LOCAL_RELAY, OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { recordIn } from '../../shared/is-record.ts';

export interface Connection {
  serverUrl: string;
  serverToken: string;
  allowInsecure: boolean;
  deploymentApplied: string;
}

const officialServer = new URL(OFFICIAL_CHAT);

/** Addresses that nobody chose: they may be replaced by a new deployment's. */
function isOurs(server: string): boolean {
  if (server === LOCAL_RELAY) return true;
  const address = URL.parse(server);
  return (
    address !== null &&
    /^https?:$/.test(address.protocol) &&
    address.host === officialServer.host &&
    [officialServer.pathname, `/brennquist${officialServer.pathname}`].includes(address.pathname)
  );
}

/** Looks at each deployment once. A server that the user chose stays. */
export function applyDeployment(config: Connection, text: string | undefined, userHasServer: boolean): void {
  const file = recordIn(text ?? '');
  if (!file) return;
  const { id, serverUrl, serverToken, allowInsecure } = file;
  const server =
    typeof serverUrl === 'string' ? validServer(serverUrl, { allowInsecure: allowInsecure === true }) : null;
  if (
    id !== config.deploymentApplied &&
    server &&
    typeof serverToken === 'string' &&
    (!userHasServer || isOurs(config.serverUrl))
  ) {
    config.allowInsecure = allowInsecure === true;
    config.serverUrl = server;
    if (serverToken) config.serverToken = serverToken;
  }
  if (typeof id === 'string') config.deploymentApplied = id;
}
