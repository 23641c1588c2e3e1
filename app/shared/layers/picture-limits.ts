// How large pictures may be, in pixels: a file of a few kilobytes can hold one that fills all memory.

/** What an app makes of a picture before it goes into a profile: its longest side. */
export const LONGEST_SIDE = { avatar: 600, cover: 2048, post: 2048 } as const;

/** How many pixels a picture may have in all. Phones take photos of 200 million. */
export const MOST_PIXELS = 210_000_000;

/** A picture with more pixels is drawn only once somebody opens it. */
const DRAWN_PIXELS = 25_000_000;

/** The header in which the server tells a picture's pixels, with each one that it hands out. */
export const PIXELS_HEADER = 'picture-pixels';

export const isDrawnAtOnce = (pixels: number): boolean => !(pixels > DRAWN_PIXELS);

interface PictureDimensions {
  readonly width?: number;
  readonly height?: number;
}
export const pixelsOf = ({ width = 0, height = 0 }: PictureDimensions): number => width * height;
export const isLarge = (picture: PictureDimensions): boolean => !isDrawnAtOnce(pixelsOf(picture));

/** The address of a stored picture that somebody opens, however large it is. */
export const openedAddress = (address: string): string => `${address}/opened`;
