/*
 * Checks collectRows as a whole: which rows of a supplier's list become products, which are noted
 * or left out, and which choices are refused outright. The tests start from one small valid list
 * and change what they are about. Row indexes in results count from zero, while the messages count
 * from one, as the user sees the rows.
 */
import { describe, expect, test } from 'vitest';
import type { ImportField } from './fields';
import { collectRows } from './import-rows';
import type { SupplierList } from './supplier-list';

/** Code, name, price; the price of the second product is a number of the spreadsheet. */
const rows = [
  ['Código', 'Producto', 'Precio'],
  ['7790000000011', 'Yerba 1 kg', '$ 4.150,50'],
  ['7790000000028', 'Azúcar 1 kg', '1250.5'],
];
/**
 * The names in column 1 aren't mapped, yet rows that are left out are still reported with their
 * name.
 */
const columns: [number, ImportField][] = [
  [0, 'barcode'],
  [2, 'retail_price'],
];

/**
 * headerRow and firstRow count from one, the keys of cells from zero: '2:2' is the price 1250.5 in
 * the third row.
 */
function list(changes: Partial<SupplierList> = {}): SupplierList {
  return {
    rows,
    numericCells: new Set(['2:2']),
    mapping: new Map(columns),
    cellEdits: new Map(),
    addedValues: new Map(),
    headerRow: 1,
    firstRow: 2,
    format: 'ar',
    createsMissing: false,
    ...changes,
  };
}
/**
 * The list has three rows, so the first added one has index 3 and is called row 4 in messages.
 */
const withRows = (...added: string[][]): SupplierList => list({ rows: [...rows, ...added] });
const messages = (given: SupplierList): string[] => collectRows(given).problems.map(({ message }) => message);

test('prices as text and as numbers are read as they are written', () => {
  expect(collectRows(list()).rows).toEqual([
    { barcode: '7790000000011', retail_price: '4150.50' },
    { barcode: '7790000000028', retail_price: '1250.5' },
  ]);
});

// The cell is still marked as numeric, but its edit takes precedence. In the format 'ar' the point
// groups thousands, so "1250.5" doesn't fit, although the same characters were accepted as a
// number of the spreadsheet.
test('a number that was typed over counts as text in the chosen format', () => {
  const mapping = new Map(columns);
  expect(messages(list({ mapping, cellEdits: new Map([['2:2', '1250.5']]) }))).toEqual([
    '第3行，零售价（比索）：数字格式不符，请检查千位号、小数及数值格式',
  ]);
});

// The format is found for each column by itself. Beside "1.5" the point in "2.250" is a decimal
// one and the value stays 2.250; in the price column "1.460" means 1460.
test('sizes may be written in another way than the prices beside them', () => {
  const given = list({
    rows: [
      ['Código', 'Contenido', 'Precio'],
      ['7790000000011', '1.5', '1.460'],
      ['7790000000028', '2.250', '12.300'],
    ],
    numericCells: new Set(),
    mapping: new Map([...columns, [1, 'specification']]),
  });
  expect(collectRows(given).rows).toEqual([
    { barcode: '7790000000011', specification: '1.5', retail_price: '1460' },
    { barcode: '7790000000028', specification: '2.250', retail_price: '12300' },
  ]);
});

// The added rows have the indexes 3 to 6. Row 5 is blank and is passed over without a note, which
// is why it is missing among the titles.
test('titles between the products, merged or alone, and repeated heads are left out and noted', () => {
  const given = withRows(['BEBIDAS', 'BEBIDAS', 'BEBIDAS'], ['', 'Limpieza', ''], ['', '', ''], rows[0] ?? []);
  const { rows: products, titles, problems } = collectRows(given);
  expect([products.length, titles, problems]).toEqual([2, [3, 4, 6], []]);
});

// Rows 3 and 5 are sums. Row 4 has "Total" in its name too, but also a barcode and a price, and
// stays a product.
test('sums between and below the products are left out, and products called so are not', () => {
  const given = withRows(
    ['', 'Subtotal rubro', '$ 5.401,00'],
    ['7790000000035', 'Total Limpio 1 L', '900'],
    ['TOTAL GENERAL', '3', '6.301,00'],
  );
  const { rows: products, titles, problems } = collectRows(given);
  expect([products.length, titles, problems]).toEqual([3, [3, 5], []]);
});

