/*
 * Tests the bridge that the page publishes on the window: opening a product, the right to change
 * prices in a batch, readiness to resume a print, and reading products for the print table. Each
 * test opens a fresh frame through openBridge and steers the bridge by the services it provides,
 * some of them changed halfway to show that they are asked anew with each call.
 */
import { expect, test, vi } from 'vitest';
import { publishAppBridge } from '../../../core/bridge/app-bridge';
import type { ApiOptions } from '../../../core/requests/options';
import { received } from '../../../core/requests/received-under-test';
import { provide, type Services } from '../../../core/services';
import { state } from '../../../core/state';
import { openFrame } from './frame-under-test';

/**
 * By default the store is the user's own and may be written to; answers are spread last and
 * override that.
 */
function openBridge(answers: Partial<Services> = {}) {
  const { said } = openFrame();
  provide({ isOwnInquiryStore: () => true, canUseSelectedDatabaseWrite: () => true, ...answers });
  publishAppBridge();
  const bridge = window.LumatraAppBridge;
  if (!bridge) throw new Error('The page published no bridge.');
  return { bridge, said };
}

test('a purchase row opens its product only by a whole barcode of the own store', async () => {
  const openPosProductEditor = vi.fn(async () => true);
  const { bridge, said } = openBridge({ openPosProductEditor });
  // Empty, missing, with a letter, and 33 digits, one more than the longest that passes below.
  for (const value of ['', null, '12a4', '1'.repeat(33)]) expect(await bridge.editPurchaseProduct(value)).toBe(false);
  // Such values are refused without a word, and the editor isn't called.
  expect([openPosProductEditor.mock.calls, said]).toEqual([[], []]);
  for (const value of [7790060023653, '1'.repeat(32)]) expect(await bridge.editPurchaseProduct(value)).toBe(true);
  provide({ isOwnInquiryStore: () => false });
  expect(await bridge.editPurchaseProduct('1')).toBe(false);
  // The two calls are those of the accepted barcodes; the single message comes from the store that
  // isn't the user's own.
  expect([openPosProductEditor.mock.calls.length, said.length]).toEqual([2, 1]);
});

test('batch prices are refused for the first reason that holds, and for that alone', () => {
  // All three reasons hold at first, and each step below takes away the foremost. The last shows
  // that batch_price among the permissions isn't enough while the effective ones are empty.
  const { bridge, said } = openBridge({
    databaseBackupReadOnly: () => true,
    canUseSelectedDatabaseWrite: () => false,
    inquiryStoreDatabaseResource: () =>
      JSON.parse('{"is_owner":false,"permissions":["batch_price"],"effective_permissions":[]}'),
  });
  // Takes the message off the list, so the empty list at the end proves that each refusal said
  // only one thing.
  const canWrite = (): [boolean, string | undefined] => [bridge.batchPriceWorkspace.canWrite(), said.pop()];
  expect(canWrite()).toEqual([false, '当前使用本机备份，请重新连接商品数据库后再批量改价']);
  provide({ databaseBackupReadOnly: () => false });
  expect(canWrite()).toEqual([false, '数据库连接失败，请重新连接后再尝试批量改价']);
  provide({ canUseSelectedDatabaseWrite: () => true });
  expect(canWrite()).toEqual([false, '当前设备没有批量改价权限']);
  expect(said).toEqual([]);
});

test('an interrupted print waits for a live database', () => {
  const { bridge } = openBridge();
  expect(bridge.printerRecoveryReady()).toBe(true);
  state.databaseDetectionPending = true;
  expect(bridge.printerRecoveryReady()).toBe(false);
  // Put back first, so that the backup alone is the reason in the next check.
  state.databaseDetectionPending = false;
  provide({ usingChosenDatabaseBackup: () => true });
  expect(bridge.printerRecoveryReady()).toBe(false);
});

test('the print table gets its products in pieces, and none of another database', async () => {
  const asked: string[][] = [];
  // Answers with the barcodes it was asked for and notes each piece, which makes size and order
  // visible.
  const api = async <T>(_path: string, options?: ApiOptions): Promise<T> => {
    const { barcodes } = received(options?.json);
    asked.push(barcodes);
    return JSON.parse(JSON.stringify({ items: barcodes.map((barcode: string) => ({ barcode })) }));
  };
  const identity = { resource_id: '7' };
  const currentScopedIdentity = () => JSON.parse(JSON.stringify(identity));
  const { bridge } = openBridge({ api, currentScopedIdentity });
  const barcodes = Array.from({ length: 60 }, (_, index) => String(index));
  const products = await bridge.readLabelTableProducts('7', ['origin'], barcodes);
  expect(products.map(({ barcode }) => barcode)).toEqual(barcodes);
  // 60 barcodes make one piece of 50 and one of 10.
  expect(asked.map(({ length }) => length)).toEqual([50, 10]);
  await expect(bridge.readLabelTableProducts('8', [], ['1'])).rejects.toThrow('已变化');
  // Still two: database 8 isn't the current 7, and the call was refused before any request.
  expect(asked).toHaveLength(2);
});
