// The web app can't show any website by itself: a page of its host presents one in a frame, and says when it stands.
import { html, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';

const TIMEOUT = 1700;
const FRAME = 'iframe[data-tivora-website-preview]';

interface PreviewFrame {
  readonly url: URL;
  readonly frame: string;
  covered: boolean;
}

export interface WebTarget {
  readonly url: string;
  readonly frameURL?: string | undefined;
}

/** Accepts only the host's own wrapper, and only for this website. */
function allowedTarget({ url, frameURL }: WebTarget): PreviewFrame | undefined {
  const site = URL.parse(url);
  const frame = frameURL ? URL.parse(frameURL, location.href) : null;
  if (!site || !frame || !('credentialless' in HTMLIFrameElement.prototype)) return undefined;
  const { searchParams: query } = frame;
  const fits =
    site.protocol === 'https:' &&
    !site.username &&
    !site.password &&
    frame.origin === location.origin &&
    frame.pathname.endsWith('/check-page-url.php') &&
    query.get('view') === 'website-frame' &&
    query.get('origin') === site.origin;
  return fits ? { url: site, frame: frame.href, covered: false } : undefined;
}

export function createWebPreview(redraw: () => void) {
  let current: PreviewFrame | undefined;

  function close(): void {
    if (!current) return;
    current = undefined;
    redraw();
  }

  return {
    close,
    isOpen: () => current !== undefined,
    /** Leaves the preview behind the panes. */
    finish(): void {
      if (!current) return;
      current.covered = true;
      redraw();
    },
    async show(target: WebTarget, { signal }: { readonly signal?: AbortSignal } = {}): Promise<boolean> {
      close();
      const ownTarget = signal?.aborted ? undefined : allowedTarget(target);
      if (!ownTarget) return false;
      const { promise, resolve } = Promise.withResolvers<boolean>();
      const listening = new AbortController();
      const giveUp = () => resolve(false);
      const timer = setTimeout(giveUp, TIMEOUT);
      signal?.addEventListener('abort', giveUp, { signal: listening.signal });
      const hear = ({ origin, source, data }: MessageEvent) => {
        const frame = document.querySelector<HTMLIFrameElement>(FRAME)?.contentWindow;
        if (current !== ownTarget || !frame || source !== frame || origin !== location.origin) return;
        if (data?.type === 'tivora-website-preview-ready') {
          frame.postMessage({ type: 'tivora-website-preview-open', url: ownTarget.url.href }, location.origin);
        } else if (data?.type === 'tivora-website-preview-presented') resolve(true);
      };
      window.addEventListener('message', hear, { signal: listening.signal });
      current = ownTarget;
      redraw();
      const presented = await promise;
      clearTimeout(timer);
      listening.abort();
      if (presented && !signal?.aborted) return true;
      if (current === ownTarget) close();
      return false;
    },
    draw: (): TemplateResult | '' =>
      current
        ? html`${keyed(
            current,
            html`<section class="web-site-preview" aria-label=${t('Webseitenansicht')} ?data-covered=${current.covered}>
              <iframe data-tivora-website-preview title=${current.url.hostname} referrerpolicy="no-referrer" src=${current.frame}></iframe>
              <a href=${current.url.href} target="_blank" rel="noopener noreferrer">${t('Im Browser öffnen')} ${icon('ext', 's')}</a>
            </section>`,
          )}`
        : '',
  };
}

export type WebPreview = ReturnType<typeof createWebPreview>;
