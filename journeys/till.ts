import { expect as anyExpect, type Locator, type Page } from '@playwright/test';
import { type CheckoutCatalog, checkoutPaths, type ServerReceipt } from '../contract/checkout.ts';
import { type SalesDocuments, salesPaths } from '../contract/sales.ts';
import type { Cents } from '../contract/values.ts';
import { chooseCashier } from './cashier-sign-in.ts';
import { password, type ShopProcess } from './shop-process.ts';

/** As patient as the journeys' settings, which a bench doesn't have. */
const expect = anyExpect.configure({ timeout: 60_000 });

export const till = (page: Page): Locator => page.locator('#outageCheckoutDialog');
export const lines = (page: Page): Locator => page.locator('#outageCartList [data-outage-item]');
export const due = (page: Page): Locator => page.locator('#outageTotalAmount');

/** As the till writes it. */
export const money = (pesos: number): string =>
  new Intl.NumberFormat('es-AR', { style: 'currency', currency: 'ARS', useGrouping: 'always' }).format(pesos);

/** Of an amount as the till writes it. */
export const centsIn = (text: string): Cents =>
  Math.round(Number(text.replace(/[^\d,-]/g, '').replace(',', '.')) * 100);

/** Nobody signs in before he sees under whose name: a quick device shows its own list first, then what the shop says. */
export async function untilNamed(signIn: Locator): Promise<void> {
  await expect(signIn.locator('.cashier-picker-trigger')).toContainText('·');
  await expect(signIn.locator('#cashierEntryStatus')).not.toContainText('…');
}

/** Whoever the till proposes, or the one who is named. The cash is counted where a shift begins. */
export async function proveWho(page: Page, cashier = '', openingCash?: number): Promise<void> {
  const signIn = page.getByRole('dialog', { name: '收银员登录' });
  await untilNamed(signIn);
  const proposed = await signIn.locator('.cashier-picker-trigger').innerText();
  if (!proposed.includes(cashier)) await chooseCashier(page, cashier);
  const cash = signIn.getByLabel('开班底金');
  if (openingCash !== undefined && (await cash.isEditable())) await cash.fill(String(openingCash));
  await signIn.getByLabel('密码', { exact: true }).fill(password);
  await signIn.getByRole('button', { name: /^验证并/ }).click();
}

export async function openTill(page: Page): Promise<void> {
  await page.locator('.tab[data-tab="outage"]').click();
  await proveWho(page);
  await expect(till(page)).toBeVisible();
}

/** An article without a barcode. */
export async function ringUp(page: Page, pesos: number): Promise<void> {
  await till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' }).fill(String(pesos));
  await till(page).getByRole('button', { name: '无条码商品', exact: true }).click();
}

export async function pay(page: Page): Promise<void> {
  await till(page).getByRole('button', { name: '结账' }).click();
  await page.getByRole('dialog', { name: '确认结账' }).getByRole('button', { name: '确认收款' }).click();
  await expect(lines(page)).toHaveCount(0);
}

export async function sell(page: Page, pesos: number): Promise<void> {
  await ringUp(page, pesos);
  await pay(page);
}

/** Cheap ones without an offer. */
export async function plainProducts(
  page: Page,
  shop: ShopProcess,
  count: number,
): Promise<CheckoutCatalog['products']> {
  const reply = await page.request.get(shop.url + checkoutPaths.catalog);
  const { products }: CheckoutCatalog = await reply.json();
  return products
    .filter(
      (product) => product.barcode.length === 13 && !product.promotion_rules.length && product.retail_price < 2500,
    )
    .slice(0, count);
}

export async function scan(page: Page, barcode: string): Promise<void> {
  await page.keyboard.type(barcode);
  await page.keyboard.press('Enter');
}

/** What the server knows of this till's shift. */
export async function sales(page: Page): Promise<ServerReceipt[]> {
  const reply = await page.request.get(new URL(checkoutPaths.receipts, page.url()).href);
  return reply.json();
}

const shopDay = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Argentina/Buenos_Aires' });

/** What the owner finds in his books of till 98 today, in the order in which it was sold. */
export async function booked(owner: Page): Promise<number[]> {
  const today = shopDay.format();
  const query = new URLSearchParams({ start_date: today, end_date: today, register: '98' });
  const reply = await owner.request.get(new URL(`${salesPaths.documents}?${query}`, owner.url()).href);
  const { items }: SalesDocuments = await reply.json();
  return items.map(({ sale_amount }) => sale_amount).reverse();
}
