// The console's frame: navigation, header, page head, status line. The page stands in `.content`, which it draws itself.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { type ConsolePage, PAGES } from '../../../../shared/console/pages.ts';
import { USERS_SEARCH_LENGTH } from '../../../../shared/console/users-actions.ts';
import { sign } from '../blocks/signs.ts';
import { type NavigationLook, navigation } from './navigation.ts';
import type { NoticeContent } from './notice.ts';
import type { Standing } from './standing.ts';
import type { StorageWarning } from './storage-warning.ts';
import { controlVersion, isConfirmed } from './version.ts';
import { type WaysBack, wayBack } from './way-back.ts';

export interface FrameLook extends NavigationLook {
  readonly identity: string;
  /** The version of the app that has opened the console. */
  readonly appVersion: string;
  readonly standing: Pick<Standing, 'state' | 'serverTime' | 'freshness' | 'stale'>;
  readonly notice: NoticeContent | undefined;
  readonly storage: StorageWarning | undefined;
  readonly maySearch: boolean;
  readonly mayRefreshAll: boolean;
  readonly refreshing: boolean;
  /** When all pages were last read anew. */
  readonly refreshedAt: number | undefined;
  readonly signingOut: boolean;
  /** The buttons for the page's zoom, and for light or dark. */
  readonly scale: unknown;
  readonly design: unknown;
  /** The button that turns the explanations off and on. */
  readonly help: unknown;
  find(text: string): void;
  refreshAll(): void;
  signOut(): void;
  readonly waysBack: WaysBack;
}

function brand(): TemplateResult {
  const record = controlVersion();
  const version = isConfirmed(record)
    ? html`<span title=${record.label ?? record.version}>· ${record.version}</span>`
    : html`<span>· Stand nicht bestätigt</span>`;
  return html`<div class="brand">${icon('tivora')}<div><b>Tivora ${version}</b><small class="eyebrow">Control Room</small></div></div>`;
}

function versions(appVersion: string): TemplateResult {
  const record = controlVersion();
  const own = record
    ? html`<span title="Eigenständige Control-Room-Version; unabhängig von Website, Web-App und PC-App.">${record.label} · ${record.designVersion}</span><br>`
    : nothing;
  return html`<p>${own}${appVersion ? `Aufgerufen aus ${appVersion}` : nothing}</p>`;
}

/** Pages with measurements. Where a reader has none of them, the side bar doesn't wait for one. */
const MEASURING: readonly ConsolePage[] = ['overview', 'system'];

const side = (look: FrameLook) =>
  html`<aside class="side">${brand()}${navigation(look)}
    <div class="state" data-health=${look.standing.state.health ?? 'unknown'}>
      ${look.standing.state.text && MEASURING.some((page) => look.pages.includes(page)) ? html`<p class="now">${sign()}<span>${look.standing.state.text}</span></p>` : nothing}
      <p>Deine Community.<br>Dein Überblick.</p>${versions(look.appVersion)}
    </div></aside>`;

const quiet = (name: string, words: string, press: () => void, rests = false, updated?: number) =>
  html`<button type="button" class="btn quiet" title=${words} data-updated=${updated ?? nothing} ?disabled=${rests} @click=${press}>${icon(name, 's')}<span>${words}</span></button>`;

function top(look: FrameLook): TemplateResult {
  const { storage, standing } = look;
  const find = (event: SubmitEvent) => {
    event.preventDefault();
    const field = (event.currentTarget as HTMLFormElement).querySelector('input');
    look.find(field?.value ?? '');
  };
  return html`<header class="top">
    <form class="find" role="search" ?hidden=${!look.maySearch} @submit=${find}><input type="search" aria-label="Nutzer suchen"
      placeholder="Nutzer suchen · Name, E-Mail, ID" maxlength=${USERS_SEARCH_LENGTH}><button class="btn small quiet">Suchen</button></form>
    ${look.mayRefreshAll ? quiet('reload', 'Alles aktualisieren', look.refreshAll, look.refreshing, look.refreshedAt) : nothing}
    <div class="aids">${look.help}${look.scale}${
      storage
        ? html`<button type="button" class="btn line small" data-health=${storage.health} title=${storage.messages}
            @click=${() => look.go('storage')}>●<span> ${storage.words} · </span>${storage.count}</button>`
        : nothing
    }</div>
    <p class="clock"><span class="live"><i class="dot ${standing.stale ? '' : 'on'}"></i>LIVE</span><time>${toTheSecond(standing.serverTime)}</time></p>
    <span class="who">${look.identity}</span>${quiet('out', 'Abmelden', look.signOut, look.signingOut)}
  </header>`;
}

const titleOf = (page: ConsolePage | undefined) => {
  const { label, title = label, description = '' } = PAGES[page ?? 'overview'];
  return { title, description };
};

const heading = ({ current, standing: { freshness } }: FrameLook) => {
  const { title, description } = titleOf(current);
  return html`<div class="heading"><span class="eyebrow">Tivora · Administration</span><h1 tabindex="-1">${title}</h1>
    <p class="about">${description}</p><time data-updated=${freshness.at ?? nothing}>${freshness.text}</time>
    <ul class="control-health-legend"><li><i class="health" data-health="ok"></i>Grün · keine gemeldete Störung</li
      ><li><i class="health" data-health="attention"></i>Orange · Aufmerksamkeit / Stand prüfen</li
      ><li><i class="health" data-health="critical"></i>Rot · kritischer Fehler</li></ul></div>`;
};

const notice = ({ notice: shown, waysBack }: FrameLook) =>
  shown
    ? html`<div class="status ${shown.error ? 'err' : ''}" role=${shown.error ? 'alert' : 'status'}><p>${shown.text}</p>${
        shown.error ? wayBack(shown.error, waysBack) : nothing
      }</div>`
    : nothing;

export const frame = (look: FrameLook): TemplateResult =>
  html`${side(look)}${top(look)}
    <main>${heading(look)}${notice(look)}<div class="content" aria-live="polite"></div></main>
    <footer class="foot"><span>Nur für berechtigte Administrationskonten. Messwerte können verzögert sein.</span><span>Tivora</span></footer>
    ${look.design}`;
