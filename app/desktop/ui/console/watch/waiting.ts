// What waits for somebody: reported content and feedback.
import { html, nothing, type TemplateResult } from 'lit-html';
import { counted, number } from '../../../../shared/console/formats.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import type { ModerationSummary } from '../../../../shared/console/watch-actions.ts';
import { panel } from '../blocks/panel.ts';
import { sign } from '../blocks/signs.ts';
import { listWaitingReports } from '../moderate/report-filter.ts';
import type { Page } from '../page.ts';
import { listWaitingTickets } from '../tickets/ticket-filter.ts';

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

interface Card {
  readonly key: keyof ModerationSummary;
  readonly title: string;
  readonly page: ConsolePage;
  readonly button: string;
  /** Sets the page's filter, so that its list shows what is counted here, whatever was searched for there before. */
  want(): void;
  readonly available: boolean;
  readonly reason: string | undefined;
  /** Figures that the server must have sent as whole numbers: otherwise the card says that nothing is known. */
  readonly counts: readonly unknown[];
  readonly note: string;
}

function cardsOf({ reportedContent: reported, feedback }: ModerationSummary): Card[] {
  const entries = isCount(reported.entries)
    ? `${counted(reported.entries, 'einzelne Meldung', 'einzelne Meldungen')} · `
    : '';
  return [
    {
      key: 'reportedContent',
      title: 'Gemeldete Inhalte',
      page: 'reports',
      button: 'Meldungen prüfen',
      want: listWaitingReports,
      available: reported.available === true,
      reason: reported.reason,
      counts: [reported.count],
      note: `${entries}Jeder betroffene Inhalt wird einmal gezählt.`,
    },
    {
      key: 'feedback',
      title: 'Unbearbeitetes Feedback',
      page: 'tickets',
      button: 'Feedback öffnen',
      want: () => listWaitingTickets(feedback),
      available: feedback.available === true,
      reason: feedback.reason,
      counts: [feedback.pending, feedback.open, feedback.working],
      note: `${number(feedback.open)} offen · ${number(feedback.working)} in Bearbeitung`,
    },
  ];
}

const NOT_ALLOWED = ['Keine Berechtigung', 'Dieser Bereich ist für deine Rolle nicht freigegeben.'] as const;
const NOT_KNOWN = ['Nicht verfügbar', 'Der aktuelle Zähler konnte nicht bestätigt werden.'] as const;

export function waitingPanel(page: Page, summary: ModerationSummary): TemplateResult {
  const look = page.role === 'moderator' ? 'soft' : 'line small';
  const card = ({ key, title, page: target, button, want, available, reason, counts, note }: Card) => {
    const open = () => {
      want();
      page.go(target);
    };
    const isKnown = available && counts.every(isCount);
    const [words, about] = isKnown ? [number(counts[0]), note] : reason === 'permission' ? NOT_ALLOWED : NOT_KNOWN;
    const health = isKnown && counts[0] === 0 ? 'ok' : 'attention';
    return html`<article data-health=${health} data-dashboard-key=${`moderation:${key}`}><h3>${sign()}${title}</h3>
      <b class=${isKnown ? '' : 'words'}>${words}</b>${
        page.mayOpen(target)
          ? html`<button type="button" class="btn ${look}" @click=${open}>${button}</button>`
          : nothing
      }<p class="note">${about}</p></article>`;
  };
  return panel(
    { title: 'Meldungen & Feedback', detail: 'Offene und in Bearbeitung befindliche Einträge' },
    html`<div class="asks">${cardsOf(summary).map(card)}</div>`,
  );
}