// The added rows have the indexes 3 to 13. Row 10 is the one good product among them: its grouped
// code is joined to 7790000000042 and "1.460.-" is read as 1460. In row 11 two codes stand in one
// cell; joined they would have 26 digits, more than the 14 of a printed code, so the cell stays as
// written and is no barcode.
test('what can’t be a product of the shop is left out with its reason, and holds up none of the others', () => {
  const given = withRows(
    ['RUBRO 1 - ALMACEN', 'IVA 21%', ''],
    ['', 'Queso cremoso por kilo', '9.800'],
    ['INT-0045', 'Fiambre surtido', '$ 12.300'],
    ['0', 'Pan rallado', '1.100'],
    ['7790000000035', 'Aceite de oliva', 'CONSULTAR'],
    ['7790000000059', 'Aceto', '$ 0,00'],
    ['7790000000066', 'Fideos', '1.460 + IVA'],
    ['7 790000 000042', 'Arroz', '1.460.-'],
    ['7790000000073 7790000000080', 'Jabón', '900'],
    ['15/12/2026', '', ''],
    ['0810-555-1234', 'Pedidos', '24'],
  );
  const { rows: products, titles, leftOut, problems } = collectRows(given);
  expect([products.at(-1), titles, problems]).toEqual([
    { barcode: '7790000000042', retail_price: '1460' },
    [3, 12],
    [],
  ]);
  expect(leftOut).toEqual([
    { row: 4, name: 'Queso cremoso por kilo', reason: '没有条码' },
    { row: 5, name: 'Fiambre surtido', reason: '“INT-0045”不是条码' },
    { row: 6, name: 'Pan rallado', reason: '没有条码' },
    { row: 7, name: 'Aceite de oliva', reason: '没有价格，写的是“CONSULTAR”' },
    { row: 8, name: 'Aceto', reason: '零售价（比索）是 0' },
    { row: 9, name: 'Fideos', reason: '看不懂零售价（比索）“1.460 + IVA”' },
    { row: 11, name: 'Jabón', reason: '“7790000000073 7790000000080”不是条码' },
    { row: 13, name: 'Pedidos', reason: '“0810-555-1234”不是条码' },
  ]);
});

// Unlike rows that are left out, these are problems. A barcode that the spreadsheet has turned
// into a power of ten or a fraction is told, and so is a repeated one, together with the row where
// it stood first.
test('every wrong row is told, with its number and the reason', () => {
  const given = withRows(
    ['7,79001E+12', 'Fideos', '900'],
    ['7790000000059.5', 'Arroz', '900'],
    ['7790000000011', 'Yerba otra vez', '900'],
  );
  expect(messages(given)).toEqual([
    '第4行，商品条码：条码必须是完整数字，请将Excel条码列保存为文本',
    '第5行，商品条码：条码必须是完整数字，请将Excel条码列保存为文本',
    '第6行的条码 7790000000011 和第2行重复，请只留一行',
  ]);
});

// The keys begin with the row index. The typed "1,5" is read in the chosen format and becomes 1.5.
// The second product has no specification, and the field is then absent from its row without being
// a problem.
test('what new products need and the list lacks comes from the added columns', () => {
  const addedValues = new Map([
    ['1:unit_code', 'u'],
    ['1:specification', '1,5'],
    ['2:unit_code', 'kg'],
  ]);
  const { rows: products } = collectRows(list({ createsMissing: true, addedValues }));
  expect(products).toEqual([
    { barcode: '7790000000011', retail_price: '4150.50', specification: '1.5', unit_code: 'u' },
    { barcode: '7790000000028', retail_price: '1250.5', unit_code: 'kg' },
  ]);
});

describe('a list is refused', () => {
  // Gives the fields to the columns 0, 1, 2 in turn, whatever the cells hold. That does no harm
  // here, since the choice of columns is refused before the cells are read.
  const mapped = (...fields: ImportField[]): Partial<SupplierList> => ({ mapping: new Map(fields.entries()) });
  test.each([
    ['without a column of barcodes', mapped('name', 'retail_price'), '商品条码'],
    ['with barcodes alone', mapped('barcode'), '至少一列'],
    ['with a field twice', mapped('barcode', 'retail_price', 'retail_price'), '有两列'],
    ['with the stock and its change', mapped('barcode', 'stock', 'inventory_delta'), '只能选一个'],
    ['with purchase prices in two currencies', mapped('barcode', 'usd_cost', 'carton_price'), '分次导入'],
    ['when products begin above their head', { headerRow: 2, firstRow: 2 }, '标题行'],
    ['when products begin below its end', { firstRow: 4 }, '标题行'],
    [
      'with the names taken for barcodes',
      { mapping: new Map([[1, 'barcode'] as const, [2, 'retail_price'] as const]) },
      '第2行“Yerba 1 kg”不是条码',
    ],
    ['without products', { firstRow: 2, rows: [...rows.slice(0, 1), ['', '', '']] }, '没有可以导入'],
  ] as const)('%s', (_, changes, reason) => {
    // The reason needs to be just a part of the message.
    expect(() => collectRows(list(changes))).toThrow(reason);
  });

  test('above a thousand products', () => {
    // An empty row stands in for the head, and the codes count upwards so that none is refused as
    // a duplicate.
    const many = (count: number): SupplierList =>
      list({ rows: [[], ...Array.from({ length: count }, (_, index) => [String(7790000000000 + index), '', '10'])] });
    // Exactly a thousand still pass; one more refuses the whole list instead of cutting it off.
    expect(collectRows(many(1000)).rows).toHaveLength(1000);
    expect(() => collectRows(many(1001))).toThrow('共1.001行');
  });
});
