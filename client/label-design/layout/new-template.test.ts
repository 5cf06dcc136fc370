/*
 * Tests how `templateOfPrinter` treats objects that are printed under a condition. One text has
 * none, one is for offers alone and one for everything but offers.
 */
import { expect, test } from 'vitest';
import type { LabelLayout, TextObject } from '../../../contract/label-layout';
import { templateOfPrinter } from './new-template';

const text = (id: string, change: Partial<TextObject> = {}): TextObject => ({
  ...{ type: 'text', id, text: 'OFERTA', x_mm: 1, y_mm: 2, width_mm: 20, height_mm: 6 },
  ...change,
});

test('of a label that differs from product to product, the designer gets what most products show', () => {
  const design_layout: LabelLayout = {
    schema: 1,
    paper: { width_mm: 60, height_mm: 40, margin_mm: 0, orientation: 'portrait' },
    label: { width_mm: 60, height_mm: 40 },
    grid: { rows: 1, columns: 1 },
    objects: [text('always'), text('offer', { only_with: ['offer'] }), text('usual', { only_without: ['offer'] })],
  };
  const current = { width: 60, height: 40, nameFont: 9, priceFont: 20, specFont: 7, design_layout };
  // The layout is given, so `plainLayout` is never called and an empty object will do.
  const template = templateOfPrinter(current, {} as Parameters<typeof templateOfPrinter>[1]);
  // `usual` must also have lost its `only_without`, or it wouldn't equal a plain text.
  expect(template?.design_layout?.objects).toEqual([text('always'), text('usual')]);
});
