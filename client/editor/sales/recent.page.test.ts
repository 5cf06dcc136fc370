/*
 * Runs the recent sales panel against a page with requests that the test answers by hand, which
 * lets it change the product or the scope while a read is pending. The first tests cover reading:
 * one request per product, dropped answers and the single retry. The second group opens the page
 * as the phone app and follows a row to its document and back, with the document services mocked.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { RecentSale } from '../../../contract/editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { barcode, isShown, openPanels, type PanelsUnderTest, settled, showProduct, text } from '../panels-under-test';

const android = 'VarnoAndroid/1.0';
/**
 * The seller's name contains tags on purpose: the rows must show them as text.
 */
const sale = (changes: Partial<RecentSale> = {}): RecentSale => ({
  sold_at: '2026-03-12T10:11:12',
  receipt_no: '0001-77',
  register: '1',
  operator: '3',
  operator_name: '<b>Ana</b>',
  quantity: 2,
  ...changes,
});
const list = (items: RecentSale[], limit = 60) => ({ barcode, limit, end_date: '2026-03-12', items });
const panel = '#posRecentSalesPanel';
const rows = (): HTMLElement[] => [...element('#posRecentSalesBody').querySelectorAll<HTMLElement>('tr')];
const toggle = (): void => element('#togglePosRecentSales').click();

test('the list is read when it is first opened, and says as much as the figures that are missing', async () => {
  const { requests } = openPanels();
  // Open, close and open again: three presses, yet only one request may go out.
  toggle();
  toggle();
  toggle();
  expect(requests.map(({ path }) => path)).toEqual([`/api/pos-products/${barcode}/recent-sales`]);
  await requests[0]?.answer(list([sale(), sale({ sold_at: '2026-03-01T08:00:00', quantity: 1 })]));
  expect(rows()[0]?.textContent.replace(/\s+/g, ' ').trim()).toBe('2 03/12 10:11:12 <b>Ana</b>');
  // Two sales under a limit of 60 make a complete list, so the figures come from it: 2 on the last
  // day, and 2 + 1 = 3 in the thirty days that begin on 2026-02-11.
  expect(['#posSalesToday', '#posSales30Days'].map(text)).toEqual(['2', '3']);
  toggle();
  expect([isShown(panel), requests.length]).toEqual([false, 1]);
});

test('a failure can be told to the opening, and the list of an earlier product is dropped', async () => {
  const { requests } = openPanels();
  // The expectation is attached before the request fails, so the rejection never goes unhandled.
  const failing = expect(services.loadPosRecentSales(barcode, { throwOnError: true })).rejects.toThrow('x');
  await requests[0]?.fail(new Error('x'));
  await failing;
  expect(text('#posRecentSalesStatus')).toContain('x');

  const loading = services.loadPosRecentSales(barcode);
  // The reset and the new product come while the answer is pending. The late list must then give
  // false and leave the single placeholder row.
  services.resetPosSales();
  showProduct('222');
  await requests[1]?.answer(list([sale()]));
  expect([await loading, rows().length, text(panel)]).toEqual([
    false,
    1,
    expect.stringContaining('点击“销售记录”查看'),
  ]);
});

test('a list that was read while the access was renewed is read once more', async () => {
  const { requests, scope } = openPanels();
  const loading = services.loadPosRecentSales(barcode);
  // The scope changes before the first answer, so that empty list is discarded and the two rows
  // come from the second request.
  scope.resourceId = '8';
  await requests[0]?.answer(list([]));
  await requests[1]?.answer(list([sale(), sale()]));
  expect([await loading, rows().length]).toEqual([true, 2]);

  const again = services.loadPosRecentSales(barcode);
  // Here the scope changes during both attempts. The load gives up after the second, which makes
  // four requests in all, and says so in the panel.
  for (const request of [2, 3]) {
    scope.resourceId += '0';
    await requests[request]?.answer(list([sale()]));
  }
  expect([await again, requests.length, text(panel)]).toEqual([false, 4, expect.stringContaining('没有读到')]);
});

