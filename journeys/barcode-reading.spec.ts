/*
 * Feeds Chromium's camera a looping video of drawn barcodes and checks that holding a product
 * before it leads to that product. The video is written before the tests and its folder removed
 * after them. Both tests run twice, as the android host and as a plain browser, which are expected
 * to use different decoder engines. One goes through the editor again and again with a network;
 * the other takes the network away and expects the number in the search field instead.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type {} from '../client/inquiry/barcode-reading/services';
import { chromiumArguments, chromiumPath } from '../scripts/chromium.ts';
import { cameraArguments, writeCameraVideo } from './camera-video';
import { expect, openSignedIn, phone, test } from './shop';

const folder = mkdtempSync(join(tmpdir(), 'camera-'));
const video = join(folder, 'shelf.y4m');
const shelf = ['7793017017545', null, '7793017020132'];
/**
 * The video repeats, so which product is in view when the scanner opens is a matter of timing;
 * either number counts.
 */
const onTheShelf = /^77930170(17545|20132)$/;

test.use({
  viewport: phone,
  serviceWorkers: 'allow',
  permissions: ['camera'],
  launchOptions: { executablePath: chromiumPath(), args: [...chromiumArguments, ...cameraArguments(video)] },
});
test.beforeAll(() => writeCameraVideo(video, shelf));
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

const scanner = (page: Page) => page.getByRole('dialog', { name: '扫描条码' });
const scanKey = (page: Page) => page.getByRole('button', { name: '扫码', exact: true });
const noDatabase = (page: Page) => page.getByRole('dialog', { name: '商品数据库没有响应' });

for (const [host, engine] of [
  ['android', 'compiled'],
  [undefined, 'script'],
] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });

    test('one product after the other opens when it is held before the camera', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      await page.locator('[data-tab="priceSearch"]').first().click();
      const editor = page.locator('#posProductEditor');
      // Three rounds, one for each entry of the shelf, the empty one included; a scan begun on the
      // empty shelf has to wait for the next label.
      for (const _ of shelf) {
        await scanKey(page).click();
        await expect(editor).toBeVisible();
        await expect(page.locator('#posEditorBarcode')).toHaveText(onTheShelf);
        await expect(scanner(page)).toBeHidden();
        await page.locator('#cancelPosProductEditor').click();
        await expect(editor).toBeHidden();
      }
    });

    test('the camera’s picture is read without a network too', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      await page.evaluate(() => navigator.serviceWorker.ready);
      // From the second opening on the page itself is kept, too.
      await page.reload();
      // The reload does not wait for the page to be stored; going offline earlier could leave the
      // next reload with nothing to show.
      await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/app')))).toBe(true);
      await page.context().setOffline(true);
      await page.reload();
      await page.locator('[data-tab="priceSearch"]').first().click();
      // A camera that is still starting gives way to the phone's word on its database.
      if (host) await noDatabase(page).getByRole('button', { name: '关闭' }).click();
      await scanKey(page).click();
      await expect(page.getByRole('combobox', { name: '查询商品' })).toHaveValue(onTheShelf);
      expect(await page.evaluate(() => window.VarnoLocalBarcodeDecoder?.engine)).toBe(engine);
    });
  });
}
