// A group of functions: made, or changed.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from '../../../../page/kit/icon.ts';
import { newId } from '../../../../page/new-id.ts';
import { GROUP_NAME, type GroupMode, type PermissionGroup } from '../../../../shared/console/access-actions.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { chosen } from '../blocks/follow.ts';
import { functionFilter } from './function-filter.ts';
import { CONFLICT, offeredBy, type Rights, reloadFor, savedBy } from './saving.ts';
import { modeName } from './wording.ts';

const SAVE = 'admin-access-group-save';

const MODES = (['additional', 'base'] as const).map((mode) => [mode, modeName({ mode, builtin: false })] as const);
const HINTS: Readonly<Record<GroupMode, string>> = {
  base: 'Bei zugewiesenen Konten wird die Rollenvorlage durch die ausgewählten Grundrechte ersetzt. Weitere Grundgruppen und zusätzliche Freigaben werden ergänzt; persönliche Ausnahmen gelten danach. Eigene Anmeldung und Sicherheit bleiben geschützt.',
  additional: 'Diese Gruppe ergänzt bestehende Grundrechte. Sie schränkt eine aktive Rollenvorlage nicht ein.',
};
const FIXED = ' Den bestehenden Gruppenmodus darf nur der geschützte Inhaber ändern.';

const tickShown = (element: Element, on: boolean) => {
  for (const box of element.querySelectorAll<HTMLInputElement>('.rights label:not([hidden]) input')) box.checked = on;
  element.dispatchEvent(new Event('input'));
};

export function editGroup(rights: Rights, group?: PermissionGroup): Edit | undefined {
  const { page, now: model } = rights;
  if (!model || !rights.writes(SAVE) || (group && !group.canEdit)) return undefined;
  const { revision } = model;
  const id = group?.id ?? `group-${newId()}`;
  const offeredFunctions = offeredBy(model, page);
  const filter = functionFilter(offeredFunctions);
  const isFixed = group !== undefined && group.canChangeMode !== true;
  const mayReplace = group !== undefined || model.permissions.canCreateBaseGroup === true;
  let mode: GroupMode = group?.mode === 'base' ? 'base' : 'additional';

  return openEdit(page, {
    heading: group ? `Gruppe bearbeiten · ${group.name}` : 'Neue Gruppe',
    className: 'wide',
    send: 'Änderungen speichern',
    fields({ element, redraw }) {
      const change = ({ target }: Event) => {
        mode = (target as HTMLSelectElement).value as GroupMode;
        redraw();
      };
      return html`<div class="fields two">
          <label class="field"><span>Gruppenname</span><input class="input" name="name" required autofocus maxlength=${GROUP_NAME}
            .defaultValue=${live(group?.name ?? '')}></label>
          <div><label class="field"><span>Gruppenmodus</span><span class="pick wide"><select name="mode" ?disabled=${isFixed} @change=${change}>${MODES.map(
            ([value, words]) =>
              html`<option value=${value} ?disabled=${value === 'base' && !mayReplace}>${words}</option>`,
          )}${chosen(group?.mode ?? 'additional')}</select>${icon('open', 's')}</span></label>
            <p class="note">${HINTS[mode]}${isFixed ? FIXED : ''}</p></div>
        </div>
        <fieldset class="part"><legend>Delegierbare Funktionen</legend>
          <p class="acts"><button type="button" class="btn quiet small" @click=${() => tickShown(element, true)}>Sichtbare Funktionen auswählen</button>
            <button type="button" class="btn quiet small" @click=${() => tickShown(element, false)}>Sichtbare Auswahl leeren</button></p>
          ${filter.draw(redraw)}
          <div class="rights">${offeredFunctions.map(
            (
              each,
            ) => html`<label class="check" ?hidden=${!filter.shows(each)}><input type="checkbox" name="grants" value=${each.id}
              .defaultChecked=${live(group?.grants.includes(each.id) ?? false)}><span class="cut" title=${each.caption}>${each.caption}</span><small>${each.category}</small></label>`,
          )}</div>
        </fieldset>
        <p class="note">Feste Sicherheitsgrenzen werden nicht durch Gruppen aufgehoben. Eine Änderung braucht deine aktuelle persönliche Authentifizierung.</p>`;
    },
    submit(data) {
      const [name, grants] = [String(data.get('name')), data.getAll('grants').map(String)];
      return savedBy(rights, SAVE, () => page.ask(SAVE, { id, name, mode, grants, revision }));
    },
    conflict: CONFLICT,
    reload: reloadFor(rights, () =>
      editGroup(
        rights,
        rights.now?.groups.find((each) => each.id === id),
      ),
    ),
  });
}
