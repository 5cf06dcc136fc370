/*
 * Follows new products that the phone keeps because the shop couldn't take them as typed. Saving
 * closes the editor at once, whatever the shop answers later, so the outcome is looked for in the
 * list of waiting products. One test lets another till take the barcode and settles the conflict
 * field by field; the other has the shop refuse the product, reloads the page and corrects what
 * was typed. Both end by reading the product from the shop itself.
 */
import type { Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { editor, field, lookUp, openInquiry, price, readProduct, showInquiry, someProduct } from './product-editor';
import { expect, phone, test } from './shop';

test.use({ host: 'android', viewport: phone, hasTouch: true });

const barcode = '7790099000013';
/**
 * The number is part of the name, so this finds the key only while exactly one product waits.
 */
const waiting = (page: Page) => page.getByRole('button', { name: '待处理 1 件' });
const row = (page: Page) => page.getByRole('dialog', { name: '待同步商品' }).getByRole('listitem');

async function typeNewProduct(page: Page): Promise<void> {
  await lookUp(page, barcode);
  await page.getByRole('button', { name: '新建商品' }).tap();
  // The list starts with a single entry and gets its categories later; choosing index 1 needs
  // them.
  await expect(field(page, 'category_code').locator('option')).not.toHaveCount(1);
  await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
  await field(page, 'name').fill('YERBA MATE');
  await field(page, 'specification').fill('500');
  await field(page, 'unit_code').fill('g');
  await price(page).fill('6540');
}

async function save(page: Page): Promise<void> {
  await page.getByRole('button', { name: '不打印并保存' }).tap();
  // A hidden editor means that the product was handed over, not that the shop has accepted it.
  await expect(editor(page)).toBeHidden();
}

test('a new product whose barcode was taken meanwhile changes the other one, as the user chooses', async ({
  page,
  ownShop,
}) => {
  await openInquiry(page, ownShop);
  // Codes of an existing product are borrowed, so that the shop accepts the other till's product.
  const { category_code, unit_code } = await someProduct(page, ownShop);
  // The form is filled before the barcode is taken. The other way round, looking the barcode up
  // would find the other product.
  await typeNewProduct(page);
  // The request brings the session's cookies along, but the shop also wants this one's value in a
  // header, decoded.
  const csrf = (await page.context().cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
  const taken = await page.request.post(`${ownShop.url}/api/pos-products`, {
    headers: { [headers.csrf]: decodeURIComponent(csrf) },
    data: {
      barcode,
      name: 'MATE COCIDO',
      short_name: 'MATE COCIDO*1U',
      additional_info: '',
      category_code,
      subcategory_code: '',
      unit_code,
      specification: 1,
      retail_price: 3210,
      print_label: false,
      request_id: 'single-another-till-0001',
    },
  });
  // The second argument puts the shop's answer into the message if it refuses.
  expect(taken.ok(), await taken.text()).toBe(true);
  await save(page);

  await waiting(page).tap();
  await row(page).getByRole('button', { name: '查看' }).tap();
  // The price alone is chosen: it goes from 3210 to 6540, while the other till's name stays.
  await page.getByRole('checkbox', { name: '零售价' }).check();
  await page.getByRole('checkbox', { name: /我已确认是同一商品/ }).check();
  await page.getByRole('button', { name: '确认并保存所选修改' }).tap();
  await expect(page.getByText('没有待同步的商品')).toBeVisible();
  expect(await readProduct(page, ownShop, barcode)).toMatchObject({ name: 'MATE COCIDO', retail_price: 6540 });
});

test('a new product that the shop refused is corrected, also after the phone was off', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  // Refuses one request and then steps aside, so the corrected product reaches the real shop. The
  // path must match whole, which leaves the later look at a single product untouched.
  await page.route(
    (url) => url.pathname === '/api/pos-products',
    (route) =>
      route.fulfill({
        status: 422,
        json: { detail: '规格太大，请检查' },
        headers: { 'access-control-allow-origin': '*' },
      }),
    { times: 1 },
  );
  await typeNewProduct(page);
  await save(page);
  // The refused product has to be in the list before the reload, which would otherwise cut off the
  // saving.
  await expect(waiting(page)).toBeVisible();

  await page.reload();
  await showInquiry(page);
  await waiting(page).tap();
  await row(page).getByRole('button', { name: '详情' }).tap();
  await expect(row(page)).toContainText('规格太大，请检查');
  await row(page).getByRole('button', { name: '修改原输入' }).tap();
  // The typed 6540 came back from the phone's own store, written with its point for thousands.
  await expect(price(page)).toHaveValue('6.540');
  await field(page, 'specification').fill('250');
  await save(page);
  // The editor closes before the product has arrived, so the shop is asked until it knows the
  // barcode.
  await expect
    .poll(() => page.request.get(`${ownShop.url}/api/pos-products/${barcode}`).then((r) => r.ok()))
    .toBe(true);
  const { name, specification, retail_price } = await readProduct(page, ownShop, barcode);
  expect([name, specification, retail_price]).toEqual(['YERBA MATE', 250, 6540]);
  // Once accepted, the product may not stay in the list, where it could be sent again.
  await expect(waiting(page)).toBeHidden();
});
