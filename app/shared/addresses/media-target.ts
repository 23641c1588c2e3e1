// Which addresses in a text can be played or seen beside it, and where the player lies.
import { MAKER_HOST } from '../build-settings.ts';
import { isServerId } from '../server-ids.ts';
import { withoutWww } from './hosts.ts';

export interface MediaTarget {
  readonly kind: 'frame' | 'image' | 'video' | 'audio';
  /** The provider's name, as the user reads it. */
  readonly provider: string;
  readonly url: string;
}

export interface OwnMedia {
  /** The chat endpoint in use: what members published lies beside it. */
  readonly server: string | undefined;
  mediaURL(file: string): string;
}

const frame = (provider: string, url: string): MediaTarget => ({ kind: 'frame', provider, url });

function ownPicture(url: URL, { server, mediaURL }: OwnMedia): MediaTarget | undefined {
  const { host, pathname, searchParams } = url;
  const configured = URL.parse('layers.php', server);
  const isOurs =
    (pathname === '/layers.php' && withoutWww(host) === withoutWww(MAKER_HOST)) ||
    (configured?.host === host && configured.pathname === pathname);
  const file = searchParams.get('file') ?? '';
  if (!isOurs || !isServerId(file) || searchParams.get('media') !== 'image') return undefined;
  return { kind: 'image', provider: 'Tivora', url: mediaURL(file) };
}

function youTube(host: string, { pathname, searchParams }: URL): MediaTarget | undefined {
  if (!/^(?:(?:m\.)?youtube\.com|youtu\.be|youtube-nocookie\.com)$/.test(host)) return undefined;
  const [, first, second] = pathname.split('/');
  const named = searchParams.get('v') ?? (first === 'shorts' || first === 'embed' ? second : '');
  const id = (host === 'youtu.be' ? pathname.slice(1) : named) ?? '';
  return /^[\w-]{11}$/.test(id) ? frame('YouTube', `https://www.youtube-nocookie.com/embed/${id}`) : undefined;
}

function player(host: string, url: URL): MediaTarget | undefined {
  const { pathname } = url;
  if (host === 'vimeo.com' && /^\/\d{1,12}$/.test(pathname)) {
    return frame('Vimeo', `https://player.vimeo.com/video${pathname}`);
  }
  if (host === 'open.spotify.com' && /^\/(?:track|album|playlist|episode)\/[a-z\d]{22}$/i.test(pathname)) {
    return frame('Spotify', `https://open.spotify.com/embed${pathname}`);
  }
  if (host === 'soundcloud.com' && /^\/[\w-]+\/[\w-]+$/.test(pathname)) {
    return frame('SoundCloud', `https://w.soundcloud.com/player/?url=${encodeURIComponent(url.href)}`);
  }
  return undefined;
}

function bareFile({ hostname, pathname, href }: URL): MediaTarget | undefined {
  const kind = /\.(?:mp4|webm)$/i.test(pathname) ? 'video' : /\.(?:mp3|ogg|wav|m4a)$/i.test(pathname) ? 'audio' : '';
  return kind ? { kind, provider: hostname, url: href } : undefined;
}

/** A player is asked for nothing private, and for nothing that is named by a bare number. */
const isPublic = ({ protocol, username, password, port, hostname }: URL) =>
  protocol === 'https:' &&
  !username &&
  !password &&
  !port &&
  /\.[^.]/.test(hostname) &&
  !/^\d|:|\.(?:local|internal|localhost)\.*$/.test(hostname);

export function mediaTarget(address: string, media: OwnMedia): MediaTarget | undefined {
  const url = URL.parse(address);
  if (!url || !isPublic(url)) return undefined;
  const host = withoutWww(url.hostname);
  return ownPicture(url, media) ?? youTube(host, url) ?? player(host, url) ?? bareFile(url);
}
