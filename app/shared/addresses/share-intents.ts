// The share services that the app opens, each with exactly the parameters it takes.
import { MAKER_HOST, PRODUCT_HOST } from '../build-settings.ts';

/** What a parameter carries: a link, words, words with a link at their end, or one of our pictures. */
export type Role = 'url' | 'caption' | 'combined' | 'image';

export const SHARE_ICONS: readonly string[] = [`https://${PRODUCT_HOST}/icon.png`, `https://${MAKER_HOST}/icon.png`];

/** The parameters of each service, by its host and path. */
export const SHARE_INTENTS: Readonly<Record<string, Readonly<Record<string, Role>>>> = {
  'api.whatsapp.com/send': { text: 'combined' },
  't.me/share/url': { url: 'url', text: 'caption' },
  'www.facebook.com/sharer/sharer.php': { u: 'url' },
  'x.com/intent/tweet': { url: 'url', text: 'caption' },
  'bsky.app/intent/compose': { text: 'combined' },
  'www.linkedin.com/sharing/share-offsite/': { url: 'url' },
  'www.reddit.com/submit': { url: 'url', title: 'caption' },
  'www.pinterest.com/pin/create/button/': { url: 'url', media: 'image', description: 'caption' },
  'www.tumblr.com/widgets/share/tool': { canonicalUrl: 'url', caption: 'caption' },
  'www.threads.net/intent/post': { text: 'combined' },
};