describe('from a sale to its document and back', () => {
  let page: PanelsUnderTest;
  const openDocument = vi.fn(async (_row: unknown): Promise<void> => {});
  const loadDetails = vi.fn(async () => {});
  const dialog = (): HTMLDialogElement => element('#posProductEditor');
  const openKeys = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('[data-open-recent-sale]')];

  beforeEach(async () => {
    // Opening a document moves the page from the search to the sales details. The mock does the
    // same, so that the return has something to undo.
    openDocument.mockReset().mockImplementation(async () => {
      for (const id of ['priceSearch', 'salesDetails']) element(`#${id}`).classList.toggle('active');
      Object.assign(state, { salesTarget: 'details' });
    });
    loadDetails.mockClear();
    page = openPanels(android, {
      openSalesDocumentDetails: openDocument,
      loadSalesDetails: loadDetails,
      setSubpageDetailShell: () => {},
    });
    document.body.insertAdjacentHTML(
      'beforeend',
      `<section class="tab-panel active" id="priceSearch"></section><section class="tab-panel" id="salesDetails">
        <button id="backToSalesDocuments">← 返回销售单据</button></section>`,
    );
    Object.assign(state, { salesTarget: null, posProductLoadToken: 1 });
    toggle();
    // The second sale has no receipt number: its row can be chosen but has no document.
    await page.requests[0]?.answer(list([sale(), sale({ receipt_no: '' })]));
  });

  test('the chosen row alone offers its document, if it has one', () => {
    const [first, second] = rows();
    first?.click();
    // One entry for two rows, because the second row has no button at all.
    expect(openKeys().map((key) => key.hidden)).toEqual([false]);
    second?.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true }));
    expect([openKeys()[0]?.hidden, second?.ariaSelected]).toEqual([true, 'true']);
  });

  test('the way back leads to the product as it was, once', async () => {
    rows()[0]?.click();
    openKeys()[0]?.click();
    await settled();
    expect([dialog().open, isShown('#posProductEditor'), text('#backToSalesDocuments')]).toEqual([
      false,
      false,
      '← 返回商品',
    ]);
    expect(element<HTMLElement>('tr.chosen').dataset).toMatchObject({ receiptNo: '0001-77', soldAt: sale().sold_at });
    // The sales details were not on show when the editor was left, so they are not loaded again.
    expect([openDocument.mock.calls.length, loadDetails.mock.calls.length]).toEqual([1, 0]);

    expect(services.restorePosRecentSalesEditor()).toBe(true);
    expect([dialog().open, state.salesTarget, text('#backToSalesDocuments')]).toEqual([true, null, '← 返回销售单据']);
    expect(element('#priceSearch').classList.contains('active')).toBe(true);
    // The first return used up the recorded place, so the second finds nothing and answers false.
    expect(services.restorePosRecentSalesEditor()).toBe(false);
  });

  test('a document that can’t be opened leaves the product where it was', async () => {
    // Rejects before the mock has switched any section. The dialog must be open again and the
    // message told once.
    openDocument.mockRejectedValueOnce(new Error('没有权限'));
    rows()[0]?.click();
    openKeys()[0]?.click();
    await settled();
    expect([dialog().open, page.said]).toEqual([true, ['没有权限']]);
  });

  test('a product that is still being compared with the database is not left for a document', async () => {
    const checking = { hasSession: () => true } as NonNullable<typeof window.VarnoBackupFirstProduct>;
    vi.stubGlobal('VarnoBackupFirstProduct', checking);
    element('#posProductEditForm').dataset.productLoaded = 'false';
    rows()[0]?.click();
    openKeys()[0]?.click();
    // Can be undone without waiting, because the click runs the check synchronously, before the
    // first await.
    vi.unstubAllGlobals();
    expect([dialog().open, page.said]).toEqual([true, [expect.stringContaining('还在核对')]]);
  });

  test('under another account there is no way back', async () => {
    rows()[0]?.click();
    openKeys()[0]?.click();
    await settled();
    page.scope.resourceId = '8';
    // True although the dialog stays closed: the recorded place was dealt with, but it belongs to
    // another scope, so only the notice appears.
    expect(services.restorePosRecentSalesEditor()).toBe(true);
    expect([dialog().open, page.said]).toEqual([false, [expect.stringContaining('回不到')]]);
  });
});
