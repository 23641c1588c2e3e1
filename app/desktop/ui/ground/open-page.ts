// Opens a page at the user's wish, past what is being written about another one.
import { wishForCursor } from '../../../page/kit/cursor.ts';
import type { Requests } from '../../../shared/requests.ts';
import { addressOf } from '../../../shared/workspace/layer-tabs.ts';
import type { PageRequest } from '../../../shared/workspace/workspace-requests.ts';
import { leaveEditorFor } from './around-frame.ts';
import { request } from './bridge.ts';
import { appState } from './state.ts';

type OpenPageReply = Awaited<Requests['open-page']['out']>;

/** Runs `open`, which leads to a page's Second Layer, past what is being written in another one. */
export async function pastEditor(url: string, open: () => Promise<OpenPageReply>): Promise<OpenPageReply> {
  const before = addressOf(appState()?.workspace.layerTarget);
  const wish = wishForCursor();
  const reply = await open();
  if (reply.ok && !reply.behind) leaveEditorFor(reply.url ?? url, before, wish);
  return reply;
}

export function openPage(page: PageRequest): Promise<OpenPageReply> {
  const open = () => request('open-page', page);
  return page.mode === 'chat' ? open() : pastEditor(page.url, open);
}
