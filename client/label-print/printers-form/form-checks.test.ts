/*
 * Runs the checks of the printer form on texts as they would stand in its fields. One valid form
 * is the base; a table changes a field or two of it and names the field and a part of the message
 * that should come back. A last test looks at the paper made from the texts.
 */
import { expect, test } from 'vitest';
import { type PrinterTexts, paperIn, problemIn } from './form-checks';

const texts = (changes: Partial<PrinterTexts> = {}): PrinterTexts => ({
  ...{ lpWidth: '60', lpHeight: '40', lpMargin: '1,5', lpGap: '2', lpDpi: '203', lpOrientation: 'portrait' },
  ...{ lpDetection: 'gap', lpNameFont: '12', lpPriceFont: '43', lpSpecFont: '8', ...changes },
});

// Two rows sit on either side of the margin limit: with a height of 10, a margin of 5 takes 2 × 5
// = 10 and is refused, while 4 takes 8 and passes.
test.each([
  [{}, null, ''],
  [{ lpPriceFont: '' }, 'lpPriceFont', '请填写完整纸张尺寸和字号'],
  [{ lpGap: '' }, 'lpGap', '请填写完整纸张尺寸和字号'],
  [{ lpGap: '', lpDetection: 'continuous' }, null, ''],
  [{ lpWidth: '9' }, 'lpWidth', '标签宽度（毫米）应填写 10～210 之间的数值。'],
  [{ lpHeight: '211' }, 'lpHeight', '10～210'],
  [{ lpWidth: 'ancho' }, 'lpWidth', '标签宽度'],
  [{ lpHeight: '10', lpMargin: '5' }, 'lpMargin', '边距太大'],
  [{ lpHeight: '10', lpMargin: '4' }, null, ''],
  [{ lpGap: '21', lpDetection: 'black_mark' }, 'lpGap', '背面黑标高度（毫米）'],
  [{ lpNameFont: '3' }, 'lpNameFont', '4～72'],
  [{ lpSpecFont: '73' }, 'lpSpecFont', '4～72'],
] as const)('a form with %o is wrong at %s', (changes, field, message) => {
  const problem = problemIn(texts(changes), 210);
  expect([problem?.field ?? null, problem?.message ?? '']).toEqual([field, expect.stringContaining(message)]);
});

test('a roll without gaps is sent without one', () => {
  expect(paperIn(texts())).toMatchObject({ margin_mm: 1.5, detection: 'gap', gap_mm: 2 });
  expect(paperIn(texts({ lpDetection: 'continuous' }))).not.toHaveProperty('gap_mm');
});
