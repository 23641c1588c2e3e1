// A member's name. A click opens the card at it, and so does a pointer that rests there: one that only passes by asks
// the server nothing.
import { html, type TemplateResult } from 'lit-html';
import { countryLabel } from '../../../page/kit/country-field.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { nameCard } from '../../../page/kit/name-card.ts';
import type { MenuEntry } from '../../../page/kit/options-menu.ts';
import { t } from '../../../page/texts.ts';
import type { AvatarTarget } from '../../../shared/layers/layer-contents.ts';
import type { PersonBadges } from '../../../shared/membership/badges.ts';
import type { OpenProfile } from '../../../shared/people/profile.ts';
import { openProfile } from '../ground/dialogues.ts';
import { pressOnce } from '../ground/press-once.ts';
import { appState } from '../ground/state.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { openUserReport } from '../sharing/report-form.ts';
import { askPeople, canonicalTarget } from './ask-people.ts';
import { badges, face, named } from './avatars.ts';
import { blockPeer, contact, tellBlocked } from './block-list.ts';
import { cardContent } from './card-content.ts';
import { wayToTalk } from './private-talk.ts';
import { blockMember } from './relations.ts';

/** A guest has a list of their own, which the chat keeps. */
async function block({ id, username }: OpenProfile, name: string): Promise<void> {
  const set = (value: boolean) =>
    pressOnce(`block ${id}`, async () => {
      await (appState()?.account ? blockMember(username, value) : blockPeer(`u:${id}`, value));
      return value;
    });
  if (await set(true)) tellBlocked(name, () => set(false));
}

/** Asks the chat, as no profile tells of a guest's own list. */
async function isBlockedByGuest(id: string): Promise<boolean> {
  if (appState()?.account) return false;
  const info = await contact({ operation: 'info', peer: `u:${id}` }).catch(() => undefined);
  return info?.blocked === true;
}

export const cardOf = (target: AvatarTarget, label: string) =>
  nameCard(t('Nutzeraktionen'), async (card) => {
    const show = cardContent(card, face(target, label, 'l'), label);
    const look: MenuEntry = {
      label: t('Profil anschauen'),
      sign: 'person',
      run() {
        // The card closes first, so that the focus comes back to the name when the profile closes.
        card.close();
        void openProfile(target);
      },
    };
    show({ status: t('Profil wird geladen …'), entries: [look] });
    try {
      const { profile } = await askPeople('profile-get', { ...canonicalTarget(target), preview: false });
      if (profile.relationship === 'blocked') {
        const tell = () => {
          card.close();
          openUserReport(profile.id);
        };
        const report = { label: t('Profil melden'), sign: 'flag', run: tell };
        return show({ status: t('Dieses Profil ist nicht verfügbar.'), entries: [look, report] });
      }
      const { id, fields, username, mine, canMessage } = profile;
      const name = fields.displayName || username;
      const place = [fields.city, countryLabel(fields.country ?? '')].filter(Boolean).join(' · ');
      const write = {
        label: t('Private Nachricht'),
        sign: 'chat',
        run: () => pressOnce(`talk ${username}`, wayToTalk(username)),
      };
      const refuse = { label: t('Blockieren'), sign: 'block', danger: true, run: () => block(profile, name) };
      const unblock = () => pressOnce(`block ${id}`, () => blockPeer(`u:${id}`, false));
      const allow = { label: t('Blockierung aufheben'), sign: 'block', run: unblock };
      const last = (await isBlockedByGuest(id)) ? allow : refuse;
      const others = [...(appState()?.account && canMessage ? [write] : []), 'line' as const, last];
      const menu = contentMenu({ kind: 'user', id, public: true, canReport: !mine });
      show({ name, status: place || t('Öffentliches Profil'), entries: [look, ...(mine ? [] : others)], menu });
    } catch (error) {
      show({ status: failureText(error) });
    }
  });

/** The author of something, with the badges that came along with it: they stand there at once, and nothing moves. */
export const markedMember = (user: string, { organization, verifiedMembership }: PersonBadges): AvatarTarget => ({
  user,
  organization: organization ?? null,
  verifiedMembership: verifiedMembership ?? null,
});

/** A member who is named in somebody's words: the name stays as it was written. */
export function mentionLink(written: string): TemplateResult {
  const username = written.slice(1);
  const card = cardOf({ username }, username);
  return html`<button type="button" class="mention" title=${t('Profil und Kontaktmöglichkeiten')}
    aria-haspopup="dialog" @click=${card.pin} @pointerenter=${card.rest} @pointerleave=${card.leave}>${written}</button>`;
}

export function nameLink(target: AvatarTarget, label: string): TemplateResult {
  const card = cardOf(target, label);
  return html`<button type="button" class="who-is cut" dir="auto" title=${t('Profil und Kontaktmöglichkeiten')}
    aria-haspopup="dialog" @click=${card.pin} @pointerenter=${card.rest} @pointerleave=${card.leave}
    ${named(target, label)}></button> ${badges(target, label)}`;
}
