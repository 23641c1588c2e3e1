// What stands above and below every page of the web site.
import { html, type TemplateResult } from 'lit-html';
import { openContentScale } from '../page/display/content-scale.ts';
import { openDesignTheme } from '../page/display/design-theme.ts';
import { icon } from '../page/kit/icon.ts';
import { openSelect } from '../page/kit/open-select.ts';
import { previewBase } from '../page/preview-base.ts';
import { locale, t } from '../page/texts.ts';
import { PRODUCT_HOST } from '../shared/build-settings.ts';
import { pageAddress } from '../shared/site-pages.ts';
import { LANGUAGE_NAMES } from '../shared/texts/language.ts';
import { chooseLanguage } from './language.ts';

const languages = () =>
  html`<label class="pick"><span class="sr">${t('Sprache')}</span>
    <select @keydown=${openSelect}
      @change=${({ target }: Event) => chooseLanguage((target as HTMLSelectElement).value)}>${Object.entries(
        LANGUAGE_NAMES,
      ).map(
        ([code, name]) => html`<option value=${code} ?selected=${code === locale()}>${name}</option>`,
      )}</select>${icon('open', 's')}</label>`;

/** In a preview, the site's other pages are those of the same state. */
export const siteLink = (address: string): string => address.replace(`https://${PRODUCT_HOST}/`, previewBase() ?? '$&');

/** The controls by which readers choose size and design. */
let display: readonly (HTMLElement | undefined)[] = [];

/** Has to run before the first drawing, once the language is known. */
export function startDisplay(): void {
  display = [openContentScale('site'), openDesignTheme('site')];
}

/** The head of a page. At its right stands what this page needs there, such as the way out. */
export const siteHead = (right: unknown): TemplateResult =>
  html`<header class="site-head">
    <a class="home" href=${siteLink(pageAddress('index', locale()))}>${icon('tivora')}<b>Tivora</b></a>
    <nav aria-label="Tivora"><a href=${siteLink(pageAddress('ANLEITUNG', locale()))}>${t('Anleitung')}</a>${languages()}</nav><div class="display">${display}</div>${right}
  </header>`;

/** The foot of a page. The links of this one stand before those that every page has. */
export const siteFoot = (more?: unknown): TemplateResult =>
  html`<footer class="site-foot"><span>${t('Tivora · Gespräche zu jeder Seite')}</span>${more}
    <a href=${siteLink(pageAddress('impressum', locale()))}>${t('Impressum')}</a><a href=${siteLink(pageAddress('datenschutz', locale()))}>${t('Datenschutz')}</a>
  </footer>`;
