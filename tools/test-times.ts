// A reporter for `node --test`: one line for each test, with its time in milliseconds and its name.
import type { TestEvent } from 'node:test/reporters';

export default async function* times(events: AsyncIterable<TestEvent>): AsyncGenerator<string> {
  for await (const { type, data } of events) {
    if ((type !== 'test:pass' && type !== 'test:fail') || data.nesting > 0) continue;
    yield `${Math.round(data.details.duration_ms)} ${data.name}\n`;
  }
}
