/*
 * Checks the rules by which a failed or refused request is judged, without network or page: each
 * table row goes straight into a function and its result is compared. Errors pass through
 * `withDoubt` before `isInDoubt` and `reasonOf` read them, as the latter two go by the message
 * text alone. The path tests pin what `answerRefusedReply` and `sendCall` build on. Only the last
 * test leaves something behind, in the module's set of remembered request ids.
 */
import { describe, expect, it, test } from 'vitest';
import { isForegroundRead, requestKind, sparesProductBackup } from '../sessions/request-paths';
import { ApiError, errorStatus, readRefusal } from './error';
import { isOwnProductMutation, rememberProductMutationRequest } from './own-product-mutations';
import { isInDoubt, permissionRefusal, reasonOf, refusals, withDoubt } from './refusals';

// The 504 counts as unheard because its message equals `refusals.gateway`, not because of its
// status. The 409 passes through unchanged and only loses its closing "。", since the caller's own
// sentence follows.
test.each([
  [new TypeError('Failed to fetch'), true, '没有收到答复'],
  [new DOMException('signal timed out', 'TimeoutError'), true, '没有收到答复'],
  [new ApiError(504, { message: refusals.gateway }), true, '没有收到答复'],
  [new ApiError(409, { message: '名称重复。' }), false, '名称重复'],
  [new Error('请先选择门店'), false, '请先选择门店'],
])('a change that ends with "%s" may have been made: %s', (error, mayBeMade, reason) => {
  expect([isInDoubt(withDoubt(error)), reasonOf(withDoubt(error))]).toEqual([mayBeMade, reason]);
});

describe('a refused reply', () => {
  // A code inside `detail` wins over one beside it, and the fallback text stands in wherever no
  // message can be read. `toMatchObject` compares just the fields named here, so further ones
  // don't fail a row.
  it.each([
    [{ detail: '没有找到该商品' }, { message: '没有找到该商品', code: '' }],
    [
      { detail: { message: '已被修改', code: 'INNER' }, code: 'OUTER' },
      { message: '已被修改', code: 'INNER' },
    ],
    [
      { detail: {}, code: 'OUTER', field: 'name' },
      { message: '默认', code: 'OUTER', field: 'name' },
    ],
    [undefined, { message: '默认', code: '' }],
    ['<html>', { message: '默认', code: '' }],
  ])('says what %o holds', (body, refusal) => {
    expect(readRefusal(body, '默认')).toMatchObject(refusal);
  });

  it('keeps the conflict and the record that callers need', () => {
    const body = { detail: { message: '未完成', operation_id: 'o1' }, conflict: { name: '周末' } };
    const failure = new ApiError(409, readRefusal(body, ''));
    expect(failure).toMatchObject({ status: 409, conflict: { name: '周末' }, detail: { operation_id: 'o1' } });
    // Errors that carry no HTTP status, and even null, give 0, so callers can compare numbers
    // without a check first.
    expect([errorStatus(failure), errorStatus(new TypeError('x')), errorStatus(null)]).toEqual([409, 0, 0]);
  });
});

describe('what the owner withheld from a device', () => {
  const granted = { is_owner: false, network_permissions: { lan: ['view_products' as const], remote: [] } };
  // Where `effective_permissions` is present it replaces the list of the network: `view_sales` is
  // granted on `lan` although that list holds just `view_products`. A mode other than `lan` or
  // `remote` refuses nothing.
  it.each([
    ['view_products', granted, 'lan', false],
    ['view_products', granted, 'remote', true],
    ['view_sales', granted, 'lan', true],
    ['view_sales', { ...granted, effective_permissions: ['view_sales' as const] }, 'lan', false],
    ['view_sales', granted, 'unavailable', false],
    ['view_sales', { ...granted, is_owner: true }, 'lan', false],
    [null, granted, 'remote', false],
  ] as const)('%s, %o, %s', (needed, database, mode, isRefused) => {
    const refusal = permissionRefusal(needed, database, mode);
    expect(refusal?.status).toBe(isRefused ? 403 : undefined);
  });
});

// The `-old` rows keep a path from matching by its mere beginning, and the rows with a query show
// that it doesn't hinder the match.
test.each([
  ['/api/outage-checkout/receipts', 'POST', 'isCheckoutPosting', true],
  ['/api/outage-checkout/receipts', 'GET', 'isCheckoutPosting', false],
  ['/api/outage-checkout/catalog', 'GET', 'isStoreResource', true],
  ['/api/tax-invoices/months/2026-03', 'GET', 'isStoreResource', true],
  ['/api/crawlers/vital/credentials', 'PUT', 'isStoreResource', true],
  ['/api/outage-checkout/receipts/a/b/post', 'POST', 'isCheckoutPosting', false],
  ['/api/pos-cashiers-old', 'GET', 'isCashier', false],
  ['/api/database-access/grants/7/delete', 'POST', 'isGrant', true],
  ['/api/database-access/grants/7/other', 'POST', 'isGrant', false],
  ['/api/store/v1/catalog/categories/3?resource_id=7', 'PUT', 'isStoreCatalog', true],
  ['/api/store/v1/catalog/categories-old', 'GET', 'isStoreCatalog', false],
  ['/api/pos-products?x=1', 'DELETE', 'isProductWrite', true],
] as const)('%s by %s: %s is %s', (path, method, kind, expected) => {
  expect(requestKind(path, method)[kind]).toBe(expected);
});

test('reads that the user waits for overtake others', () => {
  expect(isForegroundRead('/api/pos-products/779/recent-sales?days=30')).toBe(true);
  expect(isForegroundRead('/api/pos-products/779/recent-sales', true)).toBe(false);
  expect(isForegroundRead('/api/pos-products/779/recent-sales/1')).toBe(false);
  expect(isForegroundRead('/api/database-access', true)).toBe(true);
});

test('refused checkout requests of the phone leave its product copy alone', () => {
  // With true here `deniesProducts` answers false, so a 403 on a shift isn't reported to the
  // backup as a denial; a 401 still is.
  expect(sparesProductBackup('/api/pos-shifts/1', true)).toBe(true);
  expect(sparesProductBackup('/api/pos-shifts/1', false)).toBe(false);
  expect(sparesProductBackup('/api/identity/stores/1', false)).toBe(true);
  expect(sparesProductBackup('/api/pos-products/1', true)).toBe(false);
});

test('the page knows its last 256 product writes again', () => {
  const isOwn = (id: number) => isOwnProductMutation({ mutation: { request_id: `r${id}` } });
  // The 257th id makes the set one too large, and the first inserted, `r1`, goes; `r2` to `r257`
  // remain.
  for (let id = 1; id <= 257; id += 1) rememberProductMutationRequest(`r${id}`);
  expect([isOwn(1), isOwn(2), isOwn(257), isOwnProductMutation(null)]).toEqual([false, true, true, false]);
});
