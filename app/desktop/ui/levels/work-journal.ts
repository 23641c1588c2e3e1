// Work for the project that earned points, for those who do it.
import { html } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { timeTag } from '../../../page/kit/time.ts';
import { t } from '../../../page/texts.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { askLevels } from './ask-levels.ts';

export async function openWorkJournal(): Promise<void> {
  const waits = stillWaiting();
  const { workRules, work } = await askLevels('xp-state', {});
  if (!workRules || !waits()) return;
  const dialog = openDialog({
    heading: t('Deine Projektarbeit'),
    body: () => html`<p class="note">${t('Bestätigte Projektarbeit, Moderationen und bearbeitete Vorgänge werden automatisch anhand eindeutiger Nachweise gutgeschrieben. Dieselbe Tätigkeit zählt nur einmal. Es gibt kein Tageslimit und keine manuelle Punktevergabe.')}</p>
      <h3>${t('Letzte 30 belegten Buchungen')}</h3>
      <ul>${work.map(
        ({ created, points, note }) =>
          html`<li>${timeTag(created * 1000)} · ${count(points)} XP · <span dir="auto">${note}</span></li>`,
      )}</ul>`,
  });
  closeWithAccount(dialog);
}
