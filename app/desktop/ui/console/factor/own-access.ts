// The pages for passkeys and for the authenticator are one view, which asks for itself.
import { render as draw, html } from 'lit-html';
import { nothingHere } from '../blocks/panel.ts';
import { type Open, view } from '../page.ts';
import { securityLayout } from './layout.ts';
import { requestBy } from './parts.ts';
import { type FactorController, render } from './render.ts';

export const openSection =
  (section: 'passkey' | 'authenticator'): Open =>
  (page) => {
    const place = document.createElement('div');
    let controller: FactorController | undefined;
    let loading: Promise<void> | undefined;
    page.signal.addEventListener('abort', () => controller?.dispose());

    async function load(): Promise<void> {
      if (controller) return controller.look();
      draw(nothingHere('Wird geladen …'), place);
      // The console's rights load after each change, since one may have locked it.
      controller = await render(place, { request: requestBy(page.ask), section, onChanged: page.rightsChanged });
      if (page.signal.aborted) controller.dispose();
    }
    function fail(error: unknown): void {
      page.failed(error);
      if (controller) return;
      draw(
        html`<div class="nothing"><p>Die Ansicht konnte nicht geladen werden.</p>
          <button type="button" class="btn line small" @click=${look}>Erneut versuchen</button></div>`,
        place,
      );
    }
    function look(): void {
      loading ??= load()
        .catch(fail)
        .finally(() => (loading = undefined));
    }
    return view({
      // No poll draws the view: it asks for itself. The shell draws the page again once a lock has opened, and by then
      // the session's end has changed, and maybe more.
      draw() {
        look();
        return securityLayout(page, `security-${section}`, place);
      },
    });
  };
