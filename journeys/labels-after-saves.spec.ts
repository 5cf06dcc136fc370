/*
 * Changes twelve products and creates three without a network, then lets them sync and expects
 * fifteen labels. Everything that needs the shop comes first: the template, the list of products,
 * the printer and the copy on the phone. Saves made offline close the editor but print nothing;
 * the labels may appear only after syncing. They are counted since the page was opened, so it must
 * not be reloaded on the way.
 */
import type { Page } from '@playwright/test';
import { labelsOnPaper, printBars, type ReadLabel, withCheckDigit } from './label-paper';
import { expectCopy } from './phone-copy';
import { editor, field, lookUp, openInquiry, openProduct, price, someProducts } from './product-editor';
import { expect, phone, test } from './shop';

test.use({ host: 'android', viewport: phone, hasTouch: true });

/**
 * The key has another name while a save can only wait on the phone, so finding it also shows that
 * the editor knows it is offline.
 */
const saveKey = (page: Page) => editor(page).getByRole('button', { name: '保存到手机，等待同步后蓝牙打印' });

/** The handheld's own printer is there for whoever has a product open. */
async function connectPrinter(page: Page, { barcode = '' }: { barcode?: string } = {}): Promise<void> {
  await openProduct(page, { barcode });
  await expect(editor(page).getByRole('button', { name: '保存并用蓝牙打印' })).toBeVisible();
  await editor(page).getByRole('button', { name: '取消' }).tap();
  await expect(editor(page)).toBeHidden();
}

async function saveForLater(page: Page, { barcode, price: amount }: ReadLabel): Promise<void> {
  await price(page).fill(String(amount));
  await saveKey(page).tap();
  // The barcode serves as the message, so that a failure in the loops below says which product it
  // was.
  await expect(editor(page), barcode).toBeHidden();
}

async function create(page: Page, label: ReadLabel): Promise<void> {
  await lookUp(page, label.barcode);
  await page.getByRole('button', { name: '新建商品' }).click();
  await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
  // The last two digits keep the names apart: 7799900000175 gives MERMELADA 75.
  await field(page, 'name').fill(`MERMELADA ${label.barcode.slice(-2)}`);
  await field(page, 'specification').fill('500');
  await field(page, 'unit_code').fill('g');
  await saveForLater(page, label);
}

/**
 * Sorted, because labels may come out in another order than the saves were made.
 */
const inOrder = (labels: ReadLabel[]): string[] => labels.map((label) => `${label.barcode} ${label.price}`).sort();

test('products changed and created without a network get their labels later, each once', async ({
  page,
  context,
  ownShop,
}) => {
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openInquiry(page, ownShop);
  await printBars(page);
  const products = await someProducts(page, ownShop, 12);
  const changed = products.map(({ barcode }, index) => ({ barcode, price: 61000 + 10 * index }));
  const created = [17, 24, 31].map((end) => ({
    barcode: withCheckDigit(`7799900000${end}`),
    price: 4000 + 10 * end,
  }));
  await connectPrinter(page, products[0]);
  await page.getByRole('button', { name: '设置', exact: true }).tap();
  await page.getByRole('button', { name: '数据库', exact: true }).tap();
  // The copy must be complete before the network goes, since the products are opened from it
  // afterwards.
  await expectCopy(page);
  await page.getByRole('button', { name: '商品', exact: true }).tap();

  await context.setOffline(true);
  await page.getByRole('button', { name: '使用备份' }).tap();
  for (const label of changed) {
    await openProduct(page, label);
    await saveForLater(page, label);
  }
  for (const label of created) await create(page, label);
  expect(await labelsOnPaper(page)).toEqual([]);

  await context.setOffline(false);
  await page.getByRole('dialog').getByRole('button', { name: '全部同步' }).tap({ timeout: 60_000 });
  const wanted = [...changed, ...created];
  await expect.poll(async () => (await labelsOnPaper(page)).length, { timeout: 60_000 }).toBe(wanted.length);
  // The number alone would accept one label printed twice and another one missing; the contents
  // rule that out.
  expect(inOrder(await labelsOnPaper(page))).toEqual(inOrder(wanted));
  await expect(page.getByRole('button', { name: /待打印|待核对打印|待同步/ })).toHaveCount(0);
});
