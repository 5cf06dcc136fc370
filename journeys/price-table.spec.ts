/*
 * Imports price tables as suppliers send them and checks what reaches the shop's products. The
 * helpers build an untidy workbook, read a file into the page and assign its columns to fields.
 * One test saves 500 products although the first answer is lost, one checks that the page is
 * hidden from a user without the right, and one goes through the refusals and confirmations on a
 * phone. Each import goes the same way: read the file, choose the columns, preview, confirm, save.
 */
import * as spreadsheets from '@e965/xlsx';
import type { Locator, Page } from '@playwright/test';
import { catalogPaths } from '../contract/catalog';
import type { InquiryRow } from '../contract/inquiry';
import { orderFault, readProduct } from './product-editor';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const status = (page: Page): Locator => page.locator('#ptiStatus');
const changes = (page: Page): Locator => page.getByRole('region', { name: '将要保存的改动' });
const preview = (page: Page): Locator => page.getByRole('button', { name: '核对改动' });
const save = (page: Page): Locator => page.locator('#ptiSave');

/**
 * Collects pages of 100 until there are enough, then cuts off the surplus: for 520 it makes six
 * requests and drops 80 of 600.
 */
async function productsOf(page: Page, shop: ShopProcess, count: number): Promise<InquiryRow[]> {
  const products: InquiryRow[] = [];
  for (let offset = 0; products.length < count; offset += 100) {
    const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=100&offset=${offset}`);
    products.push(...(await reply.json()));
  }
  return products.slice(0, count);
}

async function openImport(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.getByRole('navigation', { name: '页面区域' }).getByRole('button', { name: /工具/ }).click();
  await page.getByRole('button', { name: '价格表导入' }).click();
}

/**
 * The half peso shows whether decimals survive the import: 12000 becomes 13000.5.
 */
const newPrice = ({ retail_price }: InquiryRow): number => Number(retail_price) + 1000.5;

/** As suppliers send them: titles above and between, codes with zeros in front or none at all, prices as numbers or text. */
function supplierList(products: readonly InquiryRow[]): Buffer {
  // A title and an empty row come first, so the headings stand in row 3, the number the test
  // enters on the page.
  const rows: unknown[][] = [['DISTRIBUIDORA DEL SUR'], [], ['Código', 'Descripción', 'Precio', 'Entrega']];
  const merges = [spreadsheets.utils.decode_range('A1:D1')];
  for (const [index, product] of products.entries()) {
    if (index % 100 === 0) {
      // `rows.length` is the zero-based index of the row about to be added, so the merge has to be
      // noted before the push. At index 100 that row reads `RUBRO 2`.
      merges.push({ s: { r: rows.length, c: 0 }, e: { r: rows.length, c: 3 } });
      rows.push([`RUBRO ${index / 100 + 1}`]);
    }
    const price = newPrice(product);
    const written = `$ ${price.toLocaleString('es-AR', { minimumFractionDigits: 2 })}`;
    // Every third code is text with an extra zero in front, the others are numbers. A number can't
    // keep leading zeros, which is why the test leaves out barcodes that start with one.
    const code = index % 3 ? Number(product.barcode) : `0${product.barcode}`;
    // Prices alternate too: numbers at odd indexes, text such as `$ 13.000,50` at even ones. The
    // last column is the 3 pieces delivered.
    rows.push([code, product.name, index % 2 ? price : written, 3]);
  }
  // Two rows that can't change anything: one without a code, one whose code the shop doesn't know.
  // The preview must name both and still count 500.
  rows.push(['', 'Queso por kilo', 9800, 3]);
  rows.push([7999999999991, 'Nadie lo conoce', 10, 3]);
  const sheet = spreadsheets.utils.aoa_to_sheet(rows);
  sheet['!merges'] = merges;
  const book = spreadsheets.utils.book_new(sheet, 'Lista');
  return spreadsheets.write(book, { type: 'buffer', bookType: 'xlsx' });
}

async function readList(page: Page, name: string, buffer: Buffer): Promise<void> {
  await page.locator('#ptiFile').setInputFiles({ name, mimeType: 'application/octet-stream', buffer });
  await page.getByRole('button', { name: '读取文件' }).click();
  await expect(status(page)).toContainText('已读取');
}

/**
 * The keys are column numbers counted from 1, as in the labels of the page's choice boxes.
 */
async function chooseColumns(page: Page, columns: Record<number, string>): Promise<void> {
  for (const [column, label] of Object.entries(columns))
    await page.getByRole('combobox', { name: `列${column}字段` }).selectOption({ label });
}

test('a list of 500 products changes prices and stock once, though its first answer is lost', async ({
  page,
  ownShop,
}) => {
  await page.setViewportSize(desktop);
  await openImport(page, ownShop);
  // Fetches 20 more than needed, because the filter takes some away and the test relies on exactly
  // 500.
  const products = (await productsOf(page, ownShop, 520))
    .filter(({ barcode }) => !barcode.startsWith('0'))
    .slice(0, 500);
  const [first, last] = [products[0], products[499]];
  if (!first || !last) throw new Error('The shop has too few products.');
  // The stock has to be read before the import; afterwards there is nothing to compare the
  // increase with.
  const before = await readProduct(page, ownShop, last.barcode);

  await readList(page, 'lista.xlsx', supplierList(products));
  await page.getByLabel('标题在第几行').fill('3');
  await chooseColumns(page, { 1: '商品条码', 3: '零售价（比索）', 4: '库存增减' });
  await preview(page).click();
  await expect(page.locator('#ptiSummary')).toContainText('修改 500 件');
  await expect(changes(page)).toContainText('7999999999991');
  await expect(changes(page)).toContainText(/Queso por kilo.*没有条码/s);
  await page.getByLabel('我已核对以上改动').check();

  const saving = { path: `${catalogPaths.batchSave}$`, method: 'POST' };
  // The shop does the saving, then its answer is replaced by a 503. `times: 1` lets the second
  // attempt through.
  await orderFault(page, ownShop, { ...saving, kind: 'status', status: 503, hits: 'answer', times: 1 });
  await save(page).click();
  await expect(status(page)).toContainText('不会重复修改');
  // While the outcome is open no new preview can be made, so the next save repeats the same
  // import.
  await expect(preview(page)).toBeDisabled();
  await save(page).click();
  await expect(status(page)).toHaveText(/^已保存，共 500 件商品，500 件的价签待打印。.*没有重复修改/);

  expect(await readProduct(page, ownShop, first.barcode)).toMatchObject({ retail_price: newPrice(first) });
  // The new price would look the same after two imports, but the stock wouldn't: 3 more means
  // saved once, 6 more would mean twice.
  expect(await readProduct(page, ownShop, last.barcode)).toMatchObject({
    retail_price: newPrice(last),
    stock: before.stock + 3,
  });
});

test('who may not change many prices at once has no page for lists of them', async ({ page, shop }) => {
  await openSignedIn(page, shop, '/app', 'CARLOS');
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="tools"]').first().click();
  // A tab that hasn't loaded counts as hidden too, so the test first waits for one that this user
  // does see.
  await expect(page.locator('[data-tools-tab="calendar"]')).toBeVisible();
  await expect(page.locator('[data-tools-tab="priceTableImport"]')).toBeHidden();
});

test.describe('on a phone', () => {
  test.use({ host: 'android', hasTouch: true, viewport: phone });

  test('a list with a code twice is refused with its rows, and the mended one is asked about its odd prices', async ({
    page,
    ownShop,
  }) => {
    await openImport(page, ownShop);
    // With a cost above 100, the new price of 12.50 is sure to lie below it and bring up the
    // question about prices under cost.
    const [cheap, dear] = (await productsOf(page, ownShop, 50)).filter(({ cost_price }) => Number(cost_price) > 100);
    if (!cheap || !dear) throw new Error('The shop has too few products.');
    const lines = ['Código,Artículo,Precio', `${cheap.barcode},Ñandú,12.50`, `${dear.barcode},Té,"9,999,999.50"`];
    // In Latin-1 the `Ñ` and `é` are single bytes that aren't valid UTF-8, so the heading
    // `Artículo` shows whether the encoding was recognised.
    const csv = (...rows: string[]): Buffer => Buffer.from(rows.join('\r\n'), 'latin1');

    await readList(page, 'lista.csv', csv(...lines, `${cheap.barcode},Otra vez,13.00`));
    await expect(page.getByRole('columnheader', { name: 'Artículo' })).toBeVisible();
    await chooseColumns(page, { 1: '商品条码', 3: '零售价（比索）' });
    await preview(page).tap();
    // Rows are counted with the heading as the first: the code stands in row 2, and the repeat
    // added at the end is row 4.
    await expect(status(page)).toHaveText(`第4行的条码 ${cheap.barcode} 和第2行重复，请只留一行`);

    await readList(page, 'lista.csv', csv(...lines));
    await chooseColumns(page, { 1: '商品条码', 3: '零售价（比索）' });
    await preview(page).tap();
    await page.getByText('我已核对以上改动').tap();
    // Three confirmations are needed: the changes as a whole, the price below cost and the price
    // hundreds of times off. Saving stays locked until the last is given.
    await expect(save(page)).toBeDisabled();
    await page.getByText('低于成本的零售价也保存').tap();
    await expect(save(page)).toBeDisabled();
    await page.getByText('相差几百倍的价格也保存').tap();
    await save(page).tap();
    await expect(status(page)).toHaveText('已保存，共 2 件商品，2 件的价签待打印。');
    expect(await readProduct(page, ownShop, cheap.barcode)).toMatchObject({ retail_price: 12.5 });
    // Here the comma groups thousands and the point marks decimals, the reverse of the workbook
    // above: `9,999,999.50` must be read as 9999999.5.
    expect(await readProduct(page, ownShop, dear.barcode)).toMatchObject({ retail_price: 9_999_999.5 });
  });
});
