// A conversation with what people say, and where they write.
import { html, type TemplateResult } from 'lit-html';
import { NO_WORDS } from '../../shared/workspace/words-draft.ts';
import { createComposer } from '../kit/composer.ts';
import { createMessageList } from '../kit/message-list.ts';
import { person } from '../kit/person.ts';
import { mark } from '../kit/place.ts';

const DAY = 86_400_000;
const nothing = () => {};

const messages = (
  [
    ['Kerstin Vogt', 'Die zweite Leiter ist bis Freitag gesperrt.', DAY],
    ['Gast', 'Geht das mit Hund? https://hoehenweg.example/touren', 600_000],
    ['Gast', 'Er ist klein.', 590_000],
    ['', 'An den Leitern trägst du ihn.', 1000],
  ] as const
).map(([who, text, ago], id) => ({ id: String(id), who, text, at: Date.now() - ago }));

const list = createMessageList<(typeof messages)[number]>({
  id: 'talk',
  label: () => 'Gespräch',
  isOwn: ({ who }) => !who,
  writer: ({ who }) => ({
    id: who,
    name: who,
    face: () => person(who === 'Gast' ? { name: who, guest: who } : { name: who }),
    title: () => html`<b>${who}</b>`,
  }),
  openLink: nothing,
  redraw: nothing,
});

const composer = (id: string, ...sent: readonly string[]) => {
  const words = sent.map((text) => ({ id: text, text, files: [], after: 0, behind: 0 }));
  const sample = createComposer({
    id,
    length: 2000,
    drafts: {
      get: () => ({ ...NO_WORDS, sent: words }),
      set: nothing,
      catchUp: async () => {},
      fateOf: () => 'under way',
      arrived: nothing,
    },
    send: async () => true,
    standing: () => ({ ids: new Set(), unnamed: [] }),
    redraw: nothing,
  });
  sample.enter(id);
  return sample;
};
const [greeting, closed] = [composer('greeting'), composer('closed')];
const answer = composer('answer', 'Oben wartet eine Bank auf euch.');

export function conversation(): TemplateResult {
  const look = { label: 'Nachricht', host: 'hoehenweg.example', to: mark('hoehenweg.example', 'to here') };
  return html`<div class="talk">
    ${list.draw({ place: 'talk', messages })}
    ${greeting.draw({ ...look, placeholder: 'Nachricht zu dieser Unterseite', enabled: true, first: true })}
    ${answer.draw({ ...look, placeholder: 'Nachricht an alle', enabled: true, button: 'Senden' })}
    ${closed.draw({ ...look, placeholder: 'Nicht verbunden', enabled: false })}
  </div>`;
}

export const settle = (): void => list.settle();
