// What an account has published, beside the list: `openUser(page, row)`.
import { html, nothing, type TemplateResult } from 'lit-html';
import { stars } from '../../../../page/kit/stars.ts';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import type { AdminUserRow, UserDetail } from '../../../../shared/console/users-actions.ts';
import { days } from '../blocks/bars.ts';
import { openReading, type Reading } from '../blocks/dialogs.ts';
import { facts } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { blockNote } from './block-note.ts';
import { editUser } from './edit-user.ts';

/** What kinds of activity are called. Those that only a newer server knows are shown by their key. */
const ACTIVITIES: Readonly<Record<string, string>> = {
  posts: 'Beiträge',
  reviews: 'Rezensionen',
  photos: 'Fotos',
  videos: 'Videos',
  comments: 'Kommentare',
  profilePosts: 'Öffentliche Chronikbeiträge',
  ratings: 'Bewertete Ziele',
};

const part = (heading: string, content: unknown): TemplateResult =>
  html`<section class="part"><h3>${heading}</h3>${content}</section>`;

const application = ({ motivation, submittedAt }: NonNullable<UserDetail['moderatorApplication']>) =>
  part(
    'Bewerbung für die Moderation',
    html`<p class="note">Eingegangen am ${toTheMinute(submittedAt)}</p><p class="told">${motivation}</p>`,
  );

function detail(page: Page, { user, activePublishingDays, ...given }: UserDetail): TemplateResult {
  const { moderatorApplication, counts, days: published, recent, ratings } = given;
  return html`${blockNote(user.block)}<p class="note">Dabei seit ${toTheMinute(user.created_at)} · ${activePublishingDays} ${activePublishingDays === 1 ? 'Tag' : 'Tage'} mit Veröffentlichungen in den letzten 30 Tagen.</p>
    ${page.role === 'owner' && moderatorApplication ? application(moderatorApplication) : nothing}
    <section class="part">${facts(
      Object.entries(counts).map(([key, count]) => [ACTIVITIES[key] ?? key, number(count)]),
      ['Aktivität', 'Anzahl'],
    )}</section>
    ${part('Veröffentlichungen · letzte 30 Tage', days(published))}
    ${part(
      'Neueste öffentliche Beiträge und Kommentare',
      table(
        ['Zeit', 'Art', 'Inhalt'],
        recent.map(({ created, type, title, body }, at) => ({
          key: at,
          cells: [toTheMinute(created), type, [title, body].filter(Boolean).join(' · ')],
        })),
        { look: 'words' },
      ),
    )}
    ${part(
      'Letzte Bewertungen',
      table(
        ['Zeit', 'Bereich', 'Ziel', 'Sterne'],
        ratings.map(({ updated, kind, target, stars: given }, at) => ({
          key: at,
          cells: [
            toTheMinute(updated),
            kind,
            target,
            html`<span role="img" aria-label=${given}>${stars(given)}</span>`,
          ],
        })),
      ),
    )}
    <p class="note">Diese Übersicht zeigt öffentliche Veröffentlichungen. Private Chats und private Chronikbeiträge sind nicht Teil dieser Auswertung. Anwesenheit ist keine vollständige Anmeldehistorie.</p>`;
}

export const openUser = (page: Page, { id, username }: Pick<AdminUserRow, 'id' | 'username'>): Reading =>
  openReading(page, {
    heading: `Nutzerprofil · ${username}`,
    loading: 'Aktivität wird geladen …',
    load: () => page.ask('admin-user-detail', { user: id }),
    body: (found) => detail(page, found),
    foot({ user }, { close }) {
      // The editor begins with the account as it was just loaded.
      const manage = () => {
        close();
        editUser(page, user);
      };
      return html`${
        page.role === 'moderator'
          ? nothing
          : html`<button type="button" class="btn soft" @click=${manage}>Rolle / Sperre verwalten</button>`
      }<button type="button" class="btn line" @click=${press(page, () => page.call('profile', id))}>Öffentliches Profil öffnen</button>`;
    },
  });
