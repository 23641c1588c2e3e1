// A button that does something at once: while it works it rests, and what goes wrong stands in the status line. After a
// quick answer another one may have come to its place: the second click of a double click doesn't count.
//   html`<button type="button" class="btn line small" @click=${press(page, () => page.ask('…', {}))}>Jetzt prüfen</button>`
import type { Page } from '../page.ts';

export const press =
  (page: Pick<Page, 'failed' | 'trying'>, work: () => unknown) =>
  async (event: Event): Promise<void> => {
    if ((event as MouseEvent).detail > 1) return;
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    const worked = page.trying();
    try {
      await work();
      worked();
    } catch (error) {
      page.failed(error);
    } finally {
      button.disabled = false;
    }
  };
