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
  /** The console's own page, for dialogues, and for what its reader may open. */
  readonly console: Page;
  /**
   * The working state that was read last. While somebody types, the page goes on showing the one before; only what
   * would mislead follows this one.
   */
  readonly newest: ReviewWorkspace;
  readonly publication: Publication;
  /** Changes that another script of the page has handed over. */
  readonly pending: PendingChanges | undefined;
  readonly query: ReviewClient['query'];
  /** Shows a text in the page's error line. */
  say(text: string): void;
  /** Makes a button's handler: the button rests while it works, and a failure stands in the error line. */
  act(work: () => unknown): (event: Event) => Promise<void>;
  /**
   * Asks the owner before an action is sent. `name` tells which one of a list it is about. Ends when the dialogue is
   * closed.
   */
  confirm(action: ReviewRequest, text: string, name?: string): Promise<void>;
  /** Reads everything anew and shows it, whatever is being typed. */
  refresh(): Promise<boolean>;
  redraw(): void;
  /** Keeps what its reader has chosen in a section, as long as the page is open. */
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
    // Automatic approval acts by itself from then on, so switching it on needs the password.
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
          // The dialogue was closed before the answer, and the page has loaded too early: it loads once more.
          if (dialog.signal.aborted) await refresh();
        }
      },
    });
    await new Promise((done) => dialog.signal.addEventListener('abort', done));
    // After a refusal, the page showed something older; without an answer, the action may be done all the same.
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
