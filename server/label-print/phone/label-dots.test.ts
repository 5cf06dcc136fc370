/*
 * Packs a small asymmetric drawing into a picture and expects the same dots back, upright or
 * turned to the left. The lone dot in a corner shows a wrong direction or a mirrored result.
 */
import { expect, test } from 'vitest';
import { pictureOf } from '../drawing/dot-picture';
import { labelPaper } from '../printing-under-test';
import { labelDots } from './label-dots';

/** "#" is ink; rows end with a whole byte. */
const bytesOf = (rows: readonly string[]): Uint8Array<ArrayBuffer> =>
  new Uint8Array(
    rows
      .flatMap((row) => row.padEnd(Math.ceil(row.length / 8) * 8, '.').match(/.{8}/g) ?? [])
      .map((dots) => Number.parseInt(dots.replaceAll('.', '1').replaceAll('#', '0'), 2)),
  );
/**
 * Ten dots take two bytes a row, so the last six bits are padding and stay white: the first row is
 * 0x3f 0xff.
 */
const flag = ['##........', '#.........', '#........#'];

test.each<[typeof labelPaper.orientation, string[]]>([
  ['portrait', flag],
  ['landscape', ['..#', '...', '...', '...', '...', '...', '...', '...', '#..', '###']],
])('a phone’s printer gets a label on %s paper as its head burns it', async (orientation, rows) => {
  const png = pictureOf({ width: 10, height: 3, bits: bytesOf(flag) }, 203);
  expect(await labelDots(png, { ...labelPaper, orientation })).toEqual({
    width: rows[0]?.length,
    height: rows.length,
    white_bits_base64: Buffer.from(bytesOf(rows)).toString('base64'),
  });
});
