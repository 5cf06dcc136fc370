/*
 * Runs ActivityWrites against a small shop in memory and checks what the shop holds after requests
 * or their answers were lost, refused or overtaken by another device. Each test gets a fresh Shop;
 * its `ways` decide the fate of the coming requests in turn, and the provided services lead to it.
 * Reading the directory copies the shop's rules into promotionLists. Since each write raises a
 * rule's revision by one, the revision shows how many writes really took place.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PromotionRule, PromotionRuleRequest } from '../../../contract/promotions';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { promotionLists } from '../lists';
import { type ActivityInput, ActivityWrites } from './writes';

/** What happens to a request on its way. */
type Way = 'arrives' | 'never arrives' | 'loses its answer' | 'is refused';

/** Does what a shop does: it knows each request by its id, and writes only to what the user has seen. */
class Shop {
  /**
   * Replaced by a new array at each write, never changed in place, so a list that was handed to
   * promotionLists earlier stays as it was read.
   */
  rules: PromotionRule[] = [];
  ways: Way[] = [];
  readonly #answers = new Map<string, PromotionRule>();

  readonly api = async (path: string, { method = 'GET', json }: ApiOptions = {}): Promise<unknown> => {
    // Each request uses up one way; when none is left, requests arrive.
    const way = this.ways.shift() ?? 'arrives';
    if (way === 'never arrives') throw new TypeError('Failed to fetch');
    if (way === 'is refused') throw new ApiError(422, { message: '不行' });
    const reply = this.#write(method, path, received(json));
    // Thrown after the write, with the same error as for a request that never arrived: the sender
    // can't tell the two apart, but the shop has changed.
    if (way === 'loses its answer') throw new TypeError('Failed to fetch');
    return reply;
  };

  #write(method: string, path: string, request: PromotionRuleRequest): PromotionRule | null {
    // A repeated request id gets the first answer again without a second write. Deletions aren't
    // remembered, so a repeated one finds no rule and gets the 404.
    const known = this.#answers.get(request.request_id);
    if (known) return known;
    const id = path.split('/')[4];
    const before = this.rules.find((rule) => rule.id === id);
    if (id && !before) throw new ApiError(404, { message: '该活动已被删除。' });
    // The request must name exactly the revision that is stored; a missing one is refused as well.
    if (before && request.expected_revisions?.[before.id] !== before.revision) {
      throw new ApiError(409, { message: '该活动已在其他设备修改' });
    }
    this.rules = this.rules.filter((rule) => rule !== before);
    if (method === 'DELETE') return null;
    const { name, weekdays, starts_on, ends_on, type } = request;
    const revision = (before?.revision ?? 0) + 1;
    const rule: PromotionRule = {
      ...{ id: id ?? `${this.#answers.size + 1}`, revision, editable: true },
      ...{ name, weekdays, starts_on, ends_on, type },
    };
    this.rules = [...this.rules, rule];
    this.#answers.set(request.request_id, rule);
    return rule;
  }

  get activities(): string[] {
    return this.rules.map(({ name, revision }) => `${name} ${revision}`);
  }
}

const input = (name: string): ActivityInput => ({
  ...{ name, starts_on: null, ends_on: null, weekdays: [1] },
  ...{ type: 'order_total', amount_threshold: 100, amount_off: 10 },
});

const stored = (revision: number): PromotionRule => ({
  ...{ id: '9', revision, editable: true, type: 'order_total', name: 'before' },
  ...{ starts_on: null, ends_on: null, weekdays: [1] },
});

let shop: Shop;
const notice = vi.fn();

// The api function looks up `shop` at each call and so reaches the shop of the current test. The
// cache key begins with 7, the resource_id of the scope below.
beforeEach(() => {
  shop = new Shop();
  provide({
    api: (path, options) => shop.api(path, options) as never,
    posProductMetadataCacheKey: () => '7|lan||1',
    loadPromotionDirectory: async () => {
      promotionLists.rules = shop.rules;
    },
    notice,
  });
});

