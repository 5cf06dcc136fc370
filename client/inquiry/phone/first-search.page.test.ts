/*
 * Searches while the phone is not yet connected, once by word and once by barcode. The first case
 * ends without an answer and looks at what the table says; the second holds the connection back
 * and lets it come late.
 */
import { afterAll, expect, it, vi } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { later, product, search, settled } from '../inquiry-under-test';
import { openPhoneInquiry } from './phone-under-test';

afterAll(() => {
  delete window.VarnoAndroid;
});

it('who searches before the phone has its products waits for them, and isn’t asked what he looks for', async () => {
  // The connection is checked under the search, which ends without an answer.
  openPhoneInquiry({ androidCatalogAvailable: () => false, searchAndroidCatalog: async () => false });
  state.databaseDetectionPending = true;
  await search('leche', 'keyword');
  expect(element('#marketSearchBody').textContent).toContain('正在查找本店商品…');
});

it('a barcode opens its product however long the phone takes to connect', async () => {
  // Only timeouts are faked, so promises and animation frames go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // One promise holds back both the access to the database and the answer for the barcode.
  const connection = later();
  let isConnected = false;
  const { catalogue, opened } = openPhoneInquiry({
    ensureInquiryDatabaseAccess: () => connection.promise.then(() => {}),
    canUseSelectedDatabaseRead: () => isConnected,
  });
  // What is read of the products waits for the connection.
  catalogue.answer(`${inquiryPaths.barcodeResolution}77`, async () => {
    await connection.promise;
    return { found: true, product: product('77') };
  });
  await search('77', 'barcode');
  await vi.advanceTimersByTimeAsync(20_000);
  // The flag changes first, because whatever goes on after the promise may ask for it at once.
  isConnected = true;
  await connection.give(null);
  await settled();
  vi.useRealTimers();
  expect(opened).toEqual(['77']);
});
