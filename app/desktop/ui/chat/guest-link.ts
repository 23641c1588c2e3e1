// The name of somebody without a public profile, and the card at it.
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../page/kit/failure.ts';
import { openConfirm } from '../../../page/kit/form.ts';
import { type NameCard, nameCard } from '../../../page/kit/name-card.ts';
import { person } from '../../../page/kit/person.ts';
import { t, tAny } from '../../../page/texts.ts';
import { blockPeer, contact, tellBlocked } from '../faces/block-list.ts';
import { cardContent } from '../faces/card-content.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { openProfile } from '../ground/dialogues.ts';
import { pressOnce } from '../ground/press-once.ts';
import { appState } from '../ground/state.ts';

const unblock = (peer: string) => pressOnce(`block ${peer}`, () => blockPeer(peer, false));

/** Asks before somebody is blocked, because all their messages leave the page at once. */
const askToBlock = (peer: string, name: string) =>
  closeForOthers(
    openConfirm({
      heading: t('{name} blockieren?', { name }),
      text: t('Du siehst dann in keinem Chat mehr, was {name} schreibt.', { name }),
      send: t('Blockieren'),
      repeats: true,
      async submit() {
        await blockPeer(peer, true);
        tellBlocked(name, () => unblock(peer));
        return { ok: true };
      },
    }),
  );

async function fill(card: NameCard, peer: string, name: string, isSelf: (peer: string) => boolean): Promise<void> {
  const show = cardContent(card, person({ name, guest: peer }, 'l'), name);
  if (isSelf(peer)) return show({ status: t('Dein Gastprofil') });
  show({ status: t('Kontakt wird geladen …') });
  try {
    const info = await contact({ operation: 'info', peer });
    const guest = peer.startsWith('g:') ? t('Gast · kein öffentliches Kontoprofil') : t('Tivora-Mitglied');
    const status = info.guestState === 'inactive' && info.guestStatus ? tAny(String(info.guestStatus)) : guest;
    const allow = { label: t('Blockierung aufheben'), sign: 'block', run: () => unblock(peer) };
    const ask = () => {
      // The card closes first, so that the focus goes back to the name.
      card.close();
      askToBlock(peer, name);
    };
    const refuse = { label: t('Blockieren'), sign: 'block', danger: true, run: ask };
    const look = () => {
      card.close();
      void openProfile({ user: peer.slice(2) });
    };
    const member = peer.startsWith('u:') ? [{ label: t('Profil anschauen'), sign: 'person', run: look }] : [];
    show({ status, entries: [...member, info.blocked ? allow : refuse] });
  } catch (error) {
    show({ status: failureText(error) });
  }
}

const isNow = (peer: string) => peer === `g:${appState()?.selfId}`;

export function guestLink(
  peer: string,
  name: string,
  hint: string = t('Gastprofil und Kontaktmöglichkeiten'),
  isSelf: (peer: string) => boolean = isNow,
): TemplateResult {
  const card = nameCard(name, (opened) => fill(opened, peer, name, isSelf));
  return html`<button type="button" class="who-is" dir="auto" title=${hint} aria-haspopup="dialog" @click=${card.pin}
    @pointerenter=${card.rest} @pointerleave=${card.leave}>${name}</button>`;
}
