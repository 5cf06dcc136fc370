/*
 * Lays out pictures of calculator tables and checks the plan of each page: where texts and boxes
 * stand, how large the letters are, and what is repeated from page to page. Letter widths come
 * from a simple rule instead of a real font, so positions can be reckoned by hand. The helpers
 * build tables whose texts tell their own row and column, which lets a test find any cell again by
 * its text.
 */
import { expect, test } from 'vitest';
import type { CalculatorExportColumn } from '../services';
import { layOutPages, type PictureContent } from './pages';
import type { Letters, PagePlan, PlacedText } from './paper';

/** Chinese letters are as wide as they are high, all others half as wide. */
const letters: Letters = {
  // "饼干1" at size 32 is 32 + 32 + 16 = 80 wide.
  width: (text, size) => [...text].reduce((width, letter) => width + (letter > '\u2e80' ? size : size / 2), 0),
  // Above and below add up to the size; isOnPage counts on the same 0.8 to get from the baseline
  // to the top.
  reach: (size) => ({ above: 0.8 * size, below: 0.2 * size }),
};
const time = '2026-05-07 14:05:09';
const layOut = (content: PictureContent): PagePlan[] => layOutPages(content, time, letters);
const textsOf = (page: PagePlan | undefined): string[] => (page?.texts ?? []).map(({ text }) => text);

const column = (key: string, label: string, numeric = true): CalculatorExportColumn => ({ key, label, numeric });

/** A cell of column 3 in row 12 reads "12003,50". */
const figure = (row: number, operation: number): string => `${row}00${operation},50`;

/**
 * Columns are the note, the base, the operations and the subtotal; with the defaults no two of
 * these cells in a table share a text.
 */
function customTable(rowCount: number, operationCount: number, note = '饼干'): PictureContent {
  const operations = Array.from({ length: operationCount }, (_, index) => index + 1);
  return {
    mode: 'custom',
    total: '1.234.567,89',
    chineseTotal: '一百二十三万四千五百六十七点八九',
    rounding: '取整方式：每行小计不取整',
    columns: [
      column('note', '备注', false),
      column('base', '数值'),
      ...operations.map((operation) => column(`operation-${operation}`, `× 乘${operation}`)),
      column('subtotal', '小计'),
    ],
    rows: Array.from({ length: rowCount }, (_, index) => {
      const row = index + 1;
      // Must follow the order of `columns`, as the cells carry no keys.
      const cells = [`${note}${row}`, `b${row}`, ...operations.map((operation) => figure(row, operation)), `s${row}`];
      return { rowNumber: row, note: '', expression: '', subtotal: '', cells };
    }),
  };
}

const boxTable = (rows: PictureContent['rows'], more: Partial<PictureContent> = {}): PictureContent => ({
  mode: 'box',
  total: '0',
  rows,
  ...more,
});

const isOnPage = ({ text, x, y, size, align, stands }: PlacedText, page: PagePlan): boolean => {
  const width = letters.width(text, size);
  // x is the left edge, the middle or the right edge of the text, depending on its alignment.
  const left = { left: x, center: x - width / 2, right: x - width }[align];
  // Texts that stand "on" y have their baseline there; for the others y is taken as the top.
  const top = stands === 'on' ? y - 0.8 * size : y;
  // The margin is 36 on all sides and the content 1128 wide, which ends at 1164; the half more
  // leaves room for inexact sums.
  return left >= 36 && left + width <= 1164.5 && top >= 36 && top + size <= page.height - 36;
};

test('two hundred rows with ten operations: every figure stands whole in a cell, and row and column are on a page', () => {
  const pages = layOut(customTable(200, 10));
  // All texts by column group. Pages of one group show the same columns for different rows, so
  // their texts are gathered in one set.
  const groups = new Map<number, Set<string>>();
  for (const page of pages) {
    const known = groups.get(page.group) ?? new Set();
    groups.set(page.group, known);
    for (const text of page.texts) known.add(text.text);
    expect(page.texts.filter((text) => !isOnPage(text, page))).toEqual([]);
    // Right-aligned texts on a baseline are the ones held against the boxes.
    for (const text of page.texts.filter(({ stands, align }) => stands === 'on' && align === 'right')) {
      const left = text.x - letters.width(text.text, text.size);
      // One single box has to span the text from its left to its right edge, so a figure that runs
      // over into the next cell fails.
      const cell = page.boxes.find((box) => box.left <= left && box.left + box.width >= text.x && box.top < text.y);
      expect(cell, text.text).toBeDefined();
    }
  }
  // Three of the ten operations beside what is on every page
  expect(groups.size).toBe(4);
  for (let row = 1; row <= 200; row += 1) {
    for (let operation = 1; operation <= 10; operation += 1) {
      // Operations 1 to 3 are in group 0, 4 to 6 in group 1, and the tenth is alone in group 3.
      const group = Math.floor((operation - 1) / 3);
      expect(groups.get(group)?.has(figure(row, operation))).toBe(true);
    }
    // Row number, note, base and subtotal come back in each group, so every page can be read by
    // itself.
    for (const texts of groups.values()) {
      for (const text of [`${row}`, `饼干${row}`, `b${row}`, `s${row}`]) expect(texts.has(text), text).toBe(true);
    }
  }
});

