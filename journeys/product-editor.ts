/*
 * Gives the journeys their locators and steps for the product editor, and direct requests to the
 * shop that go past the screen. Those requests use page.request, which shares the cookies of the
 * page's context, so they act as whoever is signed in there. A write also needs the CSRF token
 * from a cookie and the updated_at of the product it is based on. On the screen the order is
 * openInquiry, which signs in and shows the tab, then lookUp or openProduct, which need a visible
 * search box.
 */
import { expect, type Locator, type Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { editorPaths, type PosProduct } from '../contract/editor';
import type { Fault } from '../server/test-controls';
import { newestBarcodes, openSignedIn } from './shop';
import type { ShopProcess } from './shop-process';

/** The product editor as its user finds it, and the shop's own word on what is stored. */

export async function orderFault(page: Page, shop: ShopProcess, data: Fault): Promise<void> {
  // Checked at once, since a fault that was not accepted would let a test pass without its
  // disturbance.
  expect((await page.request.post(`${shop.url}/__test/faults`, { data })).ok()).toBe(true);
}

export async function readProduct(page: Page, shop: ShopProcess, barcode: string): Promise<PosProduct> {
  const reply = await page.request.get(`${shop.url}/api/pos-products/${barcode}`);
  // The body serves as the message, so a failed read shows what the server said. Playwright keeps
  // the body, so it can still be parsed afterwards.
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
}

/** As another till does. */
export async function changeElsewhere(
  page: Page,
  { url }: ShopProcess,
  { barcode, updated_at }: PosProduct,
  changes: Partial<PosProduct>,
): Promise<void> {
  const token = (await page.context().cookies()).find(({ name }) => name.includes('csrf'))?.value ?? '';
  // The expected time is that of the product handed in, so the caller must have read it after the
  // last change. The request id comes from the same time: two changes based on one reading share
  // an id.
  const reply = await page.request.patch(`${url}/api/pos-products/${barcode}`, {
    headers: { 'X-CSRF-Token': decodeURIComponent(token) },
    data: { ...changes, expected_updated_at: updated_at, request_id: `elsewhere-${updated_at}` },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
}

/** As another device does. */
export async function changePrice(page: Page, shop: ShopProcess, barcode: string, price: number): Promise<void> {
  const address = `${shop.url}${editorPaths.products}/${barcode}`;
  // Reads the time itself right before writing, so the barcode is enough for the caller. The
  // request id depends on the price alone: 7770 gives journey-7770, also for a second product.
  const { updated_at } = await (await page.request.get(address)).json();
  const cookies = await page.context().cookies();
  const csrf = cookies.find(({ name }) => name === csrfCookie)?.value ?? '';
  const reply = await page.request.patch(address, {
    headers: { [headers.csrf]: decodeURIComponent(csrf) },
    data: { retail_price: price, expected_updated_at: updated_at, request_id: `journey-${price}` },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
}

export async function someProducts(page: Page, shop: ShopProcess, count: number): Promise<PosProduct[]> {
  const barcodes = await newestBarcodes(page, shop);
  // Keeps the order of the barcodes, and returns fewer than count when the shop has fewer.
  return Promise.all(barcodes.slice(0, count).map((barcode) => readProduct(page, shop, barcode)));
}

export async function someProduct(page: Page, shop: ShopProcess): Promise<PosProduct> {
  const [product] = await someProducts(page, shop, 1);
  if (!product) throw new Error('The shop has no product.');
  return product;
}

export const editor = (page: Page): Locator => page.locator('#posProductEditor');
export const field = (page: Page, name: string): Locator => page.locator(`#posProductEditForm [name=${name}]`);
export const price = (page: Page): Locator => field(page, 'retail_price');
export const saveKey = (page: Page): Locator => page.locator('#savePosProductDesktop');
export const status = (page: Page): Locator => page.locator('#posEditorStatus');
export const restoreKey = (page: Page): Locator => page.locator('#restoreUnsavedProduct');

/** The wire says that the page has found its way: before that it may still choose another tab by itself. */
export async function showInquiry(page: Page): Promise<void> {
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="priceSearch"]').first().click();
}

export async function openInquiry(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await showInquiry(page);
}

export async function lookUp(page: Page, code: string): Promise<void> {
  // Either box may be the one on show; Playwright refuses to fill when the locator matches both.
  const box = page.locator('#globalSearchInput:visible, #windowsInquiryInput:visible');
  await box.fill(code);
  await box.press('Enter');
}

/** Whether something lies over the field that the cursor is in. */
export function isCursorCovered(page: Page): Promise<boolean> {
  return page.evaluate(() => {
    const field = document.activeElement;
    const { left, top, width, height } = field?.getBoundingClientRect() ?? new DOMRect();
    // Looks at the middle of the field at a quarter and three quarters of its height: with top 100
    // and height 40 that is y 110 and y 130. Something that hides just the lower half is noticed
    // too.
    const points = [top + height / 4, top + (height * 3) / 4].map((y) =>
      document.elementFromPoint(left + width / 2, y),
    );
    // A point outside the viewport finds nothing, so a field scrolled out of sight counts as
    // covered.
    return !points.every((found) => found === field);
  });
}

export async function openProduct(page: Page, { barcode }: Pick<PosProduct, 'barcode'>): Promise<void> {
  await lookUp(page, barcode);
  await expect(editor(page)).toBeVisible();
}

/**
 * Matches the barcode as part of the row's text, so a longer code that contains it would match as
 * well.
 */
export const rowOf = (page: Page, barcode: string): Locator =>
  page.locator('#marketSearchBody tr', { hasText: barcode });

/** To the next field, as Enter leads everywhere but from the price: there it saves. */
export async function stepOn(page: Page): Promise<void> {
  const isAtPrice = await page.locator('[name="retail_price"]:focus').count();
  // End merely moves the cursor within the price, so stepping on from there does not save.
  await page.keyboard.press(isAtPrice ? 'End' : 'Enter');
}
