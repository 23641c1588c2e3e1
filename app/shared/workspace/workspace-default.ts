// The standard layout: a page's Second Layer on the left, its chat on the right.

import { projectPublicTab } from '../addresses/public-tab-context.ts';
import { chatsFor } from '../addresses/urls.ts';
import type { ChatRoom } from '../app-state.ts';
import { UserError } from '../user-error.ts';
import { follow } from './layer-tabs.ts';
import type { WorkspaceRecord } from './workspace.ts';

export function restoreDefault(workspace: WorkspaceRecord, room: Pick<ChatRoom, 'url' | 'title'>): WorkspaceRecord {
  const tab = projectPublicTab(room);
  const chats = tab && !tab.privacyRestricted ? chatsFor(tab.url) : null;
  if (!tab || !chats) throw new UserError('Wähle zuerst eine öffentliche Webseite.');
  const { id, host, siteId } = chats.page;
  const page = { url: tab.url, title: tab.title || host };
  follow(workspace, { type: 'page', page: { id, ...page, host, siteId, scope: 'page', layerPages: [page] } });
  return Object.assign(workspace, {
    lastLayerTarget: workspace.layerTarget,
    layerPlacement: 'embedded',
    detached: { ...workspace.detached, websites: false },
    websitesClosed: false,
    slots: ['layer', 'websites'],
    primary: 'layer',
    privateMode: 'hidden',
  });
}
