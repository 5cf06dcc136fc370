/*
 * Runs price list imports against a started test shop, over its own routes, from preview to save.
 * The tests share one shop, one signed-in owner and one list of products read at the start, so
 * what an earlier test saves is there for the later ones. Products are picked by their place in
 * that list, and expectations are taken from values read beforehand or from numbers the rows set
 * themselves. Two tests also open the store's database directly, to make changes that didn't come
 * through an import.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BatchImportRow, type BatchPreview, type BatchSaveReply, catalogPaths } from '../../contract/catalog';
import { editorPaths, type InventoryChanges, type PosProduct, productParts } from '../../contract/editor';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let products: InquiryRow[];

// The limit of 600 is above the 520 demo products, so the list holds enough for the 500 rows of
// the first test and for the one after them.
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 520 });
  owner = await shop.signedIn();
  products = (await owner.get<InquiryRow[]>(`${inquiryPaths.list}?limit=600`)).body;
});
afterAll(() => shop.close());

/**
 * An empty text stands for a place beyond the list.
 */
const barcodeAt = (place: number): string => products[place]?.barcode ?? '';

/**
 * Undefined when the shop doesn't have the barcode, as the first of no items.
 */
async function read(barcode: string): Promise<PosProduct | undefined> {
  return (await owner.post<{ items: PosProduct[] }>(inquiryPaths.batchRead, { barcodes: [barcode] })).body.items[0];
}

/**
 * Extra members come last, so a test can set its own terms, such as create_missing.
 */
const preview = (import_rows: BatchImportRow[], extra = {}): Promise<Answer<BatchPreview>> =>
  owner.post(catalogPaths.batchPreview, {
    barcodes: import_rows.map(({ barcode }) => barcode),
    import_rows,
    rule: { mode: 'import' },
    validate_below_cost: true,
    ...extra,
  });

/**
 * Hands back the permissions that the preview asked for and agrees to prices below cost, but not
 * to negative stock; a test that is about one of these overrides it.
 */
const commit = ({ body }: { body: BatchPreview }, extra = {}): Promise<Answer<BatchSaveReply>> =>
  owner.post(catalogPaths.batchSave, {
    preview_id: body.preview_id,
    print_label: false,
    confirm_below_cost: true,
    confirm_negative_stock: false,
    import_permissions: body.import_permissions,
    ...extra,
  });

test('a list of five hundred is imported once, although the answer was lost', async () => {
  const rows = products.slice(0, 500).map(({ barcode }, place) => ({
    barcode,
    ...{ cost_price: String(1000 + place), retail_price: String(2000 + place), inventory_delta: '12' },
  }));
  // Read before the import, since the last check is about the difference.
  const stock = (await read(barcodeAt(7)))?.stock ?? 0;
  // The added row is for a barcode the shop lacks, and create_missing isn't set: it counts in the
  // total of 501 but neither as modified nor as an error.
  const shown = await preview([...rows, { barcode: '7799999999990', name: 'NADIE LO TIENE', retail_price: '1' }]);
  expect(shown.body).toMatchObject({ total_count: 501, modified_count: 500, inventory_count: 500, error_count: 0 });
  // It is named, and the others needn't wait for it.
  expect(shown.body.items.at(-1)).toMatchObject({
    name: 'NADIE LO TIENE',
    changes: {},
    warnings: [expect.any(String)],
  });
  // The answer is dropped as if it had been lost on the way, and the same preview is sent again.
  await commit(shown);
  expect(await commit(shown)).toMatchObject({ body: { replayed: true, saved_count: 500 } });
  // Place 7 gives 1000 + 7 and 2000 + 7. Stock is up by 12 and not 24, which shows that the second
  // commit added nothing.
  expect(await read(barcodeAt(7))).toMatchObject({ cost_price: 1007, retail_price: 2007, stock: stock + 12 });
});

test('new products are added when that is wanted and nothing is missing', async () => {
  const bare = { barcode: '7791234567898', name: 'GALLETITAS SURTIDAS', retail_price: '1500.5' };
  const terms = { create_missing: true, require_new_product_fields: true };
  // The bare row has a name and a price, which would do without require_new_product_fields.
  const refused = await preview([bare], terms);
  expect(refused.body).toMatchObject({ save_available: false, has_error: true });
  expect(refused.body.items[0]?.errors).toEqual(['新商品还缺少：商品分类、规格、单位。']);
  const whole = { ...bare, category_code: '01', unit_code: 'g', specification: '400', stock: '24' };
  const shown = await preview([whole], terms);
  // Creating a product and giving it a stock of 24 are two permissions, and the save must name
  // what the preview listed.
  expect(shown.body).toMatchObject({ created_count: 1, import_permissions: ['create_product', 'edit_stock'] });
  // The refusal leaves the preview usable: the next commit saves it.
  expect((await commit(shown, { import_permissions: [] })).status).toBe(400);
  await commit(shown);
  expect(await read(bare.barcode)).toMatchObject({ name: bare.name, retail_price: 1500.5, stock: 24, unit_code: 'g' });
});

