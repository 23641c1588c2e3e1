// What people tell the makers: kept with its number, and once, however often it is sent.

import { randomBytes } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { literal, object, pipe, regex, string, transform, union } from 'valibot';
import { recordIn } from '../../app/shared/is-record.ts';
import { HEAD_BYTES, mediaTypeOf } from '../../app/shared/layers/media-type.ts';
import { isSendable, SCREENSHOT_BYTES } from '../../app/shared/support/feedback.ts';
import { diagnostics } from '../../app/shared/support/feedback-diagnostics.ts';
import { check } from '../actions.ts';
import { type OpenEndpoint, Refused } from '../endpoint.ts';
import { pictureSize } from '../layers/picture-size.ts';
import { createLimit } from '../limits.ts';
import type { Letter } from '../mail.ts';
import { isForm, readFields } from '../multipart.ts';
import { refuseForeign } from '../page-sign-in.ts';
import { growTables } from '../tables.ts';

const STEPS = [
  `CREATE TABLE feedback (
    ticket TEXT PRIMARY KEY, request TEXT UNIQUE, created INTEGER NOT NULL, category TEXT NOT NULL, text TEXT NOT NULL,
    email TEXT NOT NULL, version TEXT NOT NULL, diagnostics TEXT, screenshot BLOB
  ) WITHOUT ROWID;`,
  // Milliseconds, as everywhere.
  'UPDATE feedback SET created = created * 1000',
];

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

/** The console counts it. */
export const growFeedback = (database: DatabaseSync): void => growTables(database, 'feedback', STEPS);

export const openFeedback: OpenEndpoint = ({ database, clock, mail, networkOf }) => {
  growFeedback(database);
  const known = database.prepare('SELECT ticket FROM feedback WHERE request = ?');
  const keep = database.prepare('INSERT INTO feedback VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)');
  const renew = database.prepare(
    `UPDATE feedback SET category = ?, text = ?, email = ?, version = ?, diagnostics = ?, screenshot = ? WHERE ticket = ?`,
  );
  const reports = createLimit(clock, MOST, HOUR);
  const letters = createLimit(clock, 1, HOUR);

  return {
    path: '/feedback.php',
    limit: 1024,
    formLimit: SCREENSHOT_BYTES + 65_536,
    async answer(request) {
      const { method, headers, body } = request;
      const network = networkOf(request);
      refuseForeign(request);
      if (method !== 'POST' || !isForm(headers['content-type'])) throw new Refused('Ungültige Anfrage.');
      const form = await readFields(body, headers['content-type'] ?? '');
      const given = check(report, form.fields);
      if (!isSendable(given)) {
        throw new Refused('Bitte Bereich, Kommentar und gegebenenfalls E-Mail-Adresse prüfen.');
      }
      const screenshot = 'file' in form ? await pngIn(form.file) : null;

      const email = given.email.trim();
      const facts = given.diagnosticsConsent ? JSON.stringify(diagnostics(recordIn(given.diagnostics))) : null;
      const version = given.version.slice(0, VERSION_LENGTH);
      const all = [given.category, given.text.trim(), email, version, facts, screenshot] as const;

      const before = given.requestId && known.get(given.requestId);
      if (before) {
        // After a lost answer people press once more, and may have written on.
        renew.run(...all, String(before.ticket));
        return { body: { ok: true, ticket: before.ticket } };
      }
      if (reports.isReached(network)) {
        throw new Refused('Danke für so viele Hinweise! Bitte sende den nächsten in einer Stunde.', 429);
      }
      const ticket = randomBytes(12).toString('hex');
      keep.run(ticket, given.requestId || null, clock.now(), ...all);
      reports.count(network);
      const address = email.toLowerCase();
      if (given.receipt && email && !letters.isReached(address)) {
        letters.count(address);
        void mail(receiptLetter(email, ticket));
      }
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
  if (!size || png.length > SCREENSHOT_BYTES) throw new Refused('Ungültiger Upload.', 415);
  return png;
}

/** Anybody can enter a stranger's address: nothing that was typed goes there. */
const receiptLetter = (to: string, ticket: string): Letter => ({
  to,
  subject: 'Dein Feedback ist angekommen',
  text: `Danke für dein Feedback! Es ist beim Tivora-Team angekommen.

Vorgangsnummer: ${ticket}

Du hast nichts geschickt? Dann hat sich jemand vertippt, und es ist nichts zu tun.`,
});
