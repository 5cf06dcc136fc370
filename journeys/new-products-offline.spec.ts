/*
 * Creates products while the shop or its database is out of reach, then sends them and reads them
 * back from the shop. The phone tests take a copy of the shop's data first and then go offline;
 * the last test keeps the network but turns the database off on a shop of its own. `create` enters
 * a product the same way in each of them, and `expectWhole` checks that its supplier, net content
 * and photo arrived too.
 */
import type { Page } from '@playwright/test';
import { databasePaths } from '../contract/database';
import { editorPaths, type PosProductEditorDetails, type ProductPhoto, productParts } from '../contract/editor';
import { testPaths } from '../server/test-controls';
import { expectCopy } from './phone-copy';
import { editor, field, lookUp, openInquiry, orderFault, price, readProduct, showInquiry } from './product-editor';
import { desktop, expect, phone, signIn, test } from './shop';
import { launchShop, type ShopProcess } from './shop-process';

interface NewProduct {
  barcode: string;
  name: string;
  /**
   * In whole pesos: 1890 is typed as it is, read back as `retail_price` 1890 and shown as
   * `1.890,00`.
   */
  price: number;
}

/**
 * The index ends the barcode and raises the price: 0 gives 7799900000000 at 1890, 4 gives
 * 7799900000004 at 1930.
 */
const delivery = ['GALLETITAS DE MIEL', 'YERBA CON PALO', 'DULCE DE BATATA', 'ACEITE DE GIRASOL', 'LAVANDINA'].map(
  (name, index): NewProduct => ({ barcode: `779990000000${index}`, name, price: 1890 + 10 * index }),
);
/**
 * The empty product is there for the type checker; the list has five.
 */
const [first = { barcode: '', name: '', price: 0 }] = delivery;

/** A red square. */
async function photoFile(page: Page) {
  // Drawn inside the page, which has a canvas. What follows the comma of the data address is the
  // picture in base64.
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 60 });
    const pen = canvas.getContext('2d');
    if (pen) pen.fillStyle = 'red';
    pen?.fillRect(0, 0, 60, 60);
    return canvas.toDataURL('image/png');
  });
  return { name: 'foto.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1] ?? '', 'base64') };
}

/** With its supplier, its net content and its photo. */
async function create(page: Page, product: NewProduct): Promise<void> {
  await lookUp(page, product.barcode);
  await page.getByRole('button', { name: '新建商品' }).click();
  // On the phone a picker stands in for the list.
  await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
  await field(page, 'name').fill(product.name);
  await field(page, 'specification').fill('500');
  await field(page, 'unit_code').fill('g');
  await price(page).fill(String(product.price));
  const supplier = page.locator('#posEditorSupplierSearch');
  // The supplier may be folded away, and a hidden field can not be filled.
  if (!(await supplier.isVisible())) await editor(page).locator('summary', { hasText: '供应商' }).click();
  await supplier.fill('DON ZENÓN');
  await page.locator('#posNetQuantity').fill('450');
  await page.locator('#posNetUnit').selectOption('g');
  // The wait starts before the click, or the file chooser could open unnoticed.
  const picker = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '选择图片' }).click();
  await (await picker).setFiles(await photoFile(page));
  await page.locator('[data-photo-action=use]').click();
  await expect(page.locator('.product-photo-dialog')).toBeHidden();
  // Two save buttons exist; the one that shows depends on the screen.
  await page.locator('#savePrintContinueScan, #savePosProductDesktop').filter({ visible: true }).click();
  // The editor closes once the product is kept, even with no shop to answer.
  await expect(editor(page)).toBeHidden();
}

/**
 * Reads the product, its details and its photo separately, since each has its own address and
 * could be missing alone.
 */
async function expectWhole(page: Page, shop: ShopProcess, { barcode, name, price }: NewProduct): Promise<void> {
  const read = async <Reply>(part: string): Promise<Reply> =>
    (await page.request.get(`${shop.url}${editorPaths.product}${barcode}${part}`)).json();
  // Typed as the text `500`, it comes back as a number, while the net quantity below stays text.
  expect(await readProduct(page, shop, barcode)).toMatchObject({ name, retail_price: price, specification: 500 });
  const details = await read<PosProductEditorDetails>(`${productParts.editorDetails}?scope=full`);
  expect(details).toMatchObject({ supplier: { name: 'DON ZENÓN' }, net_quantity: '450', net_unit: 'g' });
  // A PNG was chosen, but the shop holds a JPEG.
  expect((await read<ProductPhoto>(productParts.photo)).image).toContain('data:image/jpeg');
}

const listKey = (page: Page) => page.getByRole('button', { name: '查看待同步资料' });
const sendAll = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '全部同步' });

