/*
 * Exercises the version card in the settings, in a browser and in the phone app. The browser tests
 * use the publisher fixture, a shop that serves its own copy of the client directory, so a release
 * can be built or a file damaged under it while it runs. A test signs in, opens the card with
 * openCard, uses its buttons through press and reads the outcome from the card's texts. The phone
 * test builds nothing: it puts a package into the shop's releases folder before signing in and
 * orders download faults through localStorage.
 */
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { buildClient } from '../scripts/build.ts';
import { test as base, expect, openSignedIn, phone } from './shop';
import { clientDir, launchShop, type ShopProcess } from './shop-process';

interface Publisher {
  shop: ShopProcess;
  /** A whole new release in place of the one before. */
  publish(version: string): Promise<void>;
  /** As when a copy to the server has gone wrong; answers how to put it right. */
  damage(file: string): () => void;
}

const test = base.extend<{ publisher: Publisher }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures' names from this pattern
  publisher: async ({}, use) => {
    // A fresh directory for each use keeps publish and damage away from the client files that
    // clientDir names.
    const client = mkdtempSync(join(tmpdir(), 'client-'));
    cpSync(clientDir(), client, { recursive: true });
    const shop = await launchShop({ client });
    await use({
      shop,
      // Builds into the directory the running shop was launched with, so the release changes
      // without a restart.
      publish: (version) => buildClient({ outDir: client, version }),
      damage(file) {
        const path = join(client, file);
        const whole = readFileSync(path);
        // The added line break leaves a script working but changes its bytes. The Buffer in whole
        // stays as read, so the returned function writes back exactly what was there when damage
        // was called.
        writeFileSync(path, `${whole}\n`);
        return () => writeFileSync(path, whole);
      },
    });
    // What follows use runs after the test. The shop stops first, as it still serves from the
    // directory that is removed next.
    await shop.stop();
    rmSync(client, { recursive: true, force: true });
  },
});

// A release is built on the way, which takes minutes on a busy machine.
test.slow();

const card = (page: Page) => page.locator('#accountVersionCard');
const status = (page: Page) => page.locator('#clientVersionCheckStatus');

async function openCard(page: Page): Promise<void> {
  // Waits until the version check has left its checking state. Attached is enough, because the
  // settings that hold the element are not open yet.
  await page.locator('#clientVersionState:not([data-look="checking"])').waitFor({ state: 'attached' });
  await page
    .getByRole('button', { name: /系统设置|^设置/ })
    .filter({ visible: true })
    .first()
    .click();
  await page.getByRole('button', { name: /^基础设置/ }).click();
  await expect(card(page)).toBeVisible();
  // A click on the summary toggles the card, so one that is already open must be left alone or it
  // would shut.
  if (!(await card(page).evaluate((details: HTMLDetailsElement) => details.open))) {
    await card(page).locator('summary').click();
  }
}

/**
 * Presses the card's button and then confirms. The second name needs exact, since 刷新 is also part
 * of 刷新页面 and a loose match could find both. Nothing is awaited after the click, so callers wait
 * for the result themselves.
 */
async function press(page: Page, name: '刷新页面' | '修复页面缓存'): Promise<void> {
  await card(page).getByRole('button', { name }).click();
  await page.getByRole('button', { name: name === '刷新页面' ? '刷新' : '修复', exact: true }).click();
}

/** Kept whole on the device, as after the first minutes of work. */
async function openKept(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  // A page loaded before its worker became active may not be controlled by it, hence the wait and
  // then the reload.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.reload();
  await openCard(page);
}

