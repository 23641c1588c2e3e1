// Goes along to the tab that the user turned to: its Second Layer on the left, its chat on the right.

import { roomFor } from '../../shared/addresses/urls.ts';
import type { BrowserFollow } from '../../shared/browsers/browser-follow.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { sync } from '../../shared/workspace/dock-layout.ts';
import { follow as followLayer } from '../../shared/workspace/layer-tabs.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { type HandlersOf, nothing, Refusal } from '../windows/handlers.ts';
import { isShown } from './browser-catalog.ts';
import type { ConnectedBrowsers } from './connected-browsers.ts';

const REFUSED = { ok: false } as const;

export function createFollowRequest(parts: {
  readonly config: AppSettings;
  readonly follow: BrowserFollow;
  readonly browsers: ConnectedBrowsers;
  readonly chat: Pick<Chat, 'rooms'>;
  /** Somebody writes in the chats' own window or in a website of ours, or has begun to write since this was asked. */
  isWriting(): Promise<boolean>;
  /** Brings the website chat back from its own window. */
  redockChat(): void;
  push(): void;
}): HandlersOf<'follow-browser' | 'stay-here'> {
  const { config, follow, browsers, chat } = parts;
  return {
    'stay-here': {
      check: nothing,
      run() {
        follow.clear();
        parts.push();
        return { ok: true };
      },
    },
    'follow-browser': {
      check(value) {
        const { key } = fieldsOf(value);
        return typeof key === 'number' ? { key } : new Refusal(REFUSED);
      },
      async run({ key }, from) {
        if (from !== 'main' || follow.pending()?.key !== key || (await parts.isWriting())) return REFUSED;
        // The user may have turned to another page since.
        const target = follow.pending();
        if (target?.key !== key || config.paused) return REFUSED;
        const { url, title } = target;
        const page = roomFor(url)?.id;
        const row = browsers.row(target.browser, target.tab);
        if (!page || !chat.rooms.catalogue.has(page) || row?.url !== url || !isShown(row)) {
          // The tab is closed by now, or has no chat. As long as it is proposed, the window asks for it every second.
          follow.clear();
          parts.push();
          return REFUSED;
        }
        const { workspace } = config;
        if (workspace.detached.websites) parts.redockChat();
        followLayer(workspace, { type: 'page', page: { url, title } });
        follow.clear();
        workspace.lastLayerTarget = workspace.layerTarget;
        workspace.layerPlacement = 'embedded';
        workspace.detached.websites = false;
        workspace.slots = ['layer', config.chatDisabled ? null : 'websites'];
        sync(workspace);
        if (config.chatDisabled) chat.rooms.selectPage(page);
        else chat.rooms.followPage(page);
        return { ok: true };
      },
    },
  };
}
