// One app for each profile folder. The first holds a lock that goes with its process, however that ends,
// and listens; a later start hands it its arguments.
import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import net from 'node:net';
import { ensureFolder } from '../files/folders.ts';

const LONGEST = 65_536;
const TIMEOUT = 3000;
/** A process that ends waits for its last name look-ups, and those for a network that may be gone. */
const LONGEST_END = 15_000;

export interface InstanceCalls {
  /** Locks the profile folder for this process. False when another one has locked it. */
  lock(folder: string): boolean;
  /** Where the first app listens. Gives nothing when other users could listen there in its place. */
  address(name: string): string | undefined;
  /** Removes what is left at an address when nobody listens there any more. */
  clear?(address: string): void;
  /** Called before the first app is asked to come forward. */
  letForward?(): void;
}

/** True for the first app on this folder. */
export async function firstInstance(
  dataDir: string,
  args: readonly string[],
  onArgs: (args: readonly string[]) => unknown,
  { lock, address, clear, letForward }: InstanceCalls,
): Promise<boolean> {
  ensureFolder(dataDir);
  // The folder may have several names, the address has one.
  const folder = realpathSync.native(dataDir);
  const findPlace = () => address(`tivora-${createHash('sha256').update(folder).digest('hex').slice(0, 24)}`);
  for (const end = performance.now() + LONGEST_END; performance.now() < end; ) {
    if (lock(folder)) {
      // The start goes on at once. Others try until somebody listens.
      setImmediate(() => {
        try {
          const place = findPlace();
          if (place) listen(place, (socket) => takeArguments(socket, onArgs), clear);
        } catch (error) {
          console.error(error);
        }
      });
      return true;
    }
    const place = findPlace();
    letForward?.();
    if (place && (await handOver(place, args))) return false;
    // The first app is just starting, or just ending: one that starts itself anew meets its old self here.
    await new Promise((done) => setTimeout(done, 50));
  }
  return false;
}

/** Never fails: an app that no later start can reach still works, and only doesn't come forward at one. */
function listen(place: string, onSocket: (socket: net.Socket) => void, clear: InstanceCalls['clear']): void {
  clear?.(place);
  process.once('exit', () => clear?.(place));
  const server = net.createServer(onSocket);
  server.on('error', () => {});
  server.listen(place).unref();
}

/** The arguments of a later start come as one line of JSON. Whoever sends anything else is no start of ours. */
function takeArguments(socket: net.Socket, onArgs: (args: readonly string[]) => unknown): void {
  let text = '';
  socket.setEncoding('utf8').setTimeout(TIMEOUT, () => socket.destroy());
  socket.on('error', () => {});
  socket.on('data', (part: string) => {
    text += part;
    if (text.length > LONGEST) socket.destroy();
    if (!text.endsWith('\n') || socket.destroyed) return;
    const args = readArguments(text);
    if (!args) {
      socket.destroy();
      return;
    }
    text = '';
    if (onArgs(args) === false) socket.destroy();
    else socket.end('taken\n');
  });
}

function readArguments(text: string): string[] | undefined {
  try {
    const received: unknown = JSON.parse(text);
    return Array.isArray(received) ? received.filter((arg) => typeof arg === 'string') : undefined;
  } catch {
    return undefined;
  }
}

function handOver(place: string, args: readonly string[]): Promise<boolean> {
  return new Promise((done) => {
    const socket = net.connect(place, () => socket.write(`${JSON.stringify(args)}\n`));
    socket.setTimeout(TIMEOUT, () => {
      // The first app is there and reads the arguments once it has time. Sent again, they would count twice.
      done(true);
      socket.destroy();
    });
    socket.on('data', () => done(true));
    socket.on('error', () => done(false));
    socket.on('close', () => done(false));
  });
}
