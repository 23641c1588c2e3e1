// The help's button at the left edge of a page that has no tool bar for it.
import { html, render } from 'lit-html';
import { icon } from '../kit/icon.ts';

export function installLauncher(open: () => unknown): void {
  if (document.getElementById('tivora-help-open')) return;
  const place = document.createElement('aside');
  place.ariaLabel = 'TVR-KI';
  render(
    html`<button type="button" id="tivora-help-open" class="help-site-launcher" title="TVR-KI" aria-haspopup="dialog"
      @click=${() => open()}>${icon('spark', 's')}<span>TVR-KI</span></button>`,
    place,
  );
  document.body.append(place);
}
