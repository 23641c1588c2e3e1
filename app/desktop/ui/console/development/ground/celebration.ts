// Tells that a publication is through: a banner above everything, once for each publication.
import { html, render } from 'lit-html';
import { festive } from '../../../../../page/celebration/festive.ts';
import { icon } from '../../../../../page/kit/icon.ts';

const VERSION = /^\d+\.\d+\.\d+$/;
/** How many milliseconds the firework and the banner last. */
const [EFFECT, LASTS] = [11_000, 11_500];

/** Publications that were celebrated since the page was loaded. */
const celebrated = new Set<string>();

export interface Celebration {
  readonly box: HTMLElement;
  close(): void;
}

/** Starts the firework. Without one, the banner alone tells it. */
function firework(box: HTMLElement): { stop(): void } | null {
  try {
    return festive.start({ kind: 'release', duration: EFFECT, isCurrent: () => box.isConnected });
  } catch (error) {
    reportError(error);
    return null;
  }
}

export function celebrateRelease(given?: {
  readonly version?: string | undefined;
  readonly txid?: string | undefined;
}): Celebration | undefined {
  const { version = '', txid } = given ?? {};
  if (!VERSION.test(version) || typeof txid !== 'string' || !txid || celebrated.has(txid)) return undefined;
  celebrated.add(txid);
  const box = document.createElement('div');
  box.className = 'celebration';
  box.role = 'status';
  const close = () => {
    clearTimeout(timer);
    effect?.stop();
    box.remove();
  };
  document.body.append(box);
  // As a popover, the banner lies above dialogues, too.
  box.popover = 'manual';
  box.showPopover();
  // Words that come into a region that stands already are read aloud.
  render(
    html`${icon('tivora')}<div><b>Version ${version} ist veröffentlicht!</b><p>Geschafft. Deine Arbeit ist jetzt live. ${icon('spark', 's')}<span class="sr">✨</span></p></div>
      <button type="button" class="btn icon" aria-label="Erfolgsmeldung schließen" @click=${close}>×</button>`,
    box,
  );
  const effect = firework(box);
  const timer = setTimeout(close, LASTS);
  return { box, close };
}
