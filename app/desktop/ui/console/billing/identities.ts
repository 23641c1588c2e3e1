// Who has asked to be checked, and what came of it.
import { html, type TemplateResult } from 'lit-html';
import {
  type BillingActions,
  IDENTITY_REASON_LENGTH,
  type IdentityCheck,
  REFERENCE_LENGTH,
} from '../../../../shared/console/billing-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { ownOf } from '../../../../shared/word-for.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { fields, pick } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { named, table } from '../blocks/table.ts';
import { type Desk, identityName, providerName, rowButton } from './desk.ts';

type Decision = BillingActions['admin-billing-identity']['in'];

const RESULTS: Readonly<Record<Decision['status'], string>> = {
  verified: 'Identität geprüft und bestätigt',
  rejected: 'Nachweis nicht ausreichend',
  revoked: 'Bestätigung widerrufen',
};
const WORDS = {
  reference: { label: 'Nachweisreferenz', type: 'text', max: REFERENCE_LENGTH, required: true, wide: true },
  reason: { label: 'Begründung ohne Dokumentinhalte', type: 'lines', max: IDENTITY_REASON_LENGTH },
} as const;
/** States of checks that wait for nobody any more, with their signs. */
const DONE: Readonly<Record<string, 'online' | 'unknown'>> = {
  verified: 'online',
  rejected: 'unknown',
  revoked: 'unknown',
  none: 'unknown',
  not_started: 'unknown',
};

const decide = ({ page }: Desk, { user, username, status, reference = '' }: IdentityCheck): Edit =>
  openEdit(page, {
    heading: `Identität prüfen · ${username || 'Mitglied'}`,
    about: user,
    fields: () => html`${note(
      'Erst nach tatsächlicher Prüfung bestätigen. Keine Ausweisnummer, Kopie, Gesundheits- oder Bankdaten eintragen. Die Referenz verweist auf den zulässigen Prüfprozess.',
      'Lehnst du ab oder widerrufst du, wird eine laufende Mitgliedschaft weiter abgebucht, auch ohne Kennzeichnung. Soll sie enden, beende ihren Vertrag.',
    )}
      ${pick({ name: 'status', label: 'Prüfergebnis', options: RESULTS, value: status === 'verified' ? 'verified' : 'rejected' })}
      ${fields(WORDS, { reference })}`,
    send: 'Prüfergebnis speichern',
    async submit(data) {
      await page.ask('admin-billing-identity', {
        user,
        status: String(data.get('status')) as Decision['status'],
        reference: String(data.get('reference')),
        reason: String(data.get('reason')),
        seen: status,
      });
      await page.refresh();
    },
    conflict: 'Schließe dafür diesen Dialog; nichts wurde überschrieben.',
  });

export function identities(desk: Desk): TemplateResult {
  const { identities: checks = [], canEdit } = desk.now;
  const mayDecide = canEdit !== false && desk.page.may('admin-billing-identity');
  const rows = checks.map((check) => {
    const { user, username, status, provider, reference, updated } = check;
    const outcome = ownOf(DONE, status);
    const cells = [
      html`<b>${username || user}</b>`,
      badge(identityName(status), outcome ?? 'attention'),
      providerName(provider) || 'Manuelle Prüfung',
      reference || NONE,
      toTheMinute(updated),
    ];
    const act = rowButton('Nachweis prüfen', () => decide(desk, check), outcome ? 'quiet' : 'line');
    return { key: user, cells: mayDecide ? [...cells, act] : cells };
  });
  const heads = ['Mitglied', 'Identitätsstatus', 'Prüfweg', 'Nachweisreferenz', named('Stand')];
  return panel(
    { title: 'Identitätsprüfungen & Mitgliedschaft', detail: 'Zahlung und Identität sind getrennte Nachweise' },
    rows.length > 0
      ? table(mayDecide ? [...heads, 'Aktion'] : heads, rows, { look: 'list dense' })
      : nothingHere(
          'Noch keine Identitätsprüfungen vorhanden. Registrierte Mitglieder können die Verifizierung in ihrem Konto beginnen.',
        ),
    note(
      'Eine manuelle Identitätsbestätigung erstellt kein bezahltes Abo. Erst eine gültige Anbieterbestätigung der Zahlung macht die Mitgliedschaft aktiv. Keine Ausweisdokumente in Notizen oder Nachweisreferenzen eintragen.',
    ),
  );
}
