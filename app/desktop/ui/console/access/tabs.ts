// What the three tabs of the access page show: accounts, groups, and one's own rights.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  type AccessAccount,
  type AccessModel,
  isAboutConversations,
} from '../../../../shared/console/access-actions.ts';
import { holdsWords } from '../../../../shared/search-words.ts';
import { openReading } from '../blocks/dialogs.ts';
import { muted } from '../blocks/note.ts';
import { nothingHere } from '../blocks/panel.ts';
import { shortId } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import { functionsOf } from './captions.ts';
import { editAccount } from './edit-account.ts';
import { editGroup } from './edit-group.ts';
import type { Rights, Save } from './saving.ts';
import { baselineOf, groupNames, kindOf, modeName, NO_GROUP, NOT_CONFIRMED, rightsIn } from './wording.ts';

const finds = (search: string, ...texts: readonly string[]) => holdsWords(texts.join(' '), search);
const allowedText = (value: unknown) => (value === true ? 'Erlaubt' : muted('Nicht erlaubt'));

/** The button to an editor. It rests while nothing can be changed, and says why. */
function edits({ now, writes }: Rights, save: Save, words: string, edit: () => unknown, look = 'line'): TemplateResult {
  const rests = !writes(save);
  const why = now?.activation?.reason || 'Die öffentliche Rechteprüfung ist noch nicht bestätigt.';
  return html`<button type="button" class="btn ${look} small" ?disabled=${rests} title=${rests ? why : nothing} @click=${edit}>${words}</button>`;
}

const readRights = ({ page }: Rights, model: AccessModel, account: AccessAccount) =>
  openReading(page, {
    heading: `Wirksame Rechte · ${account.username}`,
    intro: () => html`<p class="note">Feste Kontokennung: ${account.id}</p>`,
    load: async () => rightsIn(account),
    body: (record) => html`<p>${kindOf(account)}</p><p class="note">${baselineOf(model, record)}</p>
      ${table(
        ['Funktion', 'Wirksam', 'Serverbegründung'],
        functionsOf(model).map(({ id, caption }) => ({
          key: id,
          cells: [caption, allowedText(record.effective?.[id]), record.reasons?.[id] || muted(NOT_CONFIRMED)],
        })),
        { look: 'words' },
      )}`,
  });

function accounts(rights: Rights, model: AccessModel, search: string): TemplateResult {
  const deed = (account: AccessAccount) => {
    if (account.role === 'owner') return muted('Feste Inhaberkennung · geschützt');
    const save = 'admin-access-user-save';
    if (account.canEdit === false || !rights.permits(save)) return muted('Nur Ansicht');
    return edits(rights, save, 'Gruppen & Ausnahmen', () => editAccount(rights, account));
  };
  const rows = (model.users ?? [])
    .map((account) => ({ account, groups: groupNames(model, account.groupIds) }))
    .filter(({ account, groups }) => finds(search, account.username, account.id, groups))
    .map(({ account, groups }) => ({
      key: account.id,
      cells: [
        html`<b>${account.username}</b> · ${shortId(account.id)}`,
        kindOf(account),
        groups === NO_GROUP ? muted(groups) : html`<span class="cut" title=${groups}>${groups}</span>`,
        html`<span class="acts">${
          rightsIn(account).effective
            ? html`<button type="button" class="btn quiet small" @click=${() => readRights(rights, model, account)}>Wirksame Rechte</button>`
            : nothing
        }${deed(account)}</span>`,
      ],
    }));
  if (rows.length === 0) return nothingHere('Keine freigegebenen Konten gefunden.');
  return table(['Konto', 'Verwaltungsrolle', 'Gruppen', 'Aktion'], rows, { look: 'list dense' });
}

function groups(rights: Rights, model: AccessModel, search: string): TemplateResult {
  const save = 'admin-access-group-save';
  const rows = model.groups
    .filter(({ name, id }) => finds(search, name, id))
    .map((group) => ({
      key: group.id,
      cells: [
        html`<b>${group.name}</b>`,
        group.grants.filter((name) => !isAboutConversations(name)).length,
        modeName(group),
        group.builtin
          ? muted('Vorgabe bleibt geschützt')
          : group.canEdit === true && rights.permits(save)
            ? edits(rights, save, 'Gruppe bearbeiten', () => editGroup(rights, group))
            : muted('Nur Ansicht'),
      ],
    }));
  return html`${table(['Gruppe', num('Funktionen'), 'Modus', 'Aktion'], rows, { look: 'list dense' })}
    ${rights.permits(save) ? html`<div class="acts">${edits(rights, save, 'Neue Gruppe', () => editGroup(rights), 'soft')}</div>` : nothing}
    <p class="note">Eigene Grundrechte ersetzen bei zugewiesenen Konten die Rollenvorlage. Mehrere Grundgruppen und zusätzliche Gruppen werden zusammengeführt; persönliche Ausnahmen gelten danach. Anmeldung und persönliche Sicherheit bleiben gesonderte Serverregeln. Eine volle Administratorgruppe erhält dadurch keine Inhaberrechte.</p>`;
}

function effective(_: Rights, model: AccessModel, search: string): TemplateResult {
  const { permissions } = model;
  const rows = functionsOf(model)
    .filter(({ caption, id }) => finds(search, caption, id))
    .map(({ id, caption, category }) => ({
      key: id,
      cells: [
        caption,
        category,
        allowedText(permissions.effective[id]),
        permissions.reasons?.[id] || muted(NOT_CONFIRMED),
      ],
    }));
  return html`<p class="note">${baselineOf(model, permissions)}</p>
    ${table(['Funktion', 'Bereich', 'Wirksamer Zugriff', 'Serverbegründung'], rows, { look: 'list dense' })}`;
}

export const TABS = {
  users: { label: 'Konten', draw: accounts },
  groups: { label: 'Gruppen', draw: groups },
  effective: { label: 'Meine wirksamen Rechte', draw: effective },
};
export type Tab = keyof typeof TABS;
