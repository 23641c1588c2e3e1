// "Chat-Einstellungen": what is heard of messages, and whom one hears from. Each change holds at once.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live as current } from 'lit-html/directives/live.js';
import { openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { label } from '../../../page/kit/label.ts';
import { sounds } from '../../../page/kit/sounds.ts';
import { type Status, statusLine } from '../../../page/kit/status.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { ChatKind } from '../../../shared/chat/chat-sounds.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { createAccountSettings } from '../layers/account-settings.ts';
import { toneOptions } from '../settings/tones.ts';

const NOTICES = {
  messages: 'Persönliche und Gruppennachrichten',
  invitations: 'Gruppeneinladungen',
} as const;

const kindName = (kind: ChatKind) =>
  ({ private: t('Persönliche Chats'), group: t('Gruppenchats'), global: t('Alle Chats') })[kind];

export function openChatSettings(): void {
  let status: Status = { text: '' };
  let ofAccount: () => TemplateResult | '' = () => '';

  function say(text: unknown, tone?: 'bad'): void {
    status = { text, tone };
    dialog.redraw();
  }
  async function change(value: Readonly<Record<string, unknown>>): Promise<void> {
    const reply = await request('chat-settings', value).catch(() => ({ ok: false, error: '' }) as const);
    if (reply.ok) say(t('Chat-Einstellung gespeichert.'));
    // This draws the dialogue anew, and with it the setting that still holds.
    else say(tAny(reply.error || t('Bitte erneut versuchen.')), 'bad');
  }
  const check = (text: string, on: boolean, name: string, set: (on: boolean) => object, disabled = false) =>
    html`<label class="check" title=${disabled ? t('Nur in der Desktop-App verfügbar.') : nothing}><input type="checkbox" name=${name} .checked=${current(on)} ?disabled=${disabled}
      @change=${({ target }: Event) => change(set((target as HTMLInputElement).checked) as never)}><span>${text}</span></label>`;

  function soundOf(kind: ChatKind, { config }: AppState): TemplateResult {
    const { enabled, tone } = config.chatSounds[kind];
    const chosen = tone || config.notificationSound || 'klar';
    const set = (part: object) => ({ chatSounds: { [kind]: part } });
    const play = () => sounds.play(chosen, true).catch((error) => say(failureText(error), 'bad'));
    return html`<fieldset><legend>${kindName(kind)}</legend>
      ${check(t('Sound aktiv'), enabled, kind, (on) => set({ enabled: on }))}
      <label class="tone"><span class="sr">${t('Klang')}</span>
        <span class="pick wide"><select .value=${current(chosen)} @change=${({ target }: Event) => change(set({ tone: (target as HTMLSelectElement).value }))}>${toneOptions(chosen)}</select>${icon('open', 's')}</span></label>
        <button type="button" class="btn line" @click=${play}>${label(t('▶ Anhören'))}</button></fieldset>`;
  }

  function body(): TemplateResult {
    const state = appState();
    if (!state) return html``;
    const { account, config, capabilities } = state;
    const kinds: readonly ChatKind[] = account ? ['private', 'group', 'global'] : ['global'];
    const { nativeWindows } = capabilities;
    return html`<h3>${t('Sounds & neue Nachrichten')}</h3>
      <p class="note">${
        account
          ? t(
              'Für persönliche Chats, Gruppen und Alle Chats. Diese Einstellungen bleiben für dein Profil auf diesem Gerät gespeichert.',
            )
          : t('Für Alle Chats. Diese Einstellungen bleiben für dein Gastprofil auf diesem Gerät gespeichert.')
      }</p>
      ${check(t('Sound bei neuen Nachrichten'), config.messageSound, 'messageSound', (on) => ({ messageSound: on }))}
      ${check(
        t('Bei neuen Nachrichten Tivora automatisch öffnen und maximieren'),
        config.maximizeOnMessage,
        'maximizeOnMessage',
        (on) => ({ maximizeOnMessage: on }),
        !nativeWindows,
      )}
      ${
        nativeWindows
          ? ''
          : html`<p class="note">${t(
              'Automatisches Öffnen und Maximieren ist eine PC-App-Funktion. Im Browser kannst du Benachrichtigungen erlauben und sie anklicken, um Tivora zu öffnen.',
            )}</p>`
      }
      ${kinds.map((kind) => soundOf(kind, state))}
      <p class="note">${t(
        'Der Hauptschalter schaltet alle Nachrichtentöne aus. Einzelne stummgeschaltete Gespräche bleiben zusätzlich lautlos. Update-Töne stellst du in den Einstellungen ein.',
      )}</p>
      ${ofAccount()}`;
  }

  const dialog = openDialog({
    heading: t('Chat-Einstellungen'),
    className: 'chat-settings',
    body,
    foot: ({ close }) =>
      html`${statusLine(status)}<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });
  const { signal, redraw } = dialog;
  ofAccount = createAccountSettings({ signal, redraw, say }, NOTICES);
  onState(redraw, signal);
}
