// What somebody wrote on their profile, or shared there.
import { html, nothing, type TemplateResult } from 'lit-html';
import { card } from '../../../page/kit/card.ts';
import { cssValues } from '../../../page/kit/css-values.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t, tAny } from '../../../page/texts.ts';
import { PRODUCT_HOST } from '../../../shared/build-settings.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import type { Milestone, ProfilePost, SharedItem } from '../../../shared/people/profile.ts';
import { askPeople } from '../faces/ask-people.ts';
import { audienceMark } from '../faces/audiences.ts';
import { face } from '../faces/avatars.ts';
import { mayWrite } from '../faces/may-write.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { appState } from '../ground/state.ts';
import { moderatorButton, moderatorTextButton } from '../moderation/moderator-button.ts';
import { ratingOf } from '../ratings/rating.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { commentWords } from '../writing/bookmarks.ts';
import { openLink } from '../writing/media-links.ts';
import { publicMedium } from '../writing/medium.ts';
import { richText } from '../writing/rich-text.ts';
import { wayToWhole } from '../writing/whole-picture.ts';

/** The news of a new level. A drawn sign takes the place of the one at the text's beginning. */
const milestone = ({ color, groupChanged, group }: Milestone) => {
  const name = tAny(group.name);
  const words = groupChanged ? t('🎆 Neue Farbgruppe · {name}', { name }) : t('🎉 Stufenaufstieg · {name}', { name });
  return html`<p class="milestone" ${cssValues({ ring: color || undefined })}>${icon('hello', 's')}${words.replace(/^\S+ /u, '')}</p>`;
};

export interface PostParts {
  /** The reader sees it as a stranger does. */
  readonly preview: boolean;
  comments(post: ProfilePost): void;
  edit(post: ProfilePost): void;
  /** Runs after the post was deleted. */
  gone(): void;
}

interface PhotoParts {
  readonly everybody: boolean;
  readonly canReport: boolean;
  /** The button that stands on each file. */
  removeButton?(file: MediaFile): unknown;
}

const photos = (files: readonly MediaFile[], { everybody, canReport, removeButton }: PhotoParts) => {
  const name = ({ kind }: MediaFile) => (kind === 'video' ? t('Video zum Profilbeitrag') : t('Foto zum Profilbeitrag'));
  const over = (file: MediaFile) => html`${removeButton?.(file)}${wayToWhole(file, name(file))}`;
  return files.length
    ? html`<div class="photos">${files.map((file) => publicMedium(file, name(file), over(file), everybody, canReport))}</div>`
    : nothing;
};

function shared(item: SharedItem, parts: PhotoParts): TemplateResult {
  if (item.unavailable) {
    return html`<div class="shared"><p class="note">${t('Der Originalbeitrag ist nicht mehr verfügbar.')}</p></div>`;
  }
  const { kind, id, author, username, title, body, files } = item;
  const address = `https://${PRODUCT_HOST}/public-share.php?type=${kind}&id=${id}`;
  return html`<div class="shared">
    ${username ? html`<div class="meta">${author ? html`${face({ user: author }, username, 's')}${nameLink(markedMember(author, item), username)}` : html`<b dir="auto">${username}</b>`}</div>` : nothing}
    ${title ? html`<h4 dir="auto">${title}</h4>` : nothing}${body ? richText(body) : nothing}${photos(files, parts)}
    <button type="button" class="link" @click=${() => openLink(address)}>${t('Original öffnen')}</button>
  </div>`;
}

export function profilePost(post: ProfilePost, parts: PostParts): TemplateResult {
  const { id, author, username, created, edited, audience, body, files, stars, commentsCount, canDelete } = post;
  const changes = canDelete && !parts.preview && mayWrite();
  const everybody = audience === 'public';
  const mine = author === appState()?.account?.id;
  const menu = contentMenu({
    kind: 'profile-post',
    id,
    audience,
    canDelete: changes,
    canReport: !mine,
    async onDelete() {
      await askPeople('profile-post-delete', { id });
      parts.gone();
    },
  });
  const isModerated = everybody && !parts.preview;
  const title = t('Medium von {name}', { name: username });
  const onPhoto = (file: MediaFile) =>
    isModerated ? moderatorButton('profile-media', { id: file.id, title, username }, parts.gone) : nothing;
  const canReport = !parts.preview;
  return card({
    face: face({ user: author }, username, 's'),
    name: nameLink(markedMember(author, post), username),
    at: created * 1000,
    more: html`${edited ? html`<span>· ${t('bearbeitet')}</span>` : nothing}${audienceMark(audience)}${menu}${
      isModerated ? moderatorTextButton('profile-post', post, parts.gone) : nothing
    }`,
    body: html`${post.milestone ? milestone(post.milestone) : nothing}${body ? richText(body) : nothing}${post.shared ? shared(post.shared, { everybody, canReport }) : nothing}${photos(files, { everybody, canReport: !mine, removeButton: onPhoto })}`,
    foot: html`${ratingOf({ kind: 'profile-post', target: id, title: t('Profilbeitrag') }, stars)}
      <button type="button" @click=${() => parts.comments(post)}>${commentWords(commentsCount)}</button>
      ${changes ? html`<button type="button" @click=${() => parts.edit(post)}>${t('Bearbeiten')}</button>` : nothing}`,
  });
}
