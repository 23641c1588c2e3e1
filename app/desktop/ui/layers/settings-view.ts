// "Meine Ansicht": which parts the board has, in which order, and what belongs to the account.
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../page/kit/icon.ts';
import { t, tAny } from '../../../page/texts.ts';
import { hiding, moved } from '../../../shared/layers/board-layouts.ts';
import type { LayerModule } from '../../../shared/layers/layer-contents.ts';
import { appState } from '../ground/state.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { createAccountSettings } from './account-settings.ts';
import { type Change, pressed, staysHere } from './arrangement.ts';
import { MODULE_NAMES } from './modules.ts';
import { createTicks } from './ticks.ts';
import type { View, ViewContext } from './views.ts';

const NOTICES = {
  replies: 'Antworten auf meine Inhalte und gefolgte Diskussionen',
  mentions: 'Erwähnungen',
} as const;

export function openSettings(context: ViewContext): View {
  const { arrangement } = context;
  const ofAccount = createAccountSettings(context, NOTICES);
  const ticks = createTicks<LayerModule>(context.redraw);
  const arrange = (to: Change) => arrangement.change(to).catch((error) => sayWhy(context, error));

  function row(module: LayerModule, place: number, all: readonly LayerModule[]) {
    const name = tAny(MODULE_NAMES[module]);
    const on = ticks.isOn(module, !arrangement.layout.hidden.includes(module));
    const turn = (event: Event) => ticks.turn(module, event, (shown) => arrange((now) => hiding(now, module, !shown)));
    const move = (sign: string, label: string, steps: number) => {
      const by: Change = (now) => moved(now, module, now.order[now.order.indexOf(module) + steps]);
      return html`<button type="button" class="btn icon small" title=${label} aria-label=${label}
        aria-disabled=${!all[place + steps]} @click=${(event: Event) => pressed(event, arrange(by))}>${icon(sign)}</button>`;
    };
    return html`<li><label class="check"><input type="checkbox" .checked=${on} @change=${turn}><span>${name}</span></label>
      <small>${on ? t('✓ Angezeigt') : t('○ Ausgeblendet')}</small>
      ${move('up', t('{module} nach oben', { module: name }), -1)}
      ${move('down', t('{module} nach unten', { module: name }), 1)}</li>`;
  }

  return {
    draw() {
      const modules = arrangement.layout.order;
      return html`<section class="my-view">
        <h2>${t('Deine Ansicht & Benachrichtigungen')}</h2>
        <p class="note">${
          staysHere(appState())
            ? t('Deine Anordnung bleibt lokal auf diesem Gerät gespeichert.')
            : t(
                'Die Second-Layer-Anordnung und Kontohinweise werden mit deinem Konto synchronisiert. Fenstergrößen und App-Layout bleiben lokal auf diesem Gerät.',
              )
        }</p>
        <h3>${t('Module in diesem Second Layer')}</h3>
        <ul>${repeat(
          modules,
          (module) => module,
          (module, place) => row(module, place, modules),
        )}</ul>
        <div class="acts"><button type="button" class="btn line wraps" @click=${() => context.navigate('board')}>${t('Zurück zur Übersicht')}</button>
          <button type="button" class="btn quiet out wraps" @click=${() => arrange(() => null)}>${t('Standardanordnung wiederherstellen')}</button></div>
        ${ofAccount()}
      </section>`;
    },
  };
}
