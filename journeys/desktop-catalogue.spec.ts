/*
 * Tests the product list in the desktop shell: speed and searching in a very large shop, use by
 * keyboard, and drawing in a narrow window. The large shop is a fixture with its own data
 * directory, built only for the test that asks for it; the others use the shared desktop shop. The
 * speed test compares the page with a bare request on the same machine, then checks that typing
 * finds products without asking the server.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { inquiryPaths } from '../contract/inquiry';
import { test as base, desktop, expect, openSignedIn, phone } from './shop';
import { launchShop, type ShopProcess } from './shop-process';

/** So many that the list advises to search. */
const productCount = 26_000;

/** A shop much larger than the others, seen in the desktop shell. */
const test = base.extend<{ largeShop: ShopProcess }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures' names from this pattern
  largeShop: async ({}, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'large-shop-'));
    const shop = await launchShop({ host: 'windows', dataDir, env: { DEMO_PRODUCTS: String(productCount) } });
    await use(shop);
    await shop.stop();
    // Removed only after the shop has stopped, as it works in this directory until then.
    rmSync(dataDir, { recursive: true, force: true });
  },
});

// Filling such a shop takes its time.
test.describe.configure({ timeout: 240_000 });

async function openInquiry(page: Page, shop: ShopProcess): Promise<void> {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.locator('[data-tab="priceSearch"]').first().click();
  // The advice to search shows that the large list has arrived, so what follows doesn't measure
  // the first load.
  await expect(page.locator('#marketRecentStatus')).toContainText('商品很多', { timeout: 60_000 });
}

test('the desktop holds all products of a large shop and searches them as one types', async ({ page, largeShop }) => {
  await openInquiry(page, largeShop);

  // Whatever the machine is busy with, the bare request right before meets with it too.
  const timesAsLong = await page.evaluate(async (path) => {
    const { lumatraApi } = window as unknown as { lumatraApi(path: string): Promise<unknown[]> };
    const box = document.querySelector<HTMLInputElement>('#windowsInquiryInput');
    const line = document.querySelector('#marketRecentStatus');
    if (!box || !line) throw new Error('The inquiry has no search box.');
    // Starts above any real ratio, so the first word measured replaces it.
    let least = Number.POSITIVE_INFINITY;
    // It may be held up in one of them alone.
    for (const word of ['leche', 'yerba', 'arroz', 'azúcar', 'fideos', 'harina', 'queso', 'galletas', 'vino']) {
      let start = performance.now();
      // The limit lies above the 26,000 products, so the bare request fetches the whole list too.
      await lumatraApi(`${path}?limit=100000`);
      const bare = performance.now() - start;
      document.dispatchEvent(new Event('lumatra-database-change'));
      // Setting the value in a script fires no input event; the click on the keyword mode below
      // starts the search.
      box.value = word;
      // Emptied so that the result line of the word before can't end the wait at once.
      line.textContent = '';
      start = performance.now();
      document.querySelector<HTMLElement>('.windows-inquiry-mode[data-set-inquiry-search="keyword"]')?.click();
      while (!line.textContent?.startsWith('共')) await new Promise((resolve) => setTimeout(resolve, 1));
      // With 200 ms for the bare request and 300 ms for the page the ratio is 1.5. The lowest
      // counts, so one undisturbed round is enough.
      least = Math.min(least, (performance.now() - start) / bare);
      if (least < 2) break;
    }
    return least;
  }, inquiryPaths.list);
  // Where each request comes late by chance, that says nothing about the page.
  if (!process.env.SLOW_LINE) expect(timesAsLong).toBeLessThan(2);

  // Listening starts after the list has loaded, so only requests made while typing are collected.
  const requests: string[] = [];
  page.on('request', (request) => requests.push(request.url()));
  const shownNextFrame = (word: string) =>
    page.evaluate(async (typed) => {
      const box = document.querySelector<HTMLInputElement>('#windowsInquiryInput');
      if (box) box.value = typed;
      box?.dispatchEvent(new InputEvent('input'));
      // The rows are read one frame after the input, which leaves no time for a round trip or a
      // delayed search.
      await new Promise(requestAnimationFrame);
      return [...document.querySelectorAll('#marketSearchBody [data-market-row]')].map((row) => row.textContent ?? '');
    }, word);
  for (const word of ['ACEITE', 'GIRASOL', 'HARINA']) {
    // Typed in small letters while the names are in capitals, so the search has to disregard case.
    const names = await shownNextFrame(word.toLowerCase());
    // Without this an empty list would pass the next check, which only looks for rows that don't
    // fit.
    expect(names.length).toBeGreaterThan(10);
    expect(names.filter((name) => !name.includes(word))).toEqual([]);
  }
  expect(requests.filter((url) => url.includes('/products/'))).toEqual([]);
});

test('the desktop list is walked through with the keys', async ({ page, desktopShop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, desktopShop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await page.keyboard.press('F2');
  await page.keyboard.type('yerba');
  await expect(page.locator('#marketSearchBody [data-market-row]').first()).toContainText('YERBA');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  const chosen = page.locator('#marketSearchBody [aria-selected="true"]');
  // The second arrow has to move the mark, not add another.
  await expect(chosen).toHaveCount(1);
  // Read before Enter, to compare the editor that opens with the row that was chosen.
  const barcode = (await chosen.getAttribute('data-barcode')) ?? '';
  await page.keyboard.press('Enter');
  await expect(page.locator('#posProductEditor')).toContainText(barcode);
});

test('a narrow window of the desktop shell draws what is in view, and searches too', async ({ page, desktopShop }) => {
  await page.setViewportSize(phone);
  await openSignedIn(page, desktopShop);
  const rows = page.locator('#marketSearchBody [data-market-row]');
  await expect(rows.first()).toBeVisible();
  // The count doesn't wait for anything, so a visible row is awaited first. Fewer than 100 rows
  // means the list isn't drawn whole.
  expect(await rows.count()).toBeLessThan(100);
  await page.getByRole('button', { name: '关键词' }).click();
  await page.locator('#windowsInquiryInput').fill('yerba');
  await expect(rows.first()).toContainText('YERBA');
});
