/*
 * Tests what `compileForPrint` makes of a layout and which layouts it refuses. The builders give a
 * label of 60 × 40 mm with texts that fit, and each case changes just what it is about. Refusals
 * are matched by a part of the user's message, which shows that the intended check stopped the
 * layout and not another one.
 */
import { expect, test } from 'vitest';
import type { LabelLayout, LabelObject, TextObject } from '../../../contract/label-layout';
import { compileForPrint } from './checks';
import { joinFrames } from './frames';

const text = (change: Partial<TextObject> = {}): TextObject => ({
  ...{ type: 'text', id: 'a', text: 'OFERTA', x_mm: 1, y_mm: 2, width_mm: 20, height_mm: 6 },
  ...change,
});
const layoutOf = (objects: LabelObject[], change: Partial<LabelLayout> = {}): LabelLayout => ({
  schema: 1,
  paper: { width_mm: 60, height_mm: 40, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm: 60, height_mm: 40 },
  grid: { rows: 1, columns: 1 },
  objects,
  ...change,
});

test('the ground and the border of a text come under it as an object of their own, and back again', () => {
  const framed = text({ fill_color: '#000000', border_preset: 'box', color: '#ffffff', rotation: 90 });
  const layout = layoutOf([text({ id: 'b' }), framed]);
  // The text moves in by min(0.8, 20 / 10) = 0.8 mm on both sides: x goes from 1 to 1.8 and the
  // width from 20 to 18.4.
  const compiled = compileForPrint(layout);
  expect(compiled.objects).toMatchObject([
    { id: 'b' },
    { type: 'table', x_mm: 1, width_mm: 20, rotation: 90, fill_color: '#000000', border_preset: 'box' },
    { type: 'text', id: 'a', color: '#ffffff', x_mm: 1.8, width_mm: 18.4 },
  ]);
  // `toMatchObject` lets further properties pass, so a ground left on the text would go unnoticed
  // above.
  expect(compiled.objects[2]).not.toHaveProperty('fill_color');
  // Profiles are compared as texts: every device must come to the same.
  expect(JSON.stringify(compileForPrint(compiled))).toBe(JSON.stringify(compiled));
  // Position and width are taken back from the frame, not calculated, so they return without
  // rounding errors.
  expect(joinFrames(compiled.objects)).toEqual(layout.objects);
  expect(layout.objects[1]).toBe(framed);
});

const a4 = { width_mm: 210, height_mm: 297, margin_mm: 0.5, orientation: 'portrait' } as const;
/**
 * Each of these becomes two objects when compiled: 51 give 102, and 50 give exactly the 100 that
 * are allowed.
 */
const frames = (count: number) =>
  Array.from({ length: count }, (_, id) => text({ id: `${id}`, fill_color: '#000000' }));

// 45 + 20 = 65 mm passes the edge at 60, a margin of 2 × 15 uses up all 30 mm, and 4 × 60 = 240 mm
// is wider than 210.
test.each<[string, LabelLayout, string]>([
  ['51 texts with a ground', layoutOf(frames(51)), '最多 100 个'],
  ['a text beyond the edge', layoutOf([text({ x_mm: 45 })]), '有内容超出标签'],
  ['paper without a size', layoutOf([], { paper: { ...a4, width_mm: Number.NaN } }), '纸张的宽和高'],
  ['a margin without paper', layoutOf([], { paper: { ...a4, width_mm: 30, margin_mm: 15 } }), '纸张边距'],
  ['half a row', layoutOf([], { paper: a4, grid: { rows: 1.5, columns: 1 } }), '行数和列数'],
  ['four labels where three fit', layoutOf([], { paper: a4, grid: { rows: 1, columns: 4 } }), '放不下这么多标签'],
])('%s can’t be printed', (_, layout, message) => {
  expect(() => compileForPrint(layout)).toThrow(message);
});

test('50 texts with a ground are as many as can be printed', () => {
  expect(compileForPrint(layoutOf(frames(50))).objects).toHaveLength(100);
});
