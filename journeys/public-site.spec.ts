/*
 * Visits the public pages as a stranger would: the site in two languages, the download pages with
 * and without packages, and the preview of the shop in a phone frame. For downloads, publish
 * writes random bytes and their description into the releases folder and returns their SHA-256,
 * and digestOfDownload hashes what the browser received; equal digests prove that the bytes came
 * through unchanged. Packages go into ownShop, while the tests that expect none run on shop.
 * Accessibility is checked with axe in the states where the page has settled.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { AxeBuilder } from '@axe-core/playwright';
import type { Locator, Page } from '@playwright/test';
import { type AndroidRelease, releasePaths } from '../contract/release';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

async function expectNoBarrier(page: Page): Promise<void> {
  // Legacy mode runs axe within this page alone, where the default opens a blank page to gather
  // the results.
  const { violations } = await new AxeBuilder({ page }).setLegacyMode().analyze();
  // Reduced to rule and selectors, so that a failure names the elements at fault instead of
  // printing whole axe objects.
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target)}`)).toEqual([]);
}

/** As whoever runs the server puts a package into its folder; answers the package's digest. */
function publish({ dataDir }: ShopProcess, name: string, size: number, notes: string[] = []): string {
  const folder = join(dataDir, 'releases');
  mkdirSync(folder, { recursive: true });
  // Random content gives every package its own digest, so a mix-up between installer and apk
  // cannot pass.
  const bytes = randomBytes(size);
  writeFileSync(join(folder, name), bytes);
  const about = { version: '1.33.0', version_code: 133, released_at: '2026-09-07T12:00:00-03:00', notes };
  // The description lies beside the package under its full name plus .json, as in setup.exe.json.
  writeFileSync(join(folder, `${name}.json`), JSON.stringify(about));
  return createHash('sha256').update(bytes).digest('hex');
}

async function digestOfDownload(page: Page, link: Locator): Promise<string> {
  // Waiting starts together with the click, or a quick download could begin unnoticed. path() then
  // holds until the file is complete.
  const [download] = await Promise.all([page.waitForEvent('download'), link.click()]);
  return createHash('sha256')
    .update(readFileSync(await download.path()))
    .digest('hex');
}

for (const [device, viewport] of Object.entries({ phone, desktop }))
  test.describe(`on a ${device}`, () => {
    // What hasn't faded in yet has no contrast to measure.
    test.use({ viewport, contextOptions: { reducedMotion: 'reduce' } });

    test('a visitor reads the site in his language, and nothing moves under him', async ({ page, shop }) => {
      await page.goto(`${shop.url}/official-preview`);
      const [title, language] = [page.getByRole('heading', { level: 1 }), page.locator('[data-language-toggle]')];
      await expect(title).toHaveText(/^扫一下就改价/);
      // Given a list, toHaveText also checks the count: exactly two entries, both with this text.
      await expect(page.locator('[data-i18n="navDownload"]')).toHaveText(['下载中心', '下载中心']);
      // Where there is no package yet, the answer puts another key first.
      await expect(page.locator('[data-release-status]')).toHaveText('Windows — · Android —');
      await expectNoBarrier(page);
      // The tops are measured from the viewport, so a shift in layout and a jump in scrolling
      // would both show.
      const places = () =>
        page.evaluate(() =>
          ['[data-language-toggle]', '.counter', '.hero-ways', '#downloads'].map(
            (part) => document.querySelector(part)?.getBoundingClientRect().top,
          ),
        );
      // Taken only after the release status has its text, as a late answer could move the parts by
      // itself.
      const before = await places();
      await language.click();
      await expect(title).toHaveText(/^Escaneá/);
      // Any Chinese character left in a translatable element means a text without its Spanish
      // version.
      await expect(page.locator('[data-i18n]').filter({ hasText: /\p{Script=Han}/u })).toHaveCount(0);
      expect(await places()).toEqual(before);
      await expectNoBarrier(page);

      // The choice of language must survive a reload.
      await page.reload();
      await expect(page.locator('html')).toHaveAttribute('lang', 'es-AR');
      await page.getByRole('tab', { name: 'Caja' }).click();
      await expect(page.getByRole('tabpanel', { name: 'Caja' })).toContainText('el vuelto');
      // Switching the language must keep the open tab: Caja becomes 收银 and its panel stays in
      // view.
      await language.click();
      await expect(page.getByRole('tabpanel', { name: '收银' })).toContainText('找零');
      await page.getByText('苹果手机能用吗？').click();
      await page.getByText('能开 factura 吗？').click();
      // Two questions were clicked and one is open, so opening the second has shut the first.
      await expect(page.locator('#faq details[open]')).toHaveCount(1);
    });

    test('without a package the keys say so, and the shop opens in the browser', async ({ page, shop }) => {
      await page.goto(`${shop.url}/download`);
      await expect(page.locator('#downloads')).toBeInViewport();
      for (const platform of ['windows', 'android']) {
        // The keys stay in place without a package, but lose their href so that they lead nowhere.
        const key = page.locator(`#downloads [data-download="${platform}"]`);
        await expect(key).toHaveText('还没有发布');
        await expect(key).not.toHaveAttribute('href');
      }
      await page.locator('#downloads').getByRole('link', { name: '在浏览器里打开' }).click();
      await expect(page.getByRole('heading', { name: '登录柏砚' })).toBeVisible();

      await page.goto(`${shop.url}/download/android`);
      await expect(page.getByRole('status')).toContainText('还没有发布');
      await expect(page.locator('#androidDownload')).toHaveAttribute('aria-disabled', 'true');
      await expectNoBarrier(page);
    });
  });

