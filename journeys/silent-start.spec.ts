/*
 * Checks what pages do when an answer doesn't come, which often means that no error comes either.
 * `orderFault` makes the shop itself withhold answers by path, for a number of times or until told
 * otherwise, while `route` serves where the test must hold or replace a single file. In most tests
 * the page's clock is taken and moved by hand, so that long waits pass within moments. Whatever
 * needs an answer from `/api/` has to be done before `fallSilent`.
 */
import type { Page, Route } from '@playwright/test';
import { enterTill } from './cashier-sign-in';
import { useCopy } from './faults-phone';
import { takeClock } from './page-clock';
import { expectCopy } from './phone-copy';
import { editor, lookUp, orderFault, someProduct } from './product-editor';
import { desktop, expect, openSignedIn, phone, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';
import { openTill, sell } from './till';

/** The line is open, and whatever is asked stays unanswered. */
const fallSilent = (page: Page, shop: ShopProcess): Promise<void> =>
  orderFault(page, shop, { path: '^/api/', kind: 'silent' });

/**
 * `/__test/faults` lies outside `^/api/`, so the shop can be told even while it is silent.
 */
const answerAgain = (page: Page, { url }: ShopProcess) => page.request.delete(`${url}/__test/faults`);

/** The page's time runs faster than the test's. */
async function expectInTime(page: Page, seen: string | RegExp): Promise<void> {
  // Each round moves the page 2 s ahead and looks for up to 200 ms of real time, so ten rounds
  // play 20 s. A text that comes and goes within one round can be missed.
  await expect(async () => {
    await page.clock.runFor(2000);
    await expect(page.getByText(seen).filter({ visible: true }).first()).toBeVisible({ timeout: 200 });
  }).toPass();
}

for (const host of [undefined, 'android'] as const) {
  test.describe(host ? 'in the phone app' : 'in a browser', () => {
    test.use({ host, viewport: host ? phone : desktop });

    test('a first visit that nobody answers says so, and goes on by itself', async ({ page, ownShop }) => {
      // Signing in goes through `/api/auth/login`, which the silence would swallow too.
      await signIn(page, ownShop);
      await takeClock(page);
      await fallSilent(page, ownShop);
      await page.goto(`${ownShop.url}/app`);
      await expectInTime(page, /柏砚服务器还没有回答/);
      await expectInTime(page, /连不上柏砚服务器/);
      // A further minute without an answer: the page must still be trying by then, since nobody
      // presses a key afterwards.
      await page.clock.runFor(60_000);
      await answerAgain(page, ownShop);
      await expectInTime(page, /已连接/);
    });

    test('a later visit that nobody answers goes on with what the device keeps', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      const product = await someProduct(page, ownShop);
      if (host) await expectCopy(page);
      else {
        await enterTill(page, '陈美玲');
        // The device has to hold its data before the line goes, or the later visit has nothing to
        // go on with. `attached` is enough, as the element may be hidden.
        await page.locator('#outageSettingsDataStatus:is(.live, .backup)').waitFor({ state: 'attached' });
      }
      await takeClock(page);
      await fallSilent(page, ownShop);
      await page.goto(`${ownShop.url}/app`);
      if (host) {
        await expectInTime(page, '商品数据库没有响应');
        await useCopy(page);
        await lookUp(page, product.barcode);
        await expect(editor(page)).toBeVisible();
        await page.locator('#closePosProductEditor').click();
      } else {
        await openTill(page);
        await sell(page, 1000);
      }
      await answerAgain(page, ownShop);
      await expectInTime(page, /已连接/);
    });
  });
}

test('a file of the program whose answer got lost is asked for again, and whoever waits for it is told', async ({
  page,
  ownShop,
}) => {
  // One answer is lost and no more: the page must ask a second time to get the file.
  await orderFault(page, ownShop, { path: '^/checkout.js$', kind: 'silent', times: 1 });
  await takeClock(page);
  await openSignedIn(page, ownShop);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('.tab[data-tab="outage"]').click();
  await expectInTime(page, '正在打开收银…');
  await expectInTime(page, '收银员登录');
  await expect(page.getByText('正在打开收银…').filter({ visible: true })).toHaveCount(0);
});

