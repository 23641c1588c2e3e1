// The people who speak for an institution, and whether operators have checked that they may.
import { html, nothing, type TemplateResult } from 'lit-html';
import type {
  OrganizationDirectory,
  OrganizationEntry,
  OrganizationMember,
  OrganizationsActions,
} from '../../../../shared/console/organizations-actions.ts';
import { MEMBER_PAGE } from '../../../../shared/membership/institutions.ts';
import { openEdit, openReading } from '../blocks/dialogs.ts';
import { pick, tick } from '../blocks/fields.ts';
import { turning } from '../blocks/pager.ts';
import { willRest } from '../blocks/resting.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';

type Decision = OrganizationsActions['admin-organization-save']['in'];

export const membersTable = (members: readonly OrganizationMember[]): TemplateResult =>
  table(
    ['Benutzername', 'Rolle', 'Status'],
    members.map(({ username, role, status }) => ({
      key: username,
      cells: [
        username,
        role === 'owner' ? 'Institutionsverwaltung' : 'Vertreter',
        status === 'active' ? 'Aktiv' : 'Einladung offen',
      ],
    })),
  );

export function openMembers(page: Page, { id, name }: OrganizationEntry): void {
  let offset = 0;
  openReading(page, {
    heading: `Persönliche Vertreter · ${name}`,
    loading: 'Vertreter werden geladen …',
    async load() {
      const { items } = await page.ask('admin-organizations', { organizationId: id, memberOffset: offset });
      return { from: offset, members: items[0]?.members ?? [], more: items[0]?.membersMore === true };
    },
    body: ({ from, members }) =>
      html`${membersTable(members)}<p role="status">Vertreter ${from + 1} bis ${from + members.length}</p>`,
    foot({ from, more }, { close, reload }) {
      const turn = (to: number) =>
        turning(
          () => {
            offset = Math.max(0, to);
            return reload();
          },
          (ways) => ways.previousElementSibling?.scrollTo(0, 0),
        );
      return html`${from > 0 ? html`<button type="button" class="btn line" @click=${turn(from - MEMBER_PAGE)}>Zurück</button>` : nothing}${
        more
          ? html`<button type="button" class="btn line" @click=${turn(from + MEMBER_PAGE)}>Weitere Vertreter</button>`
          : nothing
      }<button type="button" class="btn quiet out" @click=${close}>Schließen</button>`;
    },
  });
}

const COLORS: Readonly<Record<string, string>> = {
  violet: 'Violett',
  cyan: 'Türkis',
  blue: 'Blau',
  amber: 'Bernstein',
  rose: 'Rosé',
};

export function editAssignment(
  page: Page,
  { id, name, status, color, revision, paidUntil, public: shown }: OrganizationEntry,
  palette: NonNullable<OrganizationDirectory['palette']>,
): void {
  openEdit(page, {
    heading: 'Institutionszuordnung prüfen',
    fields:
      () => html`<p class="note">Prüfe die Vertretungsberechtigung anhand geeigneter Nachweise, bevor du eine Zuordnung bestätigst. Die Bestätigung gewährt keine Moderationsrechte im Second Layer.</p>
      <label class="field"><span>Institution</span><input class="input" dir="auto" readonly .defaultValue=${name}></label>
      ${tick({ name: 'verified', label: 'Vertretungszuordnung durch Administration geprüft', value: shown?.verified === true })}
      ${pick({
        name: 'status',
        label: 'Status',
        options: { active: 'Aktiv', suspended: 'Vertretung vorübergehend sperren' },
        value: status,
      })}
      ${paidUntil && status === 'active' ? html`<p class="note">${willRest([{ organization: name, paidUntil }])}</p>` : nothing}
      ${pick({
        name: 'color',
        label: 'Farbkennung',
        options: Object.fromEntries(Object.keys(palette).map((each) => [each, COLORS[each] ?? each])),
        value: color,
      })}`,
    send: 'Speichern',
    async submit(data) {
      await page.ask('admin-organization-save', {
        organizationId: id,
        verified: data.has('verified'),
        status: String(data.get('status')) as Decision['status'],
        color: String(data.get('color')) as Decision['color'],
        ...(revision !== undefined && { revision }),
      });
      await page.refresh();
    },
    conflict: 'Schließe dafür diesen Dialog, und prüfe die Institution neu; nichts wurde überschrieben.',
  });
}
