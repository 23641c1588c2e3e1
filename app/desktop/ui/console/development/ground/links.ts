// Where the page leads, and how it writes times.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ReviewTime } from '../../../../../shared/console/feedback-jobs.ts';
import { secondsOf } from '../../../../../shared/console/formats.ts';
import type { ConsolePage } from '../../../../../shared/console/pages.ts';
import type { WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { timeText } from '../../../../../shared/formats.ts';
import type { Page } from '../../page.ts';

export function when(time: ReviewTime | undefined): string {
  const seconds = secondsOf(time);
  return seconds ? timeText(seconds * 1000, 'mediumClock') : 'Noch nicht veröffentlicht';
}

/** A link that opens a page of this server beside the console. */
export const tabLink = (path: string, label: unknown, look = 'line'): TemplateResult =>
  html`<a class="btn ${look} small" href=${path} target="_blank" rel="noopener">${label}</a>`;

/** A link to a page of the console, for readers who may open it. */
export const pageLink = (
  { mayOpen }: Pick<Page, 'mayOpen'>,
  key: ConsolePage,
  label: string,
): TemplateResult | typeof nothing =>
  mayOpen(key) ? html`<a class="btn quiet small" href="#${key}" data-control-page=${key}>${label}</a>` : nothing;

export const previewAddress = ({ id }: Pick<WorkingState, 'id'>, path: string): string =>
  `/${path.startsWith('app/') ? 'app/preview' : 'review.php/c'}/${id}/${path}`;

const PREVIEWS = /^\/(?:review\.php\/c|app\/preview)\/[a-z0-9.-]+\//;

/** Whether the browser stays in a preview with this address: by `..` it could come to any page beside the console. */
export const isPreview = (path: string): boolean =>
  PREVIEWS.test(path) && new URL(path, 'https://none').href === `https://none${path}`;
