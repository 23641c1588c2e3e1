// The top of the window: everything that is open, and the pause.
import { html, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from '../bridge.ts';
import { chatTabs } from '../chat/chat-tabs.ts';
import type { Frame } from '../frame/frame.ts';
import { viewButton } from '../frame/view-menu.ts';
import { t } from '../i18n/runtime.ts';
import { icon } from '../kit/icon.ts';
import { label } from '../kit/label.ts';
import { themeButton } from '../kit/theme.ts';

export function topBar(state: AppState, frame: Frame): TemplateResult {
  const { paused } = state;
  const title = paused
    ? t('Webseiten-Chats und sichtbare Anwesenheit wieder fortsetzen')
    : t('Webseiten-Chats und Anwesenheit pausieren. Du wirst unsichtbar; Second-Layer-Beiträge bleiben erhalten.');
  return html`<header class="app-top">
    <nav class="areas" aria-label=${t('Drei Bereiche')}>
      <section>
        <h2>${icon('layer', 'xs')}${t('Second Layer')}</h2>
        <div id="layer-tabs" class="tabrow" role="group" aria-label=${t('Geöffnete Second Layer')}></div>
      </section>
      <section>
        <h2>${icon('chat', 'xs')}${t('Webseiten-Chats')}</h2>
        <div id="website-chat-tabs" class="tabrow" role="group" aria-label=${t('Geöffnete Webseiten-Chats')}>${chatTabs(state)}</div>
      </section>
      <section>
        <h2>${icon('group', 'xs')}${t('Persönlich & Gruppen')}</h2>
        <div id="conversation-tabs" class="tabrow" role="group"
          aria-label=${t('Persönliche Chats, Gruppen und Alle Chats')}></div>
      </section>
    </nav>
    <div class="readout">
      <button type="button" id="updates" class="btn small quiet" hidden></button>
      <button type="button" id="pause" class="btn line" title=${title} aria-label=${title}
        @click=${() => request('toggle-pause')}>${label(paused ? t('▶ Fortsetzen') : t('Ⅱ Pausieren'))}</button>
      ${frame.hideButton('top')}
    </div>
  </header>`;
}

export const toolBar = (frame: Frame, redraw: () => void): TemplateResult =>
  html`<nav class="workspace-tools" aria-label=${t('Arbeitsbereich gestalten')}>
    <div class="set workspace-layout-actions">${viewButton(frame)}</div>
    <div class="set workspace-account-actions">${themeButton(redraw)}</div>
  </nav>`;
