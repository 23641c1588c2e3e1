// Stars beside what they are about, wherever it stands on the page. A press opens them: what others think in detail,
// and one's own.
//   ratingOf({ kind: 'content', target: id, title }, stars, 'compact')
import { html, nothing, render } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { directive } from 'lit-html/directive.js';
import type { RatedKind, RatingSummary } from '../../../shared/layers/ratings.ts';
import { count } from '../../../shared/page/kit/count.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { stars } from '../../../shared/page/kit/stars.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { tidyRatings } from '../moderation/tidy-button.ts';
import { askLayers } from './ask-layers.ts';
import { openRating } from './rating-dialog.ts';

export interface Rated {
  readonly kind: RatedKind;
  readonly target: string;
  /** Of the dialogue. */
  readonly title?: string;
}
/** `criteria` are the figures alone, for a place of their own. */
type Look = 'full' | 'compact' | 'detailed' | 'criteria';

const keyOf = ({ kind, target }: Rated) => `${kind} ${target}`;
const figure = ({ count: people, average }: Pick<RatingSummary, 'count' | 'average'>) =>
  people ? count(average) : '–';

export const ratingWords = (summary: RatingSummary | undefined): string => {
  if (!summary?.count) return t('Noch keine Bewertungen');
  const average = count(summary.average);
  return summary.count === 1
    ? t('{average} / 5 · 1 Bewertung', { average })
    : t('{average} / 5 · {count} Bewertungen', { average, count: count(summary.count) });
};

/** All that stand on the page, by what they are about. */
const shown = new Map<string, Set<Rating>>();

class Rating extends AsyncDirective {
  #key = '';
  #given: RatingSummary | undefined;
  #summary: RatingSummary | undefined;
  #draw = () => {};

  render(what: Rated, summary: RatingSummary | undefined, look: Look): unknown {
    // What the server says now counts more than what was seen at an earlier repaint.
    if (summary !== this.#given || keyOf(what) !== this.#key) this.#summary = summary;
    this.#given = summary;
    if (keyOf(what) !== this.#key) {
      this.disconnected();
      this.#key = keyOf(what);
      this.reconnected();
    }
    this.#draw = () => this.setValue(this.#content(what, look));
    return this.#content(what, look);
  }
  repaint(summary: RatingSummary): void {
    this.#summary = summary;
    this.#draw();
  }
  override disconnected(): void {
    shown.get(this.#key)?.delete(this);
  }
  override reconnected(): void {
    const all = shown.get(this.#key) ?? new Set();
    all.add(this);
    shown.set(this.#key, all);
  }

  #content(what: Rated, look: Look): unknown {
    const summary = this.#summary;
    const criteria = summary
      ? html`<dl class="criteria">${summary.dimensions.map(
          (criterion) => html`<div><dt>${tAny(criterion.label)}</dt><dd>${figure(criterion)}</dd></div>`,
        )}</dl>`
      : nothing;
    if (look === 'criteria') return criteria;
    const title = what.title || t('Bewertung');
    const words = ratingWords(summary);
    const open = () => void openRating(what, title);
    return html`<button type="button" class="rating ${look}" title=${`${title} · ${words}`}
        aria-label=${`${title} · ${words} · ${t('Details und eigene Bewertung')}`} @click=${open}>${
          look === 'compact'
            ? html`${icon('starfull', 'xs')}${figure(summary ?? { count: 0, average: 0 })}`
            : html`${stars(summary?.count ? summary.average : 0)}<span class="in-words">${words}</span><span class="mean">${summary?.count ? figure(summary) : ''}</span>`
        }</button>${look === 'compact' ? nothing : tidyRatings(what.kind, what.target, title)}${look === 'detailed' ? criteria : nothing}`;
  }
}
const rating = directive(Rating);

export const ratingOf = (what: Rated, summary: RatingSummary | undefined, look: Look = 'full'): unknown =>
  rating(what, summary, look);

/** The same everywhere on the page. */
export function repaint(what: Rated, summary: RatingSummary): void {
  for (const widget of shown.get(keyOf(what)) ?? []) widget.repaint(summary);
}

export async function refreshRating(kind: RatedKind, target: string): Promise<void> {
  repaint({ kind, target }, (await askLayers('rating-get', { kind, target })).rating);
}

interface WidgetOptions {
  readonly compact?: boolean;
  readonly detailed?: boolean;
  readonly title?: string;
}

/** What other scripts find as `TivoraRatings`. */
export const ratings = {
  widget(kind: RatedKind, target: string, summary?: RatingSummary, options: WidgetOptions = {}): HTMLElement {
    const element = document.createElement('span');
    const look = options.compact ? 'compact' : options.detailed ? 'detailed' : 'full';
    render(ratingOf({ kind, target, title: options.title ?? '' }, summary, look), element);
    return element;
  },
  open: (kind: RatedKind, target: string, title: string) => openRating({ kind, target }, title),
  refresh: refreshRating,
};
