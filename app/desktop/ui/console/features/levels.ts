// What each level may do: all boxes are the owner's to tick, and count once they are saved.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { cssValues } from '../../../../page/kit/css-values.ts';
import type { LevelAccessSettings } from '../../../../shared/console/features-actions.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import type { LevelMatrix } from '../../../../shared/levels/features.ts';
import { WrongInput } from '../blocks/attempt.ts';
import { agreed } from '../blocks/dialogs.ts';
import { tick } from '../blocks/fields.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { panel } from '../blocks/panel.ts';
import { type Open, view } from '../page.ts';

type Group = LevelAccessSettings['groups'][number];
type Action = LevelAccessSettings['actions'][number];

const nameOf = (group: Group, action: Action) => `${group.id} ${action.id}`;
const isBasic = ({ basic, always }: Action) => basic ?? always === true;

/** Sets all boxes for which `tickFor` has an answer, and tells the form, as if somebody had ticked them. */
function tickBoxes(
  from: Event,
  settings: LevelAccessSettings,
  tickFor: (group: Group, action: Action) => boolean | undefined,
) {
  const form = (from.currentTarget as Element).closest('form') as HTMLFormElement;
  for (const group of settings.groups) {
    for (const action of settings.actions) {
      const on = tickFor(group, action);
      const box = form.elements.namedItem(nameOf(group, action)) as HTMLInputElement;
      if (on !== undefined) box.checked = on;
    }
  }
  form.dispatchEvent(new Event('change', { bubbles: true }));
}

function grid(settings: LevelAccessSettings) {
  const { groups, actions, matrix } = settings;
  const button = (label: string, wanted: Parameters<typeof tickBoxes>[2], name = label) =>
    html`<button type="button" class="btn quiet" aria-label=${name} @click=${(event: Event) => tickBoxes(event, settings, wanted)}>${label}</button>`;
  const head = (group: Group) => {
    const all = (on: boolean) => (each: Group) => (each === group ? on : undefined);
    return html`<th scope="col"><b ${cssValues({ ring: group.color })}>${group.name}</b><span>${button('Alle an', all(true), `Alle an · ${group.name}`)}${button(
      'Alle aus',
      all(false),
      `Alle aus · ${group.name}`,
    )}</span></th>`;
  };
  const box = (group: Group, action: Action) =>
    html`<td><input type="checkbox" name=${nameOf(group, action)} aria-label="${action.label} · ${group.name}"
      .defaultChecked=${live(matrix[group.id]?.[action.id] === true)}></td>`;
  return html`<div class="table-wrap edge level-grid"><table><thead><tr><th scope="col">Aktion</th>${groups.map(head)}</tr></thead>
    <tbody>${actions.map(
      (action) =>
        html`<tr><td>${action.label}${isBasic(action) ? html`<small> · Grundfunktion</small>` : ''}</td>${groups.map((group) => box(group, action))}</tr>`,
    )}</tbody></table></div>`;
}

/** The functions that nobody may use any more once this is saved, at any level. */
function takenFromAll(now: LevelAccessSettings, enabled: boolean, matrix: LevelMatrix): string[] {
  const isShut = (given: LevelMatrix, { id }: Action) => now.groups.every((group) => given[group.id]?.[id] !== true);
  return now.actions
    .filter((action) => enabled && isShut(matrix, action) && !(now.enabled && isShut(now.matrix, action)))
    .map(({ label }) => label);
}

export const open: Open = (page) => {
  const form = inlineForm(page, {
    fields(settings: LevelAccessSettings) {
      const button = (label: string, wanted: Parameters<typeof tickBoxes>[2]) =>
        html`<button type="button" class="btn line small" @click=${(event: Event) => tickBoxes(event, settings, wanted)}>${label}</button>`;
      return html`${tick({
        name: 'enabled',
        label: 'Stufenabhängige Funktionsfreigaben anwenden',
        value: settings.enabled,
        className: 'apply',
        note: 'Ausgeschaltet: Die bisherigen Rechte gelten. Einschalten wendet ausschließlich die unten gewählten Stufengruppen an. Anmeldung, Sicherheit und Moderationsrechte bleiben unabhängig davon.',
      })}
        <p class="level-groups">${settings.groups.map(
          ({ name, from, to, color }) =>
            html`<span class="stage" ${cssValues({ ring: color })}>${name} · ${from}–${to}</span>`,
        )}</p>
        <div class="acts">${button('Alle Funktionen freigeben', () => true)}${button('Alle Funktionen sperren', () => false)}${button(
          'Vorschlag wiederherstellen',
          (group, action) => group.from >= action.minimum,
        )}</div>
        ${grid(settings)}
        <div class="level-notes"><p class="note">Alle Kästchen jeder Farbgruppe sind frei einstellbar und werden erst mit „Einstellungen speichern“ übernommen. Grundfunktion kennzeichnet nur den ursprünglichen Vorschlag. Stufenfreigaben ersetzen keine Rollen-, Eigentums- oder Datenschutzrechte. Anmeldung, Passwort und 2FA, Datenschutz, Melden und Blockieren sowie das Ändern oder Löschen eigener Daten bleiben unabhängig von den Kästchen erreichbar.</p>
          <p class="note">Vorschlag: Fotos, Videos und Dateien ab Cyan (1.000 XP); Bewertungen ab Blau (8.000 XP). Bei 120–200 XP je aktivem Tag wird Blau nach etwa 40–67 aktiven Tagen erreicht. Das ist ein Rechenbeispiel, keine garantierte Dauer. Alle Werte der Matrix lassen sich vor der Aktivierung ändern.</p></div>`;
    },
    async submit(data, settings) {
      const { version, groups, actions } = settings;
      const column = (group: Group) => actions.map((action) => [action.id, data.has(nameOf(group, action))]);
      const matrix = Object.fromEntries(groups.map((group) => [group.id, Object.fromEntries(column(group))]));
      const enabled = data.has('enabled');
      const taken = takenFromAll(settings, enabled, matrix);
      const isMeant =
        taken.length === 0 ||
        (await agreed(page, {
          heading: 'Funktionen für alle sperren?',
          text: html`Sofort und auf jeder Stufe gesperrt:<br><b class="told">${taken.join('\n')}</b>`,
          send: 'Für alle sperren',
        }));
      if (!isMeant) throw new WrongInput('Nichts wurde gespeichert. Deine Auswahl steht noch da.', '');
      return page.ask('admin-level-save', { enabled, version, matrix });
    },
    send: 'Einstellungen speichern',
    saved: 'Einstellungen gespeichert.',
    more: ({ updated }) => html`<small class="muted">Letzte Änderung: ${toTheSecond(updated)}</small>`,
  });
  return view({
    load: () => page.ask('admin-level-access', {}),
    draw: (settings) =>
      panel(
        {
          title: 'Stufengruppen & Funktionen',
          detail: settings.enabled ? 'Schranken aktiv' : 'Vorbereitet · Schranken ausgeschaltet',
        },
        form(settings),
      ),
  });
};
