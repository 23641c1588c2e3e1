// Finds conversations by their name, and what was said in them.
import { html } from 'lit-html';
import { announceFound } from '../../../page/kit/announce.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { longList } from '../../../page/kit/long-list.ts';
import { crew } from '../../../page/kit/person.ts';
import { loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t } from '../../../page/texts.ts';
import type { Conversation, MessageHit } from '../../../shared/conversations/conversations.ts';
import { holdsWords } from '../../../shared/search-words.ts';
import { face, memberName, nameNow } from '../faces/avatars.ts';
import { askServer } from '../ground/ask-server.ts';
import { closeForOthers } from '../ground/close-for-others.ts';

/** Gives what has to be called when more conversations have come. */
export function openMessageSearch({
  text,
  items,
  isComplete,
  namesOf,
  learnAll,
  open,
}: {
  readonly text: string;
  items(): readonly Conversation[];
  /** Whether all conversations are there. */
  isComplete(): boolean;
  /** The names by which a conversation is found. The last one that isn't empty stands on the page. */
  namesOf(item: Conversation): readonly string[];
  /** Ends once all names are known, if the server tells them. */
  learnAll(): Promise<void>;
  open(conversation: string, message?: string): void;
}): () => void {
  const nameOf = (item: Conversation) => namesOf(item).findLast(Boolean) ?? '';
  let query = '';
  let matchingConversations: readonly Conversation[] = [];
  let hits: readonly MessageHit[] = [];
  let fetched = 0;
  let more = false;
  /** What the server was asked for last. The next search takes its place, and its late answer is dropped. */
  let awaited: object | undefined;
  let problem = '';

  /** Tells whether the answer counts. */
  async function load(): Promise<boolean> {
    if (!query) return false;
    const own = {};
    [awaited, problem] = [own, ''];
    form.redraw();
    try {
      const page = await askServer('message-search', { query, offset: fetched });
      if (awaited !== own) return false;
      fetched += page.items.length;
      // What was said meanwhile has pushed messages that stand there already on to this page.
      const known = new Set(hits.map(({ id }) => id));
      hits = [...hits, ...page.items.filter(({ id }) => !known.has(id))];
      more = page.more;
    } catch (error) {
      if (awaited !== own) return false;
      problem = failureText(error);
    }
    awaited = undefined;
    if (!form.signal.aborted) form.redraw();
    return !problem && !form.signal.aborted;
  }
  const go = (conversation: string, message?: string) => () => {
    form.close();
    open(conversation, message);
  };
  /** The conversation in which somebody said it, unless that is called by their own name. */
  function placeOf({ conversation, username }: MessageHit): string {
    const talk = items().find(({ id }) => id === conversation);
    const name = talk ? nameOf(talk) : '';
    return name === nameNow({ username }, username) ? '' : name;
  }
  const resultRow = (sign: unknown, name: unknown, text: string, press: () => void, place = '') =>
    html`<button type="button" class="talk" @click=${press}>${sign}${name}<small class="cut" dir="auto">${place}</small><small class="cut" dir="auto">${text}</small></button>`;
  const conversationRow = (item: Conversation) =>
    html`<li>${resultRow(crew(item.type === 'group' ? 'group' : 'person'), html`<b class="cut" dir="auto">${nameOf(item)}</b>`, '', go(item.id))}</li>`;
  const results = () =>
    query
      ? html`${matchingConversations.length || !isComplete() ? html`<h3>${t('Unterhaltungen')}</h3>` : ''}
          ${matchingConversations.length ? html`<ul>${longList(matchingConversations, ({ id }) => id, conversationRow)}</ul>` : ''}
          ${isComplete() ? '' : loading()}
          <h3>${t('Nachrichten')}</h3>
          ${hits.map((hit) => {
            const { conversation, id, username, body } = hit;
            return resultRow(
              face({ username }, username),
              memberName({ username }, username),
              body.slice(0, 120),
              go(conversation, id),
              placeOf(hit),
            );
          })}
          ${hits.length || awaited || problem ? '' : html`<p class="note">${t('Keine Nachrichten gefunden.')}</p>`}
          ${more ? html`<button type="button" class="btn line" @click=${() => awaited ?? load()}>${t('Weitere Nachrichten')}</button>` : ''}`
      : '';
  function match(): void {
    matchingConversations = items().filter((item) => namesOf(item).some((name) => holdsWords(name, query)));
  }
  function matchAgain(): void {
    if (!query || form.signal.aborted) return;
    match();
    form.redraw();
  }
  async function search(event: Event): Promise<void> {
    event.preventDefault();
    query = String(new FormData(event.target as HTMLFormElement).get('query')).trim();
    match();
    [hits, fetched, more] = [[], 0, false];
    void learnAll().then(matchAgain);
    if (await load()) announceFound(matchingConversations.length + hits.length, more || !isComplete());
  }
  const form = openDialog({
    heading: t('Chats & Nachrichten durchsuchen'),
    className: 'message-search',
    submit: search,
    body: () => html`<input class="input" name="query" dir="auto" required maxlength="200" placeholder=${t('Suchbegriff')}
      aria-label=${t('Nachrichten durchsuchen')} value=${text}><div class="conversations listed">${results()}</div>`,
    foot: ({ close }) => html`<button class="btn main">${t('Suchen')}</button>
      <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>${statusLine({ text: problem, tone: 'bad' })}`,
  });
  closeForOthers(form);
  form.element.querySelector('form')?.requestSubmit();
  return () => {
    if (form.signal.aborted) return;
    matchAgain();
    void learnAll().then(matchAgain);
  };
}
