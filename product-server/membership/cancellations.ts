// Contracts ended by the public form, and what became of each. Each gets one mail, with the number and the time: what
// was typed is in no mail.
import type { CancellationState } from '../../app/shared/console/billing-actions.ts';
import { timeText } from '../../app/shared/formats.ts';
import { type Language, languageOf } from '../../app/shared/texts/language.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { type MailTexts, mailText } from '../mail.ts';
import { unlessFull } from '../storage.ts';
import { type Contracts, renewsItself } from './contracts.ts';
import { type Restored, seriesOf } from './restored.ts';

export const CANCELLATION_FIELDS = ['name', 'email', 'reference', 'requested_date', 'reason'] as const;
export type CancellationForm = Readonly<Record<(typeof CANCELLATION_FIELDS)[number], string>>;

interface ReceivedCancellation {
  readonly id: string;
  /** In milliseconds. */
  readonly created: number;
}

export interface Cancellations {
  find(request: string): ReceivedCancellation | undefined;
  /** If the same form is sent again, it is the same case. */
  receive(request: string, form: CancellationForm, language?: Language): ReceivedCancellation;
  /** Gives the state before. A case can be completed only when its contract has ended, or when none belongs to it. */
  change(id: string, state: CancellationState, contract: string | undefined, hasNone?: boolean): string | null;
  /** Notes that an operator ends this contract for the case. Gives when the case came, in milliseconds. */
  assign(id: string, contract: string): number;
  /** Sends the mail once more, where it has failed. Gives false if it fails again. */
  sendAgain(id: string): Promise<boolean>;
}

const PREFIX = 'K-';
const idOf = (number: unknown) => `${PREFIX}${String(number).padStart(6, '0')}`;
const numberOf = (id: string) => (/^K-\d{1,15}$/.test(id) ? Number(id.slice(PREFIX.length)) : 0);
/** For queries: the id by which people know the case. */
export const CANCELLATION_ID = `printf('${PREFIX}%06d', cancellations.number)`;

/** The time as the form's sender reads it. */
export const receivedAt = (created: number, language: Language = 'de'): string =>
  `${timeText(created, 'contractTime', language)}${language === 'de' ? ' Uhr' : ''}`;

const WORDS: MailTexts = {
  de: [
    'Deine Kündigung ist eingegangen · {id}',
    `Deine Kündigung ist bei uns eingegangen.

Vorgang: {id}
Eingegangen: {time}

Wir ordnen sie deinem Vertrag zu und melden uns, falls etwas fehlt.`,
  ],
  en: [
    'We have received your cancellation · {id}',
    `We have received your cancellation.

Reference: {id}
Received: {time}

We’ll match it with your contract, and get in touch if something is missing.`,
  ],
  es: [
    'Hemos recibido tu cancelación · {id}',
    `Hemos recibido tu cancelación.

Referencia: {id}
Recibida: {time}

La asignaremos a tu contrato y te escribiremos si falta algo.`,
  ],
  fr: [
    'Nous avons bien reçu ta résiliation · {id}',
    `Nous avons bien reçu ta résiliation.

Dossier : {id}
Reçue : {time}

Nous l’associerons à ton contrat et t’écrirons s’il manque quelque chose.`,
  ],
};

export function createCancellations(
  { database, clock, mail }: Pick<Ground, 'database' | 'clock' | 'mail'>,
  contracts: Contracts,
  restored: () => Pick<Restored, 'at'>,
): Cancellations {
  const byRequest = database.prepare('SELECT number, created FROM cancellations WHERE request = ?');
  const byNumber = database.prepare('SELECT * FROM cancellations WHERE number = ?');
  const insert = database.prepare(
    `INSERT INTO cancellations (number, request, name, email, reference, requested_date, reason, created, mail, attempts, mailed,
        language)
      VALUES (max(?, (SELECT ifnull(max(number), 0) + 1 FROM cancellations)), ?, ?, ?, ?, ?, ?, ?, 'sending', 0, ?, ?)`,
  );
  const change = database.prepare(
    'UPDATE cancellations SET state = ?, contract = ifnull(?, contract) WHERE number = ?',
  );
  const setMailState = database.prepare(
    'UPDATE cancellations SET mail = ?, attempts = attempts + ?, mailed = ? WHERE number = ?',
  );
  // Nobody knows what became of mails that were under way when the server ended.
  unlessFull(() => database.exec("UPDATE cancellations SET mail = 'failed' WHERE mail = 'sending'"));

  const findOrRefuse = (id: string) => {
    const row = byNumber.get(numberOf(id));
    if (!row) throw Refused.of('Diese Kündigung gibt es nicht.', 404);
    return row;
  };

  async function send(number: number, email: string, created: number, language: Language): Promise<boolean> {
    setMailState.run('sending', 1, clock.now(), number);
    const facts = { id: idOf(number), time: receivedAt(created, language) };
    const sent = await mail({ to: email, ...mailText(WORDS, language, facts) }).catch(() => false);
    // If the server has ended meanwhile, its next start counts the mail as failed.
    if (database.isOpen) setMailState.run(sent ? 'sent' : 'failed', 0, clock.now(), number);
    return sent;
  }

  const cancellations: Cancellations = {
    find(request) {
      const row = byRequest.get(request);
      return row && { id: idOf(row.number), created: Number(row.created) };
    },
    receive(request, { name, email, reference, requested_date, reason }, language = 'de') {
      const before = cancellations.find(request);
      if (before) return before;
      const created = clock.now();
      const typed = [name, email, reference, requested_date, reason];
      const { at } = restored();
      const first = at && Number(`${seriesOf(at)}001`);
      const { lastInsertRowid } = insert.run(first, request, ...typed, created, created, language);
      // Where the disk takes nothing more, the next start counts the mail as failed.
      send(Number(lastInsertRowid), email, created, language).catch(console.error);
      return { id: idOf(lastInsertRowid), created };
    },
    change(id, state, contractId, hasNone = false) {
      const { number, state: before, contract } = findOrRefuse(id);
      if (state === 'completed' && (contractId !== undefined || !hasNone)) {
        const ended = contracts.find(contractId ?? String(contract ?? ''));
        if (!ended) throw Refused.of('Bitte zuerst den konkreten Vertrag auswählen.', 409);
        if (renewsItself(ended)) {
          throw Refused.of('Dieser Vertrag verlängert sich noch. Beende zuerst die Verlängerung.', 409);
        }
      }
      change.run(state, contractId ?? null, Number(number));
      return before as string | null;
    },
    assign(id, contract) {
      const { number, state, created } = findOrRefuse(id);
      change.run(state === 'completed' ? 'completed' : 'processing', contract, Number(number));
      return Number(created);
    },
    async sendAgain(id) {
      const { number, email, created, mail: state, language } = findOrRefuse(id);
      if (state !== 'failed') return true;
      return send(Number(number), String(email), Number(created), languageOf(language) ?? 'de');
    },
  };
  return cancellations;
}
