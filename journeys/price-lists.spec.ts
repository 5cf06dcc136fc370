/*
 * Takes a buyer from a supplier's PDF price list to the purchase analysis, once at a desk and once
 * on a phone. Real products of the shop are written into a freshly printed list under the
 * supplier's own names and codes, between many unknown articles. The test imports the list, binds
 * the first ten articles from the keyboard, confirms how its prices are taxed and looks for the
 * ten products in the analysis.
 */
import type { Locator, Page } from '@playwright/test';
import { openPrinter, type PrintedItem } from '../server/purchase/pdf-lists/print-list-under-test';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

interface Product {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  retail_price: number;
  profit_percent: number;
}

/** Those whose cost has to be known for the analysis. */
async function productsOf(page: Page, shop: ShopProcess): Promise<Product[]> {
  const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=100&offset=0`);
  const products: Product[] = await reply.json();
  return products.filter(({ barcode, profit_percent }) => barcode.length === 13 && profit_percent > 0);
}

/** In the wholesaler's own words: in Spanish, without accents. */
const wholesaleName = ({ name, specification, unit }: Product): string =>
  `${name.replace(/^[\p{Script=Han}\s]+/u, '')} X ${specification}${unit}`
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toUpperCase();

/**
 * At least two decimals in Argentine notation: 12345 becomes `12.345,00`.
 */
const pesos = (amount: number): string => amount.toLocaleString('es-AR', { minimumFractionDigits: 2 });

/**
 * Makes 1200 lines with codes from 5001 to 6200. The given products come first at a third of their
 * retail price, so one sold at 1000 is listed at 333; past their end `product` is undefined and
 * the line is a filler.
 */
function priceList(products: readonly Product[]): PrintedItem[] {
  return Array.from({ length: 1200 }, (_, index) => {
    const product = products[index];
    const price = Math.round((product?.retail_price ?? 1000) / 3);
    return {
      code: `${5001 + index}`,
      name: product ? wholesaleName(product) : `OTRO ${index}`,
      units: 12,
      price: pesos(price),
    };
  });
}

async function openLists(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.getByRole('navigation', { name: '页面区域' }).getByRole('button', { name: /工具/ }).click();
  await page.getByRole('button', { name: '采购', exact: true }).click();
  await page.getByRole('button', { name: '供应商', exact: true }).click();
}

const articles = (page: Page): Locator => page.locator('#pdfItemsBody').getByRole('button', { name: /^绑定/ });

for (const [device, viewport] of [
  ['at a desk', desktop],
  ['on a phone', phone],
] as const)
  test.describe(device, () => {
    test.use({ viewport });

    test('a buyer imports a price list, binds its first ten codes and finds them in the analysis', async ({
      page,
      ownShop,
    }) => {
      await openLists(page, ownShop);
      // The same ten, in the same order, are printed and then bound, so line and barcode match by
      // position.
      const products = (await productsOf(page, ownShop)).slice(0, 10);
      const printer = await openPrinter();
      const buffer = await printer.printList(priceList(products));
      await printer.close();

      await page.getByLabel('PDF 文件').setInputFiles({ name: 'Lista.pdf', mimeType: 'application/pdf', buffer });
      await page.getByRole('button', { name: '导入并解析' }).click();
      await expect(page.locator('#pdfUnboundTotal')).toHaveText('1.200 个');

      for (const [index, { barcode }] of products.entries()) {
        // A bound article leaves the list, so the first one is always the next to bind.
        await articles(page).first().press('Enter');
        const found = page.getByRole('group', { name: '找到的商品' }).getByRole('checkbox');
        await expect(found.first()).toBeFocused();
        // The right product must be offered first, since it is ticked unseen with the space bar.
        await expect(found.first()).toHaveValue(barcode);
        await page.keyboard.press('Space');
        await page.keyboard.press('Enter');
        await expect(articles(page).first()).toBeFocused();
        // 1200 articles less those bound: 1.199 after the first round, 1.190 after the tenth.
        await expect(page.locator('#pdfUnboundTotal')).toHaveText(`${(1199 - index).toLocaleString('es-AR')} 个`);
      }

      await page.getByLabel('目录价的税费').selectOption({ label: '目录价未含税' });
      await page.getByRole('button', { name: '确认价格口径' }).click();
      await expect(page.locator('#pdfNextStep')).toContainText('已经在采购分析里');
      await page.getByRole('button', { name: '分析', exact: true }).click();
      await expect(page.locator('#purchaseResultsCount')).toHaveText('共 10 件商品');
      await expect(page.locator('#resultsBody')).toContainText(products[9]?.name ?? '');
    });
  });
