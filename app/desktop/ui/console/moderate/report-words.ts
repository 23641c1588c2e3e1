import type { ReportedContentItem, ReportState } from '../../../../shared/console/reports-actions.ts';

export const STATES: Readonly<Record<ReportState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
  dismissed: 'Zurückgewiesen',
};
const UNNAMED = 'Gemeldeter Inhalt';
/** As it is called now. */
export const titleOf = ({ preview, publicTarget, kind }: ReportedContentItem): string =>
  publicTarget?.title || preview?.title || kind || UNNAMED;
/** As it was called when it was reported. */
export const reportedTitleOf = ({ preview, publicTarget, kind }: ReportedContentItem): string =>
  preview?.title || publicTarget?.title || kind || UNNAMED;
