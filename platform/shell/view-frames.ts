// Whose frame asks its reader something. An empty one names no site, and one that a page has written itself names what it
// likes: so the nearest site around it stands for both.
import type { DevTools } from './devtools-pipe.ts';

/** Gives a function that finds the address of a frame, or of the nearest around it that has a host. */
export function followFrames(devtools: DevTools): (frame: string) => string | undefined {
  const around = new Map<string, string>();
  const addresses = new Map<string, string>();
  devtools.on('Page.frameAttached', ({ frameId, parentFrameId }) => around.set(frameId, parentFrameId));
  devtools.on('Page.frameNavigated', ({ frame }) => addresses.set(frame.id, frame.url));
  devtools.on('Page.frameDetached', ({ frameId, reason }) => {
    // Otherwise it goes on in another process.
    if (reason !== 'remove') return;
    around.delete(frameId);
    addresses.delete(frameId);
  });
  return (frame) => {
    for (let at: string | undefined = frame; at; at = around.get(at)) {
      const address = addresses.get(at);
      if (address && URL.parse(address)?.host) return address;
    }
    return undefined;
  };
}
