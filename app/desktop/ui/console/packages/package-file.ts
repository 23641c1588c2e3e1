// A file that somebody may fetch, with the checksum that it has to have. Only the console on the web saves files: in the
// app's own window, one button leads to the protected one.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import type { PackageFile } from '../../../../shared/console/downloads-actions.ts';
import { bytes } from '../../../../shared/console/formats.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';

const OPEN_DOWNLOADS = 'Geschützten Downloadbereich öffnen';

export const checksum = (words: unknown, sha256: string | undefined): TemplateResult =>
  html`<div class="package">${words}<code class="raw">${sha256}</code></div>`;

export const packageFile = ({ name, bytes: size, sha256, url }: PackageFile, label: string, first: boolean) =>
  checksum(
    html`<a class="btn ${first ? 'soft' : 'line'}" href=${url} download=${name} target="_blank" rel="noopener">${icon('download', 's')}${label}</a>
      <p>${name} · ${bytes(size)}</p>`,
    sha256,
  );

/** A link that opens beside the console. An archive is saved under the name that the server gives it. */
export const fileLink = (url: string | undefined, label: string, look = 'line'): TemplateResult | typeof nothing =>
  url
    ? html`<a class="btn ${look} small" href=${url} target="_blank" rel="noopener" ?download=${url.endsWith('.zip')}>${label}</a>`
    : nothing;

export const protectedDownloadButton = (
  page: Page,
  to: 'downloads' | 'stores',
  label = OPEN_DOWNLOADS,
): TemplateResult =>
  html`<button type="button" class="btn soft ${to === 'stores' ? 'small' : ''}" @click=${press(page, () => page.call('protected', { page: to }))}>${label}</button>`;
