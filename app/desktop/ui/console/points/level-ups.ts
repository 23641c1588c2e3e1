// Who hears of new levels, and messages about levels that were reached without one.
import { html, nothing } from 'lit-html';
import { number } from '../../../../shared/console/formats.ts';
import type { LevelPlan, LevelUpFeed, PointsActions, XpAccountRow } from '../../../../shared/console/points-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { tick } from '../blocks/fields.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { fold, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';

type Question = PointsActions['admin-xp-feed-plan']['in'];

/** Publishes exactly the plan that was looked at. */
const apply =
  (page: Page, question: Question, { digest }: LevelPlan) =>
  async () => {
    await page.ask('admin-xp-feed-apply', { ...question, digest, confirmed: true });
    void page.refresh();
  };

async function tellNow(page: Page, user: string, ready: boolean): Promise<void> {
  const plan = await page.ask('admin-xp-feed-plan', { user });
  const [firstUser] = plan.users;
  openEdit(page, {
    heading: 'Einmaliger Rückblick · Vorschau',
    fields: () =>
      html`<p>Konto: ${plan.username}</p>${table(
        ['Stufe', num('XP'), 'Neue öffentliche Meldung'],
        plan.users.slice(0, 1).map(({ level, points, eligible }) => ({
          key: level,
          cells: [
            level,
            number(points),
            eligible ? 'Eine Meldung nach Bestätigung' : 'Keine · bereits erfasst oder ausgeschaltet',
          ],
        })),
      )}<p class="note">Es werden keine historischen Zeitpunkte oder früheren Zwischenstufen ergänzt. Die Punkte werden nicht verändert.</p>`,
    ...(firstUser?.eligible && ready
      ? { send: 'Genau diesen Iststand einmal veröffentlichen lassen', submit: apply(page, { user }, plan) }
      : {}),
    leave: 'Schließen',
  });
}

/**
 * Shows which levels an account has no post about, and offers to add them. `isOwnAccount` tells that it is the
 * reader's.
 */
async function tellMissing(
  page: Page,
  row: XpAccountRow | undefined,
  isOwnAccount: boolean,
  ready: boolean,
): Promise<void> {
  const level = row?.progress.level;
  if (!row || !level) throw UserError.of('Dieses Konto hat noch keine Stufe erreicht.');
  const question = { user: row.id, mode: 'profile-levels', through: level, ownRequest: isOwnAccount } as const;
  const plan = await page.ask('admin-xp-feed-plan', question);
  const missing = plan.posts.filter(({ eligible }) => eligible).length;
  openEdit(page, {
    heading: 'Stufen in der Chronik · Vorschau',
    className: 'wide',
    fields: () =>
      html`<p>Konto: ${plan.username} · ${number(plan.points)} XP · Stufe ${plan.currentLevel}</p>
        ${table(
          ['Stufe', 'Titel', 'Farbgruppe', 'Posting'],
          plan.posts.map(({ level, achievement, existing, eligible }) => ({
            key: level,
            cells: [
              level,
              achievement.name,
              achievement.group.name,
              existing
                ? 'Bereits erfasst · bleibt erhalten'
                : eligible
                  ? 'Jetzt mit heutigem Datum nachtragen'
                  : 'Nicht freigegeben',
            ],
          })),
        )}
        <p class="note">${
          isOwnAccount
            ? 'Du bestätigst diesen Rücktrag ausdrücklich für dein eigenes Profil. Eine gespeicherte persönliche Einstellung wird dadurch nicht geändert.'
            : 'Persönliche Abschaltungen werden respektiert.'
        }</p>`,
    ...(missing > 0 && ready
      ? { send: `${missing} Postings jetzt nachtragen`, submit: apply(page, question, plan) }
      : {}),
    leave: 'Schließen',
  });
}

export function createLevelUps(page: Page) {
  let user = '';
  let selected: XpAccountRow | undefined;
  let isOwn = false;
  const button = (label: string, work: () => unknown) =>
    html`<button type="button" class="btn line small" @click=${press(page, work)}>${label}</button>`;
  const form = inlineForm(page, {
    fields: ({ settings, counts, ready, retrospective, outbox }: LevelUpFeed) =>
      html`${tick({ name: 'enabled', label: 'Stufenaufstiege öffentlich feiern', value: settings.enabled, disabled: !ready })}
        <div class="level-counts">${table(
          ['Wartend', 'Veröffentlicht', 'Unterdrückt'],
          [{ key: 'all', cells: [counts.pending, counts.published, counts.suppressed] }],
        )}</div>
        <p class="note">${retrospective} ${outbox}</p>
        ${
          ready
            ? nothing
            : html`<p class="note">Aktivierung erst nach Veröffentlichung des neuen öffentlichen XP-Schreibpfads.</p>`
        }`,
    submit: (data, { settings }) =>
      page.ask('admin-xp-feed-save', { revision: settings.revision, enabled: data.has('enabled') }),
    send: 'Meldungseinstellung speichern',
    saved: 'Meldungseinstellung gespeichert.',
    more: ({ ready }) => button('Heutigen Iststand des ausgewählten Kontos prüfen', () => tellNow(page, user, ready)),
  });
  /** Draws the panel. `row` is the chosen account's, also while the list shows others. */
  return (feed: LevelUpFeed, target: string, row: XpAccountRow | undefined, own: boolean) => {
    user = target;
    selected = row;
    isOwn = own;
    return panel(
      { title: 'Öffentliche Aufstiegsmeldungen', detail: 'Automatisch und einmalig · ohne private Tätigkeiten' },
      form(feed),
      fold(
        'xp:profile-milestones',
        'Chronikpostings · fehlende Stufen nachtragen',
        html`<p class="note">Neue Aufstiege erzeugen automatisch je Stufe ein Chronikposting. Hier kannst du fehlende frühere Stufen prüfen und bewusst nachtragen. Gelöschte automatische Postings werden nicht neu angelegt. Es entstehen keine XP.</p>
          <div class="acts">${button('Fehlende Chronikpostings dieses Kontos prüfen', () => tellMissing(page, selected, isOwn, feed.ready))}</div>`,
      ),
    );
  };
}
