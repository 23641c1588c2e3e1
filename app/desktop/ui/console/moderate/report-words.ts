import { html, type TemplateResult } from 'lit-html';
import { counted } from '../../../../shared/console/formats.ts';
import type {
  OtherReports,
  ReportedContentItem,
  ReportPerson,
  ReportState,
} from '../../../../shared/console/reports-actions.ts';
import { beginning } from './public-item.ts';

export const STATES: Readonly<Record<ReportState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
  dismissed: 'Zurückgewiesen',
};
const UNNAMED = 'Gemeldeter Inhalt';
/** What the reported thing is called now. */
export const titleOf = ({ preview, publicTarget, kind }: ReportedContentItem): string =>
  publicTarget?.title || preview?.title || kind || UNNAMED;
/** What the reported thing was called when it was reported. */
const reportedTitleOf = ({ preview, publicTarget, kind }: ReportedContentItem): string =>
  preview?.title || publicTarget?.title || kind || UNNAMED;

export const personName = ({ displayName, username }: ReportPerson): string => displayName || username || 'Konto';

/**
 * Names the reported thing to whoever decides about it: news may have moved another report below their pointer, and
 * many things have the same title.
 */
export function reportedThing(item: ReportedContentItem): TemplateResult {
  const { unavailable, username } = item.author ?? { unavailable: true };
  const author = unavailable
    ? 'Konto nicht mehr verfügbar'
    : `${personName(item.author)}${username ? ` · @${username}` : ''}`;
  return html`<h3 class="stand">${reportedTitleOf(item)}</h3><p class="note">Verfasser: ${author}</p>${beginning(item.preview?.body ?? '')}`;
}

/** Says how many people have reported a thing, where it is more than one. */
export const reportersOf = ({ people }: OtherReports): string =>
  people > 1 ? `Von ${counted(people, 'Person', 'Personen')} gemeldet` : '';
