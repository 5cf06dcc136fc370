/*
 * These tests run in a browser, against what publishLabelDrawing puts on window: the raster for a
 * phone's printer and the canvas for the screen. One compares the page's bits with those that a
 * server command draws; the others settle sizes in dots, what counts as ink, the messages of
 * refusals, which templates are supported and how a missing font is asked for again. Labels with
 * texts need their fonts first, so prepare or loadFonts comes before the drawing. The template
 * helper wraps the given objects in a layout of one label.
 */
import { beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import type { LabelLayout, LabelObject, LabelTemplate } from '../../../contract/label-layout';
import type { FieldTexts } from '../drawing/field-texts';
import { publishLabelDrawing } from './publish';
import type { ImmediateLabel } from './services';

declare module 'vitest/browser' {
  interface BrowserCommands {
    /** What the server prints, as Base64. */
    drawLabelOnServer(layout: LabelLayout, texts: FieldTexts): Promise<string>;
  }
}

/**
 * The barcode is a valid EAN-13: 29 + 3 × 22 = 95, so 5 brings the sum to 100. A later case ends
 * it in 6 to break it.
 */
const yerba = {
  product: {
    barcode: '7793017017545',
    name: '马黛茶 YERBA MATE Ñandú',
    retail_price: 1234.5,
    specification: 500,
    unit: 'g',
    updated_at: '2026-03-07T10:15:00-03:00',
  },
};

/**
 * It spans 1 to 57 mm across and 1 to 9 mm down, inside the label of 58 × 35 mm. Objects spread it
 * first and then override single sides.
 */
const box = { x_mm: 1, y_mm: 1, width_mm: 56, height_mm: 8 };
const price: LabelObject = { type: 'field', id: 'price', field: 'final_price', ...box, font_size_pt: 20, bold: true };

/**
 * The change is spread last and replaces whole parts: a given label or grid takes the place of the
 * usual one and isn't merged with it.
 */
const template = (objects: LabelObject[], change: Partial<LabelLayout> = {}): LabelTemplate => ({
  id: 't',
  name: '',
  width: 58,
  height: 35,
  margin: 0,
  nameFont: 9,
  priceFont: 20,
  specFont: 7,
  design_layout: {
    schema: 1,
    paper: { width_mm: 58, height_mm: 35, margin_mm: 0, orientation: 'portrait' },
    label: { width_mm: 58, height_mm: 35 },
    grid: { rows: 1, columns: 1 },
    objects,
    ...change,
  },
});

let labels: ImmediateLabel;
beforeAll(() => {
  publishLabelDrawing();
  if (!window.VarnoImmediateLabel) throw new Error('Nothing was published.');
  labels = window.VarnoImmediateLabel;
});

test('a page draws the same dots as the server', async () => {
  const everything = template([
    { type: 'field', id: 'name', field: 'product_name', ...box, word_wrap: true, italic: true, underline: true },
    { ...price, id: 'oswald', y_mm: 9, font_family: 'oswald', align: 'center' },
    { type: 'text', id: 'turned', text: '特价 OFERTA', ...box, x_mm: 36, width_mm: 21, y_mm: 20, rotation: 30 },
    { type: 'barcode', id: 'code', ...box, y_mm: 20, width_mm: 34, height_mm: 14 },
    { type: 'rect', id: 'frame', ...box, height_mm: 33, stroke_mm: 0.3 },
    { type: 'line', id: 'line', ...box, y_mm: 10, stroke_mm: 0.5 },
  ]);
  await labels.prepare(everything);
  const { white_bits_base64, fields } = await labels.render(everything, yerba);
  // The server gets the texts as render returned them, so a difference points to the drawing and
  // not to how a price or date was put into words.
  expect(white_bits_base64).toBe(await commands.drawLabelOnServer(everything.design_layout as LabelLayout, fields));
});

const bitsOf = (base64: string): Uint8Array => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));

// At 203 dpi a millimetre has 203 / 25.4 ≈ 7.992 dots, and the sum is rounded: 58 mm is 463.5, so
// 464, and 100 mm is 799.2, so 799. Rows fill whole bytes: 464 / 8 = 58, while 799 dots need 100.
test.each([
  [58, 35, 464, 280, 58],
  // 799 dots: the last of 100 bytes has one left over, which is white
  [100, 30, 799, 240, 100],
])('a label of %d × %d mm is %d × %d dots', async (width_mm, height_mm, width, height, bytesInRow) => {
  const black = template([{ type: 'rect', id: 'all', x_mm: 0, y_mm: 0, width_mm, height_mm, stroke_mm: 20 }], {
    label: { width_mm, height_mm },
  });
  // No prepare is needed here, for a rectangle has no font.
  const raster = await labels.render(black, yerba);
  expect(raster).toMatchObject({ width, height, dpi: 203, layout_ink: { all: [0, 0, width, height] } });
  const bits = bitsOf(raster.white_bits_base64);
  expect(bits).toHaveLength(bytesInRow * height);
  // This is the last byte of the first row. With 464 dots its eight bits are all black, so 0. With
  // 799 = 99 × 8 + 7 seven bits are black and the lowest is the spare one, so 1.
  expect(bits[bytesInRow - 1]).toBe(width % 8 ? 1 : 0);
});

test('what is lighter than a middling grey isn’t printed', async () => {
  const inkOf = async (color: string): Promise<unknown> =>
    (await labels.render(template([{ ...price, color }]), yerba)).layout_ink.price;
  // One prepare serves all the colours, since a colour changes nothing about the font. Red must
  // leave the same ink as black, yellow none at all, which shows as null.
  await labels.prepare(template([price]));
  expect(await inkOf('#ff0000')).toEqual(await inkOf('#000000'));
  expect(await inkOf('#ffff00')).toBeNull();
});

