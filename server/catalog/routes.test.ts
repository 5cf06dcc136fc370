import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BatchPreview, type CategoryShortcutConfig, catalogPaths, type UnitList } from '../../contract/catalog';
import type { InquiryRow } from '../../contract/inquiry';
import { startTestShop, type TestShop, type Visitor } from '../test-shop';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const percentRule = { mode: 'percent', basis: null, linked_value: null, retail_value: '10', retail_rounding: 'ten' };

async function someProducts(): Promise<InquiryRow[]> {
  return (await owner.get<InquiryRow[]>('/api/catalog/products/list?limit=3&offset=20')).body;
}
const preview = (barcodes: string[], extra = {}) =>
  owner.post<BatchPreview>(catalogPaths.batchPreview, {
    barcodes,
    rule: percentRule,
    validate_below_cost: true,
    ...extra,
  });

test('a batch is saved as it was shown, and once', async () => {
  const before = await someProducts();
  const { body: shown } = await preview(before.map(({ barcode }) => barcode));
  expect(await someProducts()).toEqual(before);
  const expected = before.map(({ retail_price = 0 }) => Math.round((retail_price * 1.1) / 10) * 10);
  expect(shown.items.map(({ changes }) => changes.retail_price)).toEqual(expected);

  const save = { preview_id: shown.preview_id, print_label: false, confirm_below_cost: false };
  expect(await owner.post(catalogPaths.batchSave, save)).toMatchObject({ body: { replayed: false, saved_count: 3 } });
  expect(await owner.post(catalogPaths.batchSave, save)).toMatchObject({ body: { replayed: true, saved_count: 3 } });
  expect((await someProducts()).map(({ retail_price }) => retail_price)).toEqual(expected);
});

test('a product that was saved since the preview refuses the whole batch', async () => {
  const before = await someProducts();
  const { body: shown } = await preview(before.map(({ barcode }) => barcode));
  const [first] = before;
  const change = { retail_price: 55, expected_updated_at: first?.updated_at, request_id: 'between' };
  await owner.send('PATCH', `/api/pos-products/${first?.barcode}`, change);
  const save = { preview_id: shown.preview_id, print_label: false, confirm_below_cost: false };
  expect((await owner.post(catalogPaths.batchSave, save)).status).toBe(409);
  expect((await someProducts()).slice(1)).toEqual(before.slice(1));
});

test('a price below cost needs its confirmation', async () => {
  const barcodes = (await someProducts()).map(({ barcode }) => barcode);
  const { body: shown } = await preview(barcodes, { rule: { ...percentRule, retail_value: '-60' } });
  expect(shown.items.every(({ retail_below_cost }) => retail_below_cost)).toBe(true);
  const save = { preview_id: shown.preview_id, print_label: true };
  expect((await owner.post(catalogPaths.batchSave, { ...save, confirm_below_cost: false })).status).toBe(400);
  expect(await owner.post(catalogPaths.batchSave, { ...save, confirm_below_cost: true })).toMatchObject({
    body: { label_count: 3 },
  });
});

test('a unit that exists in other capitals is not added again', async () => {
  const units = async () => (await owner.get<UnitList>(catalogPaths.unitsManage)).body.units.length;
  const before = await units();
  expect((await owner.post(catalogPaths.units, { name: 'ML' })).body).toEqual({ name: 'ml', created: false });
  expect((await owner.post(catalogPaths.units, { name: 'bandeja' })).body).toEqual({ name: 'bandeja', created: true });
  expect(await units()).toBe(before + 1);
});

test('the tills’ category keys are changed by managers, against the list they have seen, and once', async () => {
  const [employee, stranger] = [await shop.signedIn('CARLOS'), shop.stranger()];
  const read = async (visitor: Visitor): Promise<CategoryShortcutConfig> =>
    (await visitor.get<CategoryShortcutConfig>(catalogPaths.shortcuts)).body;
  const { version, categories, can_edit, items } = await read(employee);
  expect([can_edit, items, (await stranger.get(catalogPaths.shortcuts)).status]).toEqual([false, [], 401]);
  const [first, second] = categories;
  const entries = [
    { key: 'V', category_id: first?.id },
    { key: '/', category_id: second?.id },
  ];
  const change = { entries, expected_version: version, operation_id: 'keys-1' };
  const put = async (body: object, visitor = owner): Promise<number> =>
    (await visitor.send('PUT', catalogPaths.shortcuts, body)).status;
  expect([await put(change, employee), await put(change), await put(change)]).toEqual([403, 200, 200]);
  expect((await read(employee)).items).toEqual([
    { ...entries[0], name: first?.name },
    { ...entries[1], name: second?.name },
  ]);
  const present = { expected_version: (await read(owner)).version, operation_id: 'keys-2' };
  const refused = [
    { ...change, operation_id: 'keys-3' },
    { ...present, entries: [entries[0], entries[0]] },
    { ...present, entries: [{ key: 'v', category_id: first?.id }] },
    { ...present, entries: [{ key: 'A', category_id: 999_999 }] },
  ];
  expect(await Promise.all(refused.map((body) => put(body)))).toEqual([409, 400, 400, 400]);
});
