// Films, music and pictures that people link to, shown below their words. Nobody outside is asked before "play".
//   const media = createMediaLinks({ server: () => …, mediaURL, open })
//   html`<p>${linkedText(text, open)}</p>${media.previews(text)}`
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { type ChildPart, directive } from 'lit-html/directive.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { addressesIn } from '../shared/addresses/addresses-in-text.ts';
import { type MediaTarget, mediaTarget } from '../shared/addresses/media-target.ts';
import { openedAddress } from '../shared/layers/picture-limits.ts';
import { icon } from './kit/icon.ts';
import { wordsOf } from './kit/label.ts';
import { linkedText } from './kit/linked-text.ts';
import { t } from './texts.ts';

const MOST = 3;

export interface MediaLinksParts {
  /** The chat endpoint in use. */
  server(): string | undefined;
  mediaURL(file: string): string;
  open(address: string): void;
}

function player({ kind, provider, url }: MediaTarget): TemplateResult {
  const title = t('{provider} · Medienwiedergabe', { provider });
  if (kind === 'video') return html`<video src=${url} title=${title} controls playsinline preload="metadata"></video>`;
  if (kind === 'audio') return html`<audio src=${url} title=${title} controls preload="metadata"></audio>`;
  return html`<iframe src=${url} title=${title} sandbox="allow-scripts allow-same-origin allow-presentation"
    allow="autoplay; encrypted-media; picture-in-picture; fullscreen" referrerpolicy="no-referrer"></iframe>`;
}

/** A player that goes on while the page around it is drawn again. */
class Playable extends AsyncDirective {
  #playing = false;
  #place: ChildPart | undefined;
  override update(part: ChildPart, [target]: [MediaTarget]) {
    this.#place = part;
    return this.render(target);
  }
  render(target: MediaTarget) {
    const turn = () => {
      this.#playing = !this.#playing;
      this.setValue(this.render(target));
      // A chat grows upwards: the player would be out of sight.
      (this.#place?.parentNode as Element | null)?.scrollIntoView({ block: 'nearest' });
    };
    const { provider } = target;
    if (this.#playing) {
      return html`${player(target)}<button type="button" class="link" @click=${turn}>${t('Wiedergabe schließen')}</button>`;
    }
    return html`<button type="button" class="btn line small" title=${t('Beim Abspielen wird eine Verbindung zu {provider} hergestellt.', { provider })}
      @click=${turn}>${icon('play', 's')}${wordsOf(t('▶ {provider} hier abspielen', { provider }))}</button>`;
  }
}
const playable = directive(Playable);

/** A picture that somebody links to. One that doesn't load unasked may be too large for that. */
class SharedPicture extends AsyncDirective {
  #state: 'shown' | 'held' | 'opened' | 'lost' = 'shown';
  render(address: string): unknown {
    const turn = (state: 'held' | 'opened' | 'lost') => () => {
      this.#state = state;
      this.setValue(this.render(address));
    };
    if (this.#state === 'held') {
      return html`<button type="button" class="btn line small" @click=${turn('opened')}>${t('Bild ansehen')}</button>`;
    }
    if (this.#state === 'lost') return html`<p class="note">${t('Medium konnte gerade nicht geladen werden.')}</p>`;
    const isOpened = this.#state === 'opened';
    return html`<img src=${isOpened ? openedAddress(address) : address} alt=${t('Geteiltes Bild')} loading="lazy" decoding="async"
      @error=${turn(isOpened ? 'lost' : 'held')}>`;
  }
}
const sharedPicture = directive(SharedPicture);

const preview = (target: MediaTarget): TemplateResult =>
  html`<div class="linked-media">${target.kind === 'image' ? sharedPicture(target.url) : playable(target)}</div>`;

export function createMediaLinks({ server, mediaURL, open }: MediaLinksParts) {
  const target = (address: string) => mediaTarget(address, { server: server(), mediaURL });
  const element = (content: unknown) => {
    const host = document.createElement('div');
    render(content, host);
    return host;
  };
  function previews(text: string) {
    const targets: MediaTarget[] = [];
    for (const { address } of addressesIn(text)) {
      const next = targets.length < MOST ? target(address) : undefined;
      if (next) targets.push(next);
    }
    // A film goes on while others come and go around it. Another one in its place waits for a press of its own: its
    // host would learn of everybody who has the last one open.
    const key = ({ url }: MediaTarget, place: number) =>
      `${targets.slice(0, place).filter((other) => other.url === url).length} ${url}`;
    return targets.length ? html`${repeat(targets, key, preview)}` : nothing;
  }

  return {
    previews,
    /** What scripts outside this app find. */
    published: {
      target,
      preview(address: string) {
        const found = target(address);
        return found && element(preview(found));
      },
      render: (text?: string) =>
        element(html`<p dir="auto">${linkedText(text ?? '', open)}</p>${previews(text ?? '')}`),
    },
  };
}
