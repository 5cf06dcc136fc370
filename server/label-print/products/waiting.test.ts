/*
 * Checks which saves put a product on the list of waiting labels. The cases run one after another
 * on the same first product of one test shop: each empties the list, saves in its own way and then
 * reads the list and the product's own flag. A last test creates a product and expects it to wait
 * at once.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BatchPreview, catalogPaths } from '../../../contract/catalog';
import { editorPaths } from '../../../contract/editor';
import { inquiryPaths } from '../../../contract/inquiry';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson } from '../printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
let barcodes: string[];
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
  barcodes = (await owner.products()).body.items.map(({ barcode }) => barcode);
});
afterAll(() => shop.close());

/**
 * Searches by barcode, which finds the product whatever its date of change.
 */
async function priceOf(barcode: string): Promise<number | undefined> {
  return (await owner.products({ query: barcode, search_mode: 'barcode' })).body.items[0]?.retail_price;
}

/**
 * Saves through the two steps of a batch: the preview gives the id that the save needs. `values`
 * overrides the neutral rule, so a case names only what it changes.
 */
async function saveBatch(barcode: string, values: object): Promise<void> {
  const rule = {
    mode: 'fixed',
    basis: null,
    linked_value: null,
    retail_value: null,
    retail_rounding: 'none',
    ...values,
  };
  const { body } = await owner.visitor.post<BatchPreview>(catalogPaths.batchPreview, { barcodes: [barcode], rule });
  // No label is asked for, so one that waits afterwards comes from the new price alone.
  await owner.visitor.post(catalogPaths.batchSave, { preview_id: body.preview_id, print_label: false });
}

// Each row holds a title, whether a label must wait, and the save. The last row reads the price
// when it runs, since earlier rows have changed it; a fixed number could turn into a real change.
test.each<[string, boolean, (barcode: string) => Promise<unknown>]>([
  ['a new price', true, (barcode) => owner.change(barcode, { retail_price: 77_777 })],
  ['a new name', true, (barcode) => owner.change(barcode, { name: 'YERBA NUEVA' })],
  [
    'an offer from three pieces on',
    true,
    (barcode) => owner.change(barcode, { promotion_start_quantity: 3, promotion_price: 9 }),
  ],
  ['a new price among many', true, (barcode) => saveBatch(barcode, { retail_value: '88888' })],
  ['a label that was asked for', true, (barcode) => owner.change(barcode, { print_label: true })],
  ['another cost', false, (barcode) => owner.change(barcode, { cost_price: 1 })],
  ['the price that it had', false, async (barcode) => owner.change(barcode, { retail_price: await priceOf(barcode) })],
])('after %s the product waits for a label: %s', async (_title, waits, save) => {
  // Without this a label left by the case before would make the next one pass or fail wrongly.
  changeStore(shop, 'DELETE FROM waiting_labels');
  const [barcode = ''] = barcodes;
  await save(barcode);
  expect(await owner.waiting()).toEqual(waits ? [barcode] : []);
  // The inquiry pages read the same fact by another route, and both must agree.
  const read = await owner.visitor.post(inquiryPaths.batchRead, { barcodes: [barcode] });
  expect(read.body).toMatchObject({ items: [{ label_pending: waits }] });
});

test('a new product waits for its first label', async () => {
  const product = { barcode: '7790000000012', name: 'NUEVO', retail_price: 100, request_id: 'new-1' };
  expect((await owner.visitor.post(editorPaths.products, product)).status).toBe(200);
  expect(await owner.waiting()).toContain(product.barcode);
});