test.describe('in the desktop shell, which has no key to load a page anew', () => {
  test.use({ host: 'windows', viewport: desktop });

  // `app.js` stands here twice, since a request that fails gives the page an error event, and one
  // that never ends gives it nothing.
  for (const [file, kind] of [
    ['shell-bootstrap.js', 'silent'],
    ['app.css', 'silent'],
    ['app.js', 'silent'],
    ['app.js', 'abort'],
  ] as const) {
    test(`a page that lacks its own ${file} starts anew by itself (${kind})`, async ({ page, ownShop }) => {
      await orderFault(page, ownShop, { path: `^/${file}$`, kind, times: 1 });
      await takeClock(page);
      await signIn(page, ownShop);
      await page.goto(`${ownShop.url}/app`, { waitUntil: 'commit' });
      await expectInTime(page, /已连接/);
    });
  }

  test('whoever has typed his name by then finds it again', async ({ page, ownShop }) => {
    await orderFault(page, ownShop, { path: '^/login.js$', kind: 'silent', times: 1 });
    await takeClock(page);
    await page.goto(`${ownShop.url}/login`, { waitUntil: 'commit' });
    await page.locator('#username').fill('abuela');
    await expect(async () => {
      await page.clock.runFor(2000);
      await expect(page.locator('#submitButton')).toBeEnabled({ timeout: 200 });
    }).toPass();
    await expect(page.locator('#username')).toHaveValue('abuela');
  });

  test('a page that can’t be had says so, and opens once it can', async ({ page, ownShop }) => {
    // Without `times` the fault outlasts whatever the page tries by itself, so it has to come to
    // the notice.
    await orderFault(page, ownShop, { path: '^/(app|shell-bootstrap)\\.(js|css)$', kind: 'silent' });
    await takeClock(page);
    await signIn(page, ownShop);
    await page.goto(`${ownShop.url}/app`, { waitUntil: 'commit' });
    await expectInTime(page, '这一页还没有打开');
    await answerAgain(page, ownShop);
    await page.getByRole('button', { name: '重试' }).click();
    await expectInTime(page, /已连接/);
  });

  test('a page whose program came empty starts anew', async ({ page, ownShop }) => {
    // An empty script loads without an error event, so the page has to notice by other means that
    // nothing ran.
    await page.route(/login\.js/, (route) => route.fulfill({ contentType: 'text/javascript', body: '' }), { times: 1 });
    await page.goto(`${ownShop.url}/login`, { waitUntil: 'commit' });
    await expect(page.locator('#submitButton')).toBeEnabled();
  });

  test('a page whose files are only slow goes on waiting for them', async ({ page, ownShop }) => {
    const held: Record<string, Route> = {};
    await page.route(/login\.(js|css)/, (route) => {
      const request = route.request();
      // The same path is asked for by a tag and by a fetch, so the type is part of the key, as in
      // `fetch /login.css`.
      held[`${request.resourceType()} ${new URL(request.url()).pathname}`] = route;
    });
    const release = async (name: string): Promise<void> => {
      await expect.poll(() => name in held).toBe(true);
      await held[name]?.continue();
    };
    // Counts from the first navigation on, so 1 at the end means that the page never started anew.
    let starts = 0;
    page.on('framenavigated', () => {
      starts += 1;
    });
    await takeClock(page);
    await page.goto(`${ownShop.url}/login`, { waitUntil: 'commit' });
    await page.clock.runFor(3000);
    await release('stylesheet /login.css');
    await page.waitForFunction(() => document.styleSheets.length > 0);
    // It hears of the last one a moment before the page has it.
    await release('fetch /login.css');
    await release('fetch /login.js');
    await release('script /login.js');
    await expect(page.locator('#submitButton')).toBeEnabled();
    // Gives a restart that is still pending 5 s of the page's time to show itself.
    await page.clock.runFor(5000);
    expect(starts).toBe(1);
  });
});
