// A button that does something at once: while it works it rests, and what goes wrong stands in the status line.
//   html`<button type="button" class="btn line small" @click=${press(page, () => page.ask('…', {}))}>Jetzt prüfen</button>`
import type { Page } from '../page.ts';

export const press =
  (page: Pick<Page, 'failed' | 'trying'>, work: () => unknown) =>
  async ({ currentTarget }: Event): Promise<void> => {
    const button = currentTarget as HTMLButtonElement;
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