test('a phone’s menu goes by the keyboard, and the Android download stands clear of the head', async ({
  page,
  shop,
}) => {
  await page.setViewportSize(phone);
  await page.goto(`${shop.url}/official-preview`);
  const [key, menu] = [page.getByRole('button', { name: '打开导航菜单' }), page.locator('#siteMenu')];
  await key.press('Enter');
  await expect(menu.getByRole('link').first()).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(menu).toBeHidden();
  // Escape has to hand the focus back to the key that opened the menu, or a keyboard user would
  // lose his place.
  await expect(key).toBeFocused();

  await page.goto(`${shop.url}/download#android`);
  // What there is to download moves the card, and the page goes after it.
  await expect(page.locator('[data-release-status]')).toContainText('Android');
  const head = await page.locator('#top').boundingBox();
  // boundingBox measures once and does not wait, so both checks are repeated until the scrolling
  // has come to rest. The card must lie below the head yet within the top quarter of the screen.
  await expect(async () => {
    const card = await page.locator('#android').boundingBox();
    expect(card?.y).toBeGreaterThan(head?.height ?? 0);
    expect(card?.y).toBeLessThan(phone.height / 4);
  }).toPass();
});

test('what is downloaded is what was published', async ({ page, ownShop }) => {
  // The tags must appear as plain text. If the page took them for markup, <b> would vanish from
  // the text and the comparison would fail. Of the eight notes, six belong in the summary and two
  // in the archive.
  const notes = Array.from({ length: 8 }, (_, index) => `改进 <b>${index + 1}</b>`);
  // 3 × 1024 × 1024 bytes, which the page must show as 3.0 MB.
  const installer = publish(ownShop, 'setup.exe', 3 * 1024 * 1024);
  const apk = publish(ownShop, 'baiyan.apk', 1024 * 1024, notes);
  await page.goto(`${ownShop.url}/official-preview`);
  await expect(page.locator('[data-release-status]')).toHaveText('Windows 1.33.0 · Android 1.33.0');
  await expect(page.locator('[data-windows-size]')).toHaveText('3.0 MB');
  expect(await digestOfDownload(page, page.getByRole('link', { name: '下载 Windows 版' }))).toBe(installer);
  expect(await digestOfDownload(page, page.locator('#android [data-download]'))).toBe(apk);

  await page.getByRole('link', { name: '更新内容和安装说明' }).click();
  const key = page.getByRole('link', { name: '下载安卓 v1.33.0' });
  // Published as 12:00 at -03:00 and shown as 12:00, so the page does not turn it into UTC, which
  // would read 15:00.
  await expect(page.locator('#releaseTime')).toHaveText('2026/09/07 12:00');
  await expect(page.locator('#releaseNotesSummary li')).toHaveText(notes.slice(0, 6));
  await page.getByText('查看完整更新记录').click();
  await expect(page.locator('#releaseNotesArchive li')).toHaveText(notes.slice(6));
  expect(await digestOfDownload(page, key)).toBe(apk);
  // The digest the server announces must match too, not just the file it hands out.
  const release: AndroidRelease = await (await page.request.get(ownShop.url + releasePaths.androidRelease)).json();
  expect(release.sha256).toBe(apk);
});

test.describe('with an iPhone', () => {
  test.use({ viewport: phone, userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)' });

  test('nothing is offered that can’t be installed there', async ({ page, shop }) => {
    await page.goto(`${shop.url}/official-preview`);
    await expect(page.locator('[data-platform-actions]')).toBeHidden();
  });
});

test('the preview shows the shop as on a phone, and it works there', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop, '/layout-preview');
  // The shop runs in an iframe, which locators on the page itself do not reach into.
  const inner = page.frameLocator('#preview');
  await expect(inner.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await inner.locator('.tab[data-tab="priceSearch"]').filter({ visible: true }).click();
  await expect(inner.getByRole('gridcell', { name: /^\$/ }).first()).toBeVisible();
  const frame = await page.locator('.phone').boundingBox();
  // The lower edge of the phone must leave at least 12 pixels of the window free.
  expect((frame?.y ?? 0) + (frame?.height ?? 0)).toBeLessThanOrEqual(desktop.height - 12);
});