test.describe('in a browser', () => {
  test.use({ serviceWorkers: 'allow' });

  test('a release published while the shop is open is told, and comes whole', async ({ page, publisher, context }) => {
    const { shop, publish, damage } = publisher;
    await openKept(page, shop);
    await expect(card(page)).toContainText('已是最新版本');

    await publish('9.0.0');
    // Damage has to come after publish, which writes the file anew. For the same reason mend
    // restores the new release's file and not the old one.
    const mend = damage('payroll.js');
    await card(page).getByRole('button', { name: '检测最新版本' }).click();
    await expect(card(page)).toContainText('有新版本');
    await expect(page.locator('#clientLatestVersion')).toHaveText('v9.0.0');
    await press(page, '刷新页面');
    await expect(status(page)).toContainText('新版页面没有下载完整，现在的页面照常使用');

    mend();
    await press(page, '刷新页面');
    await expect(status(page)).toContainText('新版页面已准备好');
    // A second page in the same context shares the service worker, and that is what holds the
    // prepared release back until it closes.
    const other = await context.newPage();
    await other.goto(`${shop.url}/login?stay=1`);
    await press(page, '刷新页面');
    await expect(status(page)).toHaveText('请先关闭其他柏砚页面，再更新此页');
    await other.close();

    await press(page, '刷新页面');
    await page.waitForURL(/page_update=\d+/);
    await openCard(page);
    await expect(page.locator('#clientCurrentVersion')).toHaveText('v9.0.0');
    await expect(card(page)).toContainText('已是最新版本');
  });

  test('a damaged copy is mended, and a cut line leaves the page as it is', async ({ page, publisher }) => {
    await openKept(page, publisher.shop);
    // Counts the kept payroll files and, when asked, deletes them. The count is taken before
    // deleting, so the first call tells how many there were and the second must give 0.
    const payrollFiles = (areLost: boolean) =>
      page.evaluate(async (areLost) => {
        const [name = ''] = (await caches.keys()).filter((name) => name.startsWith('lumatra-shell-web-'));
        const cache = await caches.open(name);
        const files = (await cache.keys()).filter(({ url }) => url.includes('payroll'));
        if (areLost) await Promise.all(files.map((file) => cache.delete(file)));
        return files.length;
      }, areLost);
    const whole = await payrollFiles(true);
    // Without this check, a cache that never held the files would pass the later comparison as 0
    // against 0.
    expect(whole).toBeGreaterThan(0);
    expect(await payrollFiles(false)).toBe(0);
    await press(page, '修复页面缓存');
    await page.waitForURL(/page_update=\d+/);
    expect(await payrollFiles(false)).toBe(whole);

    await openCard(page);
    // Noted before the server is killed, to show that a failed refresh does not navigate.
    const address = page.url();
    await publisher.shop.kill();
    await press(page, '刷新页面');
    await expect(status(page)).toContainText('请检查网络后再试');
    expect(page.url()).toBe(address);
  });
});

test.describe('in the phone app', () => {
  test.use({ host: 'android', viewport: phone });

  test('a new package is found, downloaded, allowed and installed, with a way on after each failure', async ({
    page,
    ownShop,
  }) => {
    // mkdirSync without recursive throws if the folder exists, so the shop must start without one.
    const folder = join(ownShop.dataDir, 'releases');
    const about = { version: '2.0.0', version_code: 2_000_000, released_at: '2026-09-07T12:00:00-03:00' };
    mkdirSync(folder);
    writeFileSync(join(folder, 'app.apk'), createHash('sha512').update('package').digest());
    writeFileSync(join(folder, 'app.apk.json'), JSON.stringify(about));
    await openSignedIn(page, ownShop);
    await openCard(page);
    await expect(card(page)).toContainText('有新版本');
    const download = page.locator('#downloadLatestClient');
    const progress = page.locator('#clientUpdateProgress');

    // Each turn orders its fault before clicking, and the second turn starts from the 重新下载 the
    // first left behind. The click after the loop orders no fault and has to succeed.
    for (const [fault, reason] of [
      ['cut', '网络中断'],
      ['altered', '与发布的不一致'],
    ] as const) {
      await page.evaluate((fault) => localStorage.setItem('stand-in:download', JSON.stringify(fault)), fault);
      await download.click();
      await expect(progress).toContainText(reason);
      await expect(download).toHaveText('重新下载');
    }
    await download.click();
    await expect(progress).toContainText('请允许柏砚安装应用');
    await page.getByRole('button', { name: '立即安装' }).click();
    await expect(progress).toContainText('下载完成，可以安装');
    // Listening starts before the click, as a load that came sooner would be missed.
    const startsAnew = page.waitForEvent('load');
    await page.getByRole('button', { name: '立即安装' }).click();
    await startsAnew;
    await openCard(page);
    await expect(page.locator('#clientCurrentVersion')).toHaveText('v2.0.0');
    await expect(card(page)).toContainText('已是最新版本');
  });
});
