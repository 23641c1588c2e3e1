// All tabs of a browser have one sign-in. Where one of them ends it, none may go on showing what belonged to it.
//   signOuts().tell()
//   signOuts().hear(leave)
const CHANNEL = 'sign-outs';

export interface SignOuts {
  /** To all tabs but this one. */
  tell(): void;
  hear(react: () => void): void;
}

export function signOuts(): SignOuts {
  const channel = new BroadcastChannel(CHANNEL);
  return {
    tell: () => channel.postMessage(null),
    hear: (react) => channel.addEventListener('message', react),
  };
}
