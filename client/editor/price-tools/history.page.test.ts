/*
 * Runs the price history panel in a real browser page, with requests that the test answers or
 * fails by hand. That lets a test decide which reply comes first and look at the text shown in
 * between.
 */
import { beforeEach, expect, test } from 'vitest';
import { page as viewport } from 'vitest/browser';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { barcode, openPanels, type PanelsUnderTest } from '../panels-under-test';

let page: PanelsUnderTest;
const always = (): boolean => true;
/**
 * The second entry has no price, which brings out the dash; the first is 1234.5.
 */
const entries = (count: number) => ({
  history: Array.from({ length: count }, (_, index) => ({
    retail_price: index === 1 ? null : 1234.5 + index,
    changed_at: '2026-03-05T15:30:00Z',
  })),
  history_supported: true,
});

const press = (): void => element('#togglePosPriceHistory').click();
const open = (code = barcode, isCurrent = always): void => window.VarnoProductPriceHistory?.open(code, isCurrent);
/**
 * Counts visible lines only, because folded entries stay in the list and are merely hidden.
 */
const lines = (): string[] =>
  [...element('#posPriceHistoryList').children]
    .filter((line) => line.checkVisibility())
    .map((line) => line.textContent);

function openPage(): void {
  page = openPanels();
  Object.assign(window, { LumatraAppBridge: { api: services.api }, VarnoStoredDecimal: undefined });
}

beforeEach(openPage);

test('earlier prices are read when somebody first looks, and folded to the last one', async () => {
  open();
  expect([page.requests.length, lines()]).toEqual([0, []]);
  press();
  // The second press falls into the running read and must not send another request.
  press();
  expect(page.requests.map(({ path }) => path)).toEqual([`/api/pos-products/${barcode}/price-history`]);
  await page.requests[0]?.answer(entries(12));
  // Twelve entries come back and ten are shown.
  expect(lines()).toHaveLength(10);
  // 15:30 UTC appears as 12:30, three hours earlier.
  expect(lines()[0]).toBe('售价 $ 1.234,5 · 改价时间：2026-03-05\u00a0\u00a012:30');
  expect(lines()[1]).toMatch(/^售价 — ·/);
  press();
  expect(lines()).toHaveLength(1);
});

test('an open panel reads for each new product, and an older reply is dropped', async () => {
  press();
  expect(lines()).toEqual([expect.stringContaining('正在准备')]);
  open('111');
  open('222');
  // The reply for 111 comes after 222 was opened. Its isCurrent still says true, so it is the
  // generation number that drops it.
  await page.requests[0]?.answer(entries(3));
  expect(lines()).toEqual(['正在读取以往售价…']);
  await page.requests[1]?.answer({ history: [], history_supported: true });
  expect(lines()).toEqual(['当前数据库未返回可核实的改价记录']);
});

test('nothing of the last product stays while the next one is shown from the phone’s copy', async () => {
  open();
  press();
  await page.requests[0]?.answer(entries(2));
  const form = element<HTMLFormElement>('#posProductEditForm');
  // The reset discards the old entries; the loaded event then changes the text, as the form now
  // counts as a phone draft.
  form.reset();
  expect(lines()).toEqual([expect.stringContaining('正在准备')]);
  form.dataset.offlineDraft = 'true';
  form.dispatchEvent(new CustomEvent('posproductloaded'));
  expect(lines()).toEqual([expect.stringContaining('连上商品数据库后')]);
});

test('a very wide screen has a place for them, and shows them without being asked', async () => {
  const { innerWidth: width, innerHeight: height } = window;
  await viewport.viewport(1920, 1080);
  // The page is built again because the width is checked once, at the start.
  openPage();
  open();
  // The old size returns before the expectation, so a failure here doesn't leave later tests on a
  // wide screen.
  await viewport.viewport(width, height);
  expect(page.requests).toHaveLength(1);
});

test('after a failure the heading tries again', async () => {
  open();
  press();
  await page.requests[0]?.fail(new Error('x'));
  expect(lines()).toEqual(['改价记录读取失败，点击标题重试']);
  // A failed read stays pending, so the same press that would fold a loaded list repeats the
  // request.
  press();
  await page.requests[1]?.answer(entries(2));
  expect(lines()).toHaveLength(2);
});