const code: LabelObject = { type: 'barcode', id: 'code', x_mm: 0, y_mm: 0, width_mm: 40, height_mm: 10 };

// Two rows hang on sums: y 30 + height 8 = 38 mm lies beyond the label's 35, and a box from 0 to 4
// mm ends before the printer's reach begins at 5 mm.
test.each<[string, LabelObject[], string]>([
  [
    'a price that needs two lines',
    [{ ...price, width_mm: 8, word_wrap: true, max_lines: 2, auto_fit: true }],
    '文字放不下：final_price',
  ],
  ['a barcode in a narrow box', [{ ...code, width_mm: 28 }], '条码放不下'],
  ['a barcode with low bars', [{ ...code, height_mm: 4 }], '条码放不下'],
  ['a wrong check digit', [{ ...code, text: '7793017017546' }], '条码格式或校验位无效'],
  ['an object beyond the edge', [{ ...price, y_mm: 30 }], '内容超出标签范围'],
  ['a text beside what the printer reaches', [{ ...price, x_mm: 0, width_mm: 4 }], '超出打印机可打印宽度：final_price'],
  ['a field that the product doesn’t have', [{ ...price, field: 'shelf' }], '商品缺少价签字段：shelf'],
])('%s is refused, not squeezed', async (_case, objects, message) => {
  const refused = template(objects);
  // This has to succeed in each case: the template is of a supported kind, and only render finds
  // that its contents don't fit.
  await labels.prepare(refused);
  // A string given to toThrow need only be part of the message, so the cases name just the
  // beginning or the telling words.
  await expect(labels.render(refused, yerba, {}, '', { left_mm: 5, right_mm: 53 })).rejects.toThrow(message);
});

test('a text that may shrink is as large as its box allows, and keeps to what the printer reaches', async () => {
  const small = template([{ ...price, width_mm: 20, auto_fit: true }]);
  await labels.prepare(small);
  const { layout_ink } = await labels.render(small, yerba, {}, '', { left_mm: 5, right_mm: 53 });
  // The zeros stand in for missing ink, so a label without a price fails the next line instead of
  // passing unseen.
  const [left = 0, , right = 0] = layout_ink.price ?? [];
  expect(left).toBeGreaterThanOrEqual(Math.round(5 * 7.99));
  // The box ends at 21 mm and the printer begins at 5, which leaves 16 mm or about 128 dots. More
  // than 120 of them must be used, so a text shrunk too far fails as well.
  expect(right).toBeGreaterThan(left + 120);
  expect(right).toBeLessThanOrEqual(Math.round(21 * 7.99));
});

// The 101 objects are each fine alone, so it is their number that is refused. The casts let in
// objects that the types don't allow but a kept template may hold.
test.each<[string, LabelTemplate, boolean]>([
  ['one label', template([price, code]), true],
  ['two labels in a row', template([price], { grid: { rows: 1, columns: 2 } }), false],
  ['101 objects', template(Array.from({ length: 101 }, () => price)), false],
  ['a picture', template([{ ...price, type: 'image' } as unknown as LabelObject]), false],
  ['the product’s photo', template([{ ...price, type: 'photo' } as LabelObject]), false],
  ['what only offers have', template([{ ...price, only_with: ['offer'] }]), false],
  ['a frame', template([{ ...price, border_preset: 'box' } as LabelObject]), false],
  ['spaced letters', template([{ ...price, letter_spacing_mm: 1 } as LabelObject]), false],
  ['no layout', { ...template([]), design_layout: undefined }, false],
])('whether a phone prints it alone: %s', async (_case, asked, isSupported) => {
  // All three must agree: what supports denies, prepare answers with false and render rejects, so
  // no caller gets half a label.
  expect(labels.supports(asked)).toBe(isSupported);
  expect(await labels.prepare(asked)).toBe(isSupported);
  if (!isSupported) await expect(labels.render(asked, yerba)).rejects.toThrow('不支持');
});

test('a font that didn’t load is asked for again', async () => {
  const strange = template([{ ...price, font_family: 'nowhere' }]);
  const asked = (): number => performance.getEntriesByName(`${location.origin}/print-fonts/nowhere.woff2`).length;
  await expect(labels.prepare(strange)).rejects.toThrow('打印字体没有载入：nowhere');
  await expect(labels.prepare(strange)).rejects.toThrow('打印字体没有载入：nowhere');
  // A failure has to leave both the map of prepared layouts and the map of fonts. If either kept
  // its rejected promise, the second call would fail without a request and the count would be 1.
  expect(asked()).toBe(2);
});

test('on the screen a label shows what it can, and says of the rest why not', async () => {
  // At 10 mm the barcode has about 80 dots, fewer than the 95 modules of an EAN-13, so it can't be
  // drawn at one dot each.
  const layout = template([price, { ...code, y_mm: 10, width_mm: 10 }]).design_layout as LabelLayout;
  await window.VarnoLabelDrawing?.loadFonts(layout);
  const drawn = window.VarnoLabelDrawing?.draw(layout, labels.fields(yerba));
  expect(drawn?.canvas.width).toBe(464);
  // These 80 rows are the top 10 mm. The price lies in them and the barcode would begin below, so
  // the dark values come from the price.
  const shown = drawn?.canvas.getContext('2d')?.getImageData(0, 0, 464, 80).data ?? [];
  expect(shown.some((value) => value < 100)).toBe(true);
  expect([...(drawn?.problems ?? [])]).toEqual([['code', '条码放不下，请加大条码或标签']]);
});