test.describe('where no network reaches', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  // The copy must be complete before the line goes, because `使用备份` opens the page on it.
  test.beforeEach(async ({ page, context, ownShop }) => {
    await openInquiry(page, ownShop);
    await page.getByRole('button', { name: '设置', exact: true }).tap();
    await page.getByRole('button', { name: '数据库', exact: true }).tap();
    await expectCopy(page);
    await page.getByRole('button', { name: '商品', exact: true }).tap();
    await context.setOffline(true);
    await page.getByRole('button', { name: '使用备份' }).tap();
  });

  test('a delivery is entered product by product, and is in the shop after one press, though an answer is lost', async ({
    page,
    context,
    ownShop,
  }) => {
    for (const product of delivery) await create(page, product);
    await expect(listKey(page)).toContainText('5 件');

    await context.setOffline(false);
    // The waiting products must outlive a new start of the page.
    await page.reload();
    await expect(sendAll(page)).toBeVisible({ timeout: 60_000 });
    // `^` and `$` limit the fault to the address that creates products; those of single products,
    // such as their photos, go through.
    await orderFault(page, ownShop, { path: `^${editorPaths.products}$`, kind: 'abort', hits: 'answer', times: 2 });
    await sendAll(page).tap();
    // They leave the list one after another.
    const list = page.locator('[data-new-product-row]');
    // Waits for the rows to appear. Otherwise the checks for none below could pass before the list
    // was drawn.
    await expect(list).not.toHaveCount(0);
    for (const { barcode } of delivery) await expect(list.filter({ hasText: barcode })).toHaveCount(0);
    await expect(page.locator('#localNewProductsStatus')).toContainText('5 件已建到电脑');
    // Gone from the list is not enough: each product must be in the shop with all of its parts.
    for (const product of delivery) await expectWhole(page, ownShop, product);
    await page.getByRole('button', { name: '关闭', exact: true }).tap();
    await expect(listKey(page)).toBeHidden();
  });

  test('a code that another till has taken meanwhile overwrites nothing: its user sees both', async ({
    page,
    context,
    ownShop,
  }) => {
    // Still offline from `beforeEach`, so the shop does not know this barcode yet.
    await create(page, first);
    await context.setOffline(false);
    const token = (await context.cookies()).find(({ name }) => name.includes('csrf'))?.value ?? '';
    const taken = { name: 'GALLETITAS', short_name: 'GALLETITAS', specification: 500, unit_code: 'g' };
    // The other till's product has the same barcode, but another name and a price of 2100, and
    // comes without supplier, net content or photo.
    const reply = await page.request.post(ownShop.url + editorPaths.products, {
      headers: { 'X-CSRF-Token': decodeURIComponent(token) },
      data: { ...taken, barcode: first.barcode, retail_price: 2100, category_code: '01', request_id: 'other-till' },
    });
    expect(reply.ok(), await reply.text()).toBe(true);

    await sendAll(page).tap();
    await page.getByRole('listitem').getByRole('button', { name: '核对' }).tap();
    const both = page.getByRole('dialog', { name: '这个条码电脑里已经有了' });
    // The shop's 2100 stands first, the phone's 1890 after it.
    await expect(both.getByRole('row', { name: '零售价' })).toContainText(/2\.100,00.*1\.890,00/);
    await both.getByRole('button', { name: '就是同一件' }).tap();
    await expect(page.getByRole('listitem')).toHaveCount(0);
    // The shop's name and price stay, while the supplier, net content and photo come from the
    // phone.
    await expectWhole(page, ownShop, { ...first, name: 'GALLETITAS', price: 2100 });
  });
});

test('the store’s own computer goes on creating products while its database is down', async ({ browser }) => {
  // Started here and not taken from the fixtures, so it has to be stopped at the end.
  const shop = await launchShop({ host: 'windows', env: { TEST_CONTROLS: '1' } });
  // No service worker may answer in the shop's place.
  const page = await browser.newPage({ viewport: desktop, serviceWorkers: 'block' });
  const turnDatabase = async (database: boolean): Promise<void> => {
    await page.request.post(shop.url + testPaths.host, { data: { database } });
  };
  await signIn(page, shop);
  // From here the page uses the address in the local network. What it stores belongs to that
  // address, so the later steps have to stay on it.
  const { resources } = await (await page.request.get(shop.url + databasePaths.access)).json();
  const ownComputer = { ...shop, url: resources[0].lan_url };
  await openInquiry(page, ownComputer);
  // Categories and units are read as soon as the page has time for it.
  const keys = () => page.evaluate(() => Object.keys(localStorage).join());
  // The categories must be stored before the database goes, because `create` has to choose one.
  await expect.poll(keys, { timeout: 60_000 }).toContain('create-metadata');

  await turnDatabase(false);
  // Needed after each reload: the page asks again whether to use the backup. A visible row shows
  // that the backup is in use.
  const openBackup = async (): Promise<void> => {
    await page.reload();
    await page.locator('.lumatra-backup-choice').getByRole('button', { name: '使用备份' }).click();
    await page.locator('[data-tab="priceSearch"]').first().click();
    await expect(page.locator('[data-market-row]').first()).toBeVisible();
  };
  await openBackup();
  await create(page, first);
  // Opened a second time to show that the new product is kept beyond the page that made it.
  await openBackup();
  await expect(listKey(page)).toContainText('1 件');

  await turnDatabase(true);
  await page.reload();
  await showInquiry(page);
  await sendAll(page).click();
  await expect(page.locator('#localNewProductsStatus')).toContainText('1 件已建到电脑');
  await expectWhole(page, shop, first);
  // The page goes first, so that it does not call on a shop that has stopped.
  await page.close();
  await shop.stop();
});
