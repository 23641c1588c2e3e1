// One message, with the line above it when it is its day's first.
import { html, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { linkedText } from './linked-text.ts';
import { clock, dayOf, fullTime } from './time.ts';

export interface ListedMessage {
  readonly id: string;
  readonly text: string;
  /** In milliseconds. */
  readonly at: number;
}

export interface Writer {
  /** One person's messages that follow each other share a heading. */
  readonly id: string;
  readonly name: string;
  face(): TemplateResult;
  /** The name as it is drawn: maybe something to press. */
  title(): TemplateResult;
}

export interface MessageRowParts<Message extends ListedMessage> {
  isOwn(message: Message): boolean;
  writer(message: Message): Writer;
  openLink(address: string): void;
  /** Stands below the words, such as a film that the text links to. */
  below?(text: string, message: Message): unknown;
  /** What one can do with the message: a "⋯" on its corner. */
  menu?(message: Message): unknown;
}

/** Within this time, one person's next message needs no new heading. */
const SAME_BREATH = 300_000;

const sameDay = (one: number, other: number) => new Date(one).toDateString() === new Date(other).toDateString();

export function messageRow<Message extends ListedMessage>(
  { isOwn, writer, openLink, below, menu }: MessageRowParts<Message>,
  message: Message,
  previous: Message | undefined,
): TemplateResult {
  const { id, text, at } = message;
  const newDay = !previous || !sameDay(previous.at, at);
  const day = newDay ? html`<li class="day">${dayOf(at)}</li>` : '';
  const goesOn = !newDay && isOwn(previous) === isOwn(message) && at - previous.at < SAME_BREATH;
  const content = html`<div class="holds"><p dir="auto">${linkedText(text, openLink)}</p>${below?.(text, message)}</div>${menu?.(message)}`;
  const time = html`<time title=${fullTime(at)}>${clock(at)}</time>`;
  const sameMinute = goesOn && clock(previous.at) === clock(at);
  if (isOwn(message)) {
    return html`${day}<li class="msg own ${goesOn ? 'more' : ''}" tabindex="-1" data-share-id=${id}
      ><span class="sr">${t('Du')}</span>${sameMinute ? '' : time}${content}</li>`;
  }
  const who = writer(message);
  return goesOn && writer(previous).id === who.id
    ? html`<li class="msg more" tabindex="-1" data-share-id=${id}
        ><span class="sr">${who.name} ${sameMinute ? clock(at) : ''}</span>${sameMinute ? '' : time}${content}</li>`
    : html`${day}<li class="msg" tabindex="-1" data-share-id=${id}
        >${who.face()}<div class="by">${who.title()}${time}</div>${content}</li>`;
}
