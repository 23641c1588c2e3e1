// Who may do what, and why: the main part of the access page.
import { html, nothing } from 'lit-html';
import { choices } from '../../../../page/kit/choices.ts';
import { icon } from '../../../../page/kit/icon.ts';
import type { AccessModel } from '../../../../shared/console/access-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { confirmed } from '../blocks/confirmed.ts';
import { filters } from '../blocks/filters.ts';
import { panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type Activation, type Page, type View, view } from '../page.ts';
import type { Rights } from './saving.ts';
import { TABS, type Tab } from './tabs.ts';

const REVISION = /^[0-9a-f]{64}$/;
const LOCKED = 'Rechteänderungen sind bis zur passenden öffentlichen Servertechnik gesperrt.';
const BODY = 'access-tab';

function isWhole({ revision, permissions, capabilities, groups }: Partial<AccessModel>): boolean {
  const isCurrent = REVISION.test(String(revision)) && permissions?.policyRevision === revision;
  return isCurrent && !!permissions?.effective && Array.isArray(capabilities) && Array.isArray(groups);
}

export function open(page: Page): View<unknown> & { activation(): Activation } {
  let tab: Tab = 'users';
  let search = '';
  const model = confirmed(page, async () => {
    if (page.offline) {
      throw UserError.of('Gruppen und aktuelle Rechte sind offline nicht verfügbar. Bitte online anmelden.');
    }
    const reply = await page.ask('admin-access', {});
    if (!isWhole(reply)) throw UserError.of('Der aktuelle Rechtestand wurde nicht vollständig bestätigt.');
    return reply;
  });
  const rights: Rights = {
    page,
    get now() {
      return model.now;
    },
    permits: (save) =>
      !page.offline && !page.signal.aborted && page.may(save) && model.now?.permissions.effective[save] === true,
    writes: (save) => rights.permits(save) && model.now?.activation?.ready === true,
  };
  const revisionNote = ({ revision }: AccessModel) =>
    html`<span title=${`Vollständiger Rechtestand: ${revision}`}>Rechtestand ${revision.slice(0, 12)}… · Änderungen werden bei jeder Anfrage neu geprüft.</span>`;

  return {
    ...view({
      load: model.load,
      failed: model.failed,
      draw: () =>
        panel(
          {
            title: 'Gruppen & Zugriff',
            detail: 'Gemeinsame Rechte für Web und Control-Room-App',
            look: 'repeats',
          },
          html`<p class="note">Gruppen können eigene Grundrechte festlegen oder bestehende Rechte ergänzen. Persönliche Ausnahmen können gezielt erlauben oder entziehen. Wirksame Rechte und ihre Begründungen kommen vom Server.</p>
          <p class="private">${icon('lock', 's')}<span>Der Control Room bietet keinen Zugriff auf private oder Gruppenchats. Auch Inhaber und volle Administratoren können diesen Zugriff hier nicht freischalten.</span></p>
          ${choices({
            look: 'lines',
            label: 'Zugriffsverwaltung',
            options: Object.entries(TABS).map(([value, { label }]) => ({ value: value as Tab, label })),
            chosen: tab,
            panel: BODY,
            choose(next) {
              tab = next;
              page.redraw();
            },
          })}
          ${filters({
            search: {
              label: 'Zugriffsverwaltung durchsuchen',
              placeholder: 'Konto, Gruppe oder feste Kennung',
              length: 100,
            },
            values: { search },
            deeds: html`<button type="button" class="btn quiet small" @click=${press(page, page.refresh)}>Aktuellen Stand laden</button>`,
            note: model.now && revisionNote(model.now),
            change(values) {
              search = values.search ?? '';
              page.redraw();
            },
          })}
          ${model.now && model.now.activation?.ready !== true ? html`<p class="alert">${model.now.activation?.reason || LOCKED}</p>` : nothing}
          <div id=${BODY} class="tab" role="tabpanel" aria-label=${TABS[tab].label}>${
            model.now ? TABS[tab].draw(rights, model.now, search) : html`<p class="alert">${model.failure}</p>`
          }</div>`,
        ),
    }),
    activation: () => model.now?.activation ?? { ready: false, reason: '' },
  };
}
