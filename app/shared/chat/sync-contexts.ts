// The message that tells the chat server which rooms the app wants to be in.
// Every room but the community's travels with a public address that proves it.

import { chatsFor, classifyURL } from '../addresses/urls.ts';
import { isRoomId, JOINED_ROOMS } from './chat-protocol.ts';
import { GLOBAL_ROOM } from './global-room.ts';

/** Keeps the message below the size limit of the product server's chat endpoint. */
const MOST_BYTES = 60 * 1024;

export interface SyncPayload {
  readonly type: 'sync';
  readonly rooms: readonly string[];
  readonly contexts: Readonly<Record<string, { readonly url: string; readonly title: string }>>;
}

const encoder = new TextEncoder();
const size = (value: unknown) => encoder.encode(JSON.stringify(value)).length;

function proof(id: string, address: unknown): { url: string; title: string } | undefined {
  const decision = classifyURL(address);
  const chats = decision.allowed ? chatsFor(decision.url) : null;
  if (!decision.allowed || (id !== chats?.page.id && id !== chats?.site.id)) return undefined;
  return { url: decision.url, title: new URL(decision.url).hostname };
}

export function syncPayload(
  ids: Iterable<string>,
  contexts: Readonly<Record<string, { readonly url?: unknown } | undefined>> = {},
  maxBytes: number = MOST_BYTES,
): SyncPayload {
  const rooms: string[] = [];
  const proofs: Record<string, { url: string; title: string }> = {};
  const seen = new Set<string>();
  let bytes = size({ type: 'sync', rooms, contexts: proofs });

  for (const id of ids) {
    if (rooms.length === JOINED_ROOMS) break;
    if (!isRoomId(id) || seen.has(id)) continue;
    seen.add(id);
    const context = id === GLOBAL_ROOM ? undefined : proof(id, contexts[id]?.url);
    if (!context && id !== GLOBAL_ROOM) continue;
    // What this room adds to the text: its id, its proof, and a comma before each but the first.
    const known = Object.keys(proofs).length;
    const added =
      size(id) + (rooms.length > 0 ? 1 : 0) + (context ? size(id) + 1 + size(context) + (known > 0 ? 1 : 0) : 0);
    // One that is too big is left out; a later, shorter one may still fit.
    if (bytes + added > maxBytes) continue;
    bytes += added;
    rooms.push(id);
    if (context) proofs[id] = context;
  }
  return { type: 'sync', rooms, contexts: proofs };
}
