// How a plan's numbers and states read. The dialogue speaks German; numbers and dates are the reader's own.

import * as formats from '../../shared/formats.ts';
import { wordFor } from '../../shared/word-for.ts';

const language = () => document.documentElement.lang || 'de';

export const money = (cents: unknown, currency = 'EUR'): string =>
  formats.money(Number(cents) || 0, currency, language());
export const day = (seconds: number): string => formats.timeText(seconds * 1000, 'medium', language());
export const invoiceDay = (seconds: number): string => formats.timeText(seconds * 1000, 'invoice', language());
export const timeNow = (): string => formats.timeText(Date.now(), 'seconds', language());

const IDENTITY: Readonly<Record<string, string>> = {
  none: 'Noch nicht begonnen',
  not_started: 'Noch nicht begonnen',
  pending: 'Prüfung läuft',
  processing: 'Prüfung läuft',
  requested: 'Manuelle Prüfung angefragt',
  unknown: 'Prüfstatus wird abgeglichen',
  verified: 'Identität bestätigt',
  rejected: 'Nachweis nicht ausreichend',
  revoked: 'Bestätigung widerrufen',
  requires_input: 'Weitere Angaben erforderlich',
};
const SUBSCRIPTION: Readonly<Record<string, string>> = {
  canceling: 'Gekündigt · bezahlter Zeitraum bleibt aktiv',
  refunded: 'Zahlung erstattet',
  none: 'Noch kein Abo',
  inactive: 'Noch kein aktives Abo',
  pending: 'Zahlungsbestätigung ausstehend',
  active: 'Zahlung bestätigt',
  paused: 'Ruht · es wird nichts abgebucht',
  past_due: 'Zahlung offen',
  canceled: 'Beendet',
  cancelled: 'Beendet',
  unpaid: 'Nicht bezahlt',
};

export const identityName = (status = 'none') => wordFor(IDENTITY, status || 'none');
export const subscriptionName = (status = 'none') => wordFor(SUBSCRIPTION, status || 'none');
