// Who is at this page now: on the website itself, and in its Second Layer.
import { html, nothing, type TemplateResult } from 'lit-html';
import { failed, loading } from '../../../page/kit/states.ts';
import { stopwatch } from '../../../page/kit/stopwatch.ts';
import { live } from '../../../page/live.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { MeetingActions } from '../../../shared/layers/meeting-actions.ts';
import { face } from '../faces/avatars.ts';
import { nameLink } from '../faces/name-link.ts';
import { askServer } from '../ground/ask-server.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState } from '../ground/state.ts';
import type { Contents } from './contents.ts';
import type { ViewContext } from './views.ts';

type People = MeetingActions['people']['out']['people'];

const POLL_INTERVAL = 5000;
/** Without an answer for so long, nobody knows who is there: they may have gone, or hidden. */
const BELIEVED = 30_000;

export function createPresenceModule({ layer: { layer }, signal }: ViewContext, redraw: () => void): Contents {
  let people: People | undefined;
  let toldSince = stopwatch();
  let problem = '';
  /** Guests ask for nobody. */
  const mayAsk = () => Boolean(appState()?.account);

  const visitors = live<People>({
    load: async () => (await askServer('people', { layer: layer.id })).people,
    owner: () => appState()?.account?.id,
    signal,
    draw(next) {
      toldSince = stopwatch();
      problem = '';
      if (JSON.stringify(next) === JSON.stringify(people)) return;
      people = next;
      redraw();
    },
    failed({ message }: Error) {
      // A moment without the server takes nobody away.
      if (people && toldSince() < BELIEVED) return;
      people = undefined;
      problem = tAny(message);
      redraw();
    },
  });
  const look = () => {
    if (mayAsk() && !document.hidden && !visitors.busy) void visitors.refresh();
  };
  queueMicrotask(look);
  const timer = setInterval(look, POLL_INTERVAL);
  signal.addEventListener('abort', () => clearInterval(timer));

  function place(all: People, where: People[number]['place'], heading: string): TemplateResult {
    const there = all.filter((each) => each.place === where);
    return html`<h3>${heading} · ${there.length}</h3>${
      there.length
        ? html`<ul class="present">${there.map(({ user, username }) => html`<li>${face({ user }, username, 's')}${nameLink({ user }, username)}</li>`)}</ul>`
        : html`<p class="note">${t('Gerade keine sichtbaren Mitglieder.')}</p>`
    }`;
  }

  return {
    filled: true,
    get grown() {
      return people !== undefined;
    },
    news: 0,
    seen() {},
    takesFiles() {},
    // The list of people renews itself.
    refresh: async () => true,
    draw() {
      const state = appState();
      const hidden = state?.anonymous
        ? html`<p class="note">${t('Du liest anonym. Deine Anwesenheit bleibt verborgen.')}</p>`
        : nothing;
      if (!state?.account) {
        return html`${hidden}<p class="note">${t('Melde dich an, um die anwesenden Mitglieder zu sehen.')}</p>
          <button type="button" class="btn soft small" @click=${requireAccount}>${t('Anmelden')}</button>`;
      }
      if (!people) return html`${hidden}${problem ? failed(problem, look) : loading()}`;
      return html`${hidden}${place(people, 'website', t('Auf der Webseite'))}${place(people, 'layer', t('Im Second Layer'))}
        <p class="note">${t('Sichtbare Tivora-Nutzer. Dies ist keine Besucherzählung der Originalwebseite.')}</p>
        <p class="note"><span class="dot on"></span> ${t('Live · alle 5 Sekunden. Deine Teilnahme stellst du oben in der App unter Sichtbarkeit ein.')}</p>`;
    },
  };
}
