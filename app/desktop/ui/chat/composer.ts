// The composer says where the next message goes, and keeps what is written until the server has it.
import { html, type TemplateResult } from 'lit-html';
import { TEXT_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { enterToSend } from '../../../shared/page/kit/enter-to-send.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { mark, placed } from '../../../shared/page/kit/place.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import type { ChatDrafts } from './chat-drafts.ts';
import { createKeptText, type KeptText } from './kept-text.ts';
import type { ShownChat } from './scope-texts.ts';

export interface Composer extends Pick<KeptText, 'enter' | 'save' | 'settle'> {
  draw(chat: ShownChat, options: { readonly enabled: boolean; readonly first: boolean }): TemplateResult;
}

export function createComposer(drafts: ChatDrafts, redraw: () => void): Composer {
  const words = createKeptText('message', drafts, redraw);
  let sending = false;

  async function send(event: Event): Promise<void> {
    event.preventDefault();
    const { text, room } = words;
    if (sending || !text.trim() || !room) return;
    // The button rests now; the next words belong here.
    words.focus();
    sending = true;
    redraw();
    try {
      const reply = await request('send-message', { text, room });
      if (reply.ok) words.sent(room, text);
      else toast(tAny(reply.error ?? ''));
    } catch {
      toast(t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.'));
    }
    sending = false;
    redraw();
  }

  return {
    draw({ room: shown }, { enabled, first }) {
      const whole = shown.scope === 'site';
      const placeholder = whole
        ? t('Nachricht an den Gesamtchat von {host}', { host: shown.host })
        : t('Nachricht zu dieser Unterseite');
      const name = whole ? t('Nachricht an den Gesamtchat') : t('Nachricht an den Unterseitenchat');
      return html`<form id="composer" class="composer placed ${first ? 'first' : ''}" ${placed(shown.host)}
        @submit=${send}>
        <div class="box">
          ${mark(shown.host, `to here ${whole ? 'whole' : ''}`)}
          <textarea id="message" rows="2" maxlength=${TEXT_LENGTH} placeholder=${placeholder} aria-label=${name}
            ?disabled=${!enabled} @input=${words.typed} @keydown=${enterToSend}></textarea>
          <button id="send" class="send" title=${t('Nachricht senden')} aria-label=${t('Nachricht senden')}
            ?disabled=${!enabled || sending || !words.text.trim()}>${icon('send')}</button>
        </div>
        <div class="under">
          <span class="cut">${t('Enter zum Senden · Shift + Enter für eine neue Zeile')}</span>
          <span id="char-count">${words.text.length} / ${TEXT_LENGTH}</span>
        </div>
      </form>`;
    },
    enter: words.enter,
    save: words.save,
    settle: words.settle,
  };
}