const scope = { resource_id: '7', database_fingerprint: 'f' };
/**
 * An empty name stands for a deletion. Errors are swallowed because the tables check only what is
 * left in the end.
 */
async function press(writes: ActivityWrites, name: string): Promise<void> {
  await (name ? writes.save(input(name)) : writes.delete()).catch(() => {});
}

// Saving "a" and then "b" must never leave two activities. Where the answer to "a" was lost, "b"
// becomes its revision 2. "b 2" after a first request that never arrived means that "a" was
// written after all, before "b". After a refusal nothing is open, so "b" is a first write with
// revision 1.
test.each<[Way[], string[], string[]]>([
  [['loses its answer'], ['a', 'a'], ['a 1']],
  [['loses its answer'], ['a', 'b'], ['b 2']],
  [['loses its answer', 'never arrives'], ['a', 'b', 'b'], ['b 2']],
  [['never arrives'], ['a', 'b'], ['b 2']],
  [['is refused'], ['a', 'b'], ['b 1']],
])('a new activity that %j, saved as %j, is there as %j', async (ways, names, activities) => {
  shop.ways = ways;
  const writes = new ActivityWrites(scope, undefined);
  for (const name of names) await press(writes, name);
  expect(shop.activities).toEqual(activities);
});

// The rule starts at revision 3. The lost change makes it 4, repeating "a" leaves it at 4, and "b"
// makes it 5. A deletion after a lost change, or after a lost deletion, ends with an empty shop
// and without hasFailed.
test.each<[Way[], string[], string[]]>([
  [['loses its answer'], ['a', 'a'], ['a 4']],
  [['loses its answer'], ['a', 'b'], ['b 5']],
  [['loses its answer'], ['a', ''], []],
  [['loses its answer'], ['', ''], []],
])('an activity whose change %j, saved as %j, is there as %j', async (ways, names, activities) => {
  const rule = stored(3);
  shop.rules = [rule];
  promotionLists.rules = [rule];
  shop.ways = ways;
  const writes = new ActivityWrites(scope, rule);
  for (const name of names) await press(writes, name);
  expect([shop.activities, writes.hasFailed]).toEqual([activities, false]);
});

// The user saw revision 3 while the shop has 4, so both saving and deleting are refused, and the
// other device's version stays untouched.
test('what somebody else has changed meanwhile stays', async () => {
  const rule = stored(3);
  promotionLists.rules = [rule];
  shop.rules = [{ ...rule, name: 'theirs', revision: 4 }];
  const writes = new ActivityWrites(scope, rule);
  // The page may have read it since, but the user hasn't seen it.
  promotionLists.rules = shop.rules;
  await expect(writes.save(input('mine'))).rejects.toThrow('该活动已在其他设备修改');
  await expect(writes.delete()).rejects.toThrow('该活动已在其他设备修改');
  expect([shop.activities, writes.hasFailed]).toEqual([['theirs 4'], true]);
});

// The key now begins with 8 while the scope names 7, so the save is rejected. Once the key begins
// with 7 again the same writes object works, and "a 1" shows that the rejected attempt had written
// nothing.
test('what was filled in for one shop isn’t written to another', async () => {
  const writes = new ActivityWrites(scope, undefined);
  provide({ posProductMetadataCacheKey: () => '8|lan||1' });
  await expect(writes.save(input('a'))).rejects.toThrow('门店或账号已切换');
  // The same shop on another way is still the same.
  provide({ posProductMetadataCacheKey: () => '7|remote||1' });
  await writes.save(input('a'));
  expect(shop.activities).toEqual(['a 1']);
});

// While the first part of the key is empty the shop isn't known yet. That must not count as a
// switch when 7 appears later.
test('what was filled in before the page had found its database is saved once it has', async () => {
  provide({ posProductMetadataCacheKey: () => '|server||1' });
  const writes = new ActivityWrites(scope, undefined);
  provide({ posProductMetadataCacheKey: () => '7|lan||1' });
  await writes.save(input('a'));
  expect(shop.activities).toEqual(['a 1']);
});
