// The access page: everybody's rights, how the reader wants to see the app, and roles.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { panel, sheet } from '../blocks/panel.ts';
import type { Open, Page } from '../page.ts';
import { open as openRights } from './rights.ts';
import { open as openRoles, type RoleSettings } from './role-settings.ts';

/** The panel with the reader's own view. Only the app has this setting: on the web, the panel isn't there. */
function openPersonal(page: Page): () => TemplateResult | typeof nothing {
  let showsDeleteSigns: unknown;
  page.call('state').then((state) => {
    showsDeleteSigns = state.inline;
    page.redraw();
  }, page.failed);
  async function change({ currentTarget }: Event): Promise<void> {
    const { checked } = currentTarget as HTMLInputElement;
    await page.call('inline', checked).then(() => (showsDeleteSigns = checked), page.failed);
    page.redraw();
  }
  return () =>
    typeof showsDeleteSigns === 'boolean'
      ? panel(
          { title: 'Persönliche Verwaltungsansicht' },
          html`<p class="note">Ansichtseinstellungen vergeben keine Berechtigung</p>
            <label class="check"><input type="checkbox" .checked=${live(showsDeleteSigns)} @change=${change}><span>Löschsymbole an erlaubten öffentlichen Inhalten anzeigen</span></label>`,
        )
      : nothing;
}

export const open: Open = (page) => {
  const rights = openRights(page);
  const personal = openPersonal(page);
  let roles: RoleSettings | undefined;
  /** The settings of roles, for whoever may see accounts: that right may come and go while the page stands. */
  function rolesNow(): unknown {
    if (!page.may('admin-users')) return nothing;
    roles ??= openRoles(page, rights.activation);
    return roles.draw(undefined);
  }
  return {
    ...rights,
    async load() {
      const reply = await rights.load?.();
      roles?.back();
      return reply;
    },
    draw: (reply) =>
      sheet(
        html`<div class="row split">${rights.draw(reply)}<div class="stack">${personal()}${rolesNow()}</div></div>`,
      ),
  };
};
