// The mails that tell reporters that it has arrived. Whatever stops the server meanwhile, nobody gets two: who may have
// got one gets no other.
import type { Ground } from '../../endpoint.ts';
import type { Letter } from '../../mail.ts';
import { allOrNone } from '../../tables.ts';
import type { TellEvent } from './events.ts';

export interface Receipts {
  /** What was under way when the server ended: nobody knows what became of it. */
  recover(): void;
  /** At most so many; tells how many there were. */
  send(most: number): Promise<number>;
}

/** Anybody can enter a stranger's address: nothing that was typed goes there. */
const letter = (to: string, ticket: string): Letter => ({
  to,
  subject: 'Dein Feedback ist angekommen',
  text: `Danke für dein Feedback! Es ist beim Tivora-Team angekommen.

Vorgangsnummer: ${ticket}

Du hast nichts geschickt? Dann hat sich jemand vertippt, und es ist nichts zu tun.`,
});

export function openReceipts({ database, mail }: Pick<Ground, 'database' | 'mail'>, tell: TellEvent): Receipts {
  /** By its own words the index is found. */
  const underWay = "receipt IN ('pending', 'sending')";
  const interrupted = database.prepare(`SELECT ticket FROM feedback WHERE ${underWay} AND receipt = 'sending'`);
  const pending = database.prepare(
    `SELECT ticket, email FROM feedback WHERE ${underWay} AND receipt = 'pending' LIMIT ?`,
  );
  const move = database.prepare('UPDATE feedback SET receipt = ? WHERE ticket = ?');
  const end = (ticket: string, receipt: string, words: string) =>
    allOrNone(database, () => {
      move.run(receipt, ticket);
      tell(ticket, words);
    });

  async function deliver(ticket: string, email: string): Promise<void> {
    const isSent = await mail(letter(email, ticket)).catch(() => false);
    if (!database.isOpen) return;
    if (isSent) end(ticket, 'sent', 'Eingangsbestätigung übergeben');
    else end(ticket, 'failed', 'Versand der Eingangsbestätigung fehlgeschlagen');
  }

  return {
    recover() {
      for (const { ticket } of interrupted.all()) {
        end(String(ticket), 'unknown', 'Versand der Eingangsbestätigung unterbrochen; sie wird nicht wiederholt');
      }
    },
    async send(most) {
      const waiting = pending.all(most).map(({ ticket, email }) => [String(ticket), String(email)] as const);
      allOrNone(database, () => {
        for (const [ticket] of waiting) move.run('sending', ticket);
      });
      await Promise.all(waiting.map(([ticket, email]) => deliver(ticket, email)));
      return waiting.length;
    },
  };
}
