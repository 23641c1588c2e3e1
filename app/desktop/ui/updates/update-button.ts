// The button at the top of the window that tells how the app's version stands.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { openUpdates } from '../ground/dialogues.ts';
import { check, install } from './update-requests.ts';
import { installedLabel, isAvailable, updateLabel, updateTitle } from './update-view.ts';

function act({ capabilities, update }: AppState): void {
  if (capabilities.platform === 'web' || update.status === 'current') void check();
  else if (update.downloaded && update.canInstall) void install();
  else void openUpdates();
}

export function updateButton(state: AppState): TemplateResult {
  const { update } = state;
  const [installed, status] = [installedLabel(state), updateLabel(update)];
  const isNew = isAvailable(update);
  return html`<button type="button" id="updates" class="btn small quiet app-version-control ${isNew ? 'new' : ''}"
    title=${updateTitle(update)} aria-label=${`${installed} · ${status}`} @click=${() => act(state)}>
    <span class="slim">${icon(isNew ? 'reload' : 'check', 's')}</span><span class="t"><span class="cut">${installed}</span><span> · ${status}</span></span></button>`;
}
