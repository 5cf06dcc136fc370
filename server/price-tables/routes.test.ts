/*
 * Sends files to the price table route of a running test shop, as a page would, and checks the
 * answers. The shop and its owner are made once and shared by the tests, which only read. Besides
 * a good workbook there are files that must be refused with a status and words that people
 * understand.
 */
import { deflateRawSync } from 'node:zlib';
import { utils, write } from '@e965/xlsx';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { catalogPaths, largestPriceTable, type PriceTable } from '../../contract/catalog';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

function send(file: Buffer, { name = 'lista.xlsx', sheet = '0', visitor = owner } = {}): Promise<Answer<PriceTable>> {
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(file)]), name);
  form.append('sheet', sheet);
  return visitor.post(catalogPaths.readPriceTable, form);
}

const book = { SheetNames: ['Precios', 'Ofertas'], Sheets: {} };
const workbook: Buffer = write(
  { ...book, Sheets: { Precios: utils.aoa_to_sheet([['uno']]), Ofertas: utils.aoa_to_sheet([[2]]) } },
  { type: 'buffer', bookType: 'xlsx' },
);

test('a price table is read, one sheet at a time, for who may change many prices', async () => {
  const { body } = await send(workbook, { name: '价格表 julio.xlsx', sheet: '1' });
  const rows = { rows: [['2']], row_count: 1, numeric_cells: [[0, 0]], warnings: [] };
  expect(body).toEqual({ sheets: ['Precios', 'Ofertas'], sheet: 1, file_name: '价格表 julio.xlsx', ...rows });
  // Sheets count from 0, so 2 is beyond the two that the book has.
  expect((await send(workbook, { sheet: '2' })).status).toBe(400);
  expect((await send(workbook, { visitor: await shop.signedIn('CARLOS') })).status).toBe(403);
});

/** A ZIP file with one entry, which says that it is short. */
function zipOf(content: Buffer): Buffer {
  // Only the fields that `unpacksWithin` needs are filled in. The sizes after unpacking stay 0,
  // which is the false claim, and so does the entry's offset, since the file stands at the very
  // beginning. Both headers, of 30 and 46 bytes, have one byte more for a name.
  const packed = deflateRawSync(content);
  const file = Buffer.alloc(31);
  file.writeUInt32LE(0x04034b50);
  file.writeUInt16LE(8, 8);
  file.writeUInt32LE(packed.length, 18);
  file.writeUInt16LE(1, 26);
  const entry = Buffer.alloc(47);
  entry.writeUInt32LE(0x02014b50);
  entry.writeUInt32LE(packed.length, 20);
  entry.writeUInt16LE(1, 28);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50);
  end.writeUInt16LE(1, 10);
  end.writeUInt32LE(file.length + packed.length, 16);
  return Buffer.concat([file, packed, entry, end]);
}

// 160,000,000 bytes are just over the limit of 150 MiB, which is 157,286,400. The second ZIP
// unpacks well but holds no workbook, and the picture has zero bytes, which no text table has.
test.each<[string, () => Buffer, number, RegExp]>([
  ['that unpacks to more than a computer should hold', () => zipOf(Buffer.alloc(160_000_000)), 400, /内容太多/],
  ['that is none', () => zipOf(Buffer.from('x')), 400, /另存为/],
  ['that is a picture', () => Buffer.from('ffd8ffe000104a4649460001', 'hex'), 400, /另存为/],
  ['that is empty', () => Buffer.alloc(0), 400, /请选择/],
  ['beyond the largest', () => Buffer.alloc(largestPriceTable + 1), 413, /过大/],
])('a file %s is refused in words', async (_kind, fileOf, status, words) => {
  expect(await send(fileOf())).toMatchObject({ status, body: { detail: expect.stringMatching(words) } });
});
