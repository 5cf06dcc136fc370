/*
 * Films a tray of twelve labels, gives the film to Chromium as its camera and counts what the shop
 * registers. The film is written once before the tests, and the same journey runs for each host.
 * Labels that leave the picture and return must not count again within a batch, but must count in
 * the next one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { checkDigit } from '../client/core/values/ean13';
import { type ScaleTrackingSummary, scaleLabelPath, scaleLabelPaths } from '../contract/scale-labels';
import { chromiumArguments, chromiumPath } from '../scripts/chromium.ts';
import { cameraArguments, writeTrayVideo } from './camera-video';
import { expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

/**
 * Made while the file loads, because the browser's arguments below already need the path; the film
 * itself follows in `beforeAll`.
 */
const folder = mkdtempSync(join(tmpdir(), 'tray-'));
const video = join(folder, 'tray.y4m');
/**
 * 4250 becomes 04250, then 200123404250, and with its check digit 2001234042505. Padding doesn't
 * shorten, so amounts must stay below 100000.
 */
const labelOf = (pesos: number): string => {
  const digits = `2001234${String(pesos).padStart(5, '0')}`;
  return `${digits}${checkDigit(digits)}`;
};
/**
 * Five labels with the very same code: they can be told apart only by their place, and must count
 * as five. With the seven others that makes 12.
 */
const alike = Array<string>(5).fill(labelOf(4250));
const tray = [...alike, ...[3100, 3275, 3890, 4010, 4600, 5125, 6080].map(labelOf)];

test.use({
  viewport: phone,
  permissions: ['camera'],
  launchOptions: { executablePath: chromiumPath(), args: [...chromiumArguments, ...cameraArguments(video)] },
});
// The second, empty scene is what the test takes for the camera moving away.
test.beforeAll(() => writeTrayVideo(video, [tray, []]));
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function labelsOf(page: Page, { url }: ShopProcess): Promise<number> {
  const reply = await page.request.get(`${url}${scaleLabelPath}${scaleLabelPaths.summary}`);
  return ((await reply.json()) as ScaleTrackingSummary).total;
}

for (const host of ['android', undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });

    test('each label of a filmed tray is registered once, and again with the next batch', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      const before = await labelsOf(page, ownShop);
      await page.locator('[data-tab="tools"]').first().click();
      await page.locator('[data-tools-tab="scaleTracking"]').filter({ visible: true }).click();
      await page.getByRole('button', { name: '扫描标签' }).click();
      const [count, seen] = [page.locator('#scaleScanCount'), page.locator('#scaleFrameStatus')];
      await expect(count).toHaveText('已确认 12 张 · 待保存 0 张');

      // The camera moves away and back.
      await expect(seen).toContainText('没有看清');
      // The unclear picture has to come first, or the text of the first pass could satisfy this
      // line.
      await expect(seen).toContainText('12 张');
      await expect(count).toHaveText('已确认 12 张 · 待保存 0 张');

      await page.getByRole('button', { name: '下一批' }).click();
      await page.getByRole('button', { name: '开始下一批' }).click();
      await expect(count).toHaveText('已确认 24 张 · 待保存 0 张');
      await page.getByRole('button', { name: '关闭扫码' }).click();
      // Compared with the count from before, since the shop may already have labels: 12 from each
      // batch.
      await expect.poll(() => labelsOf(page, ownShop)).toBe(before + 24);
    });
  });
}
