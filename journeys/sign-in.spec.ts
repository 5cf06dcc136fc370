/*
 * Walks through the ways into the shop and out of it with the real forms, from a wrong password to
 * a sign-out that the server refuses. Most journeys use the worker's shared `shop`; the one that
 * orders a fault takes `ownShop`, and the one that needs an empty server launches its own. The
 * local `signIn` fills in the login page, unlike `openSignedIn`, which posts to the server and
 * skips that page.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, openSignedIn, password, phone, test } from './shop';
import { launchShop, type ShopProcess } from './shop-process.ts';

/**
 * Doesn't wait for the outcome, because callers expect different ones: an error, the app or the
 * shell. Further fields of the form must be filled in before the call, which ends with the submit.
 */
async function signIn(page: Page, username: string, secret: string): Promise<void> {
  await page.locator('#username').fill(username);
  await page.locator('#password').fill(secret);
  await page.locator('#submitButton').click();
}

/** What the operator of the service sends to someone who has lost the password. */
function recoveryCode(shop: ShopProcess, username: string): string {
  // The script runs as a process of its own on the running shop's data directory, so the code
  // belongs to an account made there. Its path is relative: the tests must be started from the
  // directory that holds `server`.
  const printed = execFileSync(process.execPath, ['--import', 'tsx', 'server/issue-recovery-code.ts', username], {
    env: { ...process.env, DATA_DIR: shop.dataDir },
    encoding: 'utf8',
  });
  // Picks the code out of whatever else is printed: three groups of four, such as ABCD-2345-WXYZ.
  return /[A-Z2-9]{4}(-[A-Z2-9]{4}){2}/.exec(printed)?.[0] ?? '';
}

test('a wrong password is told, the right one opens the shop', async ({ page, shop }) => {
  await page.goto(`${shop.url}/login`);
  await signIn(page, 'demo', 'not-this-one');
  await expect(page.locator('#password')).toHaveAccessibleDescription(/用户名或密码不正确/);
  await expect(page.locator('#password')).toBeFocused();
  await signIn(page, 'demo', password);
  await expect(page).toHaveURL(`${shop.url}/app`);

  await page.goto(`${shop.url}/login`);
  await expect(page, 'signed in already').toHaveURL(`${shop.url}/app`);
});

test('a password typed before the page is ready stays where it was typed', async ({ page, shop }) => {
  await page.goto(`${shop.url}/device-setup`);
  const before = page.url();
  let arrive = (): void => {};
  // Takes the promise's `resolve` out, so that the test itself decides when the held script may
  // arrive.
  const script = new Promise<void>((resolve) => (arrive = resolve));
  await page.route(/\/login\.js/, async (route) => {
    await script;
    await route.continue();
  });
  // `commit` returns once the address has answered; waiting for the load would hang on the script
  // held above.
  await page.goto(`${shop.url}/login`, { waitUntil: 'commit' });
  await page.locator('#username').fill('demo');
  await page.locator('#password').pressSequentially(password.slice(0, 4));
  await page.keyboard.press('Enter');
  arrive();
  await expect(page.locator('#submitButton')).toBeEnabled();
  // Enter came before the script: the form must not have been sent, not even as a query behind the
  // address.
  expect(page.url()).toBe(`${shop.url}/login`);
  // Typed at the focus and not into a field: the password is complete only if the focus, the caret
  // and the first four characters have survived.
  await page.keyboard.type(password.slice(4));
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(`${shop.url}/app`);
  await page.goBack();
  await expect(page, 'the sign-in is no place to come back to').toHaveURL(before);
});

