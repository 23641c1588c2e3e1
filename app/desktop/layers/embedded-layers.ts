// The Second Layers that stand in the main window: opened after their page was confirmed, one of them active.

import { roomFor } from '../../shared/addresses/urls.ts';
import type { LayerWish, WindowKey } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import type { Behind } from '../../shared/requests.ts';
import { isServerId } from '../../shared/server-ids.ts';
import { UserError } from '../../shared/user-error.ts';
import { failure } from '../../shared/website/page-check-result.ts';
import { hasRoom, type Position, place, remove } from '../../shared/workspace/dock-layout.ts';
import * as tabs from '../../shared/workspace/layer-tabs.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import type { LayerRequest } from '../../shared/workspace/workspace-requests.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import { answer, type HandlersOf, nothing, Refusal } from '../windows/handlers.ts';
import type { Turns } from '../windows/turns.ts';
import type { LayerWindows } from './layer-windows.ts';

type OpenResult = ({ readonly ok: true } & Behind) | { readonly ok: false; readonly error: string };

export interface OpenLayerOptions {
  /** Without a position, the layer takes a free place, or stays where it is. */
  readonly position?: Position | undefined;
  /** The layer's page has been confirmed. */
  readonly verified?: boolean;
  /** The turn that an earlier wish for this layer took. */
  readonly turn?: number;
}

export interface EmbeddedLayers {
  readonly wish: LayerWish | null;
  profileChanged(): void;
  /** A page is confirmed first, unless that has been done. */
  openLayer(target: LayerTarget, options?: OpenLayerOptions): OpenResult | Promise<OpenResult>;
  /** The reader has come to another layer since that turn. */
  isLate(turn: number): boolean;
  /** The layer that its reader wished for last is closed by now, or the app has gone along with their browser. */
  hasLeft(): boolean;
  /** Closes the active layer when there is no key. The caller saves and pushes. */
  closeLayer(key?: string): void;
  /** Brings the layer of a window of its own back into the main one. */
  dock(key: WindowKey, position?: Position): void;
  readonly requests: HandlersOf<'open-layer' | 'layer-tab' | 'dock-layer'>;
}

const LONGEST = 65_536;
const UNCONFIRMED = 'Die Webseite konnte nicht bestätigt werden.';

