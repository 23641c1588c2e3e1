// The development page asks the server that it came from. In the app's own window it can't, so there it leads to a page
// that can.
import { html, nothing } from 'lit-html';
import { CONSOLE_PLACES } from '../../../../shared/console/served.ts';
import { press } from '../blocks/press.ts';
import { host } from '../host.ts';
import { type Open, view } from '../page.ts';
import { isServed } from '../served-host.ts';
import { openReview } from './development.ts';

const HERE = 'development';

const leadThere: Open = (page) => {
  let text = 'Entwicklung & Vorschau wird direkt geöffnet …';
  let answered = false;
  async function openProtected(): Promise<void> {
    const { ok, error } = await host.call('protected', { page: HERE });
    text =
      ok === true
        ? 'Entwicklung & Vorschau wurde im geschützten Fenster geöffnet.'
        : String(error || 'Zugang fehlgeschlagen');
    answered = true;
    page.redraw();
  }
  /** Opens the protected window again. The navigation can't: its entry does nothing while its page is shown. */
  const again = html`<button type="button" class="btn line small"
    @click=${press(page, openProtected)}>Erneut öffnen</button>`;
  if (host.inApp) void openProtected();
  else location.replace(`${CONSOLE_PLACES[1]}admin.html#${HERE}`);
  return view({
    load: async () => ({}),
    wait: () => Number.POSITIVE_INFINITY,
    draw: () => html`<div class="nothing"><p role="status">${text}</p>${answered ? again : nothing}</div>`,
  });
};

export const open: Open = (page) => (isServed() ? openReview : leadThere)(page);
