// The message that tells the chat server which rooms the app wants to be in.
// Every room but the community's travels with a public address that proves it.

import { chatsFor, classifyURL } from '../addresses/urls.ts';
import { remember } from '../remember.ts';
import { isLayerId } from '../server-ids.ts';
import { JOINED_ROOMS } from './chat-protocol.ts';
import { GLOBAL_ROOM } from './global-room.ts';

/** Keeps the message below the size limit of the product server's chat endpoint. */
const MOST_BYTES = 60 * 1024;

export interface SyncPayload {
  readonly type: 'sync';
  readonly rooms: readonly string[];
  readonly contexts: Readonly<Record<string, { readonly url: string; readonly title: string }>>;
}

/** How many bytes a room's id takes, with its quotation marks. */
const ID_SIZE = 66;

const encoder = new TextEncoder();
const size = (value: unknown) => encoder.encode(JSON.stringify(value)).length;

/**
 * The chats that a server can check: those of an address that is public as it stands. Banks' home pages have a name and
 * a Second Layer, but no chat.
 */
export const publicChats = remember((address: unknown) => {
  const decision = classifyURL(address);
  const chats = decision.allowed ? chatsFor(decision.url) : null;
  if (!decision.allowed || !chats) return null;
  const proof = { url: decision.url, title: new URL(decision.url).hostname };
  return { ...chats, proof, proofSize: size(proof) };
});

export function syncPayload(
  ids: Iterable<string>,
  contexts: Readonly<Record<string, { readonly url?: unknown } | undefined>> = {},
  maxBytes: number = MOST_BYTES,
): SyncPayload {
  const rooms: string[] = [];
  const proofs: Record<string, { url: string; title: string }> = {};
  const checkedIds = new Set<string>();
  let proven = 0;
  let bytes = size({ type: 'sync', rooms, contexts: proofs });

  for (const id of ids) {
    if (rooms.length === JOINED_ROOMS) break;
    if (!isLayerId(id) || checkedIds.has(id)) continue;
    checkedIds.add(id);
    const isGlobal = id === GLOBAL_ROOM;
    const chats = isGlobal ? null : publicChats(contexts[id]?.url);
    if (!isGlobal && id !== chats?.page.id && id !== chats?.site.id) continue;
    // What this room adds to the text: its id, its proof, and a comma before each but the first.
    let added = ID_SIZE + (rooms.length > 0 ? 1 : 0);
    if (chats) added += ID_SIZE + 1 + chats.proofSize + (proven > 0 ? 1 : 0);
    // A room that is too big is left out; a later, shorter one may still fit.
    if (bytes + added > maxBytes) continue;
    bytes += added;
    rooms.push(id);
    if (chats) {
      proofs[id] = chats.proof;
      proven++;
    }
  }
  return { type: 'sync', rooms, contexts: proofs };
}
