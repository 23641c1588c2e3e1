// One comment of a discussion. Nothing is indented: an answer says whom it answers, and leads there.
import { html, nothing, type TemplateResult } from 'lit-html';
import { timeTag } from '../../../page/kit/time.ts';
import { t } from '../../../page/texts.ts';
import type { LayerComment } from '../../../shared/layers/layer-contents.ts';
import { face, nameWithin } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { moderatorTextButton } from '../moderation/moderator-button.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { openReport } from '../sharing/report-form.ts';
import { richText } from '../writing/rich-text.ts';

export interface CommentParts {
  /** The comment that is answered, if it is on the page. */
  readonly parent: LayerComment | undefined;
  /** Whether this comment is being answered or changed. */
  readonly open: boolean;
  /** Leads to the comment that is answered; undefined where the reader can't see it. */
  readonly toParent: (() => void) | undefined;
  answer(comment: LayerComment): void;
  edit(comment: LayerComment): void;
  remove(comment: LayerComment): Promise<unknown>;
  /** Runs after a moderator has taken the comment away. */
  gone(): unknown;
}

/** The author of a comment. A deleted one has none. */
export const whoWrote = ({ username, author }: LayerComment): { username: string; user?: string } => ({
  username: username ?? '',
  ...(author ? { user: author } : {}),
});

export function commentRow(comment: LayerComment, parts: CommentParts): TemplateResult {
  const { parent, open, toParent, answer, edit, remove, gone } = parts;
  const { id, username, author, created, edited, moderatorRole, deleted, mine, body } = comment;
  const writer = username ? whoWrote(comment) : undefined;
  const answers = (name: string) => t('↳ Antwort auf {name}', { name });
  const answered = parent?.username
    ? nameWithin(answers, whoWrote(parent), parent.username)
    : answers(t('einen Kommentar'));
  const onDelete = () => remove(comment);
  const menu = contentMenu({ kind: 'comment', id, public: true, deleted, canDelete: mine, canReport: !mine, onDelete });
  return html`<li class="msg ${open ? 'at' : ''} ${deleted ? 'gone' : ''}" id="comment-${id}" data-share-id=${id} tabindex="-1">
    ${writer ? face(writer, writer.username) : html`<span class="ava nobody" aria-hidden="true"></span>`}
    <div class="by">${moderatorRole ? html`<span class="role">${t('Moderator')}</span>` : nothing}
      ${writer ? nameLink(author ? markedMember(author, comment) : writer, writer.username) : html`<span class="note">${t('Entfernt')}</span>`}${timeTag(created * 1000)}${
        edited ? html`<span class="note">· ${t('bearbeitet')}</span>` : nothing
      }${menu}${deleted ? nothing : moderatorTextButton('comment', comment, gone)}</div>
    <div class="words">
      ${
        comment.parent
          ? toParent
            ? html`<button type="button" class="to" @click=${toParent}>${answered}</button>`
            : html`<span class="to">${answered}</span>`
          : nothing
      }
      ${deleted ? nothing : richText(body)}
      ${
        deleted
          ? nothing
          : html`<div class="then"><button type="button" @click=${() => answer(comment)}>${t('Antworten')}</button>${
              mine
                ? html`<button type="button" @click=${() => edit(comment)}>${t('Bearbeiten')}</button>`
                : html`<button type="button" class="report" @click=${() => openReport('comment', id)}>${t('Melden')}</button>`
            }</div>`
      }
    </div></li>`;
}
