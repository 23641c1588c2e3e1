import { MAKER_HOST, PRODUCT_HOST } from '../shared/build-settings.ts';

/** The path at which a site is looked at before it is published: its other pages and its files belong to it. */
export function previewBase(): string | undefined {
  const own = location.protocol === 'https:' && [PRODUCT_HOST, MAKER_HOST].includes(location.host);
  const base = document.querySelector<HTMLMetaElement>('meta[name="tivora-preview-base"]')?.content ?? '';
  return own && /^\/review\.php\/c\/[a-z0-9][a-z0-9.-]{2,79}\/$/.test(base) && !base.includes('..') ? base : undefined;
}
