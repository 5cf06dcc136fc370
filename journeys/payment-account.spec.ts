/*
 * Goes through the payments page on a computer: connecting an account, comparing payments with
 * receipts, and keeping the settings for announcements. The tests take a shop of their own, since
 * they change its accounts, payments, settings or address. Two of them also listen to the traffic
 * of the page, and where the listener is attached decides what is counted: before the page opens
 * for the token, after it has loaded for the comparison.
 */
import type { Page } from '@playwright/test';
import { testPaths } from '../server/test-controls';
import { desktop, expect, openSignedIn, test } from './shop';

test.use({ viewport: desktop });

/**
 * Waits until the banner tells of a finished synchronisation before it changes to the view, so
 * that a test begins with loaded payments.
 */
async function openPayments(page: Page, view: string): Promise<void> {
  await page.getByRole('button', { name: '销售管理' }).click();
  await page.getByRole('button', { name: '播报', exact: true }).click();
  await expect(page.locator('#mpBanner')).toContainText('最近同步');
  await page.getByRole('tab', { name: view }).click();
}

test('the owner connects an account, and its access token never comes back', async ({ page, ownShop }) => {
  const token = 'APP_USR-4821-secreto';
  // Holds promises, because a body is read after its response is announced. A body that can no
  // longer be read counts as empty instead of failing the test.
  const answered: Promise<string>[] = [];
  page.on('response', (response) => {
    if (response.url().includes('/api/payment-notices/')) answered.push(response.text().catch(() => ''));
  });
  await openSignedIn(page, ownShop);
  await openPayments(page, '播报设置');
  await page.getByRole('button', { name: '连接收款账户' }).click();
  const form = page.locator('#mpAccountForm');
  await form.getByLabel('收款账户编号').fill('4821');
  await form.getByLabel('账户名称').fill('仓库收款');
  await form.getByRole('button', { name: '连接账户' }).click();
  // The first attempt leaves out the token on purpose: an unknown account is refused without one,
  // and the form keeps the rest of what was typed.
  await expect(page.locator('#notice')).toContainText('第一次连接时请输入访问令牌');
  await form.getByLabel(/访问令牌/).fill(token);
  await form.getByRole('button', { name: '连接账户' }).click();
  await expect(form).toContainText(`官方通知地址：${ownShop.url}/payment-notices/`);
  await expect(page.locator('#mpSettingsAccounts')).toContainText('仓库收款');

  // The form is opened again for the same number: the known name comes back by itself, the field
  // for the token stays empty.
  await page.getByRole('button', { name: '连接收款账户' }).click();
  await form.getByLabel('收款账户编号').fill('4821');
  await expect(form.getByLabel('账户名称')).toHaveValue('仓库收款');
  await expect(form.getByLabel(/访问令牌/)).toHaveValue('');
  // What waits for changes is answered once the page is gone.
  await page.goto('about:blank');
  // Looks through all the collected answers at once, including those that came while the account
  // was being connected.
  expect((await Promise.all(answered)).join()).not.toContain(token);
});

test('payments are compared with the receipts, and nothing is written', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await openPayments(page, '对账');
  await page.getByRole('button', { name: '昨天' }).click();
  // Yesterday's payments have to be there before the listener is attached, or requests from
  // loading them could be counted.
  await expect(page.locator('#mpBanner')).toContainText('最近同步');
  const written: string[] = [];
  page.on('request', (request) => {
    // The page may still be telling whose device it is, and that it may read.
    const isWritten = request.method() !== 'GET' && /payment-notices|pos-sales/.test(request.url());
    if (isWritten) written.push(request.url());
  });
  await page.getByRole('button', { name: '查询对账候选' }).click();
  const results = page.locator('#mpReconcileResults');
  // The results must be on screen before the list of writes is looked at; an empty list would
  // prove nothing earlier.
  await expect(results).toContainText(/\d+ 笔单号一致/);
  await expect(results.getByText('单号一致：').first()).toBeVisible();
  expect(written).toEqual([]);

  // Who reads them isn't interrupted by the next customer.
  await page.request.post(`${ownShop.url}${testPaths.paymentArrives}`, { data: { amount_minor: 1_234_500 } });
  // The amount was sent in hundredths: 1,234,500 is 12.345,00.
  await expect(page.locator('#notice')).toContainText('12.345,00');
  await expect(results.getByText('单号一致：').first()).toBeVisible();
});

test('announcements that were switched on stay on when the shop is reached another way', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await expect(page.locator('#posSyncButton')).toContainText('局域网已连接');
  await openPayments(page, '播报设置');
  // `force` leaves out the checks whether the box itself can be clicked, such as whether something
  // covers it.
  await page.locator('#mpSpeechEnabled').check({ force: true });
  await page.getByRole('button', { name: '保存播报设置' }).click();
  // Without this wait the reload could overtake the saving.
  await expect(page.locator('#notice')).toContainText('播报设置已保存');

  // From here on the local address answers with another shop's name, so after the reload the page
  // has to take the remote way.
  await page.request.post(`${ownShop.url}${testPaths.host}`, { data: { lan: 'other-shop' } });
  await page.reload();
  await expect(page.locator('#posSyncButton')).toContainText('远程已连接');
  await openPayments(page, '播报设置');
  await expect(page.locator('#mpSpeechEnabled')).toBeChecked();
});
