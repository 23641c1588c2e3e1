// Light or dark, as the profile remembers it.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { wordsOf } from '../../../page/kit/label.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from './bridge.ts';
import { appState } from './state.ts';

const PREFERENCE = 'color-theme';

const isDark = () => document.documentElement.dataset.theme === 'dark';

export function showTheme({ rendererPrefs }: Pick<AppState, 'rendererPrefs'>): void {
  document.documentElement.dataset.theme = rendererPrefs[PREFERENCE] === 'dark' ? 'dark' : 'light';
}

/** The design changes once it is stored: the next start shows the same. */
export async function toggleTheme(redraw: () => void = () => {}): Promise<void> {
  const state = appState();
  if (!state) return;
  const value = isDark() ? 'light' : 'dark';
  const write = { profile: state.profileKey, key: PREFERENCE, value };
  const { ok } = await request('set-preference', write).catch(() => ({ ok: false }));
  if (!ok) return toast(t('Das Design konnte nicht gespeichert werden. Bitte erneut versuchen.'), { tone: 'bad' });
  showTheme({ rendererPrefs: { [PREFERENCE]: value } });
  redraw();
}

export function themeButton(redraw: () => void): TemplateResult {
  const dark = isDark();
  const title = dark ? t('Zum hellen Design wechseln') : t('Zum dunklen Design wechseln');
  const name = wordsOf(dark ? t('☀ Hell') : t('☾ Dunkel'));
  return html`<button type="button" id="workspace-theme" class="btn icon" title=${title} aria-label=${name}
    data-on=${dark} @click=${() => toggleTheme(redraw)}>${icon(dark ? 'sun' : 'moon')}</button>`;
}
