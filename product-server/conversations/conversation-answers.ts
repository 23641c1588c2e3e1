import {
  array,
  boolean,
  check,
  exactOptional,
  integer,
  literal,
  maxLength,
  minValue,
  number,
  object,
  picklist,
  pipe,
  string,
  variant,
} from 'valibot';
import type { CONVERSATION_ACTIONS, ConversationActions } from '../../app/shared/conversations/conversation-actions.ts';
import { GROUP_NAME_LENGTH, MESSAGE_LENGTH, MOST_FILES } from '../../app/shared/conversations/conversations.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { id } from '../layers/shapes.ts';

const offset = pipe(number(), integer(), minValue(0));
const name = pipe(
  string(),
  check((text) => text.trim() !== '' && text.trim().length <= GROUP_NAME_LENGTH),
);

const text = pipe(string(), maxLength(MESSAGE_LENGTH));

const operation = variant('operation', [
  object({ conversation: id, operation: picklist(['accept', 'decline', 'leave']) }),
  object({ conversation: id, operation: literal('mute'), value: boolean() }),
  object({ conversation: id, operation: picklist(['invite', 'remove', 'transfer']), username: string() }),
  object({ conversation: id, operation: literal('rename'), name }),
]);

const later = (): never => {
  throw new Refused('Deine Unterhaltungen sind gerade nicht erreichbar. Bitte gleich erneut versuchen.', 503);
};

export function conversationAnswers(_ground: Ground): Answers<ConversationActions, typeof CONVERSATION_ACTIONS> {
  return {
    conversations: { takes: object({}), run: later },
    'conversation-create': {
      takes: variant('type', [
        object({ type: literal('dm'), username: string() }),
        object({ type: literal('group'), name }),
      ]),
      run: later,
    },
    'conversation-manage': { takes: operation, run: later },
    messages: {
      takes: object({
        conversation: id,
        headRevision: exactOptional(string()),
        offset: exactOptional(offset),
        anchor: exactOptional(id),
      }),
      run: later,
    },
    'message-send': {
      takes: object({ conversation: id, body: text, files: pipe(array(id), maxLength(MOST_FILES)) }),
      run: later,
    },
    'message-delete': { takes: object({ conversation: id, id }), run: later },
    'conversation-read': { takes: object({ conversation: id }), run: later },
    'message-search': { takes: object({ query: pipe(string(), maxLength(200)), offset }), run: later },
  };
}
