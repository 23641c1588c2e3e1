// The groups of an account, and what it alone may or may not do.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from '../../../../page/kit/icon.ts';
import { type AccessAccount, OVERRIDES, type Override } from '../../../../shared/console/access-actions.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { chosen, optionsOf } from '../blocks/follow.ts';
import { functionFilter } from './function-filter.ts';
import { CONFLICT, offeredBy, type Rights, reloadFor, savedBy } from './saving.ts';
import { baselineOf, modeName, rightsIn, roleName } from './wording.ts';

const SAVE = 'admin-access-user-save';

const CHOICES: Readonly<Record<Override, string>> = {
  inherit: 'Von Gruppen übernehmen',
  allow: 'Persönlich erlauben',
  deny: 'Persönlich entziehen',
};
const isOverride = (value: unknown): value is Override => OVERRIDES.some((each) => each === value);

export function editAccount(rights: Rights, account: AccessAccount): Edit | undefined {
  const { page, now: model } = rights;
  const { id, username, role, groupIds, overrides = {} } = account;
  if (!model || !rights.writes(SAVE) || role === 'owner' || account.canEdit === false) return undefined;
  const { revision, groups } = model;
  const offeredFunctions = offeredBy(model, page);
  const filter = functionFilter(offeredFunctions);
  const ticked = new Set(groups.filter((group) => !group.builtin && groupIds.includes(group.id)).map(({ id }) => id));

  function planned(): string {
    const names = groups.filter(({ id, mode }) => ticked.has(id) && mode === 'base').map(({ name }) => name);
    return names.length > 0
      ? `Geplante Grundrechte nach dem Speichern: ${names.join(', ')}. Die Rollenvorlage wird ersetzt. Zusätzliche Gruppen und persönliche Ausnahmen gelten danach; Anmeldung und Sicherheit bleiben gesondert geschützt.`
      : 'Geplante Grundrechte nach dem Speichern: Die geschützte Rollenvorlage bleibt aktiv. Zusätzliche Gruppen können sie ergänzen.';
  }

  return openEdit(page, {
    heading: `Gruppen & Ausnahmen · ${username}`,
    className: 'wide',
    intro: () => html`<p class="note">Konto: ${id} · ${roleName(role)}</p>`,
    send: 'Änderungen speichern',
    fields({ redraw }) {
      const replaced = groups.some(({ id, mode, builtin }) => !builtin && mode === 'base' && ticked.has(id));
      const choose = ({ target }: Event) => {
        const { value, checked } = target as HTMLInputElement;
        if (checked) ticked.add(value);
        else ticked.delete(value);
        redraw();
      };
      return html`<p class="note">${baselineOf(model, rightsIn(account))}</p>
        <fieldset class="part"><legend>Gruppenmitgliedschaften</legend>
          <div class="rights">${groups.map((group) =>
            group.builtin
              ? html`<label class="check"><input type="checkbox" disabled .checked=${live(!replaced && (group.roles?.includes(role) ?? false))}
                  ><span class="cut">${group.name}</span><small>${modeName(group)}</small></label>`
              : html`<label class="check"><input type="checkbox" name="groups" value=${group.id} .defaultChecked=${live(groupIds.includes(group.id))}
                  @change=${choose}><span class="cut">${group.name}</span><small>${modeName(group)}</small></label>`,
          )}</div>
          <p class="note" role="status">${planned()}</p>
        </fieldset>
        <fieldset class="part"><legend>Persönliche Ausnahmen</legend>
          ${filter.draw(redraw)}
          <div class="exceptions">${offeredFunctions.map(
            (
              each,
            ) => html`<label ?hidden=${!filter.shows(each)}><span class="cut" title=${each.caption}>${each.caption}</span><small>${each.category}</small>
              <span class="pick"><select name=${each.id} aria-label=${`${each.caption} · persönliche Ausnahme`}>${optionsOf(CHOICES)}${chosen(overrides[each.id] ?? 'inherit')}</select>${icon('open', 's')}</span></label>`,
          )}</div>
        </fieldset>
        <p class="note">Ein persönliches Entziehen hat Vorrang. Der Server prüft deine Vergabebefugnis und verhindert Selbsterhöhung. Die Kontosperre wird hier nicht verändert.</p>`;
    },
    submit(data) {
      const changed = offeredFunctions.map(({ id }) => {
        const value = data.get(id);
        return [id, isOverride(value) ? value : 'inherit'] as const;
      });
      const fields = { id, groupIds: [...ticked], overrides: Object.fromEntries(changed), revision };
      return savedBy(rights, SAVE, () => page.ask(SAVE, fields));
    },
    conflict: CONFLICT,
    reload: reloadFor(rights, () => {
      const newest = rights.now?.users.find((each) => each.id === id);
      return newest && editAccount(rights, newest);
    }),
  });
}
