// One post, review, picture or film in full, with its discussion beside it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { announce } from '../../../page/kit/announce.ts';
import { wishForCursor } from '../../../page/kit/cursor.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { keepScroll } from '../../../page/kit/keep-scroll.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { calendar } from '../../../page/kit/time.ts';
import { live } from '../../../page/live.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import {
  COMMENT_PAGE,
  type ContentMarks,
  type Discussion,
  type LayerComment,
} from '../../../shared/layers/layer-contents.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';
import { bringToMiddle, highlightShared } from '../ground/shared-focus.ts';
import { commentWords, sayWhy, toggleBookmark } from '../writing/bookmarks.ts';
import { backToBoard } from './back-to-board.ts';
import { forget } from './board-scroll.ts';
import { createCommentForm, type WrittenComment } from './comment-form.ts';
import { commentRow } from './comments.ts';
import { type CommentRange, loadDiscussion, loadPage, MOST_BETWEEN } from './discussion.ts';
import { openEditor } from './editor.ts';
import { postArticle } from './post-article.ts';
import { createReadNotifications } from './read-notifications.ts';
import { createReadingPlace } from './reading-place.ts';
import type { View, ViewContext } from './views.ts';

export function openDetail(context: ViewContext): View {
  const { signal, target, redraw } = context;
  const id = target?.item ?? '';
  let shownPart: CommentRange = { offset: target?.commentsOffset ?? 0, comment: target?.comment };
  let content: Discussion | undefined;
  let problem = '';
  /** Why the post is gone. Nothing of it stays on the page then. */
  let whyGone = '';
  let busy = false;
  let arrived = false;
  const place = createReadingPlace({ slim: 880, rows: 'article > *, .msg', signal });
  const readNotifications = createReadNotifications(id, signal);
  const scrolled = {
    ...place.note,
    handleEvent(event: Event) {
      place.note.handleEvent(event);
      readNotifications.again();
    },
  };
  /** The comment or picture to bring into view as soon as it is drawn. */
  let focus = target?.comment ?? target?.media;
  let wish = wishForCursor();
  /** Comments that the reader looked for, and can't see: they have blocked who wrote them. */
  const unseen = new Set<string | null>();

  const discussion = live<Discussion>({
    load: () => loadDiscussion(id, shownPart),
    owner: () => shownPart,
    signal,
    draw(next) {
      retry.stop();
      const count = next.commentsCount;
      // Whoever only hears the page would learn of somebody's answer by chance.
      if (content && count > content.commentsCount && !next.comments.at(-1)?.mine) announce(commentWords(count));
      content = next;
      [problem, whyGone] = ['', ''];
      const { comment: wanted } = shownPart;
      if (wanted && next.comments.every((comment) => comment.id !== wanted)) {
        unseen.add(wanted);
        focus = undefined;
      }
      shownPart = { offset: next.commentsOffset, least: next.comments.length };
      calmly();
      readNotifications.again();
    },
    failed(error) {
      if (error instanceof UserError && error.status === 404) {
        const isNews = !whyGone;
        content = undefined;
        whyGone = failureText(error, '');
        forget(context.boardScroll, id);
        // What was said about it before, such as that it is published, holds no longer.
        if (isNews) context.say('');
        else redraw();
        return;
      }
      problem = failureText(error, t('Die Diskussion konnte nicht geladen werden.'));
      retry.after(error);
      calmly();
    },
  });
  const retry = tryAgain(discussion.refresh, signal);
  void discussion.refresh();

  function calmly(lines = 'p, li, figure'): void {
    const view = document.querySelector('.post');
    if (view) keepScroll([...view.querySelectorAll('article, ol'), view], redraw, lines);
    else redraw();
  }
  const reload = () => {
    problem = '';
    calmly();
    return discussion.refresh();
  };

  /** Anyone who came in the middle of a discussion finds there what somebody answered. */
  function toParent({ parent }: LayerComment): void {
    const shown = document.getElementById(`comment-${parent}`);
    if (shown) bringToMiddle(shown);
    else if (parent) {
      shownPart = { ...shownPart, comment: parent };
      focus = parent;
      wish = wishForCursor();
      void reload();
    }
  }

  /** One's own words come into view, on whatever page they are. */
  function show({ id: comment, commentsOffset }: WrittenComment, asked = wishForCursor()): void {
    wish = asked;
    const { offset, least = 0 } = shownPart;
    const joins =
      commentsOffset === undefined || (commentsOffset >= offset && commentsOffset <= offset + least + MOST_BETWEEN);
    const end = (commentsOffset ?? offset) + COMMENT_PAGE;
    shownPart = joins ? { offset, least: Math.max(least, end - offset) } : { offset: commentsOffset };
    focus = comment;
    void reload();
  }
  const form = createCommentForm(context, id, show);

  async function more(way: 'before' | 'after'): Promise<void> {
    if (!content || busy) return;
    const edgeOf = ({ commentsOffset: start, comments }: Discussion) =>
      way === 'before' ? start : start + comments.length;
    const edge = edgeOf(content);
    const offset = way === 'before' ? Math.max(0, edge - COMMENT_PAGE) : edge;
    busy = true;
    redraw();
    try {
      const next = await loadPage(id, offset);
      // If the discussion was loaded anew meanwhile, it may begin or end elsewhere, and these comments don't join it.
      if (signal.aborted || edgeOf(content) !== edge) return;
      content =
        way === 'before'
          ? {
              ...content,
              comments: [...next.comments.slice(0, edge - offset), ...content.comments],
              commentsOffset: offset,
            }
          : { ...content, comments: [...content.comments, ...next.comments], commentsMore: next.commentsMore };
      shownPart = { offset: content.commentsOffset, least: content.comments.length };
    } catch (error) {
      if (!signal.aborted) sayWhy(context, error);
    } finally {
      busy = false;
      if (!signal.aborted) calmly('.msg');
    }
  }
  async function turn(kind: keyof ContentMarks): Promise<void> {
    const actions = content && (await toggleBookmark(context, content, kind));
    if (!actions || !content) return;
    // Another mark may have been set meanwhile, and be answered already.
    content = { ...content, actions: { ...content.actions, [kind]: actions[kind] } };
    redraw();
  }

  const edit = () => content && openEditor(context, { item: content });
  async function leave(): Promise<void> {
    forget(context.boardScroll, id);
    // Anyone who has gone on meanwhile stays where they are.
    if (!signal.aborted) await context.navigate('board');
  }
  async function remove(): Promise<void> {
    await askServer('delete', { id });
    await leave();
  }
  async function removeComment(comment: LayerComment): Promise<void> {
    await askServer('comment-delete', { id: comment.id });
    await reload();
  }

  function comments({ comments: all, commentsMore, commentsCount, commentsOffset }: Discussion): TemplateResult {
    const known = new Map(all.map((comment) => [comment.id, comment]));
    // What was today is yesterday's after midnight.
    const today = calendar();
    const row = (comment: LayerComment) => {
      const parent = comment.parent ? known.get(comment.parent) : undefined;
      const open = form.about?.id === comment.id;
      // In a list from the first comment on, only those of people whom the reader has blocked are missing.
      const leads = parent !== undefined || (commentsOffset > 0 && !unseen.has(comment.parent));
      const parts = {
        parent,
        open,
        toParent: leads ? () => toParent(comment) : undefined,
        answer: form.write,
        edit: (own: LayerComment) => form.write(own, true),
        remove: removeComment,
        gone: reload,
      };
      return guard([JSON.stringify(comment), parent?.username, leads, open, today], () => commentRow(comment, parts));
    };
    const further = (way: 'before' | 'after', words: string) =>
      html`<li class="further"><button type="button" class="btn line" aria-disabled=${busy} @click=${() => more(way)}>${words}</button></li>`;
    return html`<section class="discussion" aria-label=${t('Diskussion')}>
      <header><h2>${commentWords(commentsCount)}</h2>
        <button type="button" class="btn main" @click=${() => form.write()}>${t('Kommentar schreiben')}</button></header>
      <ol tabindex="0" aria-label=${t('Kommentare')}>${
        commentsOffset ? further('before', t('Frühere Kommentare')) : nothing
      }${repeat(all, (comment) => comment.id, row)}${commentsMore ? further('after', t('Weitere Kommentare')) : nothing}</ol>
      ${form.draw()}</section>`;
  }

  const back = () => backToBoard(context);

  return {
    draw() {
      if (whyGone)
        return html`<div class="post-waits">${back()}<p class="view-state" role="alert">${whyGone}</p></div>`;
      if (!content) {
        return html`<div class="post-waits">${back()}${problem ? failed(problem, reload) : loading(t('Diskussion wird geladen …'))}</div>`;
      }
      const retry = html`<button type="button" class="btn soft small" @click=${reload}>${t('Erneut versuchen')}</button>`;
      return html`${problem ? statusLine({ text: problem, tone: 'bad', action: retry }) : nothing}
        <div class="post" @scrollend=${scrolled}>${postArticle(content, context, back(), { turn, edit, remove, gone: leave, again: reload })}${comments(content)}</div>`;
    },
    settle() {
      form.settle();
      place.follow(document.querySelector<HTMLElement>('.post'));
      if (content && !arrived) {
        arrived = true;
        // The title that was pressed is gone, and the focus with it.
        const article = document.querySelector<HTMLElement>('.post > article');
        if (article && document.hasFocus()) wish.give(article, { preventScroll: true });
      }
      if (focus && content && highlightShared(focus, document, wish)) focus = undefined;
      if (content) readNotifications.look();
    },
    async refresh() {
      // The post comes back when its reader unblocks the author.
      if (whyGone) return (await discussion.refresh()) || whyGone !== '';
      // After a failure the reader decides when to load again.
      return !problem && !busy && discussion.refresh();
    },
  };
}
