// The owner's ticks. A box shows what the server has confirmed, never what was only clicked, and one is saved at a time.
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { failureText } from '../../../../../page/kit/failure.ts';
import type { ReviewActions } from '../../../../../shared/console/review-actions.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { UserError } from '../../../../../shared/user-error.ts';
import type { DevelopmentPage } from '../ground/controls.ts';

type Target = Pick<ReviewActions['approval-check']['in'], 'area' | 'item' | 'approved'>;

const FAILED = 'Die Freigabeaktion wurde nicht vollständig bestätigt. Der tatsächliche Serverstand wird neu angezeigt.';

const boxOf = ({ area, item }: Pick<Target, 'area' | 'item'>) => `${area} ${item}`;
/** Holds the name of the box that is being saved. */
const lockOf = (page: DevelopmentPage): { saving: string } => page.keep('approval', () => ({ saving: '' }));

async function decide({ working, release }: ReviewWorkspace, page: DevelopmentPage, target: Target): Promise<void> {
  const lock = lockOf(page);
  if (lock.saving) throw UserError.of('Eine Freigabe wird gerade gespeichert. Bitte kurz warten.');
  lock.saving = boxOf(target);
  page.redraw();
  try {
    const { approvalRevision } = release;
    if (!working || typeof approvalRevision !== 'string') {
      throw UserError.of(
        'Die Freigabeansicht wurde aktualisiert. Bitte Ansicht neu laden; ein älterer Control Room kann diesen Stand nicht sicher ändern.',
      );
    }
    const { id, digest } = working;
    await page.query({ action: 'approval-check', id, digest, ...target, approvalRevision });
  } catch (error) {
    throw UserError.of(`${FAILED} ${failureText(error)}`, { cause: error });
  } finally {
    // Whatever became of it, the box goes back to what the server says.
    await page.refresh().finally(() => (lock.saving = ''));
  }
}

export interface Tick extends Omit<Target, 'approved'> {
  readonly label: string;
  /** What a screen reader calls the box, where several have the same label. */
  readonly name?: string;
  /** Whether the server has confirmed it. */
  readonly ticked: boolean;
  readonly disabled?: boolean;
}

export function check(
  workspace: ReviewWorkspace,
  page: DevelopmentPage,
  { label, name = label, ticked, disabled = false, area, item }: Tick,
): TemplateResult {
  const off = disabled || Boolean(workspace.transaction.txid) || lockOf(page).saving === boxOf({ area, item });
  async function change({ currentTarget }: Event): Promise<void> {
    (currentTarget as HTMLInputElement).checked = ticked;
    try {
      await decide(workspace, page, { area, item, approved: !ticked });
    } catch (error) {
      page.say(failureText(error));
    } finally {
      page.redraw();
    }
  }
  return html`<label class="check"><input type="checkbox" aria-label=${name} .defaultChecked=${ticked} .checked=${live(ticked)} ?disabled=${live(off)}
    @change=${change}><span>${label}</span></label>`;
}
