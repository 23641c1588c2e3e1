// What shutting somebody out does to what they pay for every month, said before it is done.
import { html } from 'lit-html';
import type { RunningContract } from '../../../../shared/console/billing-actions.ts';
import { counted } from '../../../../shared/console/formats.ts';
import { timeText } from '../../../../shared/formats.ts';
import { lines } from './note.ts';

const rests = ({ organization, paidUntil }: RunningContract): string => {
  const [what, it] = organization ? [`Der Vertrag für ${organization}`, 'er'] : ['Die Mitgliedschaft', 'sie'];
  const day = timeText(paidUntil * 1000, 'date');
  return `${what} ist bis ${day} bezahlt. Besteht dann eine Sperre, ruht ${it}, und es wird nichts abgebucht.`;
};

/** Says for each running contract that it will rest; undefined where none runs. */
export const willRest = (contracts: readonly RunningContract[] = []): unknown =>
  contracts.length > 0 ? html`${lines(contracts.map(rests))}` : undefined;

export const goOnAfterPilot = (count = 0): string | undefined =>
  count > 0
    ? `Endet der Pilot, ${count === 1 ? 'geht' : 'gehen'} sofort ${counted(count, 'ruhender Vertrag', 'ruhende Verträge')} weiter, und die nächste Monatsgebühr wird abgebucht.`
    : undefined;
