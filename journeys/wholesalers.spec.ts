/*
 * Drives the wholesaler pages as a buyer would: one supplier gets its login, a full read and a
 * weekly schedule, on a computer and on a phone, and then a page added by hand is read through its
 * pagination. Both journeys enter through openWholesalers, which needs a signed-in page, and find
 * a supplier's card by its accessible name. The second one starts a site and a shop of its own and
 * has to stop both.
 */
import type { Locator, Page } from '@playwright/test';
import { openSite } from '../server/purchase/added-pages/site-under-test';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';
import { launchShop } from './shop-process.ts';

const card = (page: Page, name: string): Locator => page.getByRole('region', { name, exact: true });

/**
 * Hidden matches are left out, because toBeVisible fails as soon as a locator fits more than one
 * element.
 */
const said = (page: Page, text: string | RegExp): Locator => page.getByText(text).filter({ visible: true });

async function openWholesalers(page: Page): Promise<void> {
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="tools"]').filter({ visible: true }).first().click();
  await page.locator('#toolsSubnav [data-tab="results"]').click();
  // The empty analysis offers the same once it has been read.
  await page.locator('#purchaseSubnav [data-purchase-tab="crawler"]').click();
  await expect(page.getByRole('button', { name: '展开 Vital' })).toBeVisible();
}

for (const [device, use] of [
  ['computer', { viewport: desktop }],
  ['phone', { viewport: phone, hasTouch: true, isMobile: true, host: 'android' }],
] as const) {
  test.describe(`on a ${device} that believes to be in China`, () => {
    // Overrides the Argentine time zone of the configuration, so the 09:30 expected below is
    // checked on a device whose clock is eleven hours ahead.
    test.use({ ...use, timezoneId: 'Asia/Shanghai' });

    test('a wholesaler gets its account, is read to the end, and once more every Monday', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      await openWholesalers(page);
      // A locator is looked up anew at each use, so this one and the schedule's still work after
      // the reload.
      const vital = card(page, 'Vital');
      await expect(vital).toContainText('先填写登录账号');
      await vital.getByRole('button', { name: '展开 Vital' }).click();
      await vital.getByLabel('登录邮箱').fill('ana@super.test');
      await vital.getByRole('textbox', { name: '登录密码' }).fill('Mate amargo 77');
      await vital.getByRole('button', { name: '保存并测试登录' }).click();
      await expect(vital).toContainText('登录成功。（演示数据');

      await vital.getByRole('button', { name: '立即采集' }).click();
      await expect(said(page, /Vital 采集完成，共 [\d.]+ 件/)).toBeVisible();
      await expect(vital.locator('header').first()).toContainText('已完成');

      await vital.getByLabel('重复').selectOption('每周');
      await vital.getByText('周一', { exact: true }).click();
      await vital.getByRole('button', { name: '添加定时' }).click();
      const schedule = vital.getByRole('listitem').filter({ hasText: '周一' });
      await expect(schedule).toContainText(/下次 \d{4}-\d\d-\d\d 09:30/);

      // A reload drops what the page held in memory, so the login address and the schedule found
      // afterwards must have been stored.
      await page.reload();
      await openWholesalers(page);
      await vital.getByRole('button', { name: '展开 Vital' }).click();
      await expect(vital.getByLabel('登录邮箱')).toHaveValue('ana@super.test');
      await schedule.getByRole('button', { name: '删除定时' }).click();
      await page.getByRole('button', { name: '确认删除' }).click();
      await expect(vital).toContainText('尚无预约');
    });
  });
}

test('a page that the shop has added is read to its last page; one of its own network is refused', async ({ page }) => {
  const site = await openSite(({ url = '' }, reply) => {
    // The last digit of the address is the page number: /lista has none and counts as 1, /lista/2
    // gives 2. Pages 1 and 2 link to the next and page 3 doesn't, so a full read finds one product
    // on each of three pages, the 3 items expected below.
    const number = Number(/\d$/.exec(url)?.[0] ?? 1);
    reply.setHeader('content-type', 'text/html; charset=utf-8');
    reply.end(`<li class="producto"><b class="producto-nombre">YERBA SUAVE ${number} KG</b>
      <i class="producto-precio">$ 1.234,5${number}</i></li>${number < 3 ? `<a rel="next" href="/lista/${number + 1}">más</a>` : ''}`);
  });
  // The site has to be open first, since the shop gets its origin through the environment.
  const shop = await launchShop({ env: { LOCAL_PAGES_URL: site.origin } });
  try {
    await openSignedIn(page, shop);
    await openWholesalers(page);
    await page.getByRole('heading', { name: '添加自定义网页' }).click();
    const rule = { product: '.producto', name: 'b', price: 'i', next_page: 'a[rel=next]' };
    await page.getByLabel('网页名称').fill('Mayorista Once');
    await page.getByLabel('采集规则').setInputFiles({
      name: 'regla.json',
      mimeType: 'application/json',
      buffer: Buffer.from(JSON.stringify(rule)),
    });
    // The shop's own address is tried first and must be refused. Name and rule have to stay in the
    // form, because only the address is filled in again for the second try.
    await page.getByLabel('网页地址').fill(`${shop.url}/app`);
    await page.getByRole('button', { name: '添加网页' }).click();
    await expect(said(page, '这个网址指向本机或局域网')).toBeVisible();
    await page.getByLabel('网页地址').fill(`${site.origin}/lista`);
    await page.getByRole('button', { name: '添加网页' }).click();

    const added = card(page, 'Mayorista Once');
    await added.getByRole('button', { name: '立即采集' }).click();
    await expect(said(page, 'Mayorista Once 采集完成，共 3 件')).toBeVisible();
    await page.locator('#purchaseSubnav [data-purchase-tab="results"]').click();
    await expect(page.locator('#resultRunSelect')).toContainText('Mayorista Once');
  } finally {
    await shop.stop();
    await site.close();
  }
});