test('what is wrong with a row is told there, in the words of the table', async () => {
  // One fault in each of the first four rows, and none in the fifth, which must stay without
  // errors beside them.
  const rows = [
    { barcode: barcodeAt(1), unit_code: 'barril' },
    { barcode: barcodeAt(2), retail_price: '-5' },
    { barcode: barcodeAt(3), name: 'X'.repeat(200) },
    { barcode: barcodeAt(4), usd_cost: '1', carton_price: '12' },
    { barcode: barcodeAt(5), retail_price: '777' },
  ];
  const { body } = await preview(rows);
  expect(body.items.map(({ errors }) => errors)).toEqual([
    ['请选择商品数据库中已有的单位。'],
    ['“零售价”必须是有效的数字。'],
    ['请检查“商品名称”的内容。'],
    ['美元与比索进货价格请分次导入'],
    [],
  ]);
  // Four faulty rows out of five are enough to keep the whole batch from being saved.
  expect([body.error_count, body.save_available]).toEqual([4, false]);
  // A code written twice isn't told at its row: the request as a whole is refused, with the code
  // in the message.
  const doubled = await preview([...rows, { barcode: barcodeAt(5), retail_price: '778' }]);
  expect(doubled).toMatchObject({ status: 400, body: { detail: expect.stringContaining(barcodeAt(5)) } });
});

test('a price in dollars is kept as one, until the next list is in pesos', async () => {
  const barcode = barcodeAt(20);
  // 18 dollars for 12 pieces make 1.5 a piece, so the cost has its source in the carton.
  const dollars = await preview([{ barcode, usd_carton: '18', carton_quantity: '12', retail_price: '99999' }]);
  const purchase = dollars.body.items[0]?.purchase;
  expect(purchase).toMatchObject({ currency: 'USD', cost_usd: '1.5', carton_usd: '18', cost_source: 'carton' });
  // The rate is taken from the reply, so the test depends on no fixed one. The check of the
  // currency also narrows the type, as rate is read on the dollar side.
  const rate = purchase?.currency === 'USD' ? Number(purchase.rate) : 0;
  await commit(dollars);
  const bought = await read(barcode);
  // Both prices are rounded to centavos from the exact dollars: 1.5 times the rate is rate * 150 /
  // 100, and 18 times the rate is rate * 1800 / 100.
  expect([bought?.cost_price, bought?.carton_price]).toEqual([
    Math.round(rate * 150) / 100,
    Math.round(rate * 1800) / 100,
  ]);
  // No quantity is given this time: the 12 saved before is used, and the purchase comes out the
  // same.
  expect((await preview([{ barcode, usd_carton: '18' }])).body.items[0]).toMatchObject({ changes: {} });
  const pesos = await preview([{ barcode, cost_price: '2000' }]);
  // 2000 pesos by the 12 pieces kept give 24000 for the carton, and the purchase turns to ARS.
  expect(pesos.body.items[0]).toMatchObject({ purchase: { currency: 'ARS' }, changes: { carton_price: 24000 } });
});

test('a price of 0 takes nothing from a product that has one', async () => {
  // Five products, each with a 0 in another price column and a counted stock of 7.
  const rows = (['cost_price', 'carton_price', 'retail_price', 'usd_cost', 'usd_carton'] as const).map(
    (name, place) => ({ barcode: barcodeAt(40 + place), stock: '7', [name]: '0.00' }),
  );
  const { body } = await preview([...rows, { barcode: barcodeAt(50), cost_price: '777' }]);
  expect(body.items.map(({ changes }) => 'cost_price' in changes)).toEqual([...rows.map(() => false), true]);
  // The one modified product is the sixth. No stock counts as changed, as a row with a 0 is left
  // out whole, its count of 7 included.
  expect(body).toMatchObject({ modified_count: 1, inventory_count: 0, save_available: true });
});

