/*
 * Tests price sharing over HTTP against one running test shop, mostly between the two owners demo
 * and hongyun. The set-up collects account ids and numbers and the barcodes that both sell; choose
 * then stores what one owner allows the other, and sees tells whether a price comes back under a
 * shop's name. All tests work on the same stored choices and search allowances, so they set the
 * choices they need, and their order matters in places.
 */
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { editorPaths, type ReferencePrice } from '../../../contract/editor';
import {
  noSuchUser,
  priceSharingPaths,
  type ReferenceSettings,
  type ReferenceSharing,
  type ReferenceUser,
} from '../../../contract/price-sharing';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';

let shop: TestShop;
let demo: Visitor;
let hongyun: Visitor;
const users: Record<string, { id: string; user_number: string }> = {};

beforeAll(async () => {
  shop = await startTestShop();
  demo = await shop.signedIn('demo');
  hongyun = await shop.signedIn('HONGYUN');
  for (const name of ['demo', 'HONGYUN', 'NUEVA']) {
    const { body } = await (await shop.signedIn(name)).get<{ id: string; user_number: string }>('/api/account');
    users[name] = body;
  }
  const barcodes = async (visitor: Visitor) => {
    const { body } = await visitor.get<{ barcode: string }[]>('/api/catalog/products/list?limit=1000');
    return body.map((row) => row.barcode);
  };
  const others = new Set(await barcodes(hongyun));
  // shared and barcode are declared further down. That works because this callback runs only after
  // the whole module has been evaluated.
  shared = (await barcodes(demo)).filter((code) => others.has(code));
  [barcode = ''] = shared;
  expect(shared.length).toBeGreaterThan(10);
});
afterAll(() => shop.close());

type Choice = 'views' | 'shares' | 'both' | 'neither';

/**
 * Sends a complete list with at most one contact. 'neither' keeps the contact without any
 * permission, while 'none' sends an empty list. The source is named by account id, the one allowed
 * to see prices by user number.
 */
function choose(visitor: Visitor, other: string, choice: Choice | 'none') {
  const { id = '', user_number = '' } = users[other] ?? {};
  const settings: ReferenceSettings = {
    contact_user_ids: choice === 'none' ? [] : [id],
    source_user_ids: choice === 'views' || choice === 'both' ? [id] : [],
    identifiers: choice === 'shares' || choice === 'both' ? [user_number] : [],
  };
  return visitor.send<ReferenceSharing>('PUT', priceSharingPaths.sharing, settings);
}

/** Products that both shops sell, and one of them. */
let shared: string[] = [];
let barcode = '';
const lookUp = (visitor: Visitor) => visitor.get<ReferencePrice>(editorPaths.referencePrices + barcode);

async function sees(visitor: Visitor, shopName: string): Promise<boolean> {
  const { body } = await lookUp(visitor);
  // A nameless price from the market doesn't count as seen, nor does an answer without sources.
  return (body.sources ?? []).some(({ name }) => name.includes(shopName));
}

describe('the price of another shop', () => {
  // Seeing takes two consents: the viewer's views and the other's shares. In the last row demo has
  // both and the other only shares, so demo sees his price, but he, not having asked for views,
  // doesn't see demo's.
  test.each<[Choice | 'none', Choice | 'none', boolean, boolean]>([
    // What demo and HONGYUN choose, and who then sees the other's price.
    ['both', 'both', true, true],
    ['both', 'none', false, false],
    ['both', 'neither', false, false],
    ['views', 'views', false, false],
    ['shares', 'shares', false, false],
    ['views', 'shares', true, false],
    ['shares', 'views', false, true],
    ['both', 'shares', true, false],
  ])('demo chooses %s, the other %s: seen by demo %s, by the other %s', async (mine, his, seenByMe, seenByHim) => {
    // Both sides are set for every row, as the choices of the row before are still stored.
    await choose(demo, 'HONGYUN', mine);
    await choose(hongyun, 'demo', his);
    expect([await sees(demo, '鸿运杂货'), await sees(hongyun, '永兴超市')]).toEqual([seenByMe, seenByHim]);
  });

  test('goes at once when one of them stops, with all that was told of his prices', async () => {
    await choose(demo, 'HONGYUN', 'both');
    await choose(hongyun, 'demo', 'both');
    const him = async (): Promise<ReferenceUser | undefined> =>
      (await demo.get<ReferenceSharing>(priceSharingPaths.sharing)).body.users[0];
    expect(await him()).toMatchObject({ price_count: expect.any(Number), freshness: 'normal', shares_with_me: true });
    expect((await him())?.price_count).toBeGreaterThan(0);
    // Only the other side withdraws. demo still has him on the list, so his name remains while the
    // count and the time of his prices go.
    await choose(hongyun, 'demo', 'none');
    expect(await him()).toMatchObject({ price_count: 0, prices_updated_at: null, display_name: '黄鸿运' });
    expect(await sees(demo, '鸿运杂货')).toBe(false);
  });

  test('is told without cost, stock or sales, and not to the staff', async () => {
    await choose(demo, 'HONGYUN', 'both');
    await choose(hongyun, 'demo', 'both');
    const [open] = (await lookUp(demo)).body.sources;
    // The keys are compared exactly, so a field added to the answer fails here until somebody
    // decides that other shops may know it.
    expect(Object.keys(open ?? {}).sort()).toEqual(['date', 'is_named', 'name', 'price']);
    // The agreement is still in force and the barcode the same, so it's the staff account that
    // makes the difference.
    expect(await sees(await shop.signedIn('LINMEI'), '鸿运杂货')).toBe(false);
  });
});

