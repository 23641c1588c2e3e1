// How pages show an address: a short name, and the address cut to what fits. Characters are code points.

import { MAKER_BARE_HOST, MAKER_HOST } from '../build-settings.ts';
import { LONGEST_ADDRESS } from './address-text.ts';
import { withoutWww } from './hosts.ts';

export interface SiteDisplay {
  readonly name: string;
  readonly address: string;
  /** The whole address, for links and tooltips. */
  readonly fullAddress: string;
}

export const addressLimit = 20;
const NAME_LIMIT = 80;

/** Control characters, and marks that turn the reading direction and make an address look like another. */
const INVISIBLE = /[\u0000-\u001f\u007f\u202a-\u202e\u2066-\u2069]/g;

const clean = (text: unknown): string =>
  String(text ?? '')
    .replace(INVISIBLE, ' ')
    .replace(/\s+/g, ' ')
    .trim();

export function clip(text: unknown, max: number = addressLimit): string {
  const cleaned = clean(text);
  // Most texts are short: no need to take them apart.
  if (cleaned.length <= max) return cleaned;
  const points = Array.from(cleaned);
  return points.length <= max ? cleaned : `${points.slice(0, max - 1).join('')}…`;
}

const ADDRESS_LIKE = /https?:\/\/|^www\.|^(?:[^\s/.]+\.)+[^\s/.]{2,}(?:[/?#:]|$)|[?&][a-z_]{2,}=/i;

/** A title that is itself an address would show what the address's own rules hide. */
function looksLikeAddress(title: string): boolean {
  let text = title;
  for (let pass = 0; pass < 2 && text.includes('%'); pass++) {
    try {
      text = decodeURIComponent(text);
    } catch {
      break;
    }
  }
  return ADDRESS_LIKE.test(text);
}

export function format(raw: unknown, title: unknown = ''): SiteDisplay {
  const url = typeof raw === 'string' && raw.length <= LONGEST_ADDRESS ? URL.parse(raw) : null;
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) {
    return { name: 'Webseite', address: '', fullAddress: '' };
  }
  const host = withoutWww(url.host);
  const written = clean(title);
  const own = url.hostname === MAKER_HOST || url.hostname === MAKER_BARE_HOST;
  const name = written && !looksLikeAddress(written) ? written : own ? 'Tivora' : host;
  return {
    name: clip(name, NAME_LIMIT),
    address: clip(host + url.pathname + url.search + url.hash),
    fullAddress: url.href,
  };
}
