// One app for each profile folder: a later start hands its arguments to the first, over a socket of its own.
import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import net from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join, resolve } from 'node:path';

const LONGEST = 65_536;
const PATIENCE = 3000;

/** Short, for socket paths are: the folder's own path may not fit. */
const nameOf = (dataDir: string) =>
  `tivora-${createHash('sha256').update(resolve(dataDir)).digest('hex').slice(0, 24)}`;

export const pipeName = (dataDir: string): string => `\\\\.\\pipe\\${nameOf(dataDir)}`;

function socketPath(name: string): string {
  const folder = process.env.XDG_RUNTIME_DIR || join(tmpdir(), `tivora-${userInfo().uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return join(folder, `${name}.sock`);
}

export async function firstInstance(
  dataDir: string,
  args: readonly string[],
  onArgs: (args: readonly string[]) => void,
): Promise<boolean> {
  const name = nameOf(dataDir);
  const path = socketPath(name);
  // The lock is a socket without a file: it goes with its process, however that ends, and two starts
  // at the same moment can't both have it. Others could open it, so the arguments take another way.
  if (await listen(`\0${name}-${userInfo().uid}`, (socket) => socket.destroy())) {
    rmSync(path, { force: true });
    await listen(path, (socket) => takeArguments(socket, onArgs));
    return true;
  }
  for (const end = Date.now() + PATIENCE; Date.now() < end; ) {
    if (await handOver(path, args)) return false;
    await new Promise((done) => setTimeout(done, 50));
  }
  return false;
}

export function listen(path: string, onSocket: (socket: net.Socket) => void): Promise<boolean> {
  return new Promise((done, fail) => {
    const server = net.createServer(onSocket);
    server.on('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? done(false) : fail(error)));
    server.listen(path, () => {
      server.unref();
      done(true);
    });
  });
}

export function takeArguments(socket: net.Socket, onArgs: (args: readonly string[]) => void): void {
  let text = '';
  socket.setEncoding('utf8').setTimeout(PATIENCE, () => socket.destroy());
  socket.on('error', () => {});
  socket.on('data', (part: string) => {
    text += part;
    if (text.length > LONGEST) socket.destroy();
    if (!text.endsWith('\n')) return;
    socket.end('taken\n');
    const received: unknown = JSON.parse(text);
    if (Array.isArray(received)) onArgs(received.filter((arg) => typeof arg === 'string'));
  });
}

export function handOver(path: string, args: readonly string[]): Promise<boolean> {
  return new Promise((done) => {
    const socket = net.connect(path, () => socket.write(`${JSON.stringify(args)}\n`));
    socket.setTimeout(PATIENCE, () => {
      done(false);
      socket.destroy();
    });
    socket.on('data', () => done(true));
    socket.on('error', () => done(false));
    socket.on('close', () => done(false));
  });
}
