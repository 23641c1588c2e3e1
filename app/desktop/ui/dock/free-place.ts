// What stands where nothing does: the ways to the next conversation.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { addressBar } from '../ground/current-bar.ts';
import { kindName, OFFERED } from './pane-names.ts';

/** `shown` are the panes that somebody sees already. */
export const nextConversation = (shown: readonly PaneKind[], open: (kind: PaneKind) => void): TemplateResult =>
  html`${icon('layer')}
    <h2 role="heading" aria-level=${shown.length ? 2 : 1}>${
      addressBar()?.isNative
        ? t('Platz für deine Webseite und dein nächstes Gespräch.')
        : t('Platz für dein nächstes Gespräch.')
    }</h2>
    <p>${
      addressBar()?.isNative
        ? t('Öffne oben deine Webseite, wähle links eine Seite oder öffne hier deine nächste Ansicht.')
        : t('Gib oben eine URL für Second Layer und Chat ein oder wähle links eine Webseite.')
    }</p>
    <div class="acts">
      ${OFFERED.filter((kind) => !shown.includes(kind)).map(
        (kind) => html`<button type="button" class="btn line" @click=${() => open(kind)}>${kindName(kind)}</button>`,
      )}
    </div>`;
