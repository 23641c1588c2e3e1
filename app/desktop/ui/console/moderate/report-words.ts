import type { ReportedContentItem, ReportState } from '../../../../shared/console/reports-actions.ts';

export const STATES: Readonly<Record<ReportState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
  dismissed: 'Zurückgewiesen',
};
const UNNAMED = 'Gemeldeter Inhalt';
export const titleOf = ({ preview, publicTarget, kind }: ReportedContentItem): string =>
  preview?.title || publicTarget?.title || kind || UNNAMED;
