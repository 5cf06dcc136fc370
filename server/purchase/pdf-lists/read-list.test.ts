/*
 * Prints lists with a real browser, reads them back through readList and compares what was found
 * with what was printed. The long lists are generated, and their expected values come from the
 * same data by a separate parsing of the amounts. One printer serves all tests: it starts before
 * the first and closes after the last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ListItem } from './page-rows';
import { openPrinter, type PrintedItem } from './print-list-under-test';
import { type ReadList, readList } from './read-list';

let printer: Awaited<ReturnType<typeof openPrinter>>;
beforeAll(async () => {
  printer = await openPrinter();
});
afterAll(() => printer.close());

/**
 * The copy turns the printer's Buffer into a plain Uint8Array with memory of its own. Progress is
 * ignored.
 */
const read = (file: Uint8Array): Promise<ReadList> => readList(new Uint8Array(file), () => {});

/**
 * Names that are easily misread: one starts with a digit, one holds a decimal number, one is long
 * enough to break over lines in a narrow column.
 */
const names = [
  'YERBA MATE PLAYA X 500 G',
  'GALLETITAS SURTIDAS DE CHOCOLATE Y VAINILLA, PACK FAMILIAR DE EDICION LIMITADA X 1200 G CON LATA DE REGALO',
  '7UP 2,25 L',
  'FOSFOROS X 12',
];
/**
 * The first is 10001 with 1 unit, since 0 turns to 1, at $ 1.100,50 and formerly $ 9.100,00. The
 * group after the point runs from 100 to 899, so it needs no leading zeros.
 */
const items = (count: number): PrintedItem[] =>
  Array.from({ length: count }, (_, index) => ({
    code: `${10_001 + index}`,
    name: names[index % names.length] ?? '',
    units: index % 24 || 1,
    price: `$ ${(index % 5) + 1}.${100 + (index % 800)},50`,
    ...(index % 3 === 0 && { former: `$ 9.${100 + (index % 800)},00` }),
  }));
/**
 * '$ 1.100,50' loses sign, space and point and becomes 1100.5.
 */
const amount = (text: string): number => Number(text.replace(/[$. ]/g, '').replace(',', '.'));
const expected = (printed: readonly PrintedItem[]) =>
  printed.map(({ code, units, price, former }) => [code, units, amount(price), former ? amount(former) : null]);
/**
 * Sorting makes the comparison independent of the order in which columns were read; it needs
 * numeric codes.
 */
const byCode = (found: readonly ListItem[]) =>
  found
    .toSorted((one, other) => Number(one.code) - Number(other.code))
    .map(({ code, unitsPerBox, price, originalPrice }) => [code, unitsPerBox, price, originalPrice]);

test.each([
  ['on twenty pages', {}],
  ['with numbers centred and headings at the left', { css: 'th { text-align: left } .n { text-align: center }' }],
  ['in two columns of text', { css: 'div { columns: 2 } table { font-size: 7px }' }],
  ['in letters of one width', { css: 'table { font: 7px monospace }' }],
  ['two articles side by side', { beside: 2, css: 'table { font-size: 6px }' }],
])('a list of 1,200 articles is read whole: %s', async (_how, look) => {
  const printed = items(1200);
  const { items: found, unread } = await read(await printer.printList(printed, look));
  expect(byCode(found)).toEqual(expected(printed));
  expect(unread).toEqual([]);
  expect(found.find(({ code }) => code === '10004')).toMatchObject({ name: 'FOSFOROS X 12', page: 1 });
});

// The fields fill the columns by place, whatever the heads say: units stands under the barcode,
// price under the list price and former under the offer. So 8250 is expected as the price and 9100
// as the original.
test('of several prices the present one is taken, wherever it stands, and a barcode is no price', async () => {
  const heads = ['COD.', 'ARTICULO', 'COD. BARRAS', 'PRECIO LISTA', 'PRECIO OFERTA'];
  const printed: PrintedItem[] = [
    { code: 'LV-7', name: '1882 FERNET', units: 7_790_000, price: '$ 9.100', former: '$ 8.250' },
    { code: 'LV-18', name: 'SAL', units: 7_790_001, price: '', former: '$ 640' },
  ];
  const { items: found } = await read(await printer.printList(printed, { heads }));
  expect(found.map(({ code, name, price, originalPrice }) => [code, name, price, originalPrice])).toEqual([
    ['LV-7', '1882 FERNET', 8250, 9100],
    ['LV-18', 'SAL', 640, null],
  ]);
});

test('what can’t be read is said with its page, and takes no price from its neighbours', async () => {
  const printed: PrintedItem[] = [
    { code: '101', name: 'ACEITE', units: 6, price: '1.500,00' },
    { code: '102', name: 'ARROZ', units: 10, price: 'CONSULTAR' },
    { code: '', name: 'AZUCAR', units: 10, price: '900,00' },
    { code: '104', name: 'CAFE', units: '', price: '7.250,00' },
  ];
  const { items: found, unread } = await read(await printer.printList(printed));
  expect(byCode(found)).toEqual([
    ['101', 6, 1500, null],
    ['104', 1, 7250, null],
  ]);
  expect(unread).toEqual([
    { page: 1, text: expect.stringMatching(/102.*ARROZ.*CONSULTAR/) },
    { page: 1, text: expect.stringMatching(/AZUCAR.*900,00/) },
  ]);
});

test('combinations are read with their boxes', async () => {
  // A code without x and a number stands for one box.
  const end = '<p>COMBO MATE: 10001 x 2 + 10004 $ 98.500,00</p>';
  const { combos, unread } = await read(await printer.printList(items(8), { end }));
  const parts = [
    { code: '10001', boxes: 2 },
    { code: '10004', boxes: 1 },
  ];
  expect([combos, unread]).toEqual([[{ page: 1, name: 'COMBO MATE', price: 98_500, items: parts }], []]);
});

// The last file is cut after 20,000 bytes, so the end with its cross-references is gone.
test.each([
  ['只有图片', () => printer.print('<svg width="90" height="90"><rect width="90" height="90"/></svg>')],
  ['没有找到商品', () => printer.print('<p>Estimado cliente: la lista sale mañana.</p>')],
  ['损坏或不完整', async () => (await printer.printList(items(400))).subarray(0, 20_000)],
])('a file without a price list is refused in plain words: %s', async (words, file) => {
  await expect(read(await file())).rejects.toThrow(words);
});
