// The addresses behind the share buttons: each service gets a link and its title in its own parameters.
import { type Role, SHARE_ICONS, SHARE_INTENTS } from './share-intents.ts';

/** The services' names, in the order of `SHARE_INTENTS`. */
const NAMES = [
  'WhatsApp',
  'Telegram',
  'Facebook',
  'X',
  'Bluesky',
  'LinkedIn',
  'Reddit',
  'Pinterest',
  'Tumblr',
  'Threads',
] as const;

export interface ShareService {
  readonly name: string;
  readonly address: string;
}

export function shareServices(link: string, title: string): ShareService[] {
  const values: Readonly<Record<Role, string>> = {
    url: link,
    caption: title,
    combined: `${title} ${link}`,
    image: SHARE_ICONS[0] ?? '',
  };
  return Object.entries(SHARE_INTENTS).map(([place, parameters], index) => {
    const query = Object.entries(parameters).map(([key, role]) => `${key}=${encodeURIComponent(values[role])}`);
    return { name: NAMES[index] ?? place, address: `https://${place}?${query.join('&')}` };
  });
}

/** These services take no link along: people paste it there themselves. */
export const WITHOUT_LINK: readonly ShareService[] = [
  { name: 'Instagram', address: 'https://www.instagram.com/' },
  { name: 'YouTube-Beitrag', address: 'https://www.youtube.com/' },
];
