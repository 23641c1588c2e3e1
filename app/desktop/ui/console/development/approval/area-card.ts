// An area of the working state: whether it may go out, what it changes, and whether its changes are ticked by themselves.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { counted } from '../../../../../shared/console/formats.ts';
import type { ReleaseArea, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { isExactly } from '../ground/publication-rules.ts';
import { check } from './approval.ts';
import { areaLabel, isReady, waitsForStore } from './areas.ts';
import { automation } from './automation.ts';
import { changeItem } from './change-item.ts';
import { previewLinks } from './previews.ts';

export interface CardWords {
  /** Whether nothing in the area holds up the publication. */
  readonly ready: boolean;
  readonly badge: string;
  readonly line: string;
}

function badgeOf({ changed, approved, checksPassed, automatic }: ReleaseArea, waits: boolean): string {
  if (!changed) return '✓ Keine Änderungen';
  if (waits)
    return `${approved ? '✓ Lokales Paket freigegeben' : '○ Lokales Paket noch freizugeben'} · Storeprüfung offen`;
  if (!checksPassed) return approved ? '⚠ Freigegeben · Prüfung offen' : '○ Freigabe und Prüfung offen';
  if (!approved) return '○ Freigabe offen oder zurückgenommen';
  return automatic ? '✓ Automatisch' : '✓ Freigegeben';
}

function lineOf({ changed, checksPassed, items }: ReleaseArea, waits: boolean): string {
  if (!changed) return 'Nichts freizugeben. Dieser Bereich ist unverändert.';
  const checked = checksPassed ? 'Prüfung bestanden' : 'Prüfung noch offen';
  const points = counted(items.length, 'Änderungspunkt', 'Änderungspunkte');
  return `${points} · ${waits ? 'Lokale Paketprüfung bestanden · externe Storeprüfung separat' : checked}`;
}

export function cardWords(area: ReleaseArea, workspace: ReviewWorkspace): CardWords {
  const waits = waitsForStore(area, workspace);
  return { ready: isReady(area) && !waits, badge: badgeOf(area, waits), line: lineOf(area, waits) };
}

/** A card's words for the newest state, also while the page goes on showing the one that somebody is busy with. */
export function newestWords(area: ReleaseArea, shown: ReviewWorkspace, newest: ReviewWorkspace): CardWords {
  if (newest === shown) return cardWords(area, shown);
  const newestArea = newest.release.areas.find(({ id }) => id === area.id);
  if (!isExactly(newest.working, shown.working)) {
    return {
      ready: false,
      badge: '⚠ Neuer Arbeitsstand · Ansicht folgt nach deiner Eingabe',
      line: newestArea
        ? 'Ein neuer Arbeitsstand ist vorhanden; deine aktuelle Eingabe bleibt erhalten.'
        : cardWords(area, shown).line,
    };
  }
  if (!newestArea)
    return { ready: false, badge: '⚠ Bereichsstatus noch nicht bestätigt', line: cardWords(area, shown).line };
  const waits = waitsForStore(newestArea, newest);
  return {
    ready: isReady(newestArea) && !waits,
    badge: waits ? '⚠ Lokales Paket · Storeprüfung offen' : badgeOf(newestArea, false),
    line: lineOf(newestArea, false),
  };
}

const note = (text: string) => html`<p class="note all">${text}</p>`;

export function areaCard(area: ReleaseArea, workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { id, items, approved, changed, automatic } = area;
  const { ready, badge, line } = newestWords(area, workspace, page.newest);
  return html`<article class="dev-card" data-area=${id} data-health=${ready ? 'ok' : 'attention'} tabindex="-1">
    <header><h4>${areaLabel(area)}</h4><span class="state">${badge}</span></header>
    <p class="note">${line}</p>${automation(area, workspace, page)}
    ${
      waitsForStore(area, workspace)
        ? note(
            'Aufmerksamkeit: Google-Freigabe weiterhin offen. Sie blockiert die Softwareveröffentlichung dieses Arbeitsstands nicht.',
          )
        : nothing
    }
    ${previewLinks(area, workspace, page)}
    ${
      id === 'design.pcapp' || id === 'pcapp'
        ? note(
            'Echte PC-Vorschau mit eigenem Profil: ZIP entpacken, preview-access.json daneben speichern, Tivora.exe starten. Keine Installation.',
          )
        : nothing
    }
    ${
      items.length > 0
        ? check(workspace, page, {
            label: 'Alle Änderungen in diesem Bereich geprüft',
            name: `Alle Änderungen in diesem Bereich geprüft · ${areaLabel(area)}`,
            ticked: approved,
            area: id,
            item: null,
          })
        : nothing
    }
    ${
      changed && automatic
        ? note(
            'Automatik ist eingeschaltet. Zurückgenommene Prüfhäkchen sperren nur diesen exakten Arbeitsstand; die Automatik bleibt eingeschaltet. Andere Punkte bleiben unverändert.',
          )
        : nothing
    }
    ${repeat(
      items,
      (item) => item.id,
      (item) => changeItem(workspace, page, area, item),
    )}
  </article>`;
}
