// The button at the top of the window that tells which extensions are connected, and brings them up to date.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { toast } from '../../../page/kit/toast.ts';
import { locale, t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { pageAddress } from '../../../shared/site-pages.ts';
import { request } from '../ground/bridge.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';
import { outdated, pluginStatus, pluginTitle, versionsOf } from './plugin-state.ts';

/** Counts the presses: each one takes the next of the outdated extensions. */
let turn = 0;

async function update(button: HTMLButtonElement): Promise<void> {
  const state = appState();
  if (!state) return;
  const waiting = outdated(state);
  const plugin = waiting[turn % waiting.length];
  if (!plugin) {
    if (state.pluginConnected) toast(t('Alle verbundenen Plugin-Versionen sind aktuell.'));
    else await requestOrTell('open-share-service', `${pageAddress('downloads', locale())}#browser-plugin`);
    return;
  }
  turn++;
  button.disabled = true;
  const name = plugin.name || 'Browser';
  const reply = await request('update-extension', plugin.id).catch(() => ({ ok: false }) as const);
  button.disabled = false;
  if (!reply.ok) {
    const error = 'error' in reply && reply.error;
    return toast(error ? tAny(error, { name }) : t('Bitte das Plugin im Browser öffnen.'), { tone: 'bad' });
  }
  const said = reply.legacy
    ? t('Downloadseite geöffnet. Nach dem Austausch das Plugin neu laden.')
    : t('Plugin-Aktualisierung geöffnet.');
  toast(`${name}: ${said}`);
}

export function pluginButton(state: AppState): TemplateResult {
  const label = t('Plugin: {status}', { status: pluginStatus(state) });
  // Where the room is short, only the versions are cut: whether they are up to date can still be read.
  const end = label.indexOf(versionsOf(state)) + versionsOf(state).length;
  return html`<button type="button" id="workspace-install-plugin"
    class="btn small quiet app-version-control ${outdated(state).length > 0 ? 'new' : ''}" title=${pluginTitle(state)}
    aria-label=${label} @click=${({ currentTarget }: Event) => update(currentTarget as HTMLButtonElement)}>
    <span class="slim">${icon('plug', 's')}</span><span class="t"><span class="cut">${label.slice(0, end)}</span><span>${label.slice(end)}</span></span></button>`;
}
