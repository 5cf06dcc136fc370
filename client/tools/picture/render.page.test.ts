/*
 * Runs the export in a real page: first which calculator's table is taken, then a whole picture
 * from the snapshot to the decoded pixels. The calculators are set on the window by hand, and the
 * clean-up after each test takes them and the added elements away again, so that one test's
 * calculator can't answer in the next.
 */
import { afterEach, expect, test } from 'vitest';
import type { CalculatorExportSnapshot } from '../services';
import { render, snapshot } from './render';

afterEach(() => {
  delete window.VarnoCustomCalculator;
  delete window.LumatraBoxCalculator;
  document.body.replaceChildren();
});

const table = (mode: CalculatorExportSnapshot['mode']): CalculatorExportSnapshot => ({
  mode,
  total: '-1.250,50',
  columns: [{ key: 'subtotal', label: '小计', numeric: true }],
  rows: [{ note: '', expression: '', subtotal: '', cells: ['-1.250,50'] }],
});

test('the custom calculator is shown while it is open, the one for boxes otherwise', () => {
  // With neither calculator on the window there is nothing to show, which is an error and not an
  // empty table.
  expect(snapshot).toThrow('没有可以导出的计算表格');
  document.body.innerHTML = '<p id="boxCalculatorChineseTotal">一千</p>';
  let isOpen = true;
  const getExportSnapshot = () => (isOpen ? table('custom') : null);
  window.VarnoCustomCalculator = { calculate: () => expect.fail(), normalizeInput: () => '', getExportSnapshot };
  window.LumatraBoxCalculator = { activate: () => undefined, getExportSnapshot: () => table('multiply') };
  expect(snapshot()).toMatchObject({ mode: 'custom', modeLabel: '自定义', chineseTotal: '一千', total: '-1.250,50' });
  // The custom calculator stays on the window but answers null from now on, so the other one's
  // table has to come through.
  isOpen = false;
  expect(snapshot()).toMatchObject({ mode: 'multiply', modeLabel: '乘法' });
});

test('the picture is painted as it was laid out, and what is taken away is red', async () => {
  const { pages, ...first } = await render(table('add'));
  // The answer is the first page's own fields with the list of pages beside them, so for one page
  // both say the same.
  expect(pages).toEqual([first]);
  expect([first.blob.type, first.width]).toEqual(['image/jpeg', 1200]);
  const picture = await createImageBitmap(first.blob);
  expect([picture.width, picture.height]).toEqual([first.width, first.height]);
  const brush = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
  brush?.drawImage(picture, 0, 0);

  /** Whether a band of the picture has pixels that are clearly red. */
  const hasRed = (top: number): boolean => {
    // At size 32 a row of one line is 48 + 2 * 12 = 72 high: the heading begins at 36 and the
    // first row at 108. Four pixels are left out above and below, which keeps the grid's lines out
    // of the band.
    const { data = [] } = brush?.getImageData(40, top + 4, 1120, 64) ?? {};
    // Red has to exceed green by more than 80. The accent colour does with 184 to 76; the plain
    // text with 58 to 48 doesn't.
    return Array.from({ length: data.length / 4 }, (_, pixel) => pixel * 4).some(
      (at) => (data[at] ?? 0) > (data[at + 1] ?? 0) + 80,
    );
  };
  expect([hasRed(36), hasRed(108)]).toEqual([false, true]);
});
