// What every section of the development page gets beside the working state: the page's own controls.
//   html`<button … @click=${page.act(() => page.query({ action: 'native-access', id, digest }))}>`
//   page.confirm({ action: 'work-restore', id, digest }, 'Nur die Arbeitsvorschau zurückstellen. …', point.reason)
//   const filter = page.keep('audit', () => ({ color: 'all' }));   filter.color = 'red'; page.redraw();
import { html, nothing } from 'lit-html';
import { failureText } from '../../../../../page/kit/failure.ts';
import { passwordField } from '../../../../../page/kit/password-field.ts';
import type { PendingChanges } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { openEdit } from '../../blocks/dialogs.ts';
import { press } from '../../blocks/press.ts';
import type { Page } from '../../page.ts';
import type { ReviewClient, ReviewRequest } from './client.ts';
import type { Publication } from './publication.ts';

export interface DevelopmentPage {
  /** For dialogues, and for what its reader may open. */
  readonly console: Page;
  /**
   * What was read last. While somebody types, the page goes on showing what it showed; only what would mislead follows
   * this one.
   */
  readonly newest: ReviewWorkspace;
  readonly publication: Publication;
  /** What another script of the page has handed over. */
  readonly pending: PendingChanges | undefined;
  readonly query: ReviewClient['query'];
  /** The page's error line. */
  say(text: string): void;
  /** Of a button: it rests meanwhile, and a failure stands in the error line. */
  act(work: () => unknown): (event: Event) => Promise<void>;
  /** Asks before the action is sent, and names which one of a list it is about; over when the dialogue is closed. */
  confirm(action: ReviewRequest, text: string, name?: string): Promise<void>;
  /** Reads everything anew and shows it, whatever is being typed. */
  refresh(): Promise<boolean>;
  redraw(): void;
  /** What its reader has chosen, as long as the page is open. */
  keep<Choice extends object>(name: string, start: () => Choice): Choice;
}

const PASSWORD_LENGTH = 16_384;

export function createControls(
  parts: Pick<DevelopmentPage, 'console' | 'query' | 'say' | 'refresh' | 'redraw'> & {
    newest(): ReviewWorkspace;
    pending(): PendingChanges | undefined;
    publication: Publication;
  },
): DevelopmentPage {
  const { console, publication, query, say, refresh, redraw } = parts;
  const choices = new Map<string, object>();

  async function confirm(action: ReviewRequest, text: string, name?: string): Promise<void> {
    // What goes on by itself from then on needs the password to be switched on.
    const asksPassword = action.action === 'approval-policy' && action.enabled;
    let wasSent = false;
    const dialog = openEdit(console, {
      heading: asksPassword ? 'Automatik einschalten' : 'Deine Entscheidung',
      send: asksPassword ? 'Automatik aktivieren' : 'Bestätigen',
      className: 'small',
      fields: () =>
        html`${name ? html`<p class="quoted">${name}</p>` : nothing}<p>${text}</p>${
          asksPassword
            ? passwordField({
                name: 'password',
                label: 'Dein Inhaberpasswort',
                autocomplete: 'current-password',
                atMost: PASSWORD_LENGTH,
              })
            : nothing
        }`,
      async submit(data) {
        const password = asksPassword && { password: String(data.get('password')) };
        wasSent = true;
        try {
          await query({ ...action, ...password } as never);
        } finally {
          // Anyone who has closed it meanwhile doesn't wait any more.
          if (dialog.signal.aborted) await refresh();
        }
      },
    });
    await new Promise((done) => dialog.signal.addEventListener('abort', done));
    // Refused, the page showed something older; without an answer, it may be done all the same.
    if (wasSent) await refresh();
  }

  return {
    console,
    publication,
    query,
    say,
    refresh,
    redraw,
    confirm,
    get newest() {
      return parts.newest();
    },
    get pending() {
      return parts.pending();
    },
    act: (work) => press({ failed: (error) => say(failureText(error)), trying: () => () => {} }, work),
    keep<Choice extends object>(name: string, start: () => Choice): Choice {
      const choice = (choices.get(name) ?? start()) as Choice;
      choices.set(name, choice);
      return choice;
    },
  };
}
