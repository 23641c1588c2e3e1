// Light or dark, for pages outside the app's windows: those remember it with the profile. Until somebody chooses, a page
// of the web site follows their system.
//   const design = openDesignTheme('site');      html`… ${design}`
import { html, render } from 'lit-html';
import { icon } from '../kit/icon.ts';
import { wordsOf } from '../kit/label.ts';
import { readLocal, storeLocal } from '../kit/local-storage.ts';
import { t } from '../texts.ts';

const KINDS = {
  site: {
    key: 'tivora-site-theme',
    usual: () => (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'),
  },
  admin: { key: 'tivora-admin-theme', usual: () => 'dark' },
} as const;

export function openDesignTheme(kind: keyof typeof KINDS): HTMLElement {
  const { key, usual } = KINDS[kind];
  const control = document.createElement('span');
  control.className = 'design-theme';

  function apply(theme: string): void {
    document.documentElement.dataset.theme = theme;
    const dark = theme === 'dark';
    const change = () => {
      const next = dark ? 'light' : 'dark';
      storeLocal(key, next);
      apply(next);
    };
    render(
      html`<button type="button" class="btn icon" title=${wordsOf(dark ? t('☀ Hell') : t('☾ Dunkel'))}
        aria-label=${t('Farbdarstellung wechseln')} aria-pressed=${dark} @click=${change}>${icon(dark ? 'sun' : 'moon')}</button>`,
      control,
    );
  }
  apply(readLocal(key) || usual());
  return control;
}
