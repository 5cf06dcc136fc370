/*
 * Checks the two steps from a camera picture to a count of labels. The first cases give raw reader
 * results to detections and look at which labels remain and where they lie; the last ones give
 * FrameCounter a series of pictures and look at which counts it believes.
 */
import { expect, test } from 'vitest';
import { usualScaleRule } from '../../../contract/scale-labels';
import { detections, type ScaleFrameResult } from './detections';
import { FrameCounter } from './frame-counter';

const ham = '2001234012508';
const cheese = '2004321008903';
const frame = { width: 1000, height: 500 };

/** A label of 100 by 50 pixels, read with its four corners. */
const at = (x: number, y: number, rawValue = ham): ScaleFrameResult => ({
  rawValue,
  cornerPoints: [
    { x, y },
    { x: x + 100, y },
    { x: x + 100, y: y + 50 },
    { x, y: y + 50 },
  ],
});
const labelsIn = (results: readonly ScaleFrameResult[]) =>
  detections(results, frame.width, frame.height, usualScaleRule).map(({ barcode }) => barcode);

// The limit is an overlap of half the smaller label. Shifted by 40 of its 100 pixels, a label
// shares 0.6 with the first and is dropped; shifted by 60 it shares 0.4 and counts.
test.each<[string, readonly ScaleFrameResult[], readonly string[]]>([
  ['equal labels side by side are two', [at(0, 0), at(110, 0)], [ham, ham]],
  ['one label read twice is one', [at(0, 0), at(40, 0)], [ham]],
  ['labels that cover each other a little are two', [at(0, 0), at(60, 0)], [ham, ham]],
  ['another label at the same place counts', [at(0, 0), at(0, 0, cheese)], [ham, cheese]],
  ['what is no label of this shop doesn’t count', [at(0, 0, '7793017017545')], []],
  ['without its four corners no copy can be told from the next', [{ ...at(0, 0), cornerPoints: [{ x: 1, y: 1 }] }], []],
  ['nor with a corner that is nowhere', [at(Number.NaN, 0)], []],
  ['nor outside the picture', [at(1000, 0), at(0, -50)], []],
])('%s', (_, results, expected) => {
  expect(labelsIn(results)).toEqual(expected);
});

test('a label’s place is told as parts of the picture, cut off at its edge', () => {
  const found = detections({ detections: [at(950, 450)] }, frame.width, frame.height, usualScaleRule);
  // The label reaches from 950 to 1050, is cut at 1000, and so keeps 50 of 1000 pixels: a width of
  // 0.05.
  expect(found).toEqual([{ barcode: ham, box: { x: 0.95, y: 0.9, w: 0.05, h: 0.1 } }]);
});

// A count is believed when the picture before had at least as many: 2 after 3 passes, 3 after 2
// waits. An empty picture replaces the remembered counts, so the label must be seen twice again.
test.each<[string, readonly number[], readonly (number | undefined)[]]>([
  ['a count stands when the next picture shows it too', [3, 3], [undefined, 3]],
  ['a growing one a picture later', [2, 3, 3], [undefined, undefined, 3]],
  ['a shrinking one at once', [3, 2], [undefined, 2]],
  ['a label that has gone begins anew', [2, 0, 2, 2], [undefined, undefined, undefined, 2]],
])('%s', (_, copies, certain) => {
  const counter = new FrameCounter();
  const place = { x: 0, y: 0, w: 0.1, h: 0.1 };
  const counts = copies.map((count) => counter.observe(Array(count).fill({ barcode: ham, box: place }))[ham]);
  expect(counts).toEqual(certain);
});
