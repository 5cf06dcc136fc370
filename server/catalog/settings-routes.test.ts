/*
 * Tries the settings routes for categories, units and label regions over HTTP, on one shop with
 * 800 demo products. The helpers at the top read the present state and build valid request bodies
 * from it, and the tests then send these bodies, alter them or repeat them. Versions and ids carry
 * most of the meaning: the same body sent again is a repeat, while a new id with an old version is
 * a conflict. The tests share the shop and change it, so they read records and versions afresh
 * before they write.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type CategoryOrder,
  type CategoryRecord,
  type CategoryShortcutConfig,
  catalogPaths,
  type UnitChange,
  type UnitList,
} from '../../contract/catalog';
import { databasePaths } from '../../contract/database';
import type { UnitPricePreview } from '../../contract/editor';
import type { InquiryRow } from '../../contract/inquiry';
import { labelRegionPath } from '../../contract/label-print';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let operations = 0;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 800 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

/**
 * Counts through the whole file, so no two operations share an id by accident. A repeat is made on
 * purpose, by sending the same body twice.
 */
const id = (): string => `operation-${++operations}`;
const categories = async (): Promise<CategoryRecord[]> =>
  (await owner.get<{ items: CategoryRecord[] }>(catalogPaths.categories)).body.items;
/**
 * Throws with the name, so that a missing category is not noticed only later as an undefined
 * field.
 */
const named = async (name: string): Promise<CategoryRecord> => {
  const found = (await categories()).find((category) => category.name === name);
  if (!found) throw new Error(`no ${name}`);
  return found;
};
const order = async (): Promise<CategoryOrder> => (await owner.get<CategoryOrder>(catalogPaths.categoryOrder)).body;
const units = async (): Promise<UnitList> => (await owner.get<UnitList>(catalogPaths.unitsManage)).body;

/**
 * Every call takes a new request_id. To send a request twice, keep the object instead of calling
 * this again.
 */
const newCategory = (name: string, parent_id: string | null = null) => ({
  request_id: id(),
  parent_id,
  name,
  tax_rate_bp: 2100,
  default_unit: 'u',
  default_profit_percent: null,
  active: true,
});

/**
 * Turns the order that was read into the body that would save it unchanged, for the tests to
 * rearrange. Subcategories are grouped under the code of their parent, and a parent without any
 * gets an empty list.
 */
function orderRequest({ categories: firsts, subcategories, version }: CategoryOrder) {
  const codes = firsts.map(({ code }) => code);
  const below = (parent: string): string[] =>
    subcategories.filter(({ category_code }) => category_code === parent).map(({ code }) => code);
  return {
    categories: codes,
    subcategories: Object.fromEntries(codes.map((code) => [code, below(code)])),
    expected_version: version,
    operation_id: id(),
  };
}

test('a category that was sent twice is there once, with a code of its own', async () => {
  const request = newCategory('节日用品');
  const first = await owner.post(catalogPaths.categories, request);
  expect((await owner.post(catalogPaths.categories, request)).body).toEqual(first.body);
  const made = await named('节日用品');
  const below = await owner.post<{ category: CategoryRecord }>(catalogPaths.categories, newCategory('彩灯', made.id));
  // The child's key is built from what follows the first two characters of its parent's key. If
  // that is 07, the first child gets 2:07:0701.
  expect(below.body.category.legacy_key).toBe(`2:${made.legacy_key?.slice(2)}:${made.legacy_key?.slice(2)}01`);
  // Refused are a name that is taken, a third level below a subcategory, and a name of nothing but
  // a space.
  const refused = [newCategory('节日用品'), newCategory('更深', below.body.category.id), newCategory(' ')];
  for (const body of refused) expect((await owner.post(catalogPaths.categories, body)).status).toBe(400);
});

