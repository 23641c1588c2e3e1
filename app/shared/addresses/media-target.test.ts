import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mediaTarget } from './media-target.ts';

const FILE = '0123456789abcdef'.repeat(2);
const media = { server: 'https://chat.example/tivora/api.php', mediaURL: (file: string) => `media:${file}` };
const TRACK = 'a'.repeat(22);

test('an address leads to its player, and everything that isn’t public to none', () => {
  const cases: readonly (readonly [address: string, target?: string])[] = [
    [`https://www.ostrilo.example/layers.php?file=${FILE}&media=image`, `image media:${FILE}`],
    [`https://chat.example/tivora/layers.php?media=image&file=${FILE}`, `image media:${FILE}`],
    [`https://chat.example/layers.php?media=image&file=${FILE}`],
    [`https://www.ostrilo.example/layers.php?file=${FILE}&media=video`],
    ['https://youtu.be/abc_efg-ijk?t=3', 'frame https://www.youtube-nocookie.com/embed/abc_efg-ijk'],
    ['https://m.youtube.com/shorts/abcdefghijk', 'frame https://www.youtube-nocookie.com/embed/abcdefghijk'],
    ['https://www.youtube.com/watch?v=abcdefghij'],
    ['https://vimeo.com/123', 'frame https://player.vimeo.com/video/123'],
    [`https://open.spotify.com/track/${TRACK}`, `frame https://open.spotify.com/embed/track/${TRACK}`],
    ['https://soundcloud.com/a/b', 'frame https://w.soundcloud.com/player/?url=https%3A%2F%2Fsoundcloud.com%2Fa%2Fb'],
    ['https://film.example/gratweg.MP4?x=1', 'video https://film.example/gratweg.MP4?x=1'],
    ['https://a.example/ton.ogg', 'audio https://a.example/ton.ogg'],
    ['http://film.example/a.mp4'],
    ['https://film.example:8443/a.mp4'],
    ['https://me@film.example/a.mp4'],
    ['https://192.168.1.1/a.mp4'],
    ['https://4film.example/a.mp4'],
    ['https://nas.local/a.mp4'],
    ['https://[::1]/a.mp4'],
    ['https://localhost/a.mp4'],
    ['https://localhost./a.mp4'],
    ['https://nas.local./a.mp4'],
    ['javascript:alert(1)'],
  ];
  for (const [address, expected] of cases) {
    const target = mediaTarget(address, media);
    assert.equal(target && `${target.kind} ${target.url}`, expected, address);
  }
});
