// The mails that tell people that their report has arrived. Whatever stops the server meanwhile, nobody gets two:
// anyone who may have got one gets no other.
import type { Ground } from '../../endpoint.ts';
import { type MailTexts, mailText } from '../../mail.ts';
import { inTransaction } from '../../migrations.ts';
import type { TellEvent } from './events.ts';

export interface Receipts {
  /** Ends mails that were under way when the server ended: nobody knows what became of them. */
  recover(): void;
  /** Sends so many mails at most; tells how many there were. */
  send(most: number): Promise<number>;
}

/** Anybody can enter a stranger's address: nothing that was typed goes into the mail. */
const WORDS: MailTexts = {
  de: [
    'Dein Feedback ist angekommen',
    `Danke für dein Feedback! Es ist beim Tivora-Team angekommen.

Vorgangsnummer: {ticket}

Du hast nichts geschickt? Dann hat sich jemand vertippt, und es ist nichts zu tun.`,
  ],
  en: [
    'Your feedback has arrived',
    `Thank you for your feedback! The Tivora team has received it.

Reference number: {ticket}

You didn’t send anything? Then somebody made a typing mistake, and there’s nothing you need to do.`,
  ],
  es: [
    'Hemos recibido tus comentarios',
    `¡Gracias por tus comentarios! Ya los tiene el equipo de Tivora.

Número de referencia: {ticket}

¿No has enviado nada? Entonces alguien se ha equivocado al escribir y no tienes que hacer nada.`,
  ],
  fr: [
    'Ton retour est bien arrivé',
    `Merci pour ton retour ! L’équipe Tivora l’a bien reçu.

Numéro de dossier : {ticket}

Tu n’as rien envoyé ? Alors quelqu’un a fait une faute de frappe, et tu n’as rien à faire.`,
  ],
};

export function openReceipts({ database, mail }: Pick<Ground, 'database' | 'mail'>, tell: TellEvent): Receipts {
  /** SQLite finds the index by the words of its own condition. */
  const underWay = "receipt IN ('pending', 'sending')";
  const interrupted = database.prepare(`SELECT ticket FROM feedback WHERE ${underWay} AND receipt = 'sending'`);
  const pending = database.prepare(
    `SELECT ticket, email, language FROM feedback WHERE ${underWay} AND receipt = 'pending' LIMIT ?`,
  );
  const move = database.prepare('UPDATE feedback SET receipt = ? WHERE ticket = ?');
  const end = (ticket: string, receipt: string, words: string) =>
    inTransaction(database, () => {
      move.run(receipt, ticket);
      tell(ticket, words);
    });

  async function deliver(ticket: string, to: string, language: unknown): Promise<void> {
    const isSent = await mail({ to, ...mailText(WORDS, language, { ticket }) }).catch(() => false);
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
      const waiting = pending.all(most).map((row) => [String(row.ticket), String(row.email), row.language] as const);
      inTransaction(database, () => {
        for (const [ticket] of waiting) move.run('sending', ticket);
      });
      await Promise.all(waiting.map((one) => deliver(...one)));
      return waiting.length;
    },
  };
}