test('the market counts a shop without its name, and for one more day after it has left', async () => {
  // Without this contact no agreement can show the price by name, and what demo gets below comes
  // from the market.
  await choose(demo, 'HONGYUN', 'none');
  const takePart = async (enabled: boolean) => {
    const { body } = await hongyun.send<ReferenceSharing>('PUT', priceSharingPaths.market, { enabled });
    return body.market;
  };
  const samples = async (code: string) =>
    (await demo.get<ReferencePrice>(editorPaths.referencePrices + code)).body.sample_count;
  // One that nobody else in the market sells.
  let rare = '';
  // Starting from a product with 0 samples makes the 1 after joining attributable to this shop
  // alone.
  for (const code of shared) if ((await samples(code)) === 0) rare = code;

  expect(await takePart(true)).toMatchObject({ enabled: true, status: 'active', grace_ends_at: null });
  expect(await samples(rare)).toBe(1);
  expect(await sees(demo, '鸿运杂货')).toBe(false);
  const left = await takePart(false);
  expect(left).toMatchObject({ enabled: false, status: 'grace', in_grace: true });
  // Leaving again gains no further day.
  expect(await takePart(false)).toEqual(left);
  expect(await samples(rare)).toBe(1);

  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  // Moves the end of the extra day one millisecond into the past instead of waiting for it. The
  // next request must already leave the shop out.
  accounts.prepare('UPDATE market_members SET counted_until = ?').run(Date.now() - 1);
  accounts.close();
  expect(await samples(rare)).toBe(0);
});

describe('the list of contacts', () => {
  // Searches are made by demo unless told otherwise, which keeps hongyun's allowance whole for the
  // last test.
  const find = (number: string, visitor = demo) =>
    visitor.get<{ user: ReferenceUser; detail: string }>(priceSharingPaths.users + number);

  test('finds owners of a shop by their number alone, and tells nothing of their shop', async () => {
    await choose(hongyun, 'demo', 'none');
    const { body } = await find(users.HONGYUN?.user_number ?? '');
    // is_contact is false because demo emptied its list in the market test above; price_count is 0
    // because the other side has just withdrawn.
    expect(body.user).toMatchObject({ display_name: '黄鸿运', is_contact: false, paired: true, price_count: 0 });
    expect(await find('HONGYUN')).toMatchObject({ status: 404, body: { detail: noSuchUser } });
    expect((await find(users.NUEVA?.user_number ?? '')).status).toBe(404);
    // One's own number is found, but answered with 400 rather than 404.
    expect((await find(users.demo?.user_number ?? '')).status).toBe(400);
  });

  test('refuses as a whole what goes beyond its limits or names strangers', async () => {
    await choose(demo, 'HONGYUN', 'both');
    const { id = '', user_number = '' } = users.HONGYUN ?? {};
    // Made-up ids are enough to go beyond a limit, since readChoices checks the sizes before it
    // looks up any account.
    const ids = (count: number) => Array.from({ length: count }, (_, index) => `id-${index}`);
    const refused: ReferenceSettings[] = [
      { contact_user_ids: ids(21), source_user_ids: [], identifiers: [] },
      { contact_user_ids: [id], source_user_ids: ids(4), identifiers: [] },
      { contact_user_ids: ['nobody'], source_user_ids: [], identifiers: [] },
      { contact_user_ids: [users.demo?.id ?? ''], source_user_ids: [], identifiers: [] },
      { contact_user_ids: [], source_user_ids: [id], identifiers: [] },
      { contact_user_ids: [], source_user_ids: [], identifiers: [user_number] },
    ];
    for (const settings of refused)
      expect((await demo.send('PUT', priceSharingPaths.sharing, settings)).status).toBe(400);
    // After six refusals the list must still be the one stored at the start, with both
    // permissions.
    const { body } = await demo.get<ReferenceSharing>(priceSharingPaths.sharing);
    expect(body.users).toMatchObject([{ id, is_contact: true, is_reference: true, is_shared: true }]);
  });

  test('is no business of the staff', async () => {
    const manager = await shop.signedIn('LINMEI');
    expect((await manager.get(priceSharingPaths.sharing)).status).toBe(403);
    // Being an owner is checked before the number is looked up, so the answer is 403 whether or
    // not the number exists.
    expect((await find('100050', manager)).status).toBe(403);
  });

  test('can’t be used to try all numbers', async () => {
    // 40 searches against 30 allowed leave 10 refused. This holds only while hongyun hasn't
    // searched before: demo, with four searches behind it, would get 14. The other answers may
    // differ in status, so only 429 is counted.
    const answers = await Promise.all(Array.from({ length: 40 }, (_, index) => find(String(100000 + index), hongyun)));
    expect(answers.filter(({ status }) => status === 429).length).toBe(10);
  });
});
