/*
 * Checks which unsent sales the till reports as held, and what it advises for them. Each test
 * keeps sales on a freshly opened till, then changes who stands there, the known rights or the
 * shop, and compares the whole text. The order matters: a receipt carries the seller, shop and
 * device it was sold with, while the reason for holding it is worked out anew from the present
 * scope.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ScopedIdentity } from '../../core/identity';
import { state } from '../../core/state';
import type { CheckoutReceipt } from '../services';
import { scopeNow } from '../till-under-test';
import { heldSales, heldSalesText } from './held-sales';
import { saveLocalTransaction } from './sale';
import { openSellingTill, refusal, type SalesServer, soldReceipt } from './server-under-test';
import { syncPendingReceipts } from './sync';

let server: SalesServer;

beforeEach(async () => {
  server = await openSellingTill();
});
afterEach(() => {
  // These lie in the shared application state, so rights or a name left over would change the
  // reasons in the next test.
  state.databaseAccess = null;
  state.dashboard = null;
  vi.unstubAllGlobals();
});

/**
 * Non-breaking spaces become plain ones, so that the expected texts can be typed normally.
 */
const told = async (): Promise<string> => heldSalesText(await heldSales()).replaceAll('\u00a0', ' ');
const luis = { account_key: 'luis', seller_name: 'Luis' };
const shutOut: Partial<ScopedIdentity> = { permissions: [] };

test.each<[string, Partial<CheckoutReceipt>, Partial<ScopedIdentity>, string]>([
  ['of another account', luis, {}, 'Luis 2 笔，共 $ 20,00，请Luis在这里登录一次'],
  [
    'of another, kept by an earlier release',
    { account_key: 'luis' },
    {},
    '原来的账号 2 笔，共 $ 20,00，请原来的账号在这里登录一次',
  ],
  [
    'of her who stands here, from an account that the server has lost',
    { account_key: 'ana-0', seller_name: 'Ana' },
    {},
    'Ana 2 笔，共 $ 20,00，请把单据交给店主核对',
  ],
  ['of another shop', { ...luis, resource_id: 'shop-2' }, {}, ''],
  ['of whoever stands here', {}, {}, ''],
  ['of whoever stands here while his authorization is on its way', {}, { lease_valid: false, lease_id: '' }, ''],
  [
    'from before this device had another key',
    { device_id: 'device-0', seller_name: 'Ana' },
    {},
    'Ana 2 笔，共 $ 20,00，请把单据交给店主核对',
  ],
])('two sales %s', async (_, sale, whoStandsHere, text) => {
  state.dashboard = { current_user: { display_name: 'Ana' } } as never;
  for (const number of [1, 2]) await saveLocalTransaction(soldReceipt(number, sale));
  Object.assign(scopeNow, whoStandsHere);
  // An empty expectation stays empty: without held sales there is no sentence at all, not a frame
  // around nothing.
  expect(await told()).toBe(text && `这台设备还有收银没有入账：${text}。`);
});

test('what was sold for a shop that its computer has given up is told, wherever the till works by now', async () => {
  await saveLocalTransaction(soldReceipt(1, { seller_name: 'Ana' }));
  const shops = (replaced?: string) => ({ resources: [{ id: 'shop-1', is_owner: true, replaced }] }) as never;
  // The replaced shop is looked for before the present one, so her own sale for shop-1 is told
  // even while the till works in shop-2. Without the replacement neither shop holds it back.
  for (const resource_id of ['shop-1', 'shop-2']) {
    Object.assign(scopeNow, { resource_id });
    state.databaseAccess = shops('门店电脑现在使用“永兴”的商品数据库。');
    expect(await told()).toContain('Ana 1 笔，共 $ 10,00，门店电脑已换了商品数据库');
    state.databaseAccess = shops();
    expect(await told()).toBe('');
  }
});

test('sales that only the app has kept count, too', async () => {
  const call = async (operation: string): Promise<unknown> =>
    operation === 'ledger.list' ? { receipts: [soldReceipt(1, luis)] } : {};
  vi.stubGlobal('NativeIdentity', { call, generation: 1 });
  expect(await told()).toContain('Luis 1 笔');
});

test.each([409, 403])(
  'what a clerk sold after her right had ended is refused (%i): she reads it, and so does the next one, until she may sell again',
  async (status) => {
    for (const number of [1, 2]) await saveLocalTransaction(soldReceipt(number, { seller_name: '周晓岚' }));
    state.databaseAccess = { resources: [{ id: 'shop-1', is_owner: false, permissions: [] }] } as never;
    Object.assign(scopeNow, shutOut);
    server.fail = () => refusal(status);
    await syncPendingReceipts();
    const text = '这台设备还有收银没有入账：周晓岚 2 笔，共 $ 20,00，请把单据交给店主核对。';
    expect(await told()).toBe(text);
    // Luis may sell, yet the advice doesn't become a sign-in by the seller: the refusal is kept
    // with the receipt and outlives the change of account.
    Object.assign(scopeNow, { account_key: 'luis', permissions: ['checkout_sale'] });
    expect(await told()).toBe(text);

    // Only the account changes back; the right to sell stays from the step before.
    scopeNow.account_key = 'ana';
    expect(await told()).toBe('');
  },
);

test.each([
  ['there', { status: 'active', permissions: ['checkout_sale'] }, '请Luis在这里登录一次'],
  ['at another device alone', { status: 'suspended', permissions: ['checkout_sale'] }, '请把单据交给店主核对'],
  ['to see products', { status: 'active', permissions: ['product_read'] }, '请把单据交给店主核对'],
] as const)('an owner who has let a clerk in again %s reads what helps now', async (_, right, help) => {
  await saveLocalTransaction(soldReceipt(1, { ...luis, seller_shut_out: true }));
  const { resource_id, device_id } = scopeNow;
  const grant = { user_id: 'luis', resource_id, device_id, ...right };
  // An active grant for device-2, put first on purpose. As soon as there is a grant for this
  // device, it alone decides, so the suspended one yields the owner's advice although Luis may
  // sell elsewhere.
  const elsewhere = { ...grant, device_id: 'device-2', status: 'active', permissions: ['checkout_sale'] };
  state.databaseAccess = { resources: [], grants: [elsewhere, grant] } as never;
  expect(await told()).toBe(`这台设备还有收银没有入账：Luis 1 笔，共 $ 10,00，${help}。`);
});
