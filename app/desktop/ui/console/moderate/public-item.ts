// What members have published, as every page of the console tells it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { beginningOf } from '../../../../shared/clean-text.ts';
import { bytes, toTheMinute } from '../../../../shared/console/formats.ts';
import type { PublicItem, PublicView } from '../../../../shared/moderation/moderation-actions.ts';
import { isServerId } from '../../../../shared/server-ids.ts';
import { openUser } from '../accounts/open-user.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { contentMedia } from './public-media.ts';

/** The kinds of content and their names, in the order in which they are offered. */
export const VIEWS: Readonly<Record<PublicView, string>> = {
  all: 'Alle öffentlichen Inhalte',
  content: 'Beiträge, Rezensionen & Medien',
  comment: 'Second-Layer-Kommentare',
  rating: 'Sternebewertungen',
  image: 'Fotos & Bilder',
  video: 'Videos',
  chat: 'Webseiten-, Gesamt- & Alle-Chat',
  'profile-post': 'Öffentliche Profilbeiträge',
  'profile-comment': 'Öffentliche Profilkommentare',
  'profile-media': 'Öffentliche Profilmedien',
};
const TYPES: Readonly<Record<string, string>> = {
  post: 'Beitrag',
  review: 'Rezension',
  image: 'Bild',
  video: 'Video',
  website: 'Webseitenbewertung',
  user: 'Nutzerbewertung',
  content: 'Inhaltsbewertung',
  'profile-post': 'Profilbeitrag',
  comment: 'Kommentar',
  chat: 'Chatnachricht',
};

export const typeOf = ({ type, kind }: Pick<PublicItem, 'type' | 'kind'>): string => TYPES[type] ?? (type || kind);
export const kindOf = ({ kind }: Pick<PublicItem, 'kind'>): string => VIEWS[kind] ?? kind;
export const headingOf = (item: PublicItem): string => item.title || typeOf(item);

const BEGINNING = 160;
/**
 * The beginning of a text, for operators who decide about one of many things with the same title, such as comments
 * below a post.
 */
export const beginning = (body: string): TemplateResult | typeof nothing =>
  body
    ? html`<p class="quoted told">${beginningOf(body, BEGINNING)}${body.length > BEGINNING ? ' …' : ''}</p>`
    : nothing;

export const authorOf = ({ publicAuthor, username }: PublicItem): string =>
  publicAuthor?.displayName || username || 'Unbekannt';

export function contentAuthor(page: Page, item: PublicItem): TemplateResult {
  const { publicAuthor, username, created } = item;
  const { id, username: named } = publicAuthor ?? {};
  const label = authorOf(item);
  const known = { id: String(id), username: named || username || label };
  return html`<p class="by">${
    isServerId(id)
      ? html`<button type="button" class="name" title="Öffentliches Profil öffnen" @click=${press(page, () => page.call('profile', id))}>${label}</button>${
          page.may('admin-user-detail')
            ? html`<button type="button" class="btn quiet small" @click=${() => openUser(page, known)}>Administrationsdetails</button>`
            : nothing
        }`
      : html`<span class="name">${label}</span>`
  }<time>${created ? toTheMinute(created) : 'Zeit nicht erfasst'}</time></p>`;
}

export function contentInfo(page: Page, item: PublicItem): TemplateResult {
  const { body, bodyTruncated, context, url, ratings = [], files = [], moreFiles } = item;
  return html`<p class="note">${kindOf(item)} · ${typeOf(item)}</p>
    <h3 class="stand">${headingOf(item)}</h3>${contentAuthor(page, item)}
    ${bodyTruncated ? html`<p class="note">Die Textanzeige wurde aus Sicherheitsgründen begrenzt.</p>` : nothing}
    ${body ? html`<p class="quoted told">${body}</p>` : nothing}
    ${context ? html`<p class="note">Kontext: ${context}</p>` : nothing}
    ${url ? html`<p class="note ids">${url}</p>` : nothing}
    ${
      ratings.length > 0
        ? table(
            ['Kriterium', 'Sterne'],
            ratings.map(({ label, stars }) => ({ key: label, cells: [label, `${stars} / 5`] })),
          )
        : nothing
    }
    ${
      files.length > 0
        ? html`${contentMedia(page, files)}${table(
            ['Datei', 'Medientyp', num('Größe')],
            files.map(({ id, name, kind, mime, size }) => ({
              key: id,
              cells: [name || kind || id, mime, bytes(size)],
            })),
          )}`
        : nothing
    }
    ${
      moreFiles
        ? html`<p class="note">Weitere Medien sind mit diesem Inhalt verknüpft. Die Detailanzeige begrenzt die Dateiliste auf 20 Einträge.</p>`
        : nothing
    }`;
}
