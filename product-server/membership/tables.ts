import type { DatabaseSync } from 'node:sqlite';
import { growTables } from '../tables.ts';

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
  // They outlive the account, and nobody changes them: the next one has the next number.
  `CREATE TABLE invoices (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, account TEXT NOT NULL, invoice TEXT NOT NULL
  );
  CREATE INDEX invoices_of ON invoices (account);
  CREATE TRIGGER invoices_stay BEFORE DELETE ON invoices BEGIN SELECT raise(ABORT, 'Invoices stay'); END;
  CREATE TRIGGER invoices_stay_so BEFORE UPDATE ON invoices BEGIN SELECT raise(ABORT, 'Invoices never change'); END;`,
];

export const growMembership = (database: DatabaseSync): void => growTables(database, 'membership', STEPS);
