// One report: its reason, the content, and the people; below them what can be done.
import { html, nothing, type TemplateResult } from 'lit-html';
import { bytes, counted, toTheMinute } from '../../../../shared/console/formats.ts';
import type {
  OtherReports,
  ReportedContentItem,
  ReportPerson,
  ReportState,
} from '../../../../shared/console/reports-actions.ts';
import { ROLE_NAMES } from '../../../../shared/console/roles.ts';
import { timeText } from '../../../../shared/formats.ts';
import { isLayerId, isServerId } from '../../../../shared/server-ids.ts';
import { press } from '../blocks/press.ts';
import { type BadgeKind, badge, shortId } from '../blocks/signs.ts';
import type { Page } from '../page.ts';
import { openChatReview } from './chat-review.ts';
import { openContent } from './open-content.ts';
import { deleteReported, editReport, mayDelete } from './report-dialogs.ts';
import { personName, reportersOf, STATES, titleOf } from './report-words.ts';

/** Only states that wait for somebody have a colour. */
const SIGNS: Readonly<Partial<Record<ReportState, BadgeKind>>> = { open: 'attention', working: 'working' };

const profile = (page: Page, id: string, words: string, look: string) =>
  html`<button type="button" class="btn ${look} small" @click=${press(page, () => page.call('profile', id))}>${words}</button>`;

export function reportActor(page: Page, label: string, person: ReportPerson | undefined): TemplateResult {
  const { id, unavailable, username, role, blocked, joined } = person ?? { unavailable: true };
  if (unavailable) {
    return html`<div class="actor"><h4>${label}</h4><p>Konto nicht mehr verfügbar.</p>${
      id ? html`<small class="cut" title=${id}>ID: ${id}</small>` : nothing
    }</div>`;
  }
  const known = `${username ? `@${username} · ` : ''}ID: ${id || 'Nicht verfügbar'}`;
  return html`<div class="actor"><h4>${label}</h4>
    <p><b class="cut">${personName(person ?? {})}</b>${
      isServerId(id) ? profile(page, String(id), 'Profil öffnen', 'quiet') : nothing
    }</p>
    <small class="cut" title=${known}>${known}</small>${
      role
        ? html`<small>Rolle: ${ROLE_NAMES[role] ?? role}${blocked ? html` · <em>Gesperrt</em>` : nothing}</small>`
        : nothing
    }${joined ? html`<small>Registriert: ${timeText(joined * 1000, 'date')}</small>` : nothing}</div>`;
}

function contextOf({ preview: { context }, kind, target }: ReportedContentItem): TemplateResult | typeof nothing {
  if (!context) return nothing;
  if (typeof context === 'string') return html`<p class="note">${context}</p>`;
  const id = context.id || target || 'Nicht verfügbar';
  return html`Kontext: ${context.kind || kind || 'Inhalt'} · ID: ${isServerId(id) || isLayerId(id) ? shortId(id) : id}`;
}

export function reportPreview(item: ReportedContentItem): TemplateResult {
  const { preview, publicTarget } = item;
  const { title, body, bodyTruncated, snapshot, unavailable, capturedAt, files = [] } = preview;
  const words = () => {
    const heading = title || publicTarget?.title;
    if (!heading && !body) return html`<p class="note">Keine Textvorschau verfügbar.</p>`;
    // The card's own title says it already: only screen readers hear it again.
    return html`${heading ? html`<p class=${heading === titleOf(item) ? 'sr' : ''}><b>${heading}</b></p>` : nothing}${
      body ? html`<p class="told">${body}${bodyTruncated ? ' …' : ''}</p>` : nothing
    }`;
  };
  return html`<div class="quoted"><h4>${snapshot ? 'Gesicherte Inhaltsvorschau' : 'Inhaltsvorschau'}</h4>
    ${
      snapshot
        ? html`<p class="note">Der Originalinhalt ist entfernt oder nicht mehr öffentlich. Diese gesicherte Vorschau gehört zur Meldung.</p>`
        : nothing
    }
    ${
      unavailable && !snapshot
        ? html`<p class="note">Der Inhalt ist nicht mehr öffentlich verfügbar. Private Inhalte werden hier nicht eingeblendet.</p>`
        : words()
    }
    <p class="note">${contextOf(item)}${capturedAt ? html` · Vorschaustand: ${toTheMinute(capturedAt)}` : nothing}</p>
    ${
      files.length > 0
        ? html`<p class="note"><b>Zugehörige Medien</b> ${files.map(
            ({ name, mime, size }) =>
              html`${[name || 'Anhang', mime || 'Dateityp nicht gemeldet', bytes(size)].join(' · ')}<br>`,
          )}Geschützte Mediendaten werden nur im berechtigten Inhaltsbereich geöffnet.</p>`
        : nothing
    }</div>`;
}

