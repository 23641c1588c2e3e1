// All that everybody can see, page by page, for anyone who may take it away; and how the server is doing. Opened for
// one thing, it lists only the stars that people gave it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { type Status, statusLine } from '../../../page/kit/status.ts';
import { live } from '../../../page/live.ts';
import { t, tAny } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { RatedKind } from '../../../shared/layers/ratings.ts';
import {
  MODERATION_PAGE,
  type ModerationActions,
  type ModerationItem,
  type ModerationKind,
} from '../../../shared/moderation/moderation-actions.ts';
import type { Text } from '../../../shared/texts/sources.ts';
import { nameLink } from '../faces/name-link.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { appState, onState } from '../ground/state.ts';
import { refreshRating } from '../writing/rated.ts';
import { openRemoval } from './remove-dialog.ts';
import { closeWithRights, hasInlineButtons, INLINE_BUTTONS } from './rights.ts';
import { appFigures, exactly, type Figures, serverFigures } from './server-figures.ts';

export interface RatedThing {
  readonly targetKind: RatedKind;
  readonly target: string;
  readonly title?: string;
}

type Area = 'overview' | 'apps' | ModerationKind;
/** A page of the list with its offset, so that a button pressed again after a lost answer leads to the same page. */
type Listed = ModerationActions['moderation-list']['out'] & { readonly offset: number };

const AREAS: Readonly<Record<Area, Text>> = {
  overview: 'Systemübersicht · Clients & Server',
  apps: 'Laufende Apps · Versionen',
  content: 'Second Layer · Beiträge, Bewertungen & Medien',
  comment: 'Second Layer · Kommentare',
  rating: 'Einzelne Sternebewertungen',
  'profile-post': 'Öffentliche Profilbeiträge',
  'profile-comment': 'Öffentliche Profilkommentare',
  'profile-media': 'Öffentliche Profilbilder & Medien',
};
const POLL_INTERVAL = 15_000;

async function measured(): Promise<Figures> {
  const start = performance.now();
  const overview = await askServer('moderation-overview', {});
  return serverFigures(overview, performance.now() - start);
}

export function openPublished(rated?: RatedThing): OpenDialog {
  let place: { readonly area: Area; readonly offset: number } = { area: rated ? 'rating' : 'overview', offset: 0 };
  let loadedPart: Figures | Listed | undefined;
  let status: Status = { text: '' };

  const figures = () => (loadedPart && 'lines' in loadedPart ? loadedPart : undefined);
  const opened = {
    heading: rated
      ? t('Bewertungen · {title}', { title: rated.title || t('Dieser Inhalt') })
      : t('Öffentliche Inhalte verwalten'),
    note: t(
      'Löschen entfernt den Inhalt für alle. Private Unterhaltungen und private Profilbeiträge sind hier nicht zugänglich. Jede Löschung wird intern protokolliert.',
    ),
  };
  function say(text: string, tone?: 'bad'): void {
    status = { text, tone };
    dialog.redraw();
  }

  async function load(): Promise<Figures | Listed> {
    const { area, offset } = place;
    if (area === 'overview') return measured();
    if (area === 'apps') return appFigures(await askServer('moderation-apps', {}));
    return { ...(await askServer('moderation-list', { kind: area, offset, ...rated })), offset };
  }
  function turn(next: typeof place): Promise<boolean> {
    if (next.area !== place.area) loadedPart = undefined;
    place = next;
    say(t('Lade Inhalte …'));
    return content.refresh();
  }
  const reload = () => turn({ ...place });

  async function showButtons({ target }: Event): Promise<void> {
    const box = target as HTMLInputElement;
    const profile = appState()?.profileKey ?? '';
    const write = { profile, key: INLINE_BUTTONS, value: String(box.checked) };
    const { ok } = await request('set-preference', write).catch(() => ({ ok: false }));
    if (ok) return;
    box.checked = hasInlineButtons();
    say(t('Die Einstellung konnte nicht gespeichert werden.'), 'bad');
  }

  function row(item: ModerationItem, kind: ModerationKind): TemplateResult {
    const { title, type, username, created } = item;
    const gone = () => {
      void reload();
      if (rated) refreshRating(rated.targetKind, rated.target).catch(() => {});
    };
    return html`<li><div class="grow"><b class="cut" dir="auto">${title || type}</b>
        <small>${nameLink({ username }, username)} · ${created ? exactly(created) : t('Ältere Bewertung · Datum nicht erfasst')}</small></div>
      <button type="button" class="btn small line" @click=${() => openRemoval(kind, item, gone)}>${t('Löschen')}</button></li>`;
  }

  /** The buttons that lead to the pages before and after. */
  function further(): unknown {
    if (!loadedPart || 'lines' in loadedPart) return nothing;
    const { area } = place;
    const { offset, more } = loadedPart;
    const to = (next: number, words: string) => {
      const go = async () => {
        if (await turn({ area, offset: Math.max(0, next) })) dialog.element.querySelector('li')?.scrollIntoView();
      };
      return html`<button type="button" class="btn line" aria-disabled=${content.busy} @click=${go}>${words}</button>`;
    };
    return html`${offset ? to(offset - MODERATION_PAGE, t('Zurück')) : nothing}${more ? to(offset + MODERATION_PAGE, t('Weitere Inhalte')) : nothing}`;
  }

  const rows = ({ items }: Listed) => html`<ul>${items.map((item) => row(item, place.area as ModerationKind))}</ul>`;
  const measures = ({ lines }: Figures) =>
    lines.length
      ? html`<dl>${lines.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>`
      : html`<p class="note">${t('Gerade keine frischen App-Verbindungen.')}</p>`;

  const areas = () =>
    html`<span class="pick wide"><select aria-label=${t('Inhaltsbereich')} @change=${({ target }: Event) =>
      turn({ area: (target as HTMLSelectElement).value as Area, offset: 0 })}>${Object.entries(AREAS).map(
      ([area, name]) => html`<option value=${area} ?selected=${area === place.area}>${tAny(name)}</option>`,
    )}</select>${icon('open', 's')}</span>`;

  const dialog = openDialog({
    heading: () => figures()?.heading ?? opened.heading,
    className: 'published',
    body: () => html`<p class="note">${figures()?.note ?? opened.note}</p>
      <label class="check"><input type="checkbox" .checked=${hasInlineButtons()} @change=${showButtons}><span>${t(
        'Löschsymbole direkt an Beiträgen, Bewertungen und Medien anzeigen',
      )}</span></label>
      ${rated ? nothing : areas()} ${statusLine(status)}
      ${loadedPart ? ('lines' in loadedPart ? measures(loadedPart) : rows(loadedPart)) : nothing}`,
    foot: ({ close }) =>
      html`${further()}<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });
  const { signal, redraw } = dialog;
  closeWithRights(dialog);
  closeWithAccount(dialog);
  onState(redraw, signal);

  const content = live<Figures | Listed>({
    load,
    owner: () => place,
    draw(next) {
      retry.stop();
      loadedPart = next;
      const bare = 'items' in next && !next.items.length;
      say('lines' in next ? next.status : bare ? t('Keine öffentlichen Inhalte in diesem Bereich.') : '');
    },
    failed(error) {
      say(failureText(error), 'bad');
      retry.after(error);
    },
    signal,
  });
  const retry = tryAgain(content.refresh, signal);
  const timer = setInterval(() => {
    const measures = place.area === 'overview' || place.area === 'apps';
    if (measures && !document.hidden && !content.busy) void content.refresh();
  }, POLL_INTERVAL);
  signal.addEventListener('abort', () => clearInterval(timer));
  void reload();
  return dialog;
}
