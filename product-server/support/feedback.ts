// What people tell the makers: kept with its number, and once, however often it is sent.

import { literal, object, pipe, regex, string, transform, union } from 'valibot';
import { recordIn } from '../../app/shared/is-record.ts';
import { HEAD_BYTES, mediaTypeOf } from '../../app/shared/layers/media-type.ts';
import {
  type FeedbackCategory,
  isSendable,
  SCREENSHOT_BYTES,
  SCREENSHOT_SIDE,
} from '../../app/shared/support/feedback.ts';
import { diagnostics } from '../../app/shared/support/feedback-diagnostics.ts';
import { check } from '../actions.ts';
import { isNearlyFull } from '../disk.ts';
import { cannotStore } from '../durable-writes.ts';
import { type OpenEndpoint, Refused } from '../endpoint.ts';
import { languageAsked } from '../language-asked.ts';
import { pictureSize } from '../layers/picture-size.ts';
import { isForm, readFields } from '../multipart.ts';
import { refuseForeignOrigin } from '../page-sign-in.ts';
import { createRateLimit } from '../rate-limits.ts';

const HOUR = 3_600_000;
const MOST = 20;
const VERSION_LENGTH = 40;

const flag = pipe(
  union([literal('0'), literal('1')]),
  transform((sign) => sign === '1'),
);
const report = object({
  category: string(),
  // Forms write every line's end in two signs.
  text: pipe(
    string(),
    transform((text) => text.replaceAll('\r\n', '\n')),
  ),
  email: string(),
  version: string(),
  requestId: pipe(string(), regex(/^(?:[0-9a-f]{32})?$/)),
  receipt: flag,
  diagnostics: string(),
  diagnosticsConsent: flag,
});

export const openFeedback: OpenEndpoint = ({ clock, disk, feedback, networkOf }) => {
  const { arrivals, outside, schedule } = feedback;
  const reports = createRateLimit(clock, MOST, HOUR);

  return {
    path: '/feedback.php',
    limit: 1024,
    formLimit: SCREENSHOT_BYTES + 65_536,
    async answer(request) {
      const { method, headers, body } = request;
      const network = networkOf(request);
      // People are told who reads it before they write.
      if (method === 'GET') return { body: { ok: true, readOutside: outside.isOn() }, onlyRead: true };
      refuseForeignOrigin(request);
      if (method !== 'POST' || !isForm(headers['content-type'])) throw new Refused('Ungültige Anfrage.');
      const form = await readFields(body, headers['content-type'] ?? '');
      if ('file' in form && (await isNearlyFull(disk))) throw cannotStore();
      const fields = check(report, form.fields);
      if (!isSendable(fields)) {
        throw new Refused('Bitte Bereich, Kommentar und gegebenenfalls E-Mail-Adresse prüfen.');
      }
      const arrival = {
        category: fields.category as FeedbackCategory,
        text: fields.text.trim(),
        email: fields.email.trim(),
        version: fields.version.slice(0, VERSION_LENGTH),
        diagnostics: fields.diagnosticsConsent ? JSON.stringify(diagnostics(recordIn(fields.diagnostics))) : null,
        screenshot: 'file' in form ? await pngIn(form.file) : null,
        wantsReceipt: fields.receipt,
        language: languageAsked(headers['accept-language'], 'de'),
      };
      // After a lost answer people press once more, and may have written on.
      const before = arrivals.renew(fields.requestId, arrival);
      if (!before && reports.isReached(network)) {
        throw new Refused('Danke für so viele Hinweise! Bitte sende den nächsten in einer Stunde.', 429);
      }
      const ticket = before ?? arrivals.take(fields.requestId, arrival);
      if (!before) reports.count(network);
      schedule.go();
      return { body: { ok: true, ticket } };
    },
  };
};

async function pngIn(file: AsyncIterable<Buffer>): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of file) parts.push(part);
  const png = Buffer.concat(parts);
  const type = mediaTypeOf(png.subarray(0, HEAD_BYTES));
  const size = type === 'image/png' && (await pictureSize(type, async (at, length) => png.subarray(at, at + length)));
  const isFit = size && Math.max(size.width, size.height) <= SCREENSHOT_SIDE && png.length <= SCREENSHOT_BYTES;
  if (!isFit) throw new Refused('Ungültiger Upload.', 415);
  return png;
}