test('an owner registers on the phone, loses the password and comes back with a recovery code', async ({
  page,
  shop,
}) => {
  await page.setViewportSize(phone);
  await page.goto(`${shop.url}/login`);
  await page.locator('#registerButton').click();
  const entries = {
    username: 'mercado1',
    password: 'primera-1',
    confirm_password: 'primera-1',
    cuit: '20123456786',
    legal_name: 'Mercado Uno S.A.',
    address_detail: 'San Martín 100',
  };
  for (const [id, value] of Object.entries(entries)) await page.locator(`#${id}`).fill(value);
  await page.locator('#provincia').selectOption('Córdoba');
  await page.locator('#partido').selectOption({ index: 1 });
  await page.locator('#submitButton').click();
  await expect(page.locator('#username')).toHaveValue(/^\d{6}$/);
  // Read after the wait above, since `inputValue` takes what is there, which at first is still
  // `mercado1`.
  const number = await page.locator('#username').inputValue();
  await expect(page.locator('#authDescription')).toContainText(`注册成功！您的用户编码：${number}`);

  await page.locator('#recoverButton').click();
  await page.locator('#username').fill(number);
  // The form must take a code typed carelessly: ABCD-2345-WXYZ is entered as abcd2345wxyz.
  await page.locator('#recovery_code').fill(recoveryCode(shop, number).toLowerCase().replaceAll('-', ''));
  await page.locator('#password').fill('segunda-2');
  await page.locator('#confirm_password').fill('segunda-2');
  await page.locator('#submitButton').click();
  await expect(page.locator('#authTitle')).toHaveText('登录柏砚');
  // The code was issued for the number, yet the chosen name opens the same account with the new
  // password.
  await signIn(page, 'mercado1', 'segunda-2');
  await expect(page.getByRole('button', { name: '连接', exact: true }), 'to a first database').toBeVisible();
});

test('the first visitor of an empty server makes its first account', async ({ page }) => {
  const shop = await launchShop({ dataDir: mkdtempSync(join(tmpdir(), 'shop-')), env: { DEMO_SHOP: '0' } });
  try {
    await page.goto(`${shop.url}/login`);
    await expect(page.locator('#authTitle')).toHaveText('首次设置柏砚');
    await page.locator('#confirm_password').fill('primera-1');
    await signIn(page, 'Li Ming', 'primera-1');
    await expect(page).toHaveURL(`${shop.url}/app`);
  } finally {
    await shop.stop();
  }
});

test('who signs in for the desktop shell ends at the shell on this computer', async ({ page, shop }) => {
  // Where many shops run, this one's own computer may have had to take another address.
  await page.route(/^http:\/\/127\.0\.0\.\d:/, (route) => route.fulfill({ body: 'The shell' }));
  await page.goto(`${shop.url}/api/auth/desktop/start`);
  await signIn(page, 'demo', password);
  // Ports 3001 to 3011 match: `0[1-9]` gives 3001 to 3009, and `1[01]` gives 3010 and 3011.
  await expect(page).toHaveURL(/^http:\/\/127\.0\.0\.\d:30(0[1-9]|1[01])\//);
});

test('a page left open follows who signs out or in beside it', async ({ page, context, shop }) => {
  const owner = '陈永兴';
  await openSignedIn(page, shop);
  await expect(page.locator('#headerAccountName')).toHaveText(owner);
  // Both pages share the cookies of one context, so a sign-in on either changes the account for
  // both.
  const other = await context.newPage();
  await other.goto(`${shop.url}/app`);
  await other.locator('#headerAccountButton').click();
  await expect(other.locator('#accountIdentity')).toContainText(owner);
  await other.getByRole('button', { name: '退出登录' }).click();
  await other.locator('#confirmAccountLogout').click();
  await expect(other, 'without a reason: he knows it').toHaveURL(`${shop.url}/login`);
  await expect(page.locator('#authDescription')).toHaveText('登录已失效，请重新登录。');

  await signIn(page, 'demo', password);
  await expect(page.locator('#headerAccountName')).toHaveText(owner);
  await signIn(other, 'LINMEI', password);
  await expect(page.locator('#headerAccountName')).toHaveText('林梅');
});

test('a sign-out that the server refuses is told, and can be tried again', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  // The fault wears off after two answers, so a later attempt can succeed. `ownShop` keeps it away
  // from journeys on the shared one.
  await page.request.post(`${ownShop.url}/__test/faults`, {
    data: { path: '/api/auth/logout$', kind: 'status', status: 500, times: 2 },
  });
  await page.locator('#headerAccountButton').click();
  await page.getByRole('button', { name: '退出登录' }).click();
  await page.locator('#confirmAccountLogout').click();
  await expect(page.locator('#authDescription')).toContainText('退出登录没有完成');
  await page.reload();
  await expect(page).toHaveURL(`${ownShop.url}/login`);
  await page.goto(`${ownShop.url}/app`);
  await expect(page, 'signed out at last').toHaveURL(/\/login/);
});

test('what an address asks for is shown after the sign-in that it needs', async ({ page, shop }) => {
  await page.goto(`${shop.url}/?open=priceSearch`);
  await signIn(page, 'demo', password);
  await expect(page.locator('.tab-panel:visible')).toHaveId('priceSearch');
  await expect(page, 'and only once').toHaveURL(`${shop.url}/app`);
});
