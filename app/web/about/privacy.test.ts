// The privacy page promises to tell of everything that the server keeps.
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { startProductServer } from '../../../product-server/server.ts';
import { temporary } from '../../../tests/temporary.ts';
import { PRIVACY } from './privacy.ts';

/** Which words of the page tell of which tables. */
const TOLD: Readonly<Record<string, readonly string[]>> = {
  'Nachrichten in Chats': ['chat_messages'],
  'Was du veröffentlichst': [
    'layer_contents',
    'layer_comments',
    'layer_attachments',
    'layer_files',
    'layer_files_with_notes',
    'layer_ratings',
    'rating_names',
    'people_profiles',
    'people_posts',
    'people_comments',
  ],
  'Was gelöscht wurde': ['protected_copies', 'protected_files', 'deletion_cases', 'reports', 'report_requests'],
  'Besuchte Second Layer': ['layers'],
  'Deine Angaben': ['accounts', 'institutions', 'representatives'],
  'Womit du dich anmeldest': [
    'account_sign_ins',
    'account_deleted_sign_ins',
    'passkeys',
    'console_factors',
    'console_passkeys',
    'console_recovery_codes',
    'console_unlocked',
  ],
  'Private Gespräche': ['conversations', 'conversation_members', 'conversation_messages', 'conversation_given'],
  'Was du dir merkst': [
    'chat_blocks',
    'favourites',
    'layer_layouts',
    'layer_marks',
    'layer_preferences',
    'notices',
    'people_friendships',
    'people_release_mail',
    'saved_pages',
  ],
  'Deine Stufe': ['level_members', 'level_points', 'level_milestones', 'level_told'],
  Rechnungen: ['invoices', 'bookings', 'contracts', 'orders', 'payment_disputes', 'memberships', 'billing_customers'],
  Kündigungen: ['cancellations'],
  Netzwerkadresse: ['closed_networks'],
  'Als Gast': ['guests', 'guest_accounts'],
  'Sperren und Bewerbungen': [
    'restrictions',
    'appeals',
    'moderator_applications',
    'operator_given',
    'operator_log',
    'operator_roles',
    'operator_start_roles',
  ],
  'Fragen an die Hilfe': ['ai_uses'],
  Feedback: ['feedback', 'feedback_events', 'feedback_jobs', 'feedback_pictures'],
  Nutzungsstatistik: ['usage_sums'],
  'Hinweise der Betreiber': ['service_errors', 'service_message_receipts', 'service_messages', 'service_notices'],
  'E-Mails an dich': ['invitations', 'invited', 'release_letters', 'release_stops'],
};
/** Tables that hold nothing of anybody. */
const IMPERSONAL = [
  'address_requests',
  'ai_calls',
  'agent_questions',
  'agent_report',
  'conversation_words_from',
  'development_events',
  'development_jobs',
  'release_news',
  'help_keys',
  'layer_stray_files',
  'layer_words_from',
  'monitor_points',
  'operator_groups',
  'operator_policy',
  'page_publications',
  'page_states',
  'service_message_sums',
  'restores',
  'settings',
  'table_steps',
  'withdrawn_messages',
];
/** Copies of what stands elsewhere: words to search in, and numbers of requests that were carried out. */
const COPIES = ['chat_requests', 'layer_index', 'layer_order', 'layer_words', 'made_before', 'said_before'];

test('the privacy page tells of every table', async (t) => {
  const dataDir = temporary();
  const server = await startProductServer({ dataDir });
  t.after(server.close);
  const database = new DatabaseSync(join(dataDir, 'server.sqlite'), { readOnly: true });
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'");
  const known = [...Object.values(TOLD).flat(), ...IMPERSONAL, ...COPIES];
  const silent = tables
    .all()
    .map(({ name }) => String(name))
    .filter((name) => !known.includes(name) && !name.startsWith('layer_index_'));
  database.close();
  assert.deepEqual(silent, [], 'The privacy page has to tell what these keep, for how long, and who sees it');
  const headings = PRIVACY.parts.flatMap(({ rows }) => rows.map(({ de: [what] }) => what));
  assert.deepEqual(
    Object.keys(TOLD).filter((what) => !headings.includes(what)),
    [],
  );
});
