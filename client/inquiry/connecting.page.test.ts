/*
 * Presses keys and starts a search while the database connection is still pending, then lets the
 * connection arrive and looks at the outcome. Both tests use one opened page whose access checks
 * and metadata reading hang on the same flag, so they change together once the promise is given.
 */
import { expect, it } from 'vitest';
import { inquiryPaths } from '../../contract/inquiry';
import { services } from '../core/services';
import { state } from '../core/state';
import { element } from '../ui/page-under-test';
import { later, openInquiry, settled } from './inquiry-under-test';

/** No connection is known yet; it is there once the test says so. */
function openWhileConnecting() {
  const connection = later();
  // Turns true only after the promise resolves, so a key that reads the categories too early runs
  // into the error thrown below.
  let isConnected = false;
  const page = openInquiry({
    ensureInquiryDatabaseAccess: async () => {
      await connection.promise;
      isConnected = true;
    },
    canUseSelectedDatabaseRead: () => isConnected,
    canUseSelectedDatabaseWrite: () => isConnected,
    requireOnlinePriceChange: () => true,
    loadPosProductMetadata: async () => {
      if (!isConnected) throw new Error('账号或商品数据库已经切换，请重新打开');
      return { categories: [{ id: 1, code: 'A', name: '粮油' }], subcategories: [], units: [] } as never;
    },
  });
  return { ...page, connection };
}

it.each([
  ['the categories', '#openProductCategoryFilter', () => element('#productPrimaryCategoryList').textContent, '粮油'],
  ['choosing products', '#batchRetailSwitch', () => String(state.batchRetailEditMode), 'true'],
])('%s, pressed while the page connects, wait for the connection', async (_, key, shown, wanted) => {
  const { connection, said } = openWhileConnecting();
  element(key).click();
  await settled();
  // Before the connection is given, the key must have had no effect; the same reading afterwards
  // must contain the wanted text.
  expect([shown(), said]).not.toContain(wanted);
  await connection.give(null);
  expect(shown()).toContain(wanted);
  expect(said.join()).not.toMatch(/不能|失败/);
});

it('a search for sales that is asked while the page connects is answered', async () => {
  const { catalogue, connection, said } = openWhileConnecting();
  services.setInquirySearchMode('sales', { focus: false });
  element<HTMLInputElement>('#globalSearchInput').value = 'yerba';
  // Not awaited, because the connection is given only on the next line and a search waiting for it
  // would never end here.
  void services.runInquirySearch({ userInitiated: true });
  await connection.give(null);
  expect([catalogue.to(inquiryPaths.search).length, said]).toEqual([1, []]);
});
