// Reads a QR code as a phone would, from its modules: text in bytes, nothing damaged, versions 6 to 10 at level M.

/** How each version's data lies in blocks, and where its alignment marks stand. */
const VERSIONS: Readonly<Record<number, { readonly blocks: readonly number[]; readonly marks: readonly number[] }>> = {
  6: { blocks: [27, 27, 27, 27], marks: [6, 34] },
  7: { blocks: [31, 31, 31, 31], marks: [6, 22, 38] },
  8: { blocks: [38, 38, 39, 39], marks: [6, 24, 42] },
  9: { blocks: [36, 36, 36, 37, 37], marks: [6, 26, 46] },
  10: { blocks: [43, 43, 43, 43, 44], marks: [6, 28, 50] },
};

const MASKS: readonly ((x: number, y: number) => boolean)[] = [
  (x, y) => (x + y) % 2 === 0,
  (_, y) => y % 2 === 0,
  (x) => x % 3 === 0,
  (x, y) => (x + y) % 3 === 0,
  (x, y) => (Math.floor(y / 2) + Math.floor(x / 3)) % 2 === 0,
  (x, y) => ((x * y) % 2) + ((x * y) % 3) === 0,
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2 === 0,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2 === 0,
];

export function readQr(modules: readonly (readonly boolean[])[]): string {
  const size = modules.length;
  const version = (size - 17) / 4;
  const layout = VERSIONS[version];
  if (!layout) throw new Error(`No QR code of ${size} modules`);
  const { blocks, marks } = layout;
  const at = (x: number, y: number) => modules[y]?.[x] === true;
  // Three bits beside the upper left corner name the mask. They lie under a mask themselves.
  const mask = MASKS[[2, 3, 4].reduce((sum, x) => sum * 2 + Number(at(x, 8)), 0) ^ 0b101] as (typeof MASKS)[number];

  const lastCorner = size - 7;
  const isCorner = (x: number, y: number) => (x < 9 && (y < 9 || y > lastCorner - 2)) || (x > lastCorner - 2 && y < 9);
  const isMark = (x: number, y: number) =>
    marks.some((column) =>
      marks.some((row) => !isCorner(column, row) && Math.abs(x - column) <= 2 && Math.abs(y - row) <= 2),
    );
  const isVersion = (x: number, y: number) =>
    version > 6 && ((x < 6 && y > lastCorner - 5) || (y < 6 && x > lastCorner - 5));
  const isData = (x: number, y: number) => x !== 6 && y !== 6 && !isCorner(x, y) && !isMark(x, y) && !isVersion(x, y);

  // The data runs in pairs of columns from the right, up and down in turn.
  const bits: boolean[] = [];
  for (let right = size - 1, up = true; right > 0; right -= 2, up = !up) {
    if (right === 6) right--;
    for (let step = 0; step < size; step++) {
      const y = up ? size - 1 - step : step;
      for (const x of [right, right - 1]) if (isData(x, y)) bits.push(at(x, y) !== mask(x, y));
    }
  }
  const number = (from: number, length: number, source = bits) =>
    source.slice(from, from + length).reduce((sum, bit) => sum * 2 + Number(bit), 0);

  // The blocks take turns, byte by byte.
  const parts = blocks.map((): number[] => []);
  let nextByte = 0;
  for (let byte = 0; byte < Math.max(...blocks); byte++) {
    for (const [index, length] of blocks.entries()) if (byte < length) parts[index]?.push(number(8 * nextByte++, 8));
  }
  const data = parts.flat().flatMap((byte) => Array.from({ length: 8 }, (_, bit) => Boolean(byte & (128 >> bit))));
  const header = version < 10 ? 8 : 16;
  const length = number(4, header, data);
  return Buffer.from(Array.from({ length }, (_, index) => number(4 + header + 8 * index, 8, data))).toString();
}
