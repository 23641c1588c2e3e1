// What stands where nothing does: the ways to the next conversation.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../shared/page/kit/icon.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { t } from '../i18n/runtime.ts';
import { kindName, OFFERED } from './pane-names.ts';

/** `shown` are the panes that somebody sees already. */
export const nextConversation = (shown: readonly PaneKind[], open: (kind: PaneKind) => void): TemplateResult =>
  html`${icon('layer')}
    <h2 role="heading" aria-level=${shown.length ? 2 : 1}>${t('Platz für dein nächstes Gespräch.')}</h2>
    <div class="acts">
      ${OFFERED.filter((kind) => !shown.includes(kind)).map(
        (kind) => html`<button type="button" class="btn line" @click=${() => open(kind)}>${kindName(kind)}</button>`,
      )}
    </div>`;
