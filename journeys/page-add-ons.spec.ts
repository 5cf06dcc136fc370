/*
 * Serves pages of the shop with one add-on's stylesheet and script put into their head, and tries
 * in the browser what the add-on brings. Each test sets up the changed answer first and opens the
 * page afterwards, because a route touches just the requests that follow it. The first test keeps
 * the page's own body; the other two replace it with a small one.
 */
import type { Page } from '@playwright/test';
import { expect, openSignedIn, phone, test } from './shop.ts';

/** The page at this address includes the add-on, and may have another body. */
async function include(page: Page, address: RegExp, name: string, body?: string): Promise<void> {
  // `defer` makes the script run once the body is parsed, so it finds the elements that a test
  // puts there.
  const files = `<link rel="stylesheet" href="/${name}.css"><script src="/${name}.js" defer></script>`;
  await page.route(address, async (route) => {
    const response = await route.fetch();
    const markup = (await response.text()).replace('</head>', `${files}</head>`);
    const [head = ''] = markup.split('</head>');
    // Status and headers stay those of the shop's answer. With a body given, all that the shop
    // sent after its head is dropped.
    await route.fulfill({ response, body: body ? `${head}</head><body>${body}</body></html>` : markup });
  });
}

test.use({ viewport: phone });

test('a page can have its tabs in the phone app’s top bar', async ({ page, phoneShop }) => {
  await include(page, /\/app$/, 'integrated-header');
  await openSignedIn(page, phoneShop);
  const bar = page.locator('.topbar');
  await expect(bar.getByRole('button', { name: '报表' })).toBeVisible();
  expect((await bar.boundingBox())?.height).toBe(88);
  await bar.getByRole('button', { name: '报表' }).click();
  await expect(page.locator('#salesDocuments')).toBeVisible();
});

test('a page without labels can connect the phone to its printer', async ({ page, phoneShop }) => {
  await include(
    page,
    /\/retired-web$/,
    'printer-connection',
    '<section id="labels" class="tab-panel active"></section>',
  );
  // Has to come before `goto`: it then runs ahead of the page's scripts, and the add-on finds the
  // account when it starts.
  await page.addInitScript(() =>
    Reflect.set(window, 'labelAccountContext', () => ({ account_key: 'ana', resource_id: 'shop' })),
  );
  await page.goto(`${phoneShop.url}/retired-web`);
  await page.getByRole('button', { name: '搜索打印机' }).click();
  const printers = page.getByRole('combobox', { name: '打印机', exact: true });
  // The option at index 0 is there before the search has found anything, so the second one is
  // waited for. Options of a closed list don't count as visible, hence attached.
  await expect(printers.locator('option').nth(1)).toBeAttached();
  await printers.selectOption({ index: 1 });
  await page.getByRole('button', { name: '连接', exact: true }).click();
  await expect(page.getByRole('button', { name: '断开' })).toBeEnabled();
});

test('a page can ask until which minute a credential holds', async ({ page, shop }) => {
  await include(
    page,
    /\/retired-web$/,
    'credential-validity',
    `<label>发证<input type="datetime-local" id="calendarCredentialIssued" value="2027-03-10T09:15"></label>
      <label>到期<input type="datetime-local" id="calendarCredentialExpiry"></label>`,
  );
  await page.goto(`${shop.url}/retired-web`);
  await page.getByRole('button', { name: '到期' }).click();
  await page.getByLabel('有效期').fill('30');
  await page.getByRole('button', { name: '确定' }).click();
  // Thirty days from 10 March: 10 + 30 = 40, less the 31 days of March, is 9 April. The time of
  // day is kept.
  await expect(page.getByRole('button', { name: '到期' })).toHaveAccessibleName('到期：2027-04-09  09:15');
});