export function createEmbeddedLayers(parts: {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  readonly windows: Pick<LayerWindows, 'target' | 'closeSame' | 'close' | 'focus'>;
  readonly turns: Pick<Turns, 'take' | 'hasWritten'>;
  confirmPage: ConfirmPage;
  /** The embedded view has nothing to show any more. */
  closeView(): void;
  readonly errors: Pick<Chat, 'setError' | 'forgetError'>;
  showMain(pane: 'layer'): void;
  dropFollowProposal(): void;
  save(): void;
  push(): void;
}): EmbeddedLayers {
  const { config, rooms, turns } = parts;
  let problem = '';
  let wishes = 0;
  let wish: LayerWish | null = null;
  /** The turn of the wish that brought the layer in front. */
  let inFront = 0;
  let wishedFor: string | undefined;
  const fail = (reason: string) => {
    problem = reason;
    parts.errors.setError(reason);
  };

  /** `requestedTarget` is the target as it was before its page was confirmed. */
  function openLayer(
    target: LayerTarget,
    {
      position = 'auto',
      verified = false,
      turn = turns.take(),
      requestedTarget,
    }: OpenLayerOptions & { readonly requestedTarget?: LayerTarget } = {},
  ): OpenResult | Promise<OpenResult> {
    if (target.type === 'page' && !layerFor(target.page?.url)) {
      throw new UserError('Bitte eine öffentliche Webseite wählen.');
    }
    if (target.type === 'page' && !verified && !isOpen(target)) return openConfirmed(target, position, turn);
    if (!verified && turns.hasWritten(turn)) return waitBehind(target);
    if (target.type === 'page' && !verified) return turnTo(target, position, turn);
    const { workspace } = config;
    const page = roomFor(tabs.addressOf(target))?.id;
    const passing = page !== undefined && rooms.sessionPages.has(page) && !rooms.manualPages.has(page);
    const { section, ...whole } = target;
    const marked = passing ? { ...whole, sessionOnly: true } : whole;
    const front = workspace.layerTarget;
    workspace.layerPlacement = 'embedded';
    if (requestedTarget) tabs.openVerified(workspace, requestedTarget, marked);
    else tabs.open(workspace, marked);
    parts.windows.closeSame(workspace.layerTarget);
    if (turn > inFront) {
      inFront = turn;
      wishedFor = tabs.key(workspace.layerTarget);
      if (section) wish = { number: ++wishes, section };
    } else if (tabs.list(workspace).some(({ key }) => key === tabs.key(front))) {
      // A slow website was confirmed after its reader had turned to another one.
      workspace.layerTarget = front;
    }
    workspace.lastLayerTarget = workspace.layerTarget;
    place(workspace, 'layer', position);
    rooms.boardOpened();
    parts.errors.forgetError(problem);
    parts.save();
    parts.push();
    return { ok: true };
  }

  /** Opens the layer behind the others: somebody writes by now, maybe in the very pane that it would take. */
  function waitBehind(target: LayerTarget): OpenResult {
    tabs.openBehind(config.workspace, target);
    parts.save();
    parts.push();
    return { ok: true, behind: true };
  }

  async function openConfirmed(target: LayerTarget, position: Position, turn: number): Promise<OpenResult> {
    try {
      // A website may be slow, or guard itself against everything but browsers: people talk about it all the same.
      const checked = await parts.confirmPage(target.page?.url, { allowUnconfirmedPublic: true });
      const url = checked.ok ? checked.url : checked.unconfirmedPublicUrl;
      if (!url) {
        // After a change of the workspace, nobody who is here wished for it.
        if (!checked.ok && checked.code !== 'workspace_changed') fail(checked.error);
        return checked;
      }
      const page = { ...target.page, url, title: target.page?.title ?? '' };
      if (turns.hasWritten(turn)) return waitBehind({ ...target, page });
      return await openLayer({ ...target, page }, { position, verified: true, turn, requestedTarget: target });
    } catch (error) {
      if (!(error instanceof UserError)) throw error;
      const reason = error.message || UNCONFIRMED;
      fail(reason);
      return { ...failure('unconfirmed'), error: reason };
    }
  }

  const isOpen = (target: LayerTarget) => tabs.list(config.workspace).some(({ key }) => key === tabs.key(target));

  /** Turns to an open layer at once, and asks its website afterwards. */
  function turnTo(target: LayerTarget, position: Position, turn: number): OpenResult | Promise<OpenResult> {
    const opened = openLayer(target, { position, verified: true, turn });
    void answer(() => lookAgain(target, turn));
    return opened;
  }
  /** The website may have moved since its layer was opened: then its new page gets the tab. */
  async function lookAgain(target: LayerTarget, turn: number): Promise<void> {
    const checked = await parts.confirmPage(target.page?.url);
    if (!checked.ok || checked.plainOnly || !isOpen(target) || turns.hasWritten(turn)) return;
    if (layerFor(checked.url)?.id === tabs.layerOf(target)) return;
    const page = { title: '', ...target.page, url: checked.url };
    await openLayer({ ...target, page }, { verified: true, turn, requestedTarget: target });
  }

  const openWanted: EmbeddedLayers['openLayer'] = ({ rating, ...target }, options) => {
    const isElsewhere = target.type === 'layer' && tabs.key(target) !== tabs.key(config.workspace.layerTarget);
    const opened = openLayer(target, options);
    if ('behind' in opened) return opened;
    if (target.item || rating || isElsewhere) wish = { number: ++wishes, ...(rating ? { rating } : {}) };
    return opened;
  };

  function closeLayer(key?: string): void {
    const { workspace } = config;
    const active = tabs.key(workspace.layerTarget);
    if (workspace.layerTarget) workspace.lastLayerTarget = workspace.layerTarget;
    if (!tabs.close(workspace, key)) return;
    if (!workspace.layerTarget) remove(workspace, 'layer');
    if (key === undefined || key === active) parts.closeView();
    rooms.boardClosed();
    rooms.pruneSession();
  }

  async function dock(key: WindowKey, position?: Position): Promise<void> {
    const target = parts.windows.target(key);
    if (!target) return;
    parts.showMain('layer');
    // As long as a place is free, no other pane goes for it.
    const first = hasRoom(config.workspace, 'layer') ? 'auto' : position;
    // The window stays until this worked: if the page can't be confirmed now, it is all that the user has of the layer.
    const openResult = await answer(() => openLayer(target, { position: first }));
    // Somebody writes by now, so the layer waits behind the others, and its window stays.
    if ('behind' in openResult) return;
    if (openResult.ok) {
      place(config.workspace, 'layer', position);
      parts.windows.close(key);
      parts.save();
      parts.push();
    }
    // Failures with a code come from the check of the page, and have been shown already.
    else if (openResult.error && !('code' in openResult)) fail(openResult.error);
  }

  return {
    get wish() {
      return wish;
    },
    profileChanged() {
      wish = null;
    },
    openLayer: openWanted,
    isLate: (turn) => turn < inFront,
    hasLeft: () => wishedFor !== undefined && wishedFor !== tabs.key(config.workspace.layerTarget),
    closeLayer,
    dock: (key, position) => void dock(key, position),
    requests: {
      'dock-layer': {
        check: nothing,
        run(_, from) {
          if (!parts.windows.target(from)) return { ok: false };
          void dock(from);
          return { ok: true };
        },
      },
      'open-layer': {
        check(value) {
          const fits = isRecord(value) && JSON.stringify(value).length <= LONGEST;
          return fits ? (value as unknown as LayerRequest) : new Refusal({ ok: false, error: 'Ungültige Webseite.' });
        },
        run: (value, from) =>
          answer(async () => {
            parts.dropFollowProposal();
            // A layer that is wanted in another one's window opens in the main window, which may lie behind that.
            if (parts.windows.target(from)) parts.showMain('layer');
            const { url, title, content } = value;
            const known = { url: String(url), title: String(title ?? '') };
            if (isServerId(content)) {
              return openWanted({ type: 'layer', id: layerFor(url)?.id ?? '', item: content, ...known });
            }
            return openLayer({ type: 'page', page: known });
          }),
      },
      'layer-tab': {
        check: (value) => (isRecord(value) && typeof value.key === 'string' ? value : new Refusal({ ok: false })),
        async run(value) {
          const { key, close } = value as { key: string; close?: unknown };
          if (!/^embedded(?::|$)/.test(key)) {
            if (close) parts.windows.close(key);
            else parts.windows.focus(key);
            return { ok: true };
          }
          const { workspace } = config;
          if (close) closeLayer(key === 'embedded' ? undefined : key);
          else {
            parts.dropFollowProposal();
            const tab = tabs.restore(workspace).find((each) => tabs.key(each) === key) ?? workspace.layerTarget;
            if (tab) await openLayer(tab);
          }
          parts.save();
          parts.push();
          return { ok: true };
        },
      },
    },
  };
}
