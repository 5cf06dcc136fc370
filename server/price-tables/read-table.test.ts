/*
 * Builds price tables in memory, in the formats and encodings that suppliers send, and checks what
 * `readPriceTable` makes of them. One list of 503 rows is written in nine ways and must come back
 * the same each time. The other tests build small files for single rules: old code pages, numbers
 * and dates, merged cells, formulas, shortened codes and the limits of size.
 */
import { type CellObject, utils, type WorkSheet, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { readPriceTable } from './read-table';

/**
 * The accents and the Chinese signs show at once when a file is decoded in the wrong encoding.
 */
const spanish = ['Código', 'Artículo', 'Precio'];
const chinese = ['条码', '商品名称', '零售价'];
/** As a wholesaler sends it: a title, an empty row, headings, five hundred products. */
const list = (headings: string[]): string[][] => [
  ['LISTA DE PRECIOS; JULIO'],
  [],
  headings,
  ...Array.from({ length: 500 }, (_, row) => [
    `${7_790_010_000_000 + row}`,
    `${headings[1]} "A" ${row}`,
    `1.${100 + row},50`,
  ]),
];
/**
 * The title is quoted for its semicolon, or it would fall into two cells. A product's name also
 * has its quotes doubled: "A" is written as ""A"".
 */
const quoted = (cell: string): string => (/["; ,]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
const joined = (rows: string[][], mark: string, end = '\r\n'): string =>
  rows.map((row) => row.map(quoted).join(mark)).join(end) + end;
/**
 * A code is written as ="7790010000000", of which only the digits may come back.
 */
const withCodesAsFormulas = (rows: string[][]): string =>
  rows.map((row) => row.map((cell) => (/^\d+$/.test(cell) ? `="${cell}"` : quoted(cell))).join(';')).join('\n');
const workbook = (sheets: Record<string, WorkSheet>, bookType: 'xlsx' | 'biff8' = 'xlsx'): Buffer =>
  write({ SheetNames: Object.keys(sheets), Sheets: sheets }, { type: 'buffer', bookType });

/**
 * Node's Buffer doesn't write GBK, so the bytes of all signs in the Chinese headings stand here as
 * hex.
 */
const gbk = {
  条: 'ccf5',
  码: 'c2eb',
  商: 'c9cc',
  品: 'c6b7',
  名: 'c3fb',
  称: 'b3c6',
  零: 'c1e3',
  售: 'cadb',
  价: 'bcdb',
};
/**
 * Signs that aren't listed are plain ASCII here, which has the same bytes in GBK as in UTF-8. The
 * `s` flag lets the dot match line ends too; left as they are, they would cut the hex short.
 */
const inGbk = (text: string): Buffer =>
  Buffer.from(
    text.replace(/./gs, (sign) => gbk[sign as keyof typeof gbk] ?? Buffer.from(sign).toString('hex')),
    'hex',
  );

test.each<[string, string[], (rows: string[][]) => Buffer]>([
  ['an XLSX', chinese, (rows) => workbook({ Lista: utils.aoa_to_sheet(rows) })],
  ['an XLS', chinese, (rows) => workbook({ Lista: utils.aoa_to_sheet(rows) }, 'biff8')],
  ['a web page that is called XLS', spanish, (rows) => Buffer.from(utils.sheet_to_html(utils.aoa_to_sheet(rows)))],
  ['a CSV in UTF-8', chinese, (rows) => Buffer.from(joined(rows, ','))],
  ['a CSV that names its mark', spanish, (rows) => Buffer.from(`\ufeffsep=;\r\n${joined(rows, ';')}`)],
  ['Excel’s Unicode text', chinese, (rows) => Buffer.from(`\ufeff${joined(rows, '\t', '\n')}`, 'utf16le')],
  ['an Argentine CSV', spanish, (rows) => Buffer.from(joined(rows, ';'), 'latin1')],
  ['a CSV that keeps its codes whole', spanish, (rows) => Buffer.from(withCodesAsFormulas(rows))],
  ['a Chinese CSV', chinese, (rows) => inGbk(joined(rows, ','))],
])('%s is read to its last letter', (_kind, headings, fileOf) => {
  const rows = list(headings);
  const table = readPriceTable(fileOf(rows), 0);
  // A title, an empty row, the headings and 500 products make 503: the empty row counts. No cell
  // is numeric, as prices and codes were written as text.
  expect(table).toMatchObject({ row_count: 503, warnings: [], numeric_cells: [] });
  expect(table.rows).toEqual(rows);
});

test('an XLS of a Chinese program from before Unicode is read in its own signs', () => {
  const sheet = { SheetNames: ['A'], Sheets: { A: utils.aoa_to_sheet([['__ 500g']]) } };
  const file: Buffer = write(sheet, { type: 'buffer', bookType: 'biff5' });
  // Finds the record that names the code page by its type and length, two bytes each, and skips
  // these 4 bytes to its value. 936 is the Chinese one.
  const codePage = file.indexOf(Buffer.from([0x42, 0, 2, 0])) + 4;
  file.writeUInt16LE(936, codePage);
  // The two underscores kept room for the two bytes of this sign, so no length in the file
  // changes.
  file.write(gbk.品, file.indexOf('__ 500g'), 'hex');
  expect(readPriceTable(file, 0).rows).toEqual([['品 500g']]);
});

test('numbers come with all their digits, dates and codes as people see them', () => {
  const cell = (v: number, z = 'General'): CellObject => ({ t: 'n', v, z });
  const row = [
    cell(7_790_010_000_000),
    cell(1250 / 1.21),
    cell(12_345_678_905, '0000000000000'),
    cell(46031, 'd/m/yy'),
    'x',
  ];
  const table = readPriceTable(workbook({ Lista: utils.aoa_to_sheet([row]) }), 0);
  // 1250 / 1.21 is 1033.05785…, rounded to four decimals. The third cell has 11 digits and a
  // format of 13 zeros, so two zeros go before it. Day 46031 is a date and therefore not among the
  // numeric cells.
  expect(table.rows).toEqual([['7790010000000', '1033.0579', '0012345678905', '09/01/2026', 'x']]);
  const numbers = [0, 1, 2].map((column) => [0, column]);
  expect(table.numeric_cells).toEqual(numbers);
});

test('a cell over several rows stands in each, and a formula has the result that the file has', () => {
  const sheet = utils.aoa_to_sheet([['OFERTAS', ''], ['1', 'ACEITE'], ['2'], ['3']]);
  sheet['!merges'] = ['A1:B1', 'B2:B3'].map((range) => utils.decode_range(range));
  // The stored 99 isn't what the formula gives, so a reader that reckoned for itself would be
  // found out. C3 has no result at all: it stays empty and causes the warning.
  sheet.C2 = { t: 'n', f: 'SUM(1,1)', v: 99 };
  sheet.C3 = { t: 'n', f: 'SUM(1,1)' };
  // The range has to take in column C, or the cells added there wouldn't be written.
  sheet['!ref'] = 'A1:C4';
  const { rows, warnings } = readPriceTable(workbook({ Otra: utils.aoa_to_sheet([['x']]), Lista: sheet }), 1);
  expect(rows).toEqual([['OFERTAS'], ['1', 'ACEITE', '99'], ['2', 'ACEITE'], ['3']]);
  expect(warnings).toEqual([expect.stringContaining('1 个公式')]);
});

test('codes that a CSV has lost are pointed out', () => {
  const { warnings } = readPriceTable(Buffer.from('7,79001E+12;YERBA\r\n7790010000000;YERBA\r\n'), 0);
  expect(warnings).toEqual([expect.stringContaining('1 个条码')]);
});

test('a table of more rows or columns than anybody imports is refused in words', () => {
  // One more than the 20,000 rows allowed, and 202 cells in a row where 200 are.
  for (const text of ['1;2\n'.repeat(20_001), '1;'.repeat(201).concat('1')])
    expect(() => readPriceTable(Buffer.from(text), 0)).toThrow(/表格超过/);
});
