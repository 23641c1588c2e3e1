// The left side of a profile: who it is, and what one can do about them.
import { html, nothing, type TemplateResult } from 'lit-html';
import { counted } from '../../../page/kit/count.ts';
import { cssValues } from '../../../page/kit/css-values.ts';
import { openConfirm, type Question } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import type { Sending } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { badge } from '../../../page/membership/badge.ts';
import { openMembership } from '../../../page/membership/open.ts';
import { colorOf } from '../../../page/membership/person-marks.ts';
import { locale, t } from '../../../page/texts.ts';
import { timeText } from '../../../shared/formats.ts';
import type { FriendshipOperation } from '../../../shared/people/people-actions.ts';
import type { OpenProfile } from '../../../shared/people/profile.ts';
import { isUnanswered } from '../../../shared/user-error.ts';
import { openAccountSecurity } from '../account/account-security.ts';
import { askOwnProfile } from '../faces/ask-people.ts';
import { face } from '../faces/avatars.ts';
import { mayWrite } from '../faces/may-write.ts';
import { wayToTalk } from '../faces/private-talk.ts';
import { befriend, blockMember } from '../faces/relations.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { openAwards, openFriends, openUsage, showFavourites } from '../ground/dialogues.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState } from '../ground/state.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { levelCard, showcase } from '../levels/level-card.ts';
import { openControlRoom } from '../moderation/control-room.ts';
import { moderatorButton } from '../moderation/moderator-button.ts';
import { moderationRights } from '../moderation/rights.ts';
import { ratingOf } from '../ratings/rating.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { openUserReport } from '../sharing/report-form.ts';
import { openModeratorApplication } from './moderator-application.ts';
import { openProfileEditor } from './profile-editor.ts';
import { openReleaseMail } from './release-mail.ts';

export interface PersonParts {
  readonly preview: boolean;
  readonly sending: Sending;
  /** Loads the profile as it is after a change. */
  reload(): Promise<void>;
  /** Loads it after a change in a dialogue above. Meanwhile everything can be pressed. */
  refresh(): void;
  close(): void;
  /** Shows one's own profile as a stranger sees it. */
  showPreview(): void;
}

/** Asks a question that closes when another account signs in. */
const ask = (question: Question) => closeWithAccount(openConfirm({ ...question, repeats: true }));

const since = (joined: number) => timeText(joined * 1000, 'month', locale());

const friends = (count: number) => counted(count, '1 Freund', '{count} Freunde');

function ownActions({ sending, refresh, showPreview, close }: PersonParts): TemplateResult {
  /** Reads the profile anew before it is edited, since another device may have changed who may read what. */
  const edit = () =>
    sending.run(async () => {
      const waits = stillWaiting();
      const { profile: now } = await askOwnProfile();
      if (waits() && now.relationship !== 'blocked') openProfileEditor(now, refresh);
      return { ok: true };
    });
  const secure = () =>
    sending.run(async () => {
      await openAccountSecurity();
      sending.say(t('Die Einstellungen sind im Browser geöffnet. Verwende dort dasselbe Tivora-Konto.'));
      return { ok: true };
    });
  const administer = (page?: 'development') => () =>
    sending.run(async () => {
      await openControlRoom(page);
      return { ok: true };
    });
  const favourites = () => {
    close();
    void showFavourites();
  };
  return html`<div class="acts"><button type="button" class="btn main big" @click=${edit}>${t('Profil bearbeiten')}</button></div>
    <div class="acts low">${moderationRights().administration ? html`<button type="button" class="btn small quiet" aria-disabled=${sending.busy} @click=${administer()}>${t('Administration')}</button>` : nothing}
      ${moderationRights().role === 'owner' ? html`<button type="button" class="btn small quiet" aria-disabled=${sending.busy} @click=${administer('development')}>${t('Control Room · Entwicklung')}</button>` : nothing}
      <button type="button" class="btn small quiet" aria-disabled=${sending.busy} @click=${secure}>${t('Anmeldung & Sicherheit')}${icon('ext', 'xs')}</button>
      <button type="button" class="btn small quiet" @click=${() => openMembership()}>${t('Verifizierte Mitgliedschaft')}</button>
      <button type="button" class="btn small quiet" @click=${showPreview}>${t('Öffentliche Ansicht')}</button>
      <button type="button" class="btn small quiet" @click=${() => openFriends()}>${t('Freunde & Anfragen')}</button>
      <button type="button" class="btn small quiet" @click=${favourites}>${icon('starfull', 's')}${t('Meine Favoriten')}</button>
      <button type="button" class="btn small quiet" @click=${() => openAwards(refresh)}>${t('Auszeichnungen & Stufen')}</button>
      <button type="button" class="btn small quiet" @click=${openReleaseMail}>${t('Neuigkeiten per E-Mail')}</button>
      <button type="button" class="btn small quiet" @click=${openUsage}>${t('Statistik & Privatsphäre')}</button>
      ${mayWrite() ? html`<button type="button" class="btn small quiet" @click=${openModeratorApplication}>${t('Als Moderator bewerben')}</button>` : nothing}</div>`;
}

