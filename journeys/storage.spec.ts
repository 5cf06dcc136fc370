/*
 * Checks what the storage page reports and deletes, on the store's computer and on a phone. The
 * tests first plant what could be removed: backups in the data folder, releases in the browser's
 * caches, or another shop's copy in local storage. They then work through the page and compare its
 * words with what is left on the disk or in the browser. The computer's tests first learn its own
 * address, because the storage section is missing at the shop's usual one.
 */
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, lstatSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { localStoragePaths, type StorageReport } from '../contract/local-storage';
import { desktop, expect, openSignedIn, phone, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';

// The tests below wait for `serviceWorker.ready`, which never resolves while workers are blocked.
test.use({ serviceWorkers: 'allow' });

/**
 * The event is dispatched rather than clicked, so it also reaches a tab that isn't visible at this
 * size of the screen.
 */
const openDatabasePage = async (page: Page): Promise<void> => {
  await expect(page.locator('#databaseAccessCard')).toBeAttached();
  await page.locator('[data-management-tab="system"]').first().dispatchEvent('click');
  await expect(page.locator('#databaseAccessCard')).toBeVisible();
};

/** Of the store's computer; of `ownShop` alone it's sure that this shares the sign-in. */
async function ownAddress(page: Page, shop: ShopProcess): Promise<string> {
  await signIn(page, shop);
  // The redirect is read and not followed, since its target names the computer's address. Without
  // a `location` header the URL constructor throws.
  const reply = await page.request.get(`${shop.url}/device-setup`, { maxRedirects: 0 });
  return new URL(reply.headers().location ?? '').origin;
}

/**
 * Adds up the files of all subfolders. `name` is the bare file name, so it has to be joined to
 * `parentPath`; folders themselves count nothing.
 */
function sizeOf(folder: string): number {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.reduce((sum, { parentPath, name }) => sum + lstatSync(join(parentPath, name)).size, 0);
}

/** Two copies that nobody needs beside the newest one. */
function leaveBackups({ dataDir }: ShopProcess): string[] {
  const [store = ''] = readdirSync(join(dataDir, 'stores')).filter((name) => name.endsWith('.db'));
  const folder = join(dataDir, 'backups');
  mkdirSync(folder, { recursive: true });
  // The times rise, so the paths come back from oldest to newest, as the test unpacks them. A
  // store 'a.db' gives 'a.1000.varnobackup' first.
  return [1000, 2000, 3000].map((time) => {
    const path = join(folder, `${store.slice(0, -3)}.${time}.varnobackup`);
    copyFileSync(join(dataDir, 'stores', store), path);
    return path;
  });
}

test('the owner frees room on the store’s computer, at its own page only', async ({ page, ownShop }) => {
  await page.setViewportSize(desktop);
  const url = await ownAddress(page, ownShop);
  await page.goto(`${ownShop.url}/app`);
  await openDatabasePage(page);
  await expect(page.locator('#databaseAccessResourceList')).toContainText('店主');
  // An absence is also true of a page that hasn't loaded, hence the wait for the list above.
  await expect(page.getByText('存储空间')).toHaveCount(0);

  const [oldest = '', older = '', newest = ''] = leaveBackups(ownShop);
  await page.goto(`${url}/app`);
  await openDatabasePage(page);
  await page.getByRole('button', { name: '查看存储空间' }).click();
  const dialog = page.getByRole('dialog', { name: '存储空间' });
  await expect(dialog.getByText('占用明细已更新。')).toBeVisible();
  await dialog.getByText('商品数据库备份').click();
  // `all()` below takes the boxes that are there at that moment, so the list must have been drawn.
  // The disabled box is a copy that can't be chosen.
  await expect(dialog.getByRole('checkbox', { disabled: true }).first()).toBeVisible();
  for (const copy of await dialog.getByRole('checkbox', { disabled: false }).all()) await copy.check({ force: true });
  await dialog.getByRole('button', { name: '删除所选' }).click();
  // Has to be measured before the deletion. For 1572864 bytes the message says 1,50 MB: divided by
  // 1024 twice, with two decimals and a comma.
  const freed = lstatSync(oldest).size + lstatSync(older).size;
  await page.getByRole('button', { name: '确认删除' }).click();
  await expect(dialog.getByRole('status').first()).toHaveText(
    `已删除 2 份，释放 ${(freed / 1024 ** 2).toFixed(2).replace('.', ',')} MB。`,
  );
  expect([oldest, older, newest].map((path) => existsSync(path))).toEqual([false, false, true]);

  // A till that sells meanwhile makes the log of the database longer.
  await expect(async () => {
    // The report counts only if the folder had the same size before and after it; otherwise the
    // whole block is tried again.
    const before = sizeOf(ownShop.dataDir);
    const report: StorageReport = await (await page.request.get(url + localStoragePaths.report)).json();
    expect(sizeOf(ownShop.dataDir)).toBe(before);
    expect(report.total_bytes).toBe(before);
  }).toPass();
});

/** An earlier release as its worker left it, able to run: with every file that today's has, under its own tag. */
async function leaveRelease(page: Page, version: string): Promise<void> {
  const text = 'old';
  // The manifest carries the digest of the very text that is cached, and the address its first 16
  // digits, so the planted asset agrees with its manifest.
  const sha256 = createHash('sha256').update(text).digest('hex');
  await page.evaluate(
    async ([version, text, sha256]) => {
      const cache = await caches.open(`lumatra-shell-web-${version}`);
      const pictures = ['methods', 'fiado', 'coupon'].map((kind) => `/icons/payment-${kind}-user.png`);
      for (const path of pictures) await cache.put(path, await fetch(path));
      const url = `/app.js?v=${sha256.slice(0, 16)}`;
      await cache.put(url, new Response(text));
      const manifest = { version, assets: [{ url, sha256 }] };
      await cache.put('/__varno_release_manifest__', new Response(JSON.stringify(manifest)));
      await cache.put('/__varno_release_ready__', new Response(version));
    },
    [version, text, sha256] as const,
  );
}

test('the releases on a device are told apart as its worker knows them', async ({ page, context, ownShop }) => {
  await page.setViewportSize(desktop);
  const url = await ownAddress(page, ownShop);
  await page.goto(`${url}/download`);
  for (const version of ['1.1.0', '1.2.0']) await leaveRelease(page, version);
  await page.goto(`${url}/app`);
  // Its worker takes this page over once it is opened anew, and has kept one earlier release by then.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  // Three caches could be here, today's and the two planted ones. Two remain, and the audit below
  // shows that 1.2.0 was kept and 1.1.0 dropped.
  await expect.poll(() => page.evaluate(() => caches.keys())).toHaveLength(2);
  await page.reload();
  // Planted after the clearing, so that it is still there for the audit as the third cache.
  await leaveRelease(page, '1.3.0');
  await openDatabasePage(page);
  await page.getByRole('button', { name: '查看存储空间' }).click();
  const audit = page.locator('#offlineCacheAudit');
  await audit.locator('summary').first().click();

  // Starts the audit and answers one text for each release, its name and its first note. The
  // status has to be awaited, as `all()` doesn't wait, and a size ending in B shows that the row
  // is filled in.
  const found = async (): Promise<string[]> => {
    await audit.getByRole('button', { name: /核实$/ }).click();
    await expect(audit.getByRole('status')).toContainText('核实完成：3 份缓存');
    const releases = await audit.locator('[data-audit="results"] > details').all();
    return Promise.all(
      releases.map(async (release) => {
        const [name, size] = [release.locator('summary span').first(), release.locator('summary b').first()];
        await expect(size).toHaveText(/[KM]?B$/);
        return `${await name.textContent()}: ${await release.locator('.storage-note').first().textContent()}`;
      }),
    );
  };
  const releases = await found();
  expect(releases[0]).toMatch(/^版本 1\.2\.0.*退回/);
  expect(releases[1]).toMatch(/正在使用/);
  // Made after the one in use: whatever it is, it isn't an earlier one.
  expect(releases[2]).toMatch(/^版本 1\.3\.0.*未满足/);
  await expect(audit.getByText('还没有全部核实')).toHaveCount(0);

  // With a second page of this origin open the same three caches are found, but the audit no
  // longer calls them all verified.
  const second = await context.newPage();
  await second.goto(`${url}/download`);
  await found();
  await expect(audit.getByText('还没有全部核实')).toBeVisible();
});

test('a phone lets go of another shop’s products and of old pages, and keeps its own', async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  // To a browser this is another origin than localhost, with its own cookies, storage and worker,
  // so the sign-in has to happen at this address too.
  const shop = { ...phoneShop, url: phoneShop.url.replace('localhost', '127.0.0.1') };
  await openSignedIn(page, shop);
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  await page.evaluate(() => {
    // One foreign copy takes two keys, a summary and a body of 10000 signs. Both have to be gone
    // in the end, though the page counts them as one.
    localStorage['stand-in:copy:another'] = '{"lastSuccess":"2026-10-01T10:00:00Z","itemCount":12}';
    localStorage['stand-in:copy:another:whole'] = 'x'.repeat(10_000);
  });
  await page.reload();
  await openDatabasePage(page);
  await expect(page.locator('#databaseAccessBody')).toBeHidden();
  const copies = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('stand-in:copy:')));
  // `every` turns false as soon as one key without 'another' appears, which is how the poll below
  // notices the phone's own copy.
  const ofAnother = (key: string): boolean => key.includes('another');
  // The phone's own copy comes by itself, a little later.
  await expect.poll(async () => (await copies()).every(ofAnother)).toBe(false);
  await page.getByText('存储空间', { exact: true }).click();
  const panel = page.locator('#storageSpacePanel');
  await expect(panel.getByText('占用明细已更新。')).toBeVisible();
  await panel.getByText(/^商品备份/).click();
  // Focusing fails if several boxes match, so this also shows that the other shop's copy is the
  // one that can be chosen.
  const copy = panel.getByRole('checkbox', { disabled: false });
  await copy.focus();
  await page.keyboard.press('Space');
  await expect(copy).toBeChecked();
  await panel.getByRole('button', { name: '删除所选' }).click();
  await page.getByRole('button', { name: '确认删除' }).click();
  await expect(panel.getByText('已删除 1 份')).toBeVisible();
  const left = await copies();
  // Guards the next line, which an empty storage would satisfy as well.
  expect(left).not.toEqual([]);
  expect(left.filter(ofAnother)).toEqual([]);

  await panel.getByRole('button', { name: '清理旧版界面缓存' }).click();
  await expect(panel.getByText('没有可清理的旧界面缓存。')).toBeVisible();
});
