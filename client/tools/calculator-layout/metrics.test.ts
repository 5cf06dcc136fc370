/*
 * Checks the pure arithmetic behind the calculator's layout with plain numbers, so no page is
 * drawn. The expected values follow from the constants in metrics.ts: two digits of spare width in
 * a number column, and 16 pixels clear above and 36 below a field on the screen. Changing one of
 * these moves the numbers here.
 */
import { expect, test } from 'vitest';
import {
  boxCalculatorDecimalAlignmentMetrics,
  boxCalculatorInputWidthCh,
  boxCalculatorKeyboardScrollDelta,
  boxCalculatorNoteWidthCh,
} from './metrics';
import { shareWidth } from './shares';

test('the commas of a column stand one under another, also while one of its numbers is typed', () => {
  const pads = (texts: string[], edited?: number) => {
    const editing = texts.map((_, index) => index === edited);
    const { widthCh, items } = boxCalculatorDecimalAlignmentMetrics(texts, true, editing);
    return [widthCh, ...items.map(({ leftPad, rightPad }) => [leftPad, rightPad])];
  };
  // The longest whole part, 1.234, has 5 characters; with the comma, 2 decimals and 2 spare that
  // makes 10.
  expect(pads(['1.234,50', '12,00', '0,25'])).toEqual([10, [0, 0], [3, 0], [4, 0]]);
  // The bare 12 gets 3 on the right: 2 for the decimals and 1 for the comma it lacks.
  expect(pads(['1.234,50', '12', '0,25'], 1)).toEqual([10, [0, 0], [3, 3], [4, 0]]);
  // A point is the decimal mark only of what is being typed.
  expect(pads(['1.234', '12.5'], 1)).toEqual([9, [0, 2], [3, 0]]);
  expect(pads(['1.234', '12'])).toEqual([7, [0, 0], [3, 0]]);
});

test.each([
  ['茶叶红糖', 10],
  ['茶叶红糖大米面粉酱油', 22],
  ['Yerba mate', 12],
])('the note %s is %s digits wide', (note, width) => {
  expect(boxCalculatorNoteWidthCh(note)).toBe(width);
});

test('a long number widens its field', () => {
  expect([boxCalculatorInputWidthCh('123456', 'box'), boxCalculatorInputWidthCh('123456', 'multiply')]).toEqual([7, 7]);
  expect(boxCalculatorInputWidthCh('', 'box')).toBe(4.2);
});

test.each([
  [{ top: 470, bottom: 514 }, { height: 500, offsetTop: 0 }, 50],
  [{ top: 6, bottom: 50 }, { height: 500, offsetTop: 0 }, -10],
  [{ top: 100, bottom: 144 }, { height: 500, offsetTop: 0 }, 0],
  [{ top: 100, bottom: 144 }, { height: 500, offsetTop: 120 }, -36],
  [{ top: 770, bottom: 814 }, null, 50],
])('a field at %j under a screen of %j scrolls by %s', (field, viewport, delta) => {
  // With 500 visible the lower limit is 464, so a bottom edge at 514 scrolls by 50.
  expect(boxCalculatorKeyboardScrollDelta(field, viewport, 800)).toBe(delta);
});

test('columns share the room, but for one that needs more', () => {
  expect(shareWidth(600, [100, 100, 300])).toEqual([150, 150, 300]);
  // 300 exceeds 200 and is set aside; then 190 exceeds the new share of 150, which leaves 110.
  expect(shareWidth(600, [190, 100, 300])).toEqual([190, 110, 300]);
  expect(shareWidth(600, [50, 60, 70])).toEqual([200, 200, 200]);
});