test('a new tax rate reaches the products of its subcategories, but for those with a rate of their own', async () => {
  const parent = await named('粮油调味');
  const taxOf = async (subcategory: string): Promise<number | undefined> =>
    (await owner.get<InquiryRow[]>(`/api/catalog/products/list?limit=1&offset=0&subcategory=${subcategory}`)).body[0]
      ?.tax_rate;
  // Rates are sent in hundredths of a percent and shown in percent: 2100 is 21, and the 2700 below
  // becomes 27. The second subcategory has its own 10.5, which must outlast the change.
  expect([await taxOf('食用油'), await taxOf('米面豆类')]).toEqual([21, 10.5]);
  const change = {
    request_id: id(),
    record_version: parent.record_version,
    name: parent.name,
    tax_rate_bp: 2700,
    default_profit_percent: 30,
  };
  const path = `${catalogPaths.categories}/${parent.id}`;
  expect((await owner.send('PUT', path, change)).status).toBe(200);
  expect([await taxOf('食用油'), await taxOf('米面豆类')]).toEqual([27, 10.5]);
  // The new request_id matters here: with the old one this would be a repeat of the save above and
  // not a conflict.
  expect((await owner.send('PUT', path, { ...change, request_id: id() })).status, 'an old version').toBe(409);
});

test('a margin that somebody may not know is missing, not empty, and a save that doesn’t name it keeps it', async () => {
  const { id: category, record_version } = await named('饮料');
  const path = `${catalogPaths.categories}/${category}`;
  // The margin is spread in, so that an empty object leaves the field out of the request
  // altogether, while null is sent as a value.
  const save = async (version: number, margin: object) => {
    const values = { request_id: id(), record_version: version, name: '饮料', tax_rate_bp: 2100, ...margin };
    const { body } = await owner.send<{ category: CategoryRecord }>('PUT', path, values);
    return body.category.default_profit_percent;
  };
  expect(await save(record_version, { default_profit_percent: 44 })).toBe(44);
  const employee = await shop.signedIn('CARLOS');
  const { body } = await employee.get<{ items: CategoryRecord[] }>(catalogPaths.categories);
  // Null already means that no margin is set, so a hidden margin has to be absent to be told apart
  // from it.
  expect(body.items.find(({ id }) => id === category)).not.toHaveProperty('default_profit_percent');
  // Each save raises the record's version by one, so these saves have to run one after the other.
  expect(await save(record_version + 1, {})).toBe(44);
  expect(await save(record_version + 2, { default_profit_percent: null })).toBe(null);
});

test('of two people who sort at once the first one’s order stands', async () => {
  const before = await order();
  const first = orderRequest(before);
  const second = orderRequest(before);
  // Two different orders from the same version: of a, b, c the first makes c, b, a and the second
  // b, c, a.
  first.categories.reverse();
  second.categories.push(second.categories.shift() ?? '');
  const save = async (body: object) => (await owner.send('PUT', catalogPaths.categoryOrder, body)).status;
  // The last request repeats the first with its operation id, and succeeds although its version is
  // no longer the present one.
  expect([await save(first), await save(second), await save(first)]).toEqual([200, 409, 200]);
  const after = await order();
  expect(after.categories.map(({ code }) => code)).toEqual(first.categories);
  expect(orderRequest(after).subcategories).toEqual(first.subcategories);
  // Version and operation id are fresh, so the missing category is the only ground for the
  // refusal.
  const half = { ...orderRequest(after), categories: first.categories.slice(1) };
  expect(await save(half), 'one category is missing').toBe(409);
});

test('what is in use stays, and the refusal says by how many', async () => {
  const used = await named('饮料');
  const keys = (await owner.get<CategoryShortcutConfig>(catalogPaths.shortcuts)).body;
  // The list sent replaces the one before, so exactly one key points at this category, and the
  // message below can be expected to say 1.
  const entries = [{ key: 'B', category_id: Number(used.id) }];
  await owner.send('PUT', catalogPaths.shortcuts, { entries, expected_version: keys.version, operation_id: id() });
  const remove = ({ id: category_id, record_version: expected_version }: CategoryRecord) =>
    owner.post<{ detail: string }>(catalogPaths.categoriesDelete, { category_id, expected_version, request_id: id() });
  const refusal = await remove(used);
  expect([refusal.status, refusal.body.detail]).toEqual([
    409,
    expect.stringMatching(/\d+ 件商品、\d+ 个二级分类、1 个收银快捷键/),
  ]);
  // A category with no products, subcategories or keys shows that the refusal comes from use and
  // not from the route.
  await owner.post(catalogPaths.categories, newCategory('空的'));
  expect((await remove(await named('空的'))).body).toEqual({ status: 'completed' });
  expect((await categories()).map(({ name }) => name)).not.toContain('空的');

  const { version: expected_version } = await units();
  const unit = await owner.post<{ detail: string }>(catalogPaths.unitsDelete, {
    code: 'kg',
    expected_version,
    operation_id: id(),
  });
  expect([unit.status, unit.body.detail]).toEqual([409, expect.stringMatching(/\d+ 件商品/)]);
});

