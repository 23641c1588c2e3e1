// All tabs of a browser have one sign-in. Where one of them ends it, none may go on showing what belonged to it.
//   signOuts().tell()
//   signOuts().hear(leave)
const CHANNEL = 'sign-outs';

export interface SignOuts {
  /** Tells all tabs but this one. */
  tell(): void;
  hear(react: () => void): void;
}

/** One channel for each page: what it tells by another one, it would hear itself. */
let channel: BroadcastChannel | undefined;

export function signOuts(): SignOuts {
  channel ??= new BroadcastChannel(CHANNEL);
  const shared = channel;
  return {
    tell: () => shared.postMessage(null),
    hear: (react) => shared.addEventListener('message', react),
  };
}
