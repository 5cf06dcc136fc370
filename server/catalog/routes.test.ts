/*
 * Runs the catalog routes against a test shop that is started once, with the owner as the usual
 * visitor. The tests cover adding a unit whose name is known in other capitals, and changing the
 * tills' category keys with its checks of rights, version and repetition. What a test writes stays
 * in the shop for the next one, so counts are compared with what was there before.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type CategoryShortcutConfig, catalogPaths, type UnitList } from '../../contract/catalog';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

test('a unit that exists in other capitals is not added again', async () => {
  const units = async () => (await owner.get<UnitList>(catalogPaths.unitsManage)).body.units.length;
  const before = await units();
  // The reply gives the name as it is stored, not as it was sent.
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
  // The order matters: the employee is refused before anything is written, and the third request,
  // though its version is outdated by then, is answered as a repeat of the second.
  expect([await put(change, employee), await put(change), await put(change)]).toEqual([403, 200, 200]);
  expect((await read(employee)).items).toEqual([
    { ...entries[0], name: first?.name },
    { ...entries[1], name: second?.name },
  ]);
  const present = { expected_version: (await read(owner)).version, operation_id: 'keys-2' };
  // One reason for each refusal: an outdated version, a key given twice, a small letter, an
  // unknown category.
  const refused = [
    { ...change, operation_id: 'keys-3' },
    { ...present, entries: [entries[0], entries[0]] },
    { ...present, entries: [{ key: 'v', category_id: first?.id }] },
    { ...present, entries: [{ key: 'A', category_id: 999_999 }] },
  ];
  expect(await Promise.all(refused.map((body) => put(body)))).toEqual([409, 400, 400, 400]);
});
