// Mail that never leaves this machine: each is a line of JSON in the server's folder.
import { readFileSync } from 'node:fs';
import { rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { CODE_EXPIRES } from '../app/shared/account/account-limits.ts';
import { bound } from '../app/shared/texts/bound.ts';
import { fill, type Language, languageOf } from '../app/shared/texts/language.ts';

export interface OutgoingMail {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** The code stands in the text too; here programs find it. */
  readonly code?: string;
  /** The mail goes to many: such mails push no other out of the file. */
  readonly toMany?: true;
}

/** Texts with `{fields}` for what differs from mail to mail. */
export type MailTexts = Readonly<Record<Language, readonly [subject: string, text: string]>>;

export function mailText(
  texts: MailTexts,
  preferred: unknown,
  facts: Readonly<Record<string, unknown>> = {},
): Pick<OutgoingMail, 'subject' | 'text'> {
  const language = languageOf(preferred) ?? 'de';
  const [subject, text] = texts[language];
  return { subject: fill(subject, facts), text: fill(bound(text, language), facts) };
}

export interface Mail extends OutgoingMail {
  /** ISO 8601. */
  readonly at: string;
}

export interface Mailbox {
  /** Tells whether the mail went out. */
  send(mail: OutgoingMail): Promise<boolean>;
  latest(to: string): Mail | undefined;
  /** The last mail, which may be from before this start. */
  last(): { readonly at: number; readonly arrived: boolean } | undefined;
  /** Done once everything is in the file. */
  close(): Promise<void>;
}

/**
 * How many mails of each sort are kept. However many strangers cause, codes that still count stay: somebody waits for
 * them.
 */
const KEPT = 500;
const isAwaited = ({ code, at }: Mail): boolean =>
  code !== undefined && Math.abs(Date.now() - Date.parse(at)) < CODE_EXPIRES * 1000;

export function openMailbox(folder: string, onMail: (mail: Mail) => void = () => {}): Mailbox {
  const file = join(folder, 'mail.jsonl');
  let mails: readonly Mail[] = mailsIn(file);
  let failed = false;
  let writing: Promise<boolean> | undefined;
  let written = true;

  async function write(): Promise<void> {
    // If the server is stopped in between, the file stays as it was.
    const next = `${file}.next`;
    while (!written) {
      written = true;
      const lines = mails.map((mail) => `${JSON.stringify(mail)}\n`).join('');
      await writeFile(next, lines, { mode: 0o600 });
      await rename(next, file);
    }
  }
  return {
    send(outgoing) {
      const mail = { at: new Date().toISOString(), ...outgoing };
      const alike = mails.filter(({ toMany }) => toMany === mail.toMany);
      const over = new Set(alike.slice(0, Math.max(0, alike.length + 1 - KEPT)).filter((each) => !isAwaited(each)));
      mails = [...mails.filter((each) => !over.has(each)), mail];
      onMail(mail);
      written = false;
      writing ??= write()
        .then(
          () => {
            failed = false;
            return true;
          },
          (error) => {
            failed = true;
            console.error(`The mail stands in no file: ${error}`);
            return false;
          },
        )
        .finally(() => {
          writing = undefined;
        });
      return writing;
    },
    latest: (to) => mails.findLast((mail) => mail.to === to),
    last() {
      const mail = mails.at(-1);
      return mail && { at: Date.parse(mail.at), arrived: !failed };
    },
    async close() {
      await writing;
    },
  };
}

function mailsIn(file: string): Mail[] {
  try {
    const lines = readFileSync(file, 'utf8').split('\n').filter(Boolean);
    return lines.map((line) => JSON.parse(line));
  } catch {
    // There is no file yet, or somebody wrote into it: it begins anew.
    return [];
  }
}

/** What a terminal takes for an order, or for the beginning of a line: members write some of these words. */
const readable = (line: string): string => line.replace(/[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/gu, '');

/** Prints a mail for whoever runs the server. Those that go to many would fill the terminal. */
export function printMail({ to, subject, text, toMany }: Mail): void {
  if (toMany) return;
  const lines = text.split('\n').map((line) => readable(line) && `  ${readable(line)}`);
  console.log(`\n✉ ${readable(to)}: ${readable(subject)}\n${lines.join('\n')}\n`);
}
