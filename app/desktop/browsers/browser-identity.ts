// Which browser an extension runs in. Brave and others name themselves Chrome; the program behind the connection doesn't.
import type { System } from '../../../platform/system/system.ts';

const NAMES: ReadonlyMap<string, string> = new Map([
  ['chrome', 'Chrome'],
  ['brave', 'Brave'],
  ['msedge', 'Edge'],
  ['firefox', 'Firefox'],
  ['opera', 'Opera'],
  ['vivaldi', 'Vivaldi'],
]);

export const browserName = (program: string): string | undefined =>
  NAMES.get(
    program
      .trim()
      .toLowerCase()
      .replace(/\.exe$/, ''),
  );

const isPort = (port: number) => Number.isSafeInteger(port) && port >= 1 && port <= 65_535;

/** Only the program at the other end of this one connection is looked at. */
export async function resolveBrowser(
  system: Pick<System, 'programBehind'>,
  peerPort: number,
  localPort: number,
): Promise<string | undefined> {
  if (!isPort(peerPort) || !isPort(localPort)) return undefined;
  const program = system.programBehind?.(peerPort, localPort);
  return program === undefined ? undefined : browserName(program);
}
