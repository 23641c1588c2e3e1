// Which versions are public, and which ones a publication brings.
import { html, nothing, type TemplateResult } from 'lit-html';
import { isNewer } from '../../../../../shared/browsers/plugin-versions.ts';
import type { ProductKey, ReviewRelease } from '../../../../../shared/console/review-workspace.ts';

interface Product {
  readonly name: string;
  readonly key: ProductKey;
  /** Where the published version can be seen. */
  readonly path?: string;
  /** Whether the version is that of a package: whether a store has it, is told elsewhere. */
  readonly isPackage?: true;
}

const PRODUCTS: readonly Product[] = [
  { name: 'Website', key: 'website', path: '/index.html' },
  { name: 'Web-App', key: 'web', path: '/app/' },
  { name: 'PC-App', key: 'windows' },
  { name: 'Plugin · Chrome / Brave / Edge', key: 'chromium', isPackage: true },
  { name: 'Plugin · Firefox', key: 'firefox', isPackage: true },
  { name: 'Control Room', key: 'controlroom' },
];

const UNKNOWN = 'Noch nicht ermittelt';
const SEPARATE = 'Bleibt separat veröffentlicht';
const PACKAGE = 'Paketstand · kein Nachweis einer Storefreigabe';
const LEGEND =
  'Kennung: WIN = PC-App, WEB = Web-App, SITE = Website, CHR / FOX = Plugin, CTRL = eigenständig versionierter Control Room. 0 = Testphase, 26 = Jahr 2026, danach Versionsstand und Korrektur. Design wird separat geführt.';

const NUMBER = /^(?:0|[1-9]\d*)$/;
const isPlain = (version = '') => {
  const numbers = version.split('.');
  return numbers.length === 3 && numbers.every((each) => NUMBER.test(each) && Number.isSafeInteger(Number(each)));
};
/** Whether one version is newer than the other. Where one of them is no version, neither is newer. */
export const newerVersion = (version?: string, than?: string): boolean =>
  isPlain(version) && isPlain(than) && isNewer(String(version), String(than));

function row({ published, nextVersions }: ReviewRelease, { name, key, path, isPackage }: Product): TemplateResult {
  const now = published.versions?.[key];
  const next = nextVersions?.[key];
  const isSeparate = key === 'controlroom' && newerVersion(now?.version, next?.version);
  const current = now?.label || UNKNOWN;
  const coming = (isSeparate ? now : next)?.label || UNKNOWN;
  const [currentName, comingName] = isPackage
    ? ['Aktuelles Download-/Testpaket', 'Kommendes Download-/Testpaket']
    : ['Aktuelle Version', isSeparate ? SEPARATE : 'Kommende Version bei Veröffentlichung'];
  const isNew = current !== coming;
  // Screen readers are told which version is which. To the eye, the heading says it.
  return html`<li class=${isNew ? 'new' : ''} data-admin-help=${isPackage ? PACKAGE : nothing}>${
    path
      ? html`<a href=${path} target="_blank" rel="noopener" aria-label=${`Veröffentlichte ${name}`}>${name}</a>`
      : html`<span>${name}</span>`
  }<b aria-hidden="true">${current}${isNew ? html` <i>→</i> ${coming}` : ''}${isSeparate ? ` · ${SEPARATE}` : ''}</b><span class="sr">${currentName}: ${current}. ${comingName}: ${coming}.${
    isPackage ? ` ${PACKAGE}` : ''
  }</span></li>`;
}

export const productVersions = (release: ReviewRelease): TemplateResult =>
  html`<section class="becomes"><h3 tabindex="0" data-admin-help=${LEGEND}>Aktuelle Version <small>→ Kommende Version bei Veröffentlichung</small></h3>
    <ul>${PRODUCTS.map((product) => row(release, product))}</ul><p class="sr">${LEGEND}</p></section>`;
