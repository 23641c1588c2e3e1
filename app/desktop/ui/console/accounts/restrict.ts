// Keeping somebody out, and letting them in again: `restrict(page, peer, name, { lifting })`.
import { html, nothing } from 'lit-html';
import type { RunningContract } from '../../../../shared/console/billing-actions.ts';
import {
  BLOCK_DURATIONS,
  type Block,
  type BlockDuration,
  REASON_LENGTH,
} from '../../../../shared/console/users-actions.ts';
import type { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { pick, tick } from '../blocks/fields.ts';
import { willRest } from '../blocks/resting.ts';
import type { Page } from '../page.ts';
import { blockNote } from './block-note.ts';

const DURATIONS = Object.fromEntries(Object.entries(BLOCK_DURATIONS).map(([value, { label }]) => [value, label]));
const USUAL: BlockDuration = 'week';

const NETWORK = 'Zusätzlich neue Gäste am zuletzt verwendeten Netzwerk für 24 Stunden abweisen';
const RISK =
  'Die Zusatzsperre kann andere Personen im gleichen Netzwerk treffen. Sie ist standardmäßig aus. Die Gastkennung bleibt bei Namenswechsel erhalten; gelöschte Browserdaten und andere Geräte sind nicht sicher zuzuordnen.';

const LIFTED =
  'Der Zugang ist danach sofort wieder offen. Ist ein Gast wegen eines gesperrten Kontos ausgeschlossen, gilt das auch für dieses Konto. Wurden auch neue Gäste aus demselben Netzwerk abgewiesen, endet das ebenfalls. Ruht eine Mitgliedschaft wegen der Sperre, geht sie weiter, und der nächste Monat wird sofort abgebucht.';

const fields = (contracts?: readonly RunningContract[]) => html`
  <label class="field"><span>Begründung · für die betroffene Person sichtbar</span>
    <textarea class="input" name="reason" rows="3" maxlength=${REASON_LENGTH}></textarea></label>
  <div class="fields">${pick({ name: 'duration', label: 'Dauer', options: DURATIONS, value: USUAL })}</div>
  ${contracts?.length ? html`<p class="note">${willRest(contracts)}</p>` : nothing}
  <div class="part">${tick({ name: 'network', label: NETWORK, note: RISK })}</div>`;

interface Restricted {
  readonly lifting: boolean;
  /** The block that is to be lifted. */
  readonly block?: Block | undefined;
  /** The running contracts, which rest while their owner is blocked. */
  readonly contracts?: readonly RunningContract[] | undefined;
  /** Called after a change, for whatever else shows the person's state. */
  done?(): void;
}

/**
 * Blocks or unblocks somebody. `peer` is `u:` with an account's id, or what the server has given for a guest or an
 * appeal.
 */
export const restrict = (
  page: Page,
  peer: string,
  name: string,
  { lifting, block, contracts, done }: Restricted,
): Edit => {
  let seen = lifting ? (block ?? null) : undefined;
  return openEdit(page, {
    heading: `${lifting ? 'Sperre aufheben' : 'Zugang sperren'} · ${name}`,
    about: peer,
    send: lifting ? 'Sperre aufheben' : 'Sperren',
    danger: !lifting,
    fields: () => (lifting ? html`${blockNote(block)}<p class="note">${LIFTED}</p>` : fields(contracts)),
    async submit(data) {
      const duration = (data.get('duration') ?? USUAL) as BlockDuration;
      const reason = String(data.get('reason') ?? '');
      const change = { peer, blocked: !lifting, reason, duration, network: data.has('network') };
      try {
        await page.ask('admin-restrict', { ...change, ...(seen !== undefined && { seen }) });
      } catch (error) {
        // The refusal names the block that holds now: whoever sends again means that one.
        if ((error as UserError).status === 409) seen = undefined;
        throw error;
      }
      void page.refresh();
      done?.();
    },
    ...(lifting && { conflict: 'Nichts wurde aufgehoben. Sendest du es noch einmal, endet auch diese.' }),
  });
};
