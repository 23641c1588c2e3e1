// What the coding agent may tell: bounded, since it is kept, and shown to owners.
import {
  array,
  boolean,
  exactOptional,
  type GenericSchema,
  maxLength,
  maxValue,
  minLength,
  minValue,
  number,
  object,
  pipe,
  regex,
  string,
  union,
} from 'valibot';
import type { AgentTold } from '../../ai/agent-service.ts';
import { text } from '../../schemas.ts';

const shortList = <Item extends GenericSchema>(item: Item, most = 50) => pipe(array(item), maxLength(most));
const name = pipe(string(), regex(/^[\w.:-]{1,100}$/));
const time = pipe(number(), minValue(0), maxValue(Number.MAX_SAFE_INTEGER));

export const AGENT_REPORT: GenericSchema<unknown, AgentTold> = object({
  work: exactOptional(object({ state: text(40), activity: text(2000), next: text(2000), at: time })),
  ssh: exactOptional(object({ state: text(40), connected: boolean(), checkedAt: time })),
  usage: exactOptional(
    object({
      at: time,
      windows: shortList(object({ label: text(100), usedPercent: number(), resetsAt: time })),
      credits: exactOptional(object({ balance: union([number(), text(40)]), unlimited: boolean() })),
      resets: exactOptional(number()),
    }),
  ),
  questions: shortList(
    object({
      id: name,
      question: pipe(string(), minLength(1), maxLength(4000)),
      choices: exactOptional(shortList(text(1000), 10)),
      isClosed: exactOptional(boolean()),
    }),
  ),
  jobs: shortList(
    object({ id: name, name: text(200), state: text(40), task: text(1000), source: text(200), at: time }),
  ),
  chat: exactOptional(string()),
  taken: shortList(name, 1000),
});
