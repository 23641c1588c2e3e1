// Pictures are decoded by the browser, in a page of ours: it knows every kind, and runs apart from everything else.
import { act, bring, type Command, forget, take } from './page-objects.ts';
import type { PictureLimits } from './shell.ts';

/**
 * Looks at the picture's size before decoding it: a small file can hold a picture that fills all memory. As PNG, a
 * photo takes more room than before: when that is too much, it becomes smaller, down to about half of each side.
 */
const REDRAW = `async function (type, longest, pixels, bytes) {
  const reader = new FileReader();
  const picture = new Image();
  const drawn = new Promise((done) => {
    reader.onload = () => { picture.src = reader.result; };
    picture.onload = () => done(true);
    picture.onerror = () => done(false);
  });
  reader.readAsDataURL(new Blob(this, { type }));
  if (!await drawn) return;
  const { naturalWidth, naturalHeight } = picture;
  if (naturalWidth * naturalHeight > pixels || !await picture.decode().then(() => true, () => false)) return;
  const draw = (scale) => {
    const size = (length) => Math.max(1, Math.round(length * scale));
    const canvas = new OffscreenCanvas(size(naturalWidth), size(naturalHeight));
    const pen = canvas.getContext('2d');
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return canvas.convertToBlob({ type: 'image/png' });
  };
  const most = Math.min(1, longest / Math.max(naturalWidth, naturalHeight));
  let png = await draw(most);
  for (let scale = most; png.size > bytes && scale > most / 2; ) png = await draw(scale *= 0.85);
  return png;
}`;

export async function toPng(
  page: Command,
  picture: Uint8Array,
  { type, longest, pixels, bytes }: PictureLimits,
): Promise<Uint8Array | undefined> {
  const brought = await bring(page, [picture]);
  const drawn = await act(page, brought, REDRAW, type, longest, pixels, bytes);
  forget(page, brought);
  if (!drawn.objectId) return undefined;
  try {
    return await take(page, drawn);
  } finally {
    forget(page, drawn);
  }
}
