// "Ansicht": which outer panes are shown.
import { html, type TemplateResult } from 'lit-html';
import { openDialog } from '../../../page/kit/dialog.ts';
import { icon } from '../../../page/kit/icon.ts';
import { label, wordsOf } from '../../../page/kit/label.ts';
import { t } from '../../../page/texts.ts';
import { PANES, type Pane } from '../../../shared/workspace/frame-layout.ts';
import type { Frame } from './frame.ts';
import { paneName } from './frame-names.ts';

export const viewButton = (frame: Frame): TemplateResult =>
  html`<button type="button" id="workspace-view" class="btn frame-view-button"
    title=${t('Bereiche ein- oder ausblenden')} aria-label=${wordsOf(t('☷ Ansicht'))} aria-haspopup="dialog"
    @click=${() => openMenu(frame)}>${label(t('☷ Ansicht'))}</button>`;

function openMenu(frame: Frame): void {
  const { layout } = frame;
  const { signal } = openDialog({
    heading: t('Dein Arbeitsplatz'),
    className: 'frame-menu',
    body(dialog) {
      const toggle = (pane: Pane) => {
        const isShown = layout.isShown(pane);
        const text = isShown
          ? t('✓ Angezeigt · {pane}', { pane: paneName(pane) })
          : t('○ Ausgeblendet · {pane}', { pane: paneName(pane) });
        const change = () => {
          frame.show(pane, !isShown);
          dialog.redraw();
        };
        return html`<li><button type="button" aria-pressed=${isShown} @click=${change}>
          ${isShown ? icon('eye') : icon('eyeoff')}${text.replace(/^[✓○] /, '')}
        </button></li>`;
      };
      return html`<ul>${PANES.map(toggle)}</ul>`;
    },
    foot({ close }) {
      const standard = () => {
        layout.reset();
        frame.apply();
        close();
      };
      const drafts = () => {
        close();
        document.getElementById('recovered-drafts')?.click();
      };
      return html`<button type="button" class="btn line" @click=${standard}>${t('Standardansicht')}</button>
        <button type="button" class="btn line" @click=${drafts}>${t('Gesicherte Entwürfe')}</button>
        <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`;
    },
  });
  signal.addEventListener('abort', frame.enterDrawer);
}
