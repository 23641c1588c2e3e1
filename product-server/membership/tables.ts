import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';

const STEPS = [
  `CREATE TABLE institutions (
    id TEXT PRIMARY KEY, owner TEXT NOT NULL UNIQUE REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL, kind TEXT NOT NULL, employees INTEGER NOT NULL, color TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE representatives (
    number INTEGER PRIMARY KEY, institution TEXT NOT NULL REFERENCES institutions ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, status TEXT NOT NULL, UNIQUE (account, institution)
  );
  CREATE INDEX representatives_of ON representatives (institution);
  CREATE TABLE memberships (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, identity TEXT NOT NULL DEFAULT 'none',
    subscription TEXT, paidUntil INTEGER NOT NULL DEFAULT 0, ending INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  CREATE TABLE billing_customers (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, customer TEXT NOT NULL
  ) WITHOUT ROWID;`,
  // Invoices outlive the account, and nobody changes them: the next one has the next number.
  `CREATE TABLE invoices (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, account TEXT NOT NULL, invoice TEXT NOT NULL
  );
  CREATE INDEX invoices_of ON invoices (account);
  CREATE TRIGGER invoices_stay BEFORE DELETE ON invoices BEGIN SELECT raise(ABORT, 'Invoices stay'); END;
  CREATE TRIGGER invoices_stay_so BEFORE UPDATE ON invoices BEGIN SELECT raise(ABORT, 'Invoices never change'); END;`,
  // `active` contracts are renewed; `canceled` ones last as long as they are paid.
  `ALTER TABLE institutions ADD COLUMN status TEXT NOT NULL DEFAULT 'active';
  ALTER TABLE institutions ADD COLUMN verified INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE contracts (
    id TEXT PRIMARY KEY, account TEXT NOT NULL, institution TEXT, organization TEXT, provider TEXT NOT NULL,
    monthly INTEGER NOT NULL, currency TEXT NOT NULL,
    began INTEGER NOT NULL, months INTEGER NOT NULL, paid_until INTEGER NOT NULL, state TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX contracts_of ON contracts (account);
  CREATE INDEX contracts_for ON contracts (institution) WHERE institution IS NOT NULL;
  CREATE INDEX contracts_due ON contracts (paid_until) WHERE state = 'active';
  INSERT INTO contracts SELECT subscription, account, NULL, NULL, 'stripe', 138, 'EUR',
      ifnull((SELECT max(invoice ->> 'period_start') * 1000 FROM invoices WHERE invoices.account = memberships.account),
        paidUntil - 2592000000), 1, paidUntil,
      CASE WHEN ending THEN 'canceled' WHEN paidUntil <= unixepoch() * 1000 THEN 'past_due' ELSE 'active' END
    FROM memberships WHERE subscription IS NOT NULL;
  -- What each document is about, to be counted. \`refunds\` is the document of the payment that it gives back.
  CREATE TABLE bookings (
    number INTEGER PRIMARY KEY REFERENCES invoices, id TEXT NOT NULL UNIQUE, document TEXT NOT NULL UNIQUE,
    label TEXT NOT NULL COLLATE NOCASE, account TEXT NOT NULL, institution TEXT, organization TEXT, contract TEXT,
    provider TEXT NOT NULL, remote TEXT NOT NULL, created INTEGER NOT NULL, period_end INTEGER NOT NULL,
    net INTEGER NOT NULL, tax INTEGER NOT NULL, gross INTEGER NOT NULL, currency TEXT NOT NULL,
    refunds INTEGER UNIQUE REFERENCES bookings, reason TEXT, observed INTEGER
  );
  CREATE INDEX bookings_of ON bookings (account);
  CREATE INDEX bookings_named ON bookings (label);
  CREATE INDEX bookings_sums ON bookings (gross);
  CREATE INDEX bookings_unseen ON bookings (provider, number) WHERE observed IS NULL;
  CREATE INDEX bookings_seen ON bookings (observed, number) WHERE observed IS NOT NULL;
  INSERT INTO bookings SELECT number, lower(hex(randomblob(16))), id, ifnull(invoice ->> 'number', number), account, NULL,
      NULL, (SELECT subscription FROM memberships WHERE memberships.account = invoices.account
        AND number = (SELECT max(number) FROM invoices AS newest WHERE newest.account = invoices.account)),
      'stripe', ifnull(invoice ->> 'external', ''), ifnull(invoice ->> 'created', 0) * 1000,
      ifnull(invoice ->> 'period_end', 0) * 1000, ifnull(invoice ->> 'net', 0), ifnull(invoice ->> 'tax', 0),
      ifnull(invoice ->> 'gross', 0), ifnull(invoice ->> 'currency', 'EUR'), NULL, NULL, NULL
    FROM invoices;
  ALTER TABLE memberships DROP COLUMN paidUntil;
  ALTER TABLE memberships DROP COLUMN ending;
  ALTER TABLE memberships ADD COLUMN provider TEXT;
  ALTER TABLE memberships ADD COLUMN reference TEXT;
  ALTER TABLE memberships ADD COLUMN reason TEXT;
  ALTER TABLE memberships ADD COLUMN checked INTEGER;
  -- Who knows the secret can pay: only its hash is kept.
  CREATE TABLE orders (
    id TEXT PRIMARY KEY, secret TEXT NOT NULL UNIQUE, remote TEXT NOT NULL UNIQUE, account TEXT NOT NULL,
    institution TEXT, organization TEXT, provider TEXT NOT NULL, cents INTEGER NOT NULL, currency TEXT NOT NULL,
    created INTEGER NOT NULL, state TEXT NOT NULL, booking TEXT
  ) WITHOUT ROWID;
  CREATE INDEX orders_of ON orders (account);
  CREATE INDEX orders_newest ON orders (created);
  CREATE TABLE payment_disputes (
    reference TEXT PRIMARY KEY, booking TEXT NOT NULL UNIQUE, provider TEXT NOT NULL, created INTEGER NOT NULL,
    state TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE cancellations (
    number INTEGER PRIMARY KEY, request TEXT NOT NULL UNIQUE, name TEXT NOT NULL, email TEXT NOT NULL,
    reference TEXT NOT NULL, requested_date TEXT NOT NULL, reason TEXT NOT NULL, created INTEGER NOT NULL,
    state TEXT, contract TEXT, mail TEXT NOT NULL, attempts INTEGER NOT NULL, mailed INTEGER NOT NULL
  );
  CREATE INDEX cancellations_open ON cancellations (number) WHERE state IS NOT 'completed';`,
  // The language is that of the mail that confirms the cancellation.
  "ALTER TABLE cancellations ADD COLUMN language TEXT NOT NULL DEFAULT 'de'",
  // `resting` contracts fell due while nobody could use them. They are looked at again at `wakes`, or, without that,
  // once somebody is let in. `restores` has a row for each backup that this server began with.
  `ALTER TABLE contracts ADD COLUMN wakes INTEGER;
  CREATE INDEX contracts_resting ON contracts (wakes) WHERE state = 'resting';
  CREATE TABLE restores (backup INTEGER PRIMARY KEY, at INTEGER NOT NULL, documents INTEGER NOT NULL);`,
];

export const migrateMembership = (database: DatabaseSync): void => migrate(database, 'membership', STEPS);
