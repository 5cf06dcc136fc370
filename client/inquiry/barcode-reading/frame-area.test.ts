/*
 * Works through the geometry of the guide, the cut-out of the frame and the size of the picture
 * with numbers that can be followed by hand, without a camera or a page.
 */
import { expect, test } from 'vitest';
import { frameAreaUnder, guideSize, pictureSize, withMargin } from './frame-area';

const frame = { width: 1280, height: 720 };
const phone = { left: 0, top: 100, width: 360, height: 480 };

test('the guide is a strip that neither a tall nor a wide preview makes high', () => {
  expect(guideSize({ width: 360, height: 480 })).toEqual({ width: 360 * 0.82, height: 360 * 0.24 });
  // Three tenths of the height, 60, is the smallest bound here; at a height of 900 that would be
  // 270, so the fixed 96 decides.
  expect(guideSize({ width: 1200, height: 200 }).height).toBe(60);
  expect(guideSize({ width: 1200, height: 900 }).height).toBe(96);
});

// The frame fills the preview at a scale of 480 / 720 = 2/3 and is then 853 wide, so about 247 are
// cut off at each side: the preview's left edge lies at 247 / (2/3) = 370 in the frame.
test.each([
  ['the middle of a frame that is cut at its sides', phone, phone, { left: 370, top: 0, width: 540, height: 720 }],
  [
    'the guide in its middle',
    { left: 30, top: 300, width: 300, height: 80 },
    phone,
    { left: 415, top: 300, width: 450, height: 120 },
  ],
  ['no more than there is', withMargin(phone), phone, { left: 316, top: 0, width: 648, height: 720 }],
  [
    'one pixel at least',
    { left: 900, top: 900, width: 10, height: 10 },
    phone,
    { left: 1280, top: 720, width: 1, height: 1 },
  ],
])('the camera’s frame gives %s', (_, area, preview, expected) => {
  const { left, top, width, height } = frameAreaUnder(area, preview, frame);
  expect([left, top, width, height].map(Math.round)).toEqual(Object.values(expected));
});

test('a picture gets no wider than a code needs, and never larger than it was taken', () => {
  expect(pictureSize({ width: 2560, height: 300 })).toEqual({ width: 1280, height: 150 });
  expect(pictureSize({ width: 300.4, height: 0.2 })).toEqual({ width: 300, height: 1 });
});
