// What we ask of our pages, and how far the public ones and the next ones are with it. The words of a state tell its
// colour, too.
import type { AuditRow } from '../../../app/shared/console/review-history.ts';
import type { StateAudits } from '../../publishing/audits.ts';
import type { PageAudit, Requirement } from '../../publishing/page-audit.ts';

const TITLES: Readonly<Record<Requirement, string>> = {
  words: 'Jede Seite hat in jeder Sprache Titel und Beschreibung',
  links: 'Jeder Link führt zu einer Seite',
  own: 'Keine Seite lädt etwas von anderen Anbietern',
  light: 'Keine Seite braucht mehr als 500 KB',
};

function statusOf(served: number | undefined, working: number | undefined): string {
  if (served === undefined || working === undefined) return 'Noch nicht geprüft';
  if (working === 0) return served === 0 ? 'Umgesetzt' : 'Im Arbeitsstand vorbereitet';
  return served === 0 ? 'Abweichung im Arbeitsstand' : 'Nicht umgesetzt';
}

const countText = (count: number | undefined) => {
  if (count === undefined) return 'noch nicht geprüft';
  return count === 0 ? 'erfüllt' : `${count} ${count === 1 ? 'Abweichung' : 'Abweichungen'}`;
};

export const auditRows = ({ served, working }: StateAudits): AuditRow[] =>
  (Object.keys(TITLES) as Requirement[]).map((name) => {
    const unmetIn = (audit: PageAudit | undefined) => audit?.unmet[name];
    const [unmetServed, unmetWorking] = [unmetIn(served), unmetIn(working)];
    const wrong = unmetWorking?.length ? unmetWorking : (unmetServed ?? []);
    const pages = (working ?? served)?.pages ?? [];
    return {
      title: TITLES[name],
      status: statusOf(unmetServed?.length, unmetWorking?.length),
      detail: `Veröffentlichter Stand: ${countText(unmetServed?.length)}. Arbeitsstand: ${countText(unmetWorking?.length)}.`,
      evidence: wrong.length > 0 ? wrong.join(', ') : pages.join(', ') || 'Noch keine Datei gelesen',
    };
  });
