import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

/** Everything on screen, or only what stands in one part of it, must be usable without eyes and without a mouse. */
async function expectNoBarrier(page: Page, place: string, within = 'html'): Promise<void> {
  const { violations } = await new AxeBuilder({ page }).include(within).analyze();
  const barriers = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`));
  expect.soft(barriers, place).toEqual([]);
}

async function openApp(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
}

/** Presses each of the buttons that are on screen now, by what marks it. */
async function visit(page: Page, buttons: string, mark: string, look: (name: string) => Promise<void>): Promise<void> {
  const found = page.locator(`${buttons}:is([${mark}]):visible`);
  const names = await found.evaluateAll((all, attribute) => all.map((one) => one.getAttribute(attribute) ?? ''), mark);
  for (const name of names) {
    await page.locator(`${buttons}[${mark}="${name}"]:visible`).click();
    await look(name);
  }
}

test.slow();

for (const [size, viewport] of Object.entries({ phone, desktop })) {
  test.describe(`on a ${size}`, () => {
    test.use({ viewport });

    test('signing in, in all its forms', async ({ page, shop }) => {
      await page.goto(`${shop.url}/login`);
      await expectNoBarrier(page, 'sign-in');
      for (const entry of ['#personnelButton', '#registerButton', '#recoverButton']) {
        await page.locator(entry).click();
        await expectNoBarrier(page, entry);
        await page.getByRole('button', { name: '返回登录' }).click();
      }
    });

    test('every area of the shop', async ({ page, shop }) => {
      await openApp(page, shop);
      const main = '.tab-panel.active';
      await visit(page, 'nav.tabs .tab:not([aria-haspopup])', 'data-tab', async (tab) => {
        await expect(page.locator(main)).toBeVisible();
        await expectNoBarrier(page, tab);
        await visit(page, 'nav.subtabs > button', `data-${tab === 'results' ? 'purchase' : tab}-tab`, async (name) => {
          await expectNoBarrier(page, `${tab}: ${name}`, main);
        });
      });
    });
  });
}
