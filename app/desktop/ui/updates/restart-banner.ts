// Announces the restart for an update, and tells when one failed. It lies over a line that nobody reads meanwhile.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { drawNews } from '../../../page/kit/blind-press.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { install } from './update-requests.ts';

async function press({ currentTarget }: Event): Promise<void> {
  const button = currentTarget as HTMLButtonElement;
  button.disabled = true;
  await install();
  button.disabled = false;
}

function banner({ update }: AppState): TemplateResult {
  const failed = update.status === 'error';
  const seconds = Math.max(0, Math.ceil(((update.restartAt ?? 0) - Date.now()) / 1000));
  const message = failed
    ? tAny(update.message)
    : t('Neustart für das Update in {seconds} Sekunden. Entwürfe werden auf diesem Gerät gesichert.', { seconds });
  return html`${icon(failed ? 'alert' : 'reload')}
    <p title=${failed ? message : nothing}>${message}</p>
    <button type="button" class="btn soft" @click=${press}>${failed ? t('Erneut versuchen') : t('Jetzt installieren')}</button>
    <button type="button" class="btn quiet" @click=${() => request('defer-restart')}>${t('Später')}</button>`;
}

export function showRestartBanner(): void {
  const element = document.createElement('aside');
  element.className = 'restart-banner';
  element.ariaLabel = t('App-Update');
  element.hidden = true;
  // The message is read aloud from here once, and not every second from the banner.
  const liveRegion = document.createElement('p');
  liveRegion.className = 'sr';
  liveRegion.setAttribute('role', 'status');
  document.body.append(element, liveRegion);

  let timer: ReturnType<typeof setInterval> | undefined;
  const draw = () => {
    const state = appState();
    const { status, phase, message } = state?.update ?? {};
    const counts = status === 'ready';
    const isShown =
      state?.capabilities.platform !== 'web' && (counts || (status === 'error' && phase === 'handoff-failed'));
    const turns = element.hidden === isShown;
    const change = () => {
      // Setting the same value again would make the browser style the whole page anew, with every snapshot.
      if (turns) element.hidden = !isShown;
      element.classList.toggle('failed', !counts);
      render(isShown && state ? banner(state) : nothing, element);
    };
    // The banner comes by itself, over what somebody may be about to press.
    if (turns) drawNews(change);
    else change();
    const said = isShown ? tAny(message ?? '') : '';
    if (liveRegion.textContent !== said) liveRegion.textContent = said;
    if (!counts || !isShown) {
      clearInterval(timer);
      timer = undefined;
    } else timer ??= setInterval(draw, 1000);
  };
  onState(draw);
  draw();
}