test('a renamed unit stays with its products, and gets its standard name and place back', async () => {
  const present = await units();
  const kg = present.units.find(({ code }) => code === 'kg');
  const send = (method: 'PUT' | 'POST', path: string, body: object) =>
    owner.send<UnitChange>(method, path, { operation_id: id(), ...body });
  // The spread brings the code, by which the unit is found, and the other two names, which would
  // be emptied if they were left out.
  const renamed = await send('PUT', catalogPaths.unitsManage, {
    ...kg,
    name: 'kilo',
    expected_version: present.version,
  });
  const shown = await owner.get<InquiryRow[]>('/api/catalog/products/search?q=kilo&mode=keyword&limit=1&offset=0');
  expect(shown.body[0]?.unit).toBe('kilo');
  const codes = renamed.body.units.map(({ code }) => code).reverse();
  const ordered = await send('POST', catalogPaths.unitsOrder, { codes, expected_version: renamed.body.version });
  expect(ordered.body.units.map(({ code }) => code)).toEqual(codes);

  // Without confirm this is a question and not a write, so it goes without an operation id.
  const restore = { expected_version: ordered.body.version, selections: {} };
  const preview = await owner.post<UnitChange>(catalogPaths.unitsRestore, restore);
  // The preview carries the version of what is stored, which shows that nothing was written and
  // lets the same version serve for the confirmed request.
  expect([preview.body.status, (await units()).version]).toEqual(['preview', ordered.body.version]);
  const restored = await send('POST', catalogPaths.unitsRestore, { ...restore, confirm: true });
  expect(restored.body.units).toEqual(preview.body.units);
  // No unit is called kg at this point, so it is found by its code, gets its name back and moves
  // from the reversed order to third place.
  expect(restored.body.units.slice(0, 3).map(({ name }) => name)).toEqual(['u', 'g', 'kg']);
});

test('an employee may look, and change nothing', async () => {
  const employee = await shop.signedIn('CARLOS');
  expect((await employee.get(catalogPaths.categoryOrder)).status).toBe(200);
  // The last body lacks the codes and the version. It still has to get 403 and not 400, because
  // rights are checked before the body is read.
  const writes = [
    ['POST', catalogPaths.categories, newCategory('不行')],
    ['PUT', catalogPaths.categoryOrder, orderRequest(await order())],
    ['POST', catalogPaths.unitsOrder, { operation_id: id() }],
  ] as const;
  for (const [method, path, body] of writes) expect((await employee.send(method, path, body)).status).toBe(403);
});

test('the region of a store decides its unit prices; whose store it is says its address', async () => {
  const { body: access } = await owner.get<{ resources: { id: string }[] }>(databasePaths.access);
  // The id is encoded because the colon after "database" is part of a single path segment.
  const store = `${labelRegionPath}${encodeURIComponent(`database:${access.resources[0]?.id}`)}`;
  const preview = async () => {
    const pack = { price: '1500', net_quantity: '750', net_unit: 'mL' };
    return (await owner.post<UnitPricePreview>(`${store}/unit-price-preview`, pack)).body.items[0]?.denominator;
  };
  // The same pack is priced per litre while no region is chosen and per 100 mL once the region is
  // CABA, so the stored choice alone makes the difference.
  expect([(await owner.get(`${store}/label-region`)).body, await preview()]).toEqual([{ region: null }, '1 L']);
  expect((await owner.send('PUT', `${store}/label-region`, { region: 'Rosario' })).status).toBe(400);
  await owner.send('PUT', `${store}/label-region`, { region: 'CABA' });
  expect([(await owner.get(`${store}/label-region`)).body, await preview()]).toEqual([{ region: 'CABA' }, '100 mL']);

  // A store that exists but is not open to this account gives 403, an address that names no store
  // gives 404.
  const stranger = await shop.signedIn('HONGYUN');
  expect((await stranger.get(`${store}/label-region`)).status).toBe(403);
  const other = `${labelRegionPath}no-such-store/label-region`;
  expect((await owner.get(other)).status).toBe(404);
});
