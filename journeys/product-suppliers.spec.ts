/*
 * Checks how the suppliers of a product are edited on the computer and on the phone, together with
 * what happens when another till interferes or the network is gone. A test first gives the product
 * known links with setSuppliers, then edits them in the page, and at the end compares what stored
 * reads back from the server. Requests through page.request leave from the test process, so the
 * other till keeps working while setOffline cuts off the browser. The phone tests depend on the
 * beforeEach, which waits for the copy on the device before a test may go offline.
 */
import type { Locator, Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import type { PosProduct } from '../contract/editor';
import { purchasePaths } from '../contract/purchase';
import type { SupplierChanges, SupplierListReply } from '../contract/suppliers';
import { expectCopy } from './phone-copy';
import {
  changeElsewhere,
  editor,
  field,
  lookUp,
  openInquiry,
  openProduct,
  price,
  readProduct,
  restoreKey,
  saveKey,
  someProduct,
  status,
} from './product-editor';
import { desktop, expect, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

type Coded = Pick<PosProduct, 'barcode'>;

const section = (page: Page): Locator => page.locator('#posSupplierDirectory');
/**
 * The number is the place in the list, counted from 1, and not tied to a supplier: after a removal
 * the later ones move up.
 */
const group = (page: Page, number: number): Locator =>
  section(page).getByRole('region', { name: `第 ${number} 家供应商` });

async function readSuppliers(page: Page, { url }: ShopProcess, { barcode }: Coded): Promise<SupplierListReply> {
  // One reply brings both the suppliers linked to this barcode, as assigned, and the first hundred
  // that are not stopped, as items.
  const query = new URLSearchParams({ barcode, include_stopped: 'false', limit: '100', offset: '0' });
  return (await page.request.get(`${url}${purchasePaths.suppliers}?${query}`)).json();
}

/** "code of the supplier: code of the product there" */
async function stored(page: Page, shop: ShopProcess, product: Coded): Promise<string[]> {
  const { assigned } = await readSuppliers(page, shop, product);
  // Sorted, so that a comparison does not depend on the order of the reply.
  return assigned.map(({ code, item_code }) => `${code}: ${item_code}`).sort();
}

/** As another till does: from now on the product has these suppliers. */
async function setSuppliers(page: Page, shop: ShopProcess, barcode: string, codes: Record<string, string>) {
  const product = await readProduct(page, shop, barcode);
  const { assigned, items } = await readSuppliers(page, shop, product);
  // Replaces the whole set: present links are removed and the wanted ones added as new. With 001:
  // A1 and 002: B2 stored, a call with 001: SUYO leaves just 001: SUYO. A removal names the codes
  // it expects to find, and an addition says that it expects no link. A code that is not among the
  // items is left out silently.
  const supplier_changes: SupplierChanges = {
    remove: assigned.map(({ resource, source, id, code, item_code, item_name }) => ({
      ...{ resource, source, id, code },
      ...{ item_code_expected: item_code, item_name_expected: item_name },
    })),
    upsert: items
      .filter(({ code }) => code in codes)
      .map(({ resource, source, id, code }) => ({
        ...{ resource, source, id, code, item_code: codes[code] ?? '', item_name: '' },
        ...{ item_code_expected: '', item_name_expected: '', linked_expected: false },
      })),
  };
  // Typed as object, it passes for the Partial<PosProduct> of changeElsewhere without its fields
  // being compared.
  const changes: object = { supplier_changes };
  await changeElsewhere(page, shop, product, changes);
  // Read again, so the caller gets the product as it stands after the change.
  return readProduct(page, shop, barcode);
}

/** It stays open for the next product. */
async function openSuppliers(page: Page): Promise<void> {
  const heading = editor(page).locator('summary', { hasText: '供应商' });
  // A click on the heading toggles the section, so one that is already open must not be clicked.
  if (!(await section(page).isVisible())) await heading.click();
}

test.describe('on the computer', () => {
  test.use({ viewport: desktop });

  test('one supplier is exchanged, one removed and one gets a new code, saved with the price in one go', async ({
    page,
    ownShop,
  }) => {
    await openInquiry(page, ownShop);
    const { barcode } = await someProduct(page, ownShop);
    // Has to come before openProduct, so that the editor starts from these three links.
    const product = await setSuppliers(page, ownShop, barcode, { '001': 'A1', '002': 'B2', '003': 'C3' });
    await openProduct(page, product);
    await expect(editor(page).locator('summary', { hasText: '供应商' })).toContainText('等 3 家');
    await openSuppliers(page);
    await group(page, 1).getByLabel('供应商').selectOption({ label: '004 GOLOSINAS LA CALESITA' });
    await group(page, 1).getByLabel('供方货号').fill('D4');
    // Takes 002 away, and 003 moves up to place 2. The next line therefore gives C9 to 003, not to
    // the supplier just removed.
    await group(page, 2).getByRole('button', { name: /^移除/ }).click();
    await group(page, 2).getByLabel('供方货号').fill('C9');
    await price(page).fill('65430');
    await saveKey(page).click();
    await expect(editor(page)).toBeHidden();
    // Supplier 001 was exchanged for 004 and 002 removed, which leaves two. It is polled because
    // the editor may close before the server has finished; the price belongs to the same save, so
    // one read is enough for it afterwards.
    await expect.poll(() => stored(page, ownShop, product)).toEqual(['003: C9', '004: D4']);
    expect((await readProduct(page, ownShop, barcode)).retail_price).toBe(65430);
  });

  test('what another till has changed meanwhile stays, and nothing of the second save is written', async ({
    page,
    ownShop,
  }) => {
    await openInquiry(page, ownShop);
    const { barcode } = await someProduct(page, ownShop);
    const product = await setSuppliers(page, ownShop, barcode, { '001': 'A1', '002': 'B2' });
    await openProduct(page, product);
    await openSuppliers(page);
    await group(page, 1).getByLabel('供方货号').fill('MÍO');
    await price(page).fill('65430');
    // Comes between opening and saving, so the page's save rests on an outdated product. It also
    // drops 002, as setSuppliers replaces the whole set.
    await setSuppliers(page, ownShop, barcode, { '001': 'SUYO' });
    await saveKey(page).click();
    await restoreKey(page).click();
    await expect(status(page)).toContainText('已在其他设备更新');
    await expect(group(page, 1).getByLabel('供方货号')).toHaveValue('MÍO');
    // Neither half of the refused save may arrive: the link is still the other till's, and the
    // price is the one read before the editor opened.
    expect(await stored(page, ownShop, product)).toEqual(['001: SUYO']);
    expect((await readProduct(page, ownShop, barcode)).retail_price).toBe(product.retail_price);
  });
});

test.describe('on the phone', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  // The offline tests work from the copy on the device, so they may not start until the database
  // page reports that it agrees with the shop. The last tap leads back to the products.
  test.beforeEach(async ({ page, ownShop }) => {
    await openInquiry(page, ownShop);
    await page.getByRole('button', { name: '设置', exact: true }).tap();
    await page.getByRole('button', { name: '数据库', exact: true }).tap();
    await expectCopy(page, '核对一致');
    await page.getByRole('button', { name: '商品', exact: true }).tap();
  });

  test('suppliers changed just before the network goes are in the shop when it is back', async ({
    page,
    context,
    ownShop,
  }) => {
    const { barcode } = await someProduct(page, ownShop);
    const product = await setSuppliers(page, ownShop, barcode, { '001': 'A1' });
    await openProduct(page, product);
    await openSuppliers(page);
    await group(page, 1).getByLabel('供方货号').fill('A9');
    // From here the keyboard goes where the page puts the focus: first into the search for a
    // supplier, then, after Enter has chosen one, into its product code.
    await page.getByRole('button', { name: '新建供应商关联' }).tap();
    await page.keyboard.type('burb');
    // Enter must wait for the suggestion, or there would be nothing to choose.
    await expect(page.getByRole('option', { name: 'DISTRIBUIDORA LA BURBUJA' })).toBeVisible();
    await page.keyboard.press('Enter');
    await page.keyboard.type('Z9');
    // Cut after the typing and before the save, so the save cannot reach the shop. The editor has
    // to close all the same.
    await context.setOffline(true);
    await page.getByRole('button', { name: /不打印/ }).tap();
    await expect(editor(page)).toBeHidden();
    await context.setOffline(false);
    // No key is pressed once the network is back: the phone must send the change by itself, hence
    // the poll.
    await expect.poll(() => stored(page, ownShop, product)).toEqual(['001: A9', '014: Z9']);
  });

  test('a code that another till has changed too is left to the user, also after the phone was off', async ({
    page,
    context,
    ownShop,
  }) => {
    const { barcode } = await someProduct(page, ownShop);
    const product = await setSuppliers(page, ownShop, barcode, { '001': 'A1' });
    await openProduct(page, product);
    await openSuppliers(page);
    await group(page, 1).getByLabel('供方货号').fill('MÍO');
    await context.setOffline(true);
    await page.getByRole('button', { name: /不打印/ }).tap();
    await expect(editor(page)).toBeHidden();
    // Three values now compete for supplier 001: the phone started from A1 and wants MÍO, while
    // the shop has SUYO. Had the shop still held A1, the change could have gone through unasked.
    await setSuppliers(page, ownShop, barcode, { '001': 'SUYO' });
    await context.setOffline(false);
    await expect(page.getByRole('button', { name: '待处理 1 件' })).toBeVisible();
    expect(await stored(page, ownShop, product)).toEqual(['001: SUYO']);

    // Stands for the phone being switched off: the waiting change must be found again without the
    // page's memory.
    await page.reload();
    await page.getByRole('button', { name: '待处理 1 件' }).tap();
    await page.getByRole('button', { name: '修改原输入' }).tap();
    await expect(editor(page)).toBeVisible();
    await openSuppliers(page);
    await expect(section(page)).toContainText('供应商在别处也改过');
    await expect(group(page, 1).getByLabel('供方货号')).toHaveValue('MÍO');
    // This save comes after the notice about the other change was shown, so it is the user's
    // decision, and MÍO now replaces SUYO.
    await page.getByRole('button', { name: /不打印/ }).tap();
    await expect.poll(() => stored(page, ownShop, product)).toEqual(['001: MÍO']);
  });

  test('a product created without the database gets its supplier with the sync, unless he was stopped meanwhile', async ({
    page,
    context,
    ownShop,
  }) => {
    await context.setOffline(true);
    await page.getByRole('button', { name: '使用备份' }).tap();
    // Two products that differ in their supplier: burb finds 014, which stays in use, and calesita
    // finds 004, which is stopped before the sync.
    await createOffline(page, '7799900000001', 'burb');
    await createOffline(page, '7799900000002', 'calesita');
    await context.setOffline(false);
    await stopSupplier(page, ownShop, '004');
    // After the reload the products kept on the phone are offered in a dialog, where the sync is
    // started by hand.
    await page.reload();
    const list = page.getByRole('dialog');
    await list.getByRole('button', { name: '全部同步' }).tap();
    await expect(list).toContainText('供应商已停用');
    expect(await stored(page, ownShop, { barcode: '7799900000001' })).toEqual(['014: X1']);
    // A product whose supplier was stopped is not created without him; it stays unknown to the
    // shop.
    expect((await page.request.get(`${ownShop.url}/api/pos-products/7799900000002`)).status()).toBe(404);
  });
});

async function createOffline(page: Page, barcode: string, supplier: string): Promise<void> {
  await lookUp(page, barcode);
  await page.getByRole('button', { name: '新建商品' }).click();
  // A picker stands in for the list.
  await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
  await field(page, 'name').fill(`GALLETITAS ${supplier}`);
  await field(page, 'specification').fill('500');
  await field(page, 'unit_code').fill('g');
  await price(page).fill('1890');
  await openSuppliers(page);
  // The first suggestion is taken whatever it is, so the text must put the wanted supplier on top.
  await page.getByRole('combobox', { name: '已选择的供应商' }).fill(supplier);
  await page.getByRole('option').first().tap();
  await section(page).getByLabel('供方货号').fill('X1');
  await page.getByRole('button', { name: /不打印/ }).tap();
  // The next call starts at the search box, so the editor has to be gone first.
  await expect(editor(page)).toBeHidden();
}

async function stopSupplier(page: Page, shop: ShopProcess, code: string): Promise<void> {
  const { items } = await readSuppliers(page, shop, { barcode: '' });
  // The whole supplier as listed goes back with stopped set. The code must be among the listed
  // ones: without a match the spread adds nothing, and the request would name no supplier.
  const supplier = items.find((item) => item.code === code);
  const token = (await page.context().cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
  const reply = await page.request.post(shop.url + purchasePaths.suppliers, {
    headers: { [headers.csrf]: decodeURIComponent(token) },
    data: { ...supplier, stopped: true, request_id: 'stop' },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
}
