// The product server that another start has begun on the same folder, now or before.
import { readFileSync } from 'node:fs';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createFetch, succeeded } from '../platform/network/client.ts';
import { isFree } from '../platform/network/free-port.ts';
import { type HostMapping, routeOf } from '../platform/network/host-mapping.ts';
import { FolderInUse, type FolderLock, lockFolder } from '../product-server/folder-lock.ts';

/** In milliseconds. Building the pages takes as long, so nobody waits for this. */
const PATIENCE = 500;

const portIn = (mapping: HostMapping) => routeOf(mapping, new URL(OFFICIAL_CHAT).host)?.port;

/** Gives no port until the server answers: while it starts, its file is missing, or leads to the server before it. */
export async function runningPort(file: string): Promise<number | undefined> {
  try {
    const mapping: HostMapping = JSON.parse(readFileSync(file, 'utf8'));
    const fetch = createFetch(mapping);
    const reply = await fetch({ url: `${OFFICIAL_CHAT}?action=health`, timeout: 10_000, limit: 10_000 });
    return succeeded(reply) ? portIn(mapping) : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The port that the last server had, or any free one. A browser in which somebody has left our pages open finds the server
 * nowhere else, also for new pages.
 */
export async function usualPort(file: string): Promise<number> {
  try {
    const port = portIn(JSON.parse(readFileSync(file, 'utf8')));
    return port && (await isFree(port)) ? port : 0;
  } catch {
    return 0;
  }
}

/**
 * Starts the server once its folder is free, or leaves the app to that of another start, where `file` leads. If that
 * one ends first, this start takes over its folder and its port.
 */
export async function findServer(
  folder: string,
  file: string,
  serve: (lock: FolderLock, port: number) => Promise<void>,
  environment = process.env,
): Promise<void> {
  // Until the folder is free, the last server may still listen at its port.
  const begin = async (lock: FolderLock) => serve(lock, await usualPort(file));
  // Only an app that starts itself anew brings this along: it is about to end, and the server with it.
  const patience = environment.TIVORA_STARTER ? undefined : PATIENCE;
  for (let isTold = false; ; isTold = true) {
    try {
      return await begin(await lockFolder(folder, patience));
    } catch (error) {
      if (!(error instanceof FolderInUse)) throw error;
    }
    const port = await runningPort(file);
    if (port !== undefined) {
      console.log(
        `This app uses the product server that runs already, on port ${port}. What it was told at its own start holds, such as roles.`,
      );
      lockFolder(folder, Number.POSITIVE_INFINITY).then(begin).catch(console.error);
      return;
    }
    if (!isTold) console.log('The product server of another start doesn’t answer yet: this app waits for it.');
  }
}
