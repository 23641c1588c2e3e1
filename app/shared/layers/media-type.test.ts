import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mediaTypeOf } from './media-type.ts';

test('the first bytes tell what a file is', () => {
  for (const [head, type] of [
    ['\x89PNG\r\n\x1a\n', 'image/png'],
    ['\xff\xd8\xff\xe0', 'image/jpeg'],
    ['GIF89a', 'image/gif'],
    ['RIFF\x10\0\0\0WEBPVP8 ', 'image/webp'],
    ['\0\0\0\x18ftypmp42', 'video/mp4'],
    ['\0\0\0\x20ftypisom', 'video/mp4'],
    ['\x1aE\xdf\xa3\x9fB\x86\x81\x01B\x82\x84webm', 'video/webm'],
    ['\x1aE\xdf\xa3\x9fB\x86\x81\x01B\x82\x88matroska', undefined],
    ['\0\0\0\x18ftypheic', undefined],
    ['\0\0\0\x18ftypavif', undefined],
    ['\0\0\0\x18ftypM4A ', undefined],
    ['RIFF\x10\0\0\0WAVE', undefined],
    ['%PDF-1.7', undefined],
    ['<svg xmlns', undefined],
    ['', undefined],
  ]) {
    assert.equal(mediaTypeOf(Buffer.from(head ?? '', 'latin1')), type, JSON.stringify(head));
  }
});