/**
 * An address that may be opened. Anybody could have written it: it leads outside only if no user name is hidden in it.
 */
function outside(address: string | undefined): string | undefined {
  const url = URL.parse(address ?? '');
  return url && /^https?:$/.test(url.protocol) && !url.username && !url.password ? url.href : undefined;
}

/** The button that leads to the reported thing: the first way that there is. */
export function reportTargetActions(page: Page, item: ReportedContentItem): TemplateResult | typeof nothing {
  const { publicTarget, moderationReview } = item;
  if (moderationReview?.action === 'admin-content-report-chat-detail') {
    return page.may(moderationReview.action)
      ? html`<button type="button" class="btn soft small" @click=${() => openChatReview(page, item)}>Chatnachricht prüfen & moderieren</button>`
      : nothing;
  }
  const { kind, id, moderationKind, moderationId, url, unavailable } = publicTarget ?? { unavailable: true };
  if (kind === 'chat' || unavailable) return nothing;
  if (kind === 'user' && isServerId(id)) return profile(page, String(id), 'Gemeldetes Profil öffnen', 'line');
  if (moderationKind && moderationId) {
    const open = () => openContent(page, { kind: moderationKind, id: moderationId });
    return html`<button type="button" class="btn line small" @click=${open}>Originalinhalt prüfen</button>`;
  }
  const address = outside(url);
  return address
    ? html`<a class="btn line small" href=${address} target="_blank" rel="noopener noreferrer">Öffentliche Webseite öffnen</a>`
    : nothing;
}

function deletion(page: Page, item: ReportedContentItem): TemplateResult {
  const words = 'Inhalt löschen & Meldungen erledigen';
  if (mayDelete(page, item)) {
    return html`<button type="button" class="btn bad small" @click=${() => deleteReported(page, item)}>${words}</button>`;
  }
  const why = item.deletionReason || item.deletion?.reason;
  return html`${
    item.deletion?.ready === false
      ? html`<button type="button" class="btn bad small" disabled title=${why ?? nothing}>${words}</button>`
      : nothing
  }<p class="note">${item.deletionReason || 'Für dieses Ziel ist keine direkte Löschaktion verfügbar.'}</p>`;
}

/** What was decided about other reports of the same thing. */
function decisions({ decided }: OtherReports): TemplateResult | typeof nothing {
  if (decided.length === 0) return nothing;
  return html`<ul class="decided">${decided.map(
    ({ status, note, at, count }) =>
      html`<li><b>${counted(count, 'andere Meldung', 'andere Meldungen')}: ${STATES[status] ?? status}</b> · ${toTheMinute(at)}${
        note ? html` · <span class="told">${note}</span>` : nothing
      }</li>`,
  )}</ul>`;
}

export function reportCard(page: Page, item: ReportedContentItem): TemplateResult {
  const { status, category, categoryLabel, created, updated, details, staffNote, others } = item;
  const reporters = others && reportersOf(others);
  return html`<article class="reported" data-dashboard-key=${`report:${item.id}`}>
    <div class="why"><h3>${titleOf(item)}${badge(STATES[status] ?? status, SIGNS[status] ?? '')}</h3>
      <p class="note"><b class=${category === 'violence' ? 'threat' : ''}>${categoryLabel || category || 'Meldegrund nicht gemeldet'}</b>${reporters ? html` · <b>${reporters}</b>` : nothing} · <span>Gemeldet: ${toTheMinute(created)}</span> · <span>Aktualisiert: ${toTheMinute(updated)}</span></p>
      <p class="told">${details || 'Keine zusätzliche Begründung.'}</p></div>
    ${reportActor(page, 'Verfasser', item.author)}${reportActor(page, 'Gemeldet von', item.reporter)}${reportPreview(item)}
    ${
      staffNote || others?.decided.length
        ? html`<div class="staff">${staffNote ? html`<p class="told"><b>Interne Notiz:</b> ${staffNote}</p>` : nothing}${
            others ? decisions(others) : nothing
          }</div>`
        : nothing
    }
    <div class="acts">${reportTargetActions(page, item)}${
      page.may('admin-content-report-update')
        ? html`<button type="button" class="btn line small" @click=${() => editReport(page, item)}>Meldung bearbeiten</button>`
        : nothing
    }<span class="apart">${deletion(page, item)}</span></div></article>`;
}
