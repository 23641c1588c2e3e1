import assert from 'node:assert/strict';
import { test } from 'node:test';
import fc from 'fast-check';
import { placeAt } from './floating.ts';

const BUTTON = { left: 500, top: 300, right: 560, bottom: 328 };
const WINDOW = { width: 1000, height: 700 };

test('cards lie under their name, or where there is room', () => {
  for (const [what, anchor, size, how, end, expected] of [
    ['under it', BUTTON, [268, 200], 'under', false, [500, 332]],
    ['in line with its right edge', BUTTON, [200, 200], 'under', true, [360, 332]],
    ['above the newest message', { ...BUTTON, top: 640, bottom: 658 }, [268, 200], 'under', false, [500, 436]],
    ['away from the right edge', { ...BUTTON, left: 900, right: 990 }, [268, 200], 'under', false, [724, 332]],
    ['beside a list', { left: 0, top: 300, right: 220, bottom: 344 }, [260, 30], 'beside', false, [224, 300]],
  ] as const) {
    const { left, top } = placeAt(anchor, { width: size[0], height: size[1] }, WINDOW, how, end);
    assert.deepEqual([left, top], expected, what);
  }
});

test('whatever the window, nothing covers what it belongs to or leaves the window', () => {
  const side = fc.integer({ min: 0, max: 900 });
  // The style sheet lets nothing grow larger than the window.
  const size = fc.integer({ min: 10, max: 584 });
  fc.assert(
    fc.property(side, side, size, size, fc.boolean(), fc.boolean(), (left, top, width, height, beside, end) => {
      const window = { width: 960, height: 600 };
      const anchor = { left, top: Math.min(top, 560), right: left + 50, bottom: Math.min(top, 560) + 20 };
      const place = placeAt(anchor, { width, height }, window, beside ? 'beside' : 'under', end);
      const right = place.left + (place.width ?? width);
      const bottom = place.top + (place.height ?? height);
      const apart =
        right <= anchor.left || place.left >= anchor.right || bottom <= anchor.top || place.top >= anchor.bottom;
      return apart && place.left >= 0 && place.top >= 0 && right <= window.width && bottom <= window.height;
    }),
  );
});
