// The page's way to the main process, typed. `Tivora` itself is put into every page before its scripts.
import type { EventName, Events, RequestName, Requests } from '../../../shared/requests.ts';
import { bridgeThroughHost } from './frame-bridge.ts';

interface Bridge {
  call(name: string, value?: unknown): Promise<unknown>;
  mediaURL(id: string): string;
  onState(listener: (value: Events['state']) => void): () => void;
  onSound(listener: (value: Events['sound']) => void): () => void;
  onLayerTarget(listener: (value: unknown) => void): () => void;
  onUploadProgress(listener: (value: number) => void): () => void;
  /** Absent in the web app, which has no website view. */
  onSiteBrowserState?(listener: (value: Events['site-view-state']) => void): () => void;
  onOpenAccount(listener: (value: Events['open-account']) => void): () => void;
  /** Absent in the web app. */
  onShowPane?(listener: (value: Events['show-pane']) => void): () => void;
  /** Absent in the web app, whose pages save for themselves. */
  onSaveDrafts?(listener: (value: number) => void): () => void;
  /** Absent in the web app, which never restarts. */
  onHoldInput?(listener: (value: boolean) => void): () => void;
  /** Absent in the web app, whose windows never come forward by themselves. */
  onRestCursor?(listener: () => void): () => void;
  /** Absent in the web app, which has one window. */
  onAskedElsewhere?(listener: () => void): () => void;
  onWriteAddress?(listener: () => void): () => void;
  onOperatorFocus(listener: (value: Events['operator-focus']) => void): () => void;
  onOpenRepair(listener: () => void): () => void;
  onOpenUpdates(listener: () => void): () => void;
}

declare global {
  interface Window {
    readonly Tivora: Bridge;
  }
}

// A frame has to make its `Tivora` itself, and here, as some modules make requests as soon as they are loaded.
if (globalThis.frameElement) bridgeThroughHost();

type Value<Name extends RequestName> = undefined extends Requests[Name]['in']
  ? [value?: Requests[Name]['in']]
  : [value: Requests[Name]['in']];

/** Makes a request. A promise that rejects means that the request failed as a whole. */
export function request<Name extends RequestName>(
  name: Name,
  ...[value]: Value<Name>
): Promise<Awaited<Requests[Name]['out']>> {
  return window.Tivora.call(name, value) as Promise<Awaited<Requests[Name]['out']>>;
}

const SUBSCRIPTIONS = {
  state: 'onState',
  sound: 'onSound',
  'layer-target': 'onLayerTarget',
  'upload-progress': 'onUploadProgress',
  'site-view-state': 'onSiteBrowserState',
  'open-account': 'onOpenAccount',
  'show-pane': 'onShowPane',
  'save-drafts': 'onSaveDrafts',
  'hold-input': 'onHoldInput',
  'rest-cursor': 'onRestCursor',
  'asked-elsewhere': 'onAskedElsewhere',
  'write-address': 'onWriteAddress',
  'operator-focus': 'onOperatorFocus',
  'open-repair': 'onOpenRepair',
  'open-updates': 'onOpenUpdates',
} as const satisfies Record<EventName, keyof Bridge>;

/** Listens to what the main process sends, until the signal ends it. */
export function listen<Name extends EventName>(
  name: Name,
  listener: (value: Events[Name]) => void,
  signal?: AbortSignal,
): void {
  const subscribe = window.Tivora[SUBSCRIPTIONS[name]] as ((run: typeof listener) => () => void) | undefined;
  const off = subscribe?.(listener);
  if (off) signal?.addEventListener('abort', off, { once: true });
}
