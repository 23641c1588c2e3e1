// Earlier states: each can be looked at, and made the working one again.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { RestorePoint } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { folded } from '../../blocks/folded.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { tabLink, when } from '../ground/links.ts';

const QUESTION =
  'Nur die Arbeitsvorschau zurückstellen. Öffentliche Versionen bleiben unverändert. Ältere Stände ohne vollständigen Änderungsvergleich können erst nach neuer Prüfung veröffentlicht werden.';

function deeds({ id, digest, reason, at }: RestorePoint, page: DevelopmentPage): TemplateResult {
  const restore = page.act(() =>
    page.confirm({ action: 'work-restore', id, digest }, QUESTION, `${reason} · ${when(at)}`),
  );
  return html`${tabLink(`/review.php/c/${id}/index.html`, 'Alte Website-Vorschau ansehen', 'quiet')}<button type="button"
    class="btn line small" @click=${restore}>Als Arbeitsstand wiederherstellen</button>`;
}

export const restorePoints = (
  { history, working }: ReviewWorkspace,
  page: DevelopmentPage,
): TemplateResult | typeof nothing =>
  history.length > 0
    ? folded(
        { key: 'restore-points', title: 'Arbeitsgeschichte & Wiederherstellungspunkte' },
        () =>
          html`<div class="rows">${repeat(
            history,
            ({ id }) => id,
            (point) =>
              html`<div class="entry"><b>${point.reason}</b><small>${point.id} · ${when(point.at)}</small>${
                working && working.digest !== point.digest ? deeds(point, page) : nothing
              }</div>`,
          )}</div>`,
      )
    : nothing;
