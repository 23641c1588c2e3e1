// Stars beside what they are about, wherever it stands on the page. A press opens them: what others think in detail,
// and one's own.
//   ratingOf({ kind: 'content', target: id, title }, stars, 'compact')
import { html, nothing, render } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { directive } from 'lit-html/directive.js';
import { count } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { stars } from '../../../page/kit/stars.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { RatedKind, RatingSummary } from '../../../shared/layers/ratings.ts';
import type { LayerTarget } from '../../../shared/workspace/workspace.ts';
import { openRating } from '../ground/dialogues.ts';
import { moderatorRatingsButton } from '../moderation/moderator-button.ts';
import { keyOf, leaveFrom, type RatedThing, ratingWords, refreshRating, showAt } from '../writing/rated.ts';

/** `criteria` are the figures alone, for a place of their own. */
type Look = 'full' | 'compact' | 'detailed' | 'criteria';

const figure = ({ count: people, average }: Pick<RatingSummary, 'count' | 'average'>) =>
  people ? count(average) : '–';

/** The newest figures, by the first ones. A place that is drawn anew still brings the first. */
const since = new WeakMap<RatingSummary, RatingSummary>();
export const ratingNow = (first: RatingSummary | undefined): RatingSummary | undefined =>
  first && (since.get(first) ?? first);

class Rating extends AsyncDirective {
  #key = '';
  #given: RatingSummary | undefined;
  #summary: RatingSummary | undefined;
  #draw = () => {};

  render(what: RatedThing, summary: RatingSummary | undefined, look: Look): unknown {
    // What the server says now counts more than what was seen at an earlier repaint.
    if (summary !== this.#given || keyOf(what) !== this.#key) this.#summary = ratingNow(summary);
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
    if (this.#given) since.set(this.#given, summary);
    this.#summary = summary;
    this.#draw();
  }
  override disconnected(): void {
    leaveFrom(this.#key, this);
  }
  override reconnected(): void {
    showAt(this.#key, this);
  }

  #content(what: RatedThing, look: Look): unknown {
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
        }</button>${look === 'compact' ? nothing : moderatorRatingsButton(what.kind, what.target, title)}${look === 'detailed' ? criteria : nothing}`;
  }
}
const rating = directive(Rating);

export const ratingOf = (what: RatedThing, summary: RatingSummary | undefined, look: Look = 'full'): unknown =>
  rating(what, summary, look);

/** Opens the stars to which a link has led. */
export function showSharedRating({ rating: shared }: Pick<LayerTarget, 'rating'>): void {
  if (shared) void openRating(shared as RatedThing, t('Geteilte Bewertungen'));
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