test('what was counted is the stock, whatever was sold since the preview', async () => {
  const barcode = barcodeAt(30);
  const counted = await preview([{ barcode, stock: '40' }]);
  // A second connection to the store's file stands in for a sale between preview and save; it is
  // closed before the commit.
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  db.prepare('UPDATE products SET stock = stock - 3 WHERE barcode = ?').run(barcode);
  db.close();
  expect((await commit(counted)).status).toBe(200);
  // A difference reckoned at the preview would have left 37, three less than was counted.
  expect((await read(barcode))?.stock).toBe(40);
  // 40 less 50 gives -10, so the save needs a confirmation that commit doesn't send by itself.
  const less = await preview([{ barcode, inventory_delta: '-50' }]);
  expect(less.body.requires_negative_confirmation).toBe(true);
  expect((await commit(less)).status).toBe(400);
  expect((await commit(less, { confirm_negative_stock: true })).body.items[0]?.stock).toBe(-10);
  const { body } = await owner.get<InventoryChanges>(
    `${editorPaths.product}${barcode}${productParts.inventoryChanges}`,
  );
  // The history keeps the difference that was asked for, not just the resulting stock.
  expect(body.items.map(({ delta }) => delta)).toContain(-50);
});

test('what new products are given leaves those of the shop as they are', async () => {
  // Both rows get the same cells; only whether the shop has the product decides which are used.
  const given = { retail_price: '99998', unit_code: 'g', specification: '777' };
  const rows = [
    { barcode: barcodeAt(40), ...given },
    { barcode: '7799999999983', name: 'NUEVO', ...given },
  ];
  const { body } = await preview(rows, { create_missing: true, new_product_fields: ['unit_code', 'specification'] });
  // Compared exactly: unit and specification are gone for the existing product, while the price,
  // which new_product_fields doesn't name, still changes.
  expect(body.items[0]?.changes).toEqual({ retail_price: 99998 });
  expect(body.items[1]?.changes).toMatchObject({ unit_code: 'g', specification: 777 });
});

test('a code finds its product whatever zeros stand in front of it, and none is created twice', async () => {
  const terms = { create_missing: true };
  const fields = { name: 'IMPORTADO', category_code: '01', unit_code: 'u', specification: '1', retail_price: '900' };
  // A code from North America as its package has it, and as a spreadsheet leaves it.
  const [package12, number] = ['012345678905', '12345678905'];
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  const rename = db.prepare('UPDATE products SET barcode = ? WHERE barcode = ?');
  // Gives one product a barcode with a zero in front, so that the list can name it without.
  rename.run(package12, barcodeAt(50));
  // This one serves the check further down that 45 doesn't find 00045.
  rename.run('00045', barcodeAt(52));
  db.close();
  // A zero too many, a zero too few, and a new code whose zero is to be dropped.
  const listed = [`0${barcodeAt(51)}`, number, '0790000000999'];
  const shown = await preview(
    listed.map((barcode) => ({ barcode, ...fields })),
    terms,
  );
  // The barcode is the one the shop keeps or will keep; listed_barcode is the code as the list
  // wrote it.
  expect(shown.body.items.map(({ barcode, listed_barcode, is_new }) => [barcode, listed_barcode, is_new])).toEqual([
    [barcodeAt(51), listed[0], false],
    [package12, number, false],
    ['790000000999', listed[2], true],
  ]);
  await commit(shown);
  expect(await Promise.all([barcodeAt(51), package12].map(read))).toMatchObject([
    { retail_price: 900 },
    { retail_price: 900 },
  ]);
  // The product was created under the code without its zero, so a second list changes it and
  // creates nothing.
  const again = await preview([{ barcode: '790000000999', retail_price: '950' }], terms);
  expect(again.body).toMatchObject({ created_count: 0, modified_count: 1 });
  // A wholesaler's own numbers aren't the shop's.
  expect((await preview([{ barcode: '45', retail_price: '950' }])).body.items[0]?.original).toBeNull();

  // Two spellings of a kept product and two of a new one. In both pairs the first row stands and
  // the second is refused, naming the code of the first.
  const twice = await preview(
    [number, package12, '444444', '0444444'].map((barcode) => ({ barcode, ...fields })),
    terms,
  );
  expect(twice.body.items.map(({ errors }) => errors)).toEqual([
    [],
    [`和表格里的 ${number} 是同一件商品，请只留一行。`],
    [],
    ['和表格里的 444444 是同一件商品，请只留一行。'],
  ]);
});
