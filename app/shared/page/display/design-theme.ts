// Light or dark, for pages outside the app's windows: those remember it with the profile. Until somebody chooses, a page
// of the web site follows their system.
//   const design = openDesignTheme('site');      html`… ${design}`
import { html, render } from 'lit-html';
import { t } from '../../../desktop/ui/i18n/runtime.ts';
import { icon } from '../kit/icon.ts';
import { wordsOf } from '../kit/label.ts';

const KINDS = {
  site: {
    key: 'tivora-site-theme',
    usual: () => (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'),
  },
  admin: { key: 'tivora-admin-theme', usual: () => 'dark' },
} as const;

function stored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function openDesignTheme(kind: keyof typeof KINDS): HTMLElement {
  const { key, usual } = KINDS[kind];
  const control = document.createElement('span');
  control.className = 'design-theme';

  function apply(theme: string): void {
    document.documentElement.dataset.theme = theme;
    const dark = theme === 'dark';
    const change = () => {
      const next = dark ? 'light' : 'dark';
      try {
        localStorage.setItem(key, next);
      } catch {
        // It holds as long as this page.
      }
      apply(next);
    };
    render(
      html`<button type="button" class="btn icon" title=${wordsOf(dark ? t('☀ Hell') : t('☾ Dunkel'))}
        aria-label=${t('Farbdarstellung wechseln')} aria-pressed=${dark} @click=${change}>${icon(dark ? 'sun' : 'moon')}</button>`,
      control,
    );
  }
  apply(stored(key) || usual());
  return control;
}
