/*
 * Tests that a till renews its grant by itself, with a mocked roster behind the API and a clock
 * that the tests move. followGrant is started once on the fake interval, and what it does is
 * judged by the grant in the kept state. The module's own marks of the last answer live on from
 * test to test.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { checkoutPaths } from '../../../contract/checkout';
import { ApiError } from '../../core/requests/error';
import { openTillPage, scopeNow, signedIn } from '../till-under-test';
import { sealGrant, type TestShopkeeper, testShopkeeper } from './grant-under-test';
import { ownContext, recordOnline, rememberGrant } from './grants';
import { readState } from './kept-state';
import { followGrant, renewGrant } from './renewal';
import { offlineScopeKey } from './scope';

const hour = 3_600_000;
let shop: TestShopkeeper;
const roster = vi.fn<(query: URLSearchParams) => unknown>();

beforeAll(async () => {
  shop = await testShopkeeper();
  openTillPage({
    api: (async (path: string) => {
      // Only the roster answers. The payment policy gets a 404, which a renewal ignores.
      const [route, query] = path.split('?');
      if (route !== checkoutPaths.roster) throw new ApiError(404, { message: path });
      return roster(new URLSearchParams(query));
    }) as never,
  });
  Object.assign(scopeNow, shop.scope);
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  followGrant();
});
beforeEach(async () => {
  roster.mockReset();
  // The envelope is sealed for the key in the query, as a new one is asked for with each request.
  roster.mockImplementation(async (query) => ({
    offline_grant_envelope: await sealGrant(await shop.grant(), query.get('offline_key') ?? ''),
  }));
  // Without a grant the device is no till and nothing is renewed. This also undoes the withdrawal
  // of an earlier test.
  await rememberGrant(scopeNow, { offline_grant: await shop.grant() });
});

const keptGrant = async () => (await readState(offlineScopeKey(scopeNow))).grant;

/** Minutes go by until it is so. */
const waitFor = (check: () => Promise<void>): Promise<void> =>
  vi.waitFor(
    async () => {
      vi.advanceTimersToNextTimer();
      await check();
    },
    { timeout: 30_000, interval: 100 },
  );

test('a till that is open all day opens tomorrow without a network', async () => {
  for (let part = 0; part < 4; part += 1) {
    vi.setSystemTime(Date.now() + 3 * hour);
    await waitFor(async () => {
      const issuedAt = (await keptGrant())?.issued_at ?? 0;
      expect(Date.now() - issuedAt * 1000).toBeLessThan(hour);
    });
  }
  // It closes at eight in the evening, and at half past eight in the morning there is no line.
  vi.setSystemTime(Date.now() + 12.5 * hour);
  // Less than an hour old at closing, the grant is under 13.5 hours old now and still within its
  // day.
  expect((await ownContext(scopeNow)).items).toHaveLength(2);
});

test('an answer that fails is asked for again, and a right that was taken back is gone', async () => {
  roster
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockRejectedValue(new ApiError(403, { message: '没有收银权限' }));
  // The failed answer leaves the renewal due, so the next minute asks again; the 403 then removes
  // the grant.
  renewGrant();
  await waitFor(async () => expect(await keptGrant()).toBeNull());
  await expect(ownContext(scopeNow)).rejects.toThrow('尚未准备');
});

test('an answer from before somebody signed in doesn’t take the shift from her', async () => {
  const answer = async (query: URLSearchParams, changes = {}) => ({
    offline_grant_envelope: await sealGrant(await shop.grant(changes), query.get('offline_key') ?? ''),
  });
  roster.mockImplementation((query) => answer(query, { current_shift: signedIn.shift }));
  // This goes before the standing answer, once. She signs in while it is on its way, so it is
  // thrown away and the roster is asked again at once; the second answer knows her shift.
  roster.mockImplementationOnce(async (query) => {
    await recordOnline(scopeNow, signedIn);
    return answer(query);
  });
  renewGrant();
  await waitFor(async () => expect((await keptGrant())?.current_shift).toBeDefined());
  expect((await ownContext(scopeNow)).cashier_availability.resume_id).toBe(signedIn.cashier.id);
});