/** One button is the main one: writing to somebody, or else becoming friends. */
function friendship(
  { id, relationship, canRequest, canMessage }: OpenProfile,
  parts: PersonParts,
): TemplateResult | typeof nothing {
  const first = canMessage ? 'line' : 'main';
  const change = (operation: FriendshipOperation) => async () => {
    try {
      await befriend(id, operation);
    } catch (error) {
      // The other one may have been quicker, and the profile has to show that.
      if (!isUnanswered(error)) await parts.reload();
      throw error;
    }
    await parts.reload();
    return { ok: true };
  };
  const button = (look: string, words: string, operation: FriendshipOperation) =>
    html`<button type="button" class="btn ${look} big" aria-disabled=${parts.sending.busy}
      @click=${() => parts.sending.run(change(operation), { repeats: true })}>${words}</button>`;
  const part = () =>
    ask({
      heading: t('Freundschaft beenden?'),
      text: t('Ihr könnt euch später erneut eine Anfrage schicken.'),
      send: t('Bestätigen'),
      submit: change('remove'),
    });
  switch (relationship) {
    case 'friends':
      return html`<button type="button" class="btn line big" title=${t('Freundschaft beenden')} @click=${part}>${t('✓ Befreundet')}</button>`;
    case 'incoming':
      return html`${button(first, t('Anfrage annehmen'), 'accept')}${button('line', t('Ablehnen'), 'decline')}`;
    case 'outgoing':
      return button('line', t('Anfrage zurückziehen'), 'cancel');
    case '':
      return canRequest ? button(first, t('Als Freund hinzufügen'), 'request') : nothing;
  }
}

function othersActions(profile: OpenProfile, parts: PersonParts): TemplateResult {
  const block = () =>
    ask({
      heading: t('Nutzer blockieren?'),
      text: t(
        'Die Freundschaft wird aufgehoben. Direkte Nachrichten, Anfragen und Einladungen werden gesperrt; seine Inhalte werden für dich verborgen.',
      ),
      send: t('Bestätigen'),
      async submit() {
        await blockMember(profile.username, true);
        await parts.reload();
        return { ok: true };
      },
    });
  const write = () => parts.sending.run(wayToTalk(profile.username), { repeats: true });
  return html`<div class="acts">${
    profile.canMessage
      ? html`<button type="button" class="btn main big" aria-disabled=${parts.sending.busy} @click=${write}>${t('Private Nachricht')}</button>`
      : nothing
  }${friendship(profile, parts)}</div>
    <div class="acts low"><button type="button" class="btn small quiet" @click=${block}>${t('Blockieren')}</button>
      <button type="button" class="btn small quiet" @click=${() => openUserReport(profile.id)}>${t('Melden')}</button></div>`;
}

/** The menu of the portrait, or of the cover. */
export function pictureMenu(id: string, title: string, { username, mine }: OpenProfile, gone: () => unknown): unknown {
  if (!id) return nothing;
  const menu = contentMenu({ kind: 'media', id, public: true, canReport: !mine });
  return html`${menu}${moderatorButton('profile-media', { id, title, username }, gone)}`;
}

function actions(profile: OpenProfile, parts: PersonParts): TemplateResult {
  if (parts.preview) return html`<p class="note seen">${t('So sieht dein öffentliches Profil aus.')}</p>`;
  if (profile.mine) return ownActions(parts);
  if (appState()?.account) return othersActions(profile, parts);
  return html`<div class="acts"><button type="button" class="btn main big" @click=${requireAccount}>${t('Als Freund hinzufügen')}</button></div>`;
}

export function profilePerson(profile: OpenProfile, parts: PersonParts): TemplateResult {
  const {
    id,
    username,
    avatar,
    fields,
    joined,
    friendsCount,
    stars,
    progress,
    rewards,
    organization,
    verifiedMembership,
  } = profile;
  const name = fields.displayName || username;
  const facts = [
    t('Dabei seit {date}', { date: since(joined) }),
    ...(friendsCount === null ? [] : [friends(friendsCount)]),
  ];
  return html`<aside class="about">
    <span class="portrait" data-share-id=${avatar || nothing}>${face({ user: id }, name)}${pictureMenu(avatar, t('Profilbild von {name}', { name: username }), profile, parts.reload)}</span>
    <h3 dir="auto">${name}</h3>
    ${verifiedMembership ? html`<p>${badge(verifiedMembership)}</p>` : nothing}
    ${organization ? html`<p class="org" dir="auto" ${cssValues({ org: colorOf(organization.color) })}>${icon('org', 'xs')}<span>${organization.label} · ${organization.verificationLabel}</span></p>` : nothing}
    ${fields.bio ? html`<p class="bio" dir="auto">${fields.bio}</p>` : nothing}
    <p class="note">${facts.join(' · ')}</p>
    ${ratingOf({ kind: 'user', target: id, title: username }, stars)}
    ${actions(profile, parts)}
    ${
      appState()?.anonymous && !parts.preview
        ? html`<p class="note">${t('Anonymer Lesemodus: Zum Ändern oder Veröffentlichen erst wieder sichtbar werden.')}</p>`
        : nothing
    }
    ${statusLine(parts.sending.status)}
    ${levelCard(progress)}${showcase(rewards)}
  </aside>`;
}
