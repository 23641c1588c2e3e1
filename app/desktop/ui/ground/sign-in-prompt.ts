// What guests can't do asks here first, and leads them to the sign-in.
import { html } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { t } from '../../../page/texts.ts';
import { request } from './bridge.ts';
import { appState } from './state.ts';

let prompt: OpenDialog | undefined;

/** True for a signed-in user. A guest gets the question instead. */
export function requireAccount(): boolean {
  if (appState()?.account) return true;
  if (prompt) {
    prompt.element.focus();
    return false;
  }
  prompt = openDialog({
    heading: t('Melde dich an, um diese Funktion zu benutzen.'),
    body: () => html`<p>
      ${t('Mit deinem Tivora-Konto kannst du dich mit anderen verbinden, Beiträge veröffentlichen und Bewertungen abgeben.')}
    </p>`,
    foot: ({ close }) => {
      const signIn = () => {
        close();
        void request('open-account').catch(() => {});
      };
      return html`<button type="button" class="btn main" @click=${signIn}>${t('Anmelden / Konto erstellen')}</button>
        <button type="button" class="btn quiet out" @click=${close}>${t('Weiter als Gast')}</button>`;
    },
  });
  prompt.signal.addEventListener('abort', () => (prompt = undefined));
  return false;
}