test('pages are numbered and dated, and only the last one has the sum and ends below it', () => {
  const pages = layOut(customTable(60, 5));
  // All pages but the last are 2133 high; slice(1) only supplies a list of the right length.
  expect(pages.map(({ height }) => height).slice(0, -1)).toEqual(pages.slice(1).map(() => 2133));
  expect(pages.at(-1)?.height).toBeLessThan(2133);
  pages.forEach((page, index) => {
    const texts = textsOf(page);
    const isLast = index === pages.length - 1;
    expect(texts).toContain(`${index + 1}-${pages.length}`);
    // Five operations at three to a group make two groups.
    expect(texts).toContain(`第 ${page.group + 1} 组列，共 2 组`);
    expect(texts.filter((text) => text === time)).toHaveLength(1);
    expect(texts.includes('1.234.567,89')).toBe(isLast);
    expect(texts.includes('取整方式：每行小计不取整')).toBe(isLast);
  });
});

test('a small table is one short page as wide as the paper, without a number', () => {
  const [page, ...others] = layOut(customTable(2, 3));
  expect(others).toEqual([]);
  expect(textsOf(page)).not.toContain('1-1');
  const boxes = page?.boxes ?? [];
  // Boxes with the same top form one row: it starts at the margin, and its widths add up to 1128
  // with no gap or overlap in the sum.
  for (const top of new Set(boxes.map((box) => box.top))) {
    const row = boxes.filter((box) => box.top === top);
    expect([row[0]?.left, row.reduce((width, box) => width + box.width, 0)]).toEqual([36, 1128]);
  }
  // heading and two rows, gap, sum with two lines of words and rounding, margin
  expect(page?.height).toBe(36 + 3 * 72 + 24 + 96 + 2 * 48 + 36);
});

test('wide figures make all letters smaller, and a long sum only its own', () => {
  const sizeOf = (content: PictureContent, wanted: string): number | undefined =>
    layOut(content)[0]?.texts.find(({ text }) => text === wanted)?.size;
  const wide = '9'.repeat(40);
  const columns = [column('boxes', '箱数'), column('subtotal', '小计')];
  const table = (cell: string, total: string): PictureContent =>
    boxTable([{ note: '', expression: '', subtotal: '', cells: [cell, cell] }], { columns, total });
  // Forty digits at size 24 are 480 wide, and both columns hold them.
  expect(sizeOf(table(wide, '1'), wide)).toBe(24);
  // The sum is twice as long here, yet the cells keep their size of 32; only the sum shrinks, to
  // 25, where its 80 digits take 1000.
  expect(sizeOf(table('2', wide + wide), '2')).toBe(32);
  expect(sizeOf(table('2', wide + wide), wide + wide)).toBe(25);
});

test('a long note ends in dots on one line, and what is taken away has a colour of its own', () => {
  // The line break in the note has to become a space, and both the wide and the plain minus mark
  // what is taken away.
  const cells = [`巧克力\n${'很长的备注'.repeat(20)}`, '－5', '-3'];
  const columns = [column('note', '备注', false), column('base', '-数值'), column('subtotal', '小计')];
  const [page] = layOut(boxTable([{ note: '', expression: '', subtotal: '', cells }], { columns }));
  expect(textsOf(page).find((text) => text.startsWith('巧克力'))).toMatch(/^巧克力 很长.*\.\.\.$/);
  const accented = page?.texts.filter(({ ink, stands }) => ink === 'accent' && stands === 'on');
  // The heading "-数值" also begins with a minus but must not be among them.
  expect(accented?.map(({ text }) => text)).toEqual(['－5', '-3']);
});

test('a table without columns is written out, and a row higher than a page goes on at the next', () => {
  // Three thousand wide letters, far more than one page holds.
  const expression = '１２３４５６７８９＋'.repeat(300);
  const pages = layOut(boxTable([{ rowNumber: 7, note: '', expression, subtotal: '99' }]));
  expect(pages.length).toBeGreaterThan(1);
  expect(textsOf(pages[0])).toEqual(expect.arrayContaining(['序号', '算式', '小计', '7', '99']));
  // The headings come again on the next page, and the row number is marked as continued.
  expect(textsOf(pages[1])).toEqual(expect.arrayContaining(['序号', '算式', '小计', '7续']));
  const written = pages.flatMap(({ texts }) =>
    texts.filter(({ align, stands }) => align === 'left' && stands === 'on'),
  );
  // The pieces joined in page order must give the whole expression: nothing lost at a page break
  // and nothing written twice.
  expect(written.map(({ text }) => text).join('')).toBe(expression);
});

test('an empty table says so beside the sum', () => {
  const [page] = layOut({ ...customTable(0, 1), total: '' });
  // An empty total is shown as "0", and the notice stands at the same height at the left margin.
  const total = page?.texts.find(({ text }) => text === '0');
  expect(page?.texts.find(({ text }) => text === '还没有填写内容')).toMatchObject({ x: 36, y: total?.y });
});

test.each([
  ['a summary', { chineseTotal: '亿'.repeat(700) }, '汇总内容太长'],
  ['a heading', { columns: [column('text', '列名'.repeat(700), false)] }, '表头太高'],
])('%s that would fill the page is refused', (_, more, message) => {
  // Neither the summary nor the heading can go on at another page, so the layout throws instead of
  // cutting them off.
  expect(() => layOut({ ...customTable(1, 1), ...more })).toThrow(message);
});
