/*
 * Runs problemOnPhone over a table of forms. Each row lays its changes over one good form and
 * names the field that has to be refused first, or null where the phone may print. The checks stop
 * at the first problem, so the rows fix their order as well as their limits.
 */
import { expect, test } from 'vitest';
import type { LabelLayout } from '../../../contract/label-layout';
import type { PrinterTexts } from '../printers-form/form-checks';
import { type PhoneForm, problemOnPhone } from './form-checks';

/**
 * A 60 × 40 mm label on gapped paper, which passes as it stands: a row fails only through what it
 * changes.
 */
const good: PrinterTexts = {
  ...{ lpWidth: '60', lpHeight: '40', lpMargin: '1', lpGap: '2', lpDpi: '203', lpOrientation: 'portrait' },
  ...{ lpDetection: 'gap', lpNameFont: '12', lpPriceFont: '43', lpSpecFont: '8' },
};
const builtin = { printer: 'builtin' } as const;
const onRoll = { lpDetection: 'continuous' };
/**
 * At 58 × 35 mm it differs from the good form, so rows with it have to change the size or expect
 * lpWidth.
 */
const template = {
  schema: 1,
  paper: { width_mm: 58, height_mm: 35, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm: 58, height_mm: 35 },
  grid: { rows: 1, columns: 1 },
  objects: [],
} satisfies LabelLayout;

// The columns are changed texts, changed form, refused field and a piece of the message. A height
// of 297 is refused for a computer without a template and accepted with one, since the longer
// limit needs both.
test.each<[Partial<PrinterTexts>, Partial<PhoneForm>, string | null, string?]>([
  [{}, {}, null],
  [{ lpWidth: '' }, {}, 'lpWidth', '标签宽度（毫米）应填写 10～210 之间的数值。'],
  [{ lpHeight: '211' }, {}, 'lpHeight'],
  [{ lpHeight: '297' }, { printer: 'computer' }, 'lpHeight'],
  [{ lpHeight: '297' }, { printer: 'computer', layout: template }, null],
  [{ ...onRoll, lpWidth: '40' }, builtin, null],
  [{ ...onRoll, lpWidth: '50' }, builtin, 'lpWidth', '58毫米'],
  [{ ...onRoll, lpWidth: '58' }, builtin, null],
  [{ ...onRoll, lpWidth: '58', lpDpi: '300' }, builtin, 'lpDpi'],
  [{ lpWidth: '58' }, builtin, 'lpPaperTypes'],
  [{ ...onRoll, lpWidth: '58', lpOrientation: 'landscape' }, builtin, 'lpOrientation'],
  [{ lpDetection: '' }, {}, 'lpPaperTypes', '请选择纸张样式'],
  [{}, { protocol: 'UNCONFIGURED' }, 'lpProtocol'],
  [{}, { protocol: 'WINDOWS_GDI', printer: 'computer' }, null],
  [{ lpDpi: '' }, {}, 'lpDpi', '请按打印机说明书选择清晰度'],
  [{ lpDpi: '300' }, {}, null],
  [{ lpDpi: '300' }, { protocol: 'CPCL' }, 'lpDpi', '此打印方式需要选择 203'],
  [{ lpHeight: '10', lpMargin: '5' }, {}, 'lpMargin'],
  [{ lpHeight: '10', lpMargin: '4' }, {}, null],
  [{ lpMargin: '0' }, { layout: template }, 'lpWidth', '58 × 35 mm'],
  [{ lpWidth: '58', lpHeight: '35' }, { layout: template }, 'lpMargin'],
  [{ lpWidth: '35', lpHeight: '58', lpMargin: '0', lpOrientation: 'landscape' }, { layout: template }, null],
  [{ lpOrientation: '' }, {}, 'lpOrientation'],
  [{ lpGap: '0' }, {}, null],
  [{ lpGap: '21', lpDetection: 'black_mark' }, {}, 'lpGap', '背面黑标高度（毫米）'],
  [{ ...onRoll, lpGap: '' }, {}, null],
  [{ lpNameFont: '3' }, {}, 'lpNameFont'],
  [{ lpSpecFont: '72' }, {}, null],
])('a form with %o on %o is wrong at %s', (texts, form, field, message = '') => {
  // The row's form comes last in the spread, so it wins over TSPL, another printer and no
  // template.
  const problem = problemOnPhone({
    ...{ texts: { ...good, ...texts }, protocol: 'TSPL', printer: 'other', layout: null },
    ...form,
  });
  // A row without a message expects text containing '', which any string does, so it checks the
  // field alone.
  expect([problem?.field ?? null, problem?.message ?? '']).toEqual([field, expect.stringContaining(message)]);
});
