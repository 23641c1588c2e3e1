import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pictureSize } from './picture-size.ts';

test('a picture tells how large it is shown', async () => {
  const flat = { width: 300, height: 20 };
  const frame = 'ffc00011080014012c03';
  const exif = (tiff: string) => `ffd8ffe10022457869660000${tiff}${frame}`;
  const head = '89504e470d0a1a0a0000000d494844520000012c000000140806000000000000';
  const png = (tiff: string) =>
    `${head}00${(tiff.length / 2).toString(16).padStart(8, '0')}65584966${tiff}000000000000000049444154`;
  for (const [mime, hex, size] of [
    ['image/png', head, flat],
    ['image/gif', `4749463839612c01140080ffff${'00'.repeat(6)}21fe02414200${'2c00000000'}01000100`, flat],
    // The first frame is larger than the whole, and so is what browsers draw.
    ['image/gif', `474946383961010001000000002c0a00050022010f00`, flat],
    ['image/gif', `4749463839612c01140000000021fe`, undefined],
    ['image/webp', '524946466a00000057454250565038205e0000005005009d012a2c011400', flat],
    ['image/webp', '524946461c000000574542505650384c0f0000002f2bc104000710fd8ffe', flat],
    ['image/webp', '524946466800000057454250565038580a000000000000002b0100130000', flat],
    ['image/jpeg', `ffd8${frame}`, flat],
    // Bytes that fill, and marks that stand alone.
    ['image/jpeg', `ffd8ffd0ffffff01${frame}`, flat],
    ['image/jpeg', exif('49492a0008000000010012010300010000000100000000000000'), flat],
    // The camera was held upright.
    ['image/jpeg', exif('49492a0008000000010012010300010000000600000000000000'), { width: 20, height: 300 }],
    ['image/jpeg', exif('4d4d002a00000008000101120003000000010006000000000000'), { width: 20, height: 300 }],
    ['image/png', png('4d4d002a00000008000101120003000000010006000000000000'), { width: 20, height: 300 }],
    ['image/png', png('4d4d002a000000080001'), flat],
    ['image/jpeg', 'ffd8ffe1ffff457869660000', undefined],
    ['image/png', '89504e47', undefined],
    ['video/mp4', '00000018667479706d703432', undefined],
  ] as const) {
    const file = Buffer.from(hex, 'hex');
    const read = async (position: number, length: number) => file.subarray(position, position + length);
    assert.deepEqual(await pictureSize(mime, read), size, `${mime} ${hex}`);
  }
});
