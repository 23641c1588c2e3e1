// The development page asks the server that it came from. Wherever it didn't, it leads there.
import { html } from 'lit-html';
import { CONSOLE_PLACES } from '../../../../shared/console/served.ts';
import { host } from '../host.ts';
import { type Open, view } from '../page.ts';
import { isServed } from '../served-host.ts';
import { openReview } from './development.ts';

const HERE = 'development';

const leadThere: Open = (page) => {
  let text = 'Entwicklung & Vorschau wird direkt geöffnet …';
  async function openProtected(): Promise<void> {
    const { ok, error } = await host.call('protected', { page: HERE });
    if (ok !== true) text = String(error || 'Zugang fehlgeschlagen');
    page.redraw();
  }
  if (host.inApp) void openProtected();
  else location.replace(`${CONSOLE_PLACES[1]}admin.html#${HERE}`);
  return view({
    load: async () => ({}),
    wait: () => Number.POSITIVE_INFINITY,
    draw: () => html`<p class="nothing" role="status">${text}</p>`,
  });
};

export const open: Open = (page) => (isServed() ? openReview : leadThere)(page);
