/*
 * Drives the sales figures on an editor page whose requests are answered or failed by hand. A test
 * starts a read through services or a control, changes the product, the access or the clock while
 * it is under way, and then looks at the texts on the page. The number of requests shows whether a
 * read was started at all.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import {
  barcode,
  choose,
  isShown,
  type OpenRequest,
  openPanels,
  settled,
  showProduct,
  text,
} from '../panels-under-test';
import { showReading } from '../sales-figures/figures';

const android = 'VarnoAndroid/1.0';
const sales = (today: number, month: number, selected = 0) => ({
  today: { quantity: today },
  last_30_days: { quantity: month },
  selected: { label: '近7天', quantity: selected },
});
const figures = (): string[] => ['#posSalesToday', '#posSales30Days'].map(text);
const status = (): string => text('#posSalesStatus');
const isReading = (): boolean => element('#posSalesToday').ariaBusy === 'true';
const queryOf = (request?: OpenRequest): string => request?.path.split('?')[1] ?? '';

// Without this, a later test would inherit the fake clock or the switched-off automatic reading.
afterEach(() => {
  vi.useRealTimers();
  localStorage.removeItem('varno-product-sales-query-v1');
});

test('the figures keep what they have when a later read fails, and a missing one is none', async () => {
  const { requests } = openPanels();
  const first = services.loadPosSales(barcode);
  // The reply has no figure for today, which shows as 0, and 1234.5 is written with a point for
  // thousands and a comma for decimals.
  await requests[0]?.answer({ last_30_days: { quantity: 1234.5 } });
  expect([await first, ...figures()]).toEqual([true, '0', '1.234,5']);

  const strict = services.loadPosSales(barcode, { throwOnError: true });
  // The expectation is attached before the request fails, so that the rejection finds a handler at
  // once.
  const outcome = expect(strict).rejects.toThrow('日期');
  await requests[1]?.fail(new Error('请选择正确的日期'));
  await outcome;
  expect([figures(), status()]).toEqual([['0', '1.234,5'], expect.stringMatching(/刚才读到.*请选择正确的日期/)]);
  services.resetPosSales();
  expect(figures()).toEqual(['—', '—']);
});

test('figures that a computer waits for beside its open product say so when they fail', async () => {
  const { requests } = openPanels();
  const loading = services.loadPosSales(barcode);
  // A read on the computer doesn't mark the figures as being read, so the test does it; only then
  // has the failure something to replace.
  showReading({ always: true, selected: false });
  await requests[0]?.fail(new Error('断线'));
  expect([await loading, isReading(), figures()]).toEqual([false, false, ['未读到', '未读到']]);
});

test('only the newest read of the product in the editor is shown', async () => {
  const { requests } = openPanels();
  // throwOnError is set to show that an overtaken read still ends with false: loadPosSales checks
  // whether it is wanted before it looks at the error.
  const older = services.loadPosSales(barcode, { throwOnError: true });
  const newer = services.loadPosSales(barcode);
  expect(requests[0]?.options.signal?.aborted).toBe(true);
  await requests[0]?.fail(new DOMException('', 'AbortError'));
  // The second read's barcode no longer matches the editor, which is enough to drop its answer of
  // 5 and 50.
  showProduct('222');
  await requests[1]?.answer(sales(5, 50));
  expect([await older, await newer, ...figures()]).toEqual([false, false, '—', '—']);
});

test('a read under changed access is repeated once', async () => {
  const { requests, scope } = openPanels();
  const loading = services.loadPosSales(barcode);
  // The first answer now belongs to the old access, so it is not drawn and a second request goes
  // out. After the next change the repeat gives up with a message instead of asking a third time.
  scope.resourceId = '8';
  await requests[0]?.answer(sales(1, 2));
  expect(figures()).toEqual(['—', '—']);
  scope.resourceId = '9';
  await requests[1]?.answer(sales(3, 4));
  expect([await loading, requests.length, status()]).toEqual([false, 2, expect.stringContaining('变化')]);
});

test.each([
  ['that is still being opened are read again', 2, Promise.resolve(true)],
  ['that was closed meanwhile are not', 1, null],
])('under changed access the sales of a product %s', async (_, reads, posProductOpenPromise) => {
  const { requests, scope } = openPanels();
  // With the dialog closed, posProductOpenPromise alone decides whether readInNewScope asks again.
  element<HTMLDialogElement>('#posProductEditor').close();
  state.posProductOpenPromise = posProductOpenPromise;
  void services.loadPosSales(barcode);
  scope.resourceId = '8';
  await requests[0]?.answer(sales(1, 2));
  expect(requests).toHaveLength(reads);
});

test('a range is read when chosen, dates of one’s own when asked for', async () => {
  // Only Date is faked, so timers run as usual. 01:00 UTC on 12 March is 22:00 on 11 March in
  // Buenos Aires, which makes the 11th the last day that can be asked for.
  vi.useFakeTimers({ now: new Date('2026-03-12T01:00:00Z'), toFake: ['Date'] });
  const { requests } = openPanels();
  choose('#posSalesRange', '7');
  await requests[0]?.answer(sales(1, 2, 9));
  expect([queryOf(requests[0]), text('#posSalesSelected'), isShown('#posSalesSelectedCard')]).toEqual([
    'range_key=7',
    '9',
    true,
  ]);

  choose('#posSalesRange', 'custom');
  expect([requests.length, isShown('#posSalesSelectedCard'), isShown('#posSalesCustom')]).toEqual([1, false, true]);
  // The dates that stand there untouched cover thirty days with both ends counted: 19 in February
  // and 11 in March.
  element('#queryPosSales').click();
  // In the shop it is still the day before.
  expect(queryOf(requests[1])).toBe('range_key=custom&start_date=2026-02-10&end_date=2026-03-11');
  // Both end dates are refused before anything is sent, so the count below is still 2.
  for (const [end, problem] of [
    ['2026-03-12', '不能晚于今天'],
    ['', '请选择'],
  ] as const) {
    element<HTMLInputElement>('#posSalesEndDate').value = end;
    element('#queryPosSales').click();
    expect(status()).toContain(problem);
  }
  choose('#posSalesRange', '');
  expect([requests.length, isShown('#posSalesCustom')]).toEqual([2, false]);
});

test('the phone says what it reads, and gives up after twelve seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { requests } = openPanels(android);
  services.resetPosSales();
  expect([isReading(), figures()]).toEqual([true, ['', '']]);
  const loading = services.loadPosSales(barcode);
  expect(requests[0]?.options.transientRetry).toBe(false);
  // The request is never answered, so the time limit alone has to end the read and abort its
  // signal.
  vi.advanceTimersByTime(12_000);
  expect([await loading, isReading(), figures()]).toEqual([false, false, ['未读到', '未读到']]);
  expect([status(), requests[0]?.options.signal?.aborted]).toEqual([expect.stringContaining('12 秒'), true]);
});

test('with automatic reading switched off on the phone, sales are read on a tap', async () => {
  const { requests } = openPanels(android);
  localStorage.setItem('varno-product-sales-query-v1', 'false');
  services.resetPosSales();
  expect([await services.loadPosSales(barcode), await services.loadPosRecentSales(barcode)]).toEqual([false, false]);
  expect([requests.length, figures()]).toEqual([0, ['点击查询', '点击查询']]);

  const tile = element('[data-pos-sales-manual-query]');
  tile.click();
  // Enter follows while the tap's read is still under way, and must not start another.
  tile.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(requests.map(queryOf)).toEqual(['range_key=30']);
  await requests[0]?.answer(sales(5, 50));
  expect(figures()).toEqual(['5', '50']);

  localStorage.removeItem('varno-product-sales-query-v1');
  // Removing the setting turns automatic reading on again; the event makes the open page act on
  // it, and a second request follows without a tap.
  window.dispatchEvent(new Event('varno-product-sales-query-change'));
  await settled();
  expect(requests).toHaveLength(2);
});

test('a tap while a phone draft is shown reads nothing', () => {
  const { requests } = openPanels(android);
  element('#posProductEditForm').dataset.offlineDraft = 'true';
  element('[data-pos-sales-manual-query]').click();
  expect([requests.length, status()]).toEqual([0, expect.stringContaining('草稿')]);
  expect(state.posSalesManualRequest).toBeNull();
});
