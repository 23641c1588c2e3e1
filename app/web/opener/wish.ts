// What the address of this page wants to see in the app, and the app's own link to it.
import { parseTarget } from '../../shared/addresses/share-target.ts';
import { type LayerIdentity, layerFor } from '../../shared/layers/second-layer.ts';

export interface Wish {
  /** Without anything to show, it only brings the app forward. */
  readonly link: string;
  readonly page?: LayerIdentity;
  /** Words on that page, to be discussed. */
  readonly quote?: string;
}

const LONGEST_QUOTE = 500;

/** The address as it was shared: a service on the way may have added keys of its own, such as `fbclid`. */
function withoutForeignKeys(address: string): string {
  const url = new URL(address);
  for (const key of [...url.searchParams.keys()]) if (key !== 'type' && key !== 'id') url.searchParams.delete(key);
  return url.href;
}

export function wishIn(address: string): Wish {
  const target = parseTarget(withoutForeignKeys(address));
  if (target?.type === 'public-share') return { link: `tivora://share/${target.kind}?id=${target.id}` };
  if (target) return { link: `tivora://${target.type}/${target.id}${target.item ? `?item=${target.item}` : ''}` };
  const named = new URLSearchParams(new URL(address).hash.slice(1));
  const page = layerFor(named.get('url') ?? named.get('source'));
  if (!page) return { link: 'tivora://open' };
  const quote =
    named.get('source') &&
    Array.from(named.get('quote') ?? '')
      .slice(0, LONGEST_QUOTE)
      .join('');
  return { link: `tivora://layer/${page.id}`, page, ...(quote ? { quote } : {}) };
}
