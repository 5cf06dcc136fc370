/*
 * Exercises the caption helpers from cutting text through sharing out time to joining phrases, and
 * then the data they work on. The tables pair an input with the lengths or the verdict expected of
 * it, with cases on both sides of a bound. The last two tests read the real recording: the joined
 * cues through cueIndexAt, and the raw phrases before joining.
 */
import { expect, test } from 'vitest';
import { cueIndexAt, cues, expandTimedCues, mergeCues, splitCaptionText } from './captions';
import { rawCues } from './narration';

// Twelve characters and a mark make 13, one over the limit of 12. A cut at 12 would leave the mark
// alone, so the pieces are 11 and 2. Without a mark the same length gives 12 and 1.
test.each([
  ['一'.repeat(30), undefined, [12, 12, 6]],
  [`${'一'.repeat(12)}。`, undefined, [11, 2]],
  ['一'.repeat(13), undefined, [12, 1]],
  [`${'一'.repeat(24)}，`, undefined, [12, 11, 2]],
  [`${'一'.repeat(5)}，`, 5, [4, 2]],
  ['门开了，谁来了？', undefined, [4, 4]],
  ['', undefined, []],
  [undefined, undefined, []],
])('a caption is cut so that no mark stands alone: %s', (text, longest, lengths) => {
  const pieces = splitCaptionText(text, longest);
  expect(pieces.map((piece) => piece.length)).toEqual(lengths);
  expect(pieces.join('')).toBe(text ?? '');
});

test('the pieces of a caption share its time by their length', () => {
  // 18 characters in 3 s make 1/6 s a character, so the first 12 take 2 s and the other 6 take 1
  // s. The empty cue yields no piece at all.
  const times = expandTimedCues([
    { start: 10, end: 13, text: '一'.repeat(18) },
    { start: 13, end: 14, text: '' },
  ]).map(({ start, end }) => [start, end]);
  expect(times).toEqual([
    [10, 12],
    [12, 13],
  ]);
});

/**
 * Two phrases that come back as one line were joined.
 */
const joined = (first: [number, number, string], second: [number, number, string]): boolean =>
  mergeCues([first, second].map(([start, end, text]) => ({ start, end, text }))).length === 1;

test.each([
  ['after a comma', [0, 2, '一月，'], [2, 3, '很热。'], true],
  ['after a sentence', [0, 2, '一月。'], [2, 3, '很热。'], false],
  ['after a sentence in quotation marks', [0, 2, '“走吧！”'], [2, 3, '很热。'], false],
  ['after a pause of 0.8 s', [0, 2.1, '一月，'], [2.9, 3, '很热。'], true],
  ['after a longer pause', [0, 2.1, '一月，'], [2.91, 3, '很热。'], false],
  ['for 8 s', [0.1, 4, '一月，'], [4, 8.1, '很热。'], true],
  ['for longer', [0.1, 4, '一月，'], [4, 8.11, '很热。'], false],
  ['to 18 characters, commas left out', [0, 2, `${'一'.repeat(10)}，`], [2, 3, '二'.repeat(8)], true],
  ['to 19 characters', [0, 2, '一'.repeat(10)], [2, 3, '二'.repeat(9)], false],
] as const)('phrases are joined, or not, %s', (_, first, second, expected) => {
  expect(joined([...first], [...second])).toBe(expected);
});

test('a caption ends where the next one begins, and there is none in a pause', () => {
  // The end of a cue is exclusive. That -1 comes back at the first end also shows that the second
  // cue starts later.
  const [first, second] = [cues[0], cues[1]];
  expect(cueIndexAt(3.99)).toBe(-1);
  expect(cueIndexAt(4)).toBe(0);
  expect(cueIndexAt(first?.end ?? 0)).toBe(-1);
  expect(cueIndexAt(second?.start ?? 0)).toBe(1);
  expect(cueIndexAt(118.84)).toBe(-1);
});

test('the phrases of the recording follow one another without long pauses', () => {
  expect(rawCues).toHaveLength(64);
  expect([rawCues[0]?.start, rawCues.at(-1)?.end]).toEqual([4, 118.84]);
  for (const [index, { start, end }] of rawCues.entries()) {
    // The first phrase has none before it, so its own start stands in and its pause counts as 0.
    const pause = start - (rawCues[index - 1]?.end ?? start);
    expect(pause).toBeGreaterThanOrEqual(0);
    expect(pause).toBeLessThan(0.685);
    expect(end - start).toBeGreaterThan(0.775);
    expect(end - start).toBeLessThan(3.125);
  }
});
