// The Second Layer's frame has no way of its own to the main process: what it asks for, and what it hears, goes
// through the window around it.
import type { FrameHost } from '../layers/frame-host.ts';

type Listener = (value: unknown) => void;
export type PushKind = 'state' | 'target' | 'progress';

export interface FrameWindow extends Window {
  TivoraEmbedReceive?(kind: string, value: unknown): void;
}

interface HostWindow extends Window {
  readonly TivoraEmbeddedLayer: FrameHost;
}

const around = () => window.parent as HostWindow;

/** From now on, the window around this frame passes on what the main process sends. */
export const listenToHost = (): void => around().TivoraEmbeddedLayer.ready(window);

/** Gives the page its `Tivora`. */
export function bridgeThroughHost(): void {
  const listeners = new Map<string, Set<Listener>>();
  const on = (kind: PushKind) => {
    const own = new Set<Listener>();
    listeners.set(kind, own);
    return (listener: Listener) => {
      own.add(listener);
      return () => own.delete(listener);
    };
  };
  const bridge = Object.freeze({
    mediaURL: (id: string) => around().Tivora.mediaURL(id),
    call: around().TivoraEmbeddedLayer.call,
    onState: on('state'),
    onLayerTarget: on('target'),
    onUploadProgress: on('progress'),
  });
  // Interface bundles built for the earlier name look for it there.
  for (const name of ['Tivora', 'brennquist']) Object.defineProperty(window, name, { value: bridge });
  (window as FrameWindow).TivoraEmbedReceive = (kind, value) => {
    for (const listener of listeners.get(kind) ?? []) listener(value);
  };
}
