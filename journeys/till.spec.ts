/*
 * Sells at the till as a cashier would, by keyboard, by scanner, in two windows, across a reload
 * and on a phone. The tests sign in, fetch cheap products with plainProducts, open the till and
 * scan, then compare the amount due and the cart lines with sums worked out here. What the shop
 * has booked is read with sales, mostly in a poll, because the cart is emptied before the receipt
 * needs to have arrived. The keyboard goes to whatever has the focus, so the order of clicks,
 * scans and focus checks matters.
 */
import { orderFault } from './product-editor';
import { scan as scanWith } from './scanner';
import { desktop, expect, openSignedIn, password, phone, test } from './shop';
import { due, lines, money, openTill, plainProducts, sales, scan, till, untilNamed } from './till';

test.use({ viewport: desktop });

test('a sale by keyboard alone: scanned, paid in cash with change, and in the shop’s books', async ({
  page,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  const products = await plainProducts(page, ownShop, 5);
  await openTill(page);
  for (const { barcode } of products) await scan(page, barcode);
  // The first article comes a second time and raises its quantity, so six scans give five lines.
  await scan(page, products[0]?.barcode ?? '');
  await expect(lines(page)).toHaveCount(5);
  // The sum starts with the first price because that article is in the cart twice.
  const total = products.reduce((sum, { retail_price }) => sum + retail_price, products[0]?.retail_price ?? 0);
  await expect(due(page)).toHaveText(money(total));

  await page.keyboard.press('F2');
  const payment = page.getByRole('dialog', { name: '确认结账' });
  await expect(payment.getByRole('textbox', { name: /比索现金/ })).toBeFocused();
  // Each product costs less than 2500, so six pieces stay below 15000 and 20000 always leaves
  // change.
  await page.keyboard.type('20000');
  await expect(payment.locator('#outageChangeAmount')).toHaveText(money(20_000 - total));
  await page.keyboard.press('Enter');
  await expect(payment).toBeHidden();
  await expect(lines(page)).toHaveCount(0);
  // The next customer's first code goes where it belongs.
  await expect(till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' })).toBeFocused();
  // Prices are in pesos and the books in cents, hence the factor of 100.
  await expect.poll(() => sales(page)).toMatchObject([{ total_cents: total * 100, posting_status: 'posted' }]);
});

test('a scanner as slow as a person neither pays nor counts an article twice', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  const [first, second] = await plainProducts(page, ownShop, 2);
  if (!first || !second) throw new Error('The shop has too few products.');
  await openTill(page);
  await scan(page, first.barcode);
  // The click leaves the focus on this button, where the Enter at the end of a scan could press it
  // again. A quantity of 3 would then show in the total, which expects 2.
  await till(page).getByRole('button', { name: '选中商品数量加一' }).click();
  await scanWith(page, second.barcode, 80);
  await expect(lines(page)).toHaveCount(2);
  const total = money(2 * first.retail_price + second.retail_price);
  await expect(due(page)).toHaveText(total);

  await page.keyboard.press('F2');
  const payment = page.getByRole('dialog', { name: '确认结账' });
  await expect(payment.getByRole('textbox', { name: /比索现金/ })).toBeFocused();
  // The cash field has the focus now. The digits must not stay there as an amount, and the closing
  // Enter must not confirm the payment, so the sum is compared again afterwards.
  await scanWith(page, second.barcode, 80);
  await expect(page.getByText(`条码 ${second.barcode} 没有加入订单`).filter({ visible: true })).toBeVisible();
  await expect(payment.locator('#outagePaymentSum')).toHaveText(total);
  await page.keyboard.press('Enter');
  await expect(lines(page)).toHaveCount(0);
});

test('what one window has sold, the other can’t sell again', async ({ context, page, ownShop }) => {
  await openSignedIn(page, ownShop);
  const [product] = await plainProducts(page, ownShop, 1);
  await openTill(page);
  await scan(page, product?.barcode ?? '');
  await expect(lines(page)).toHaveCount(1);

  const other = await context.newPage();
  await other.goto(`${ownShop.url}/app`);
  await openTill(other);
  // Nothing was scanned in this window; it shows the order because both pages share the storage of
  // one context.
  await expect(lines(other)).toHaveCount(1);
  await other.keyboard.press('F2');
  const payment = other.getByRole('dialog', { name: '确认结账' });
  await expect(payment).toBeVisible();

  await page.bringToFront();
  await page.keyboard.press('F2');
  await expect(page.getByRole('dialog', { name: '确认结账' })).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(lines(page)).toHaveCount(0);

  // This dialog was opened for an order that has been paid in the other window meanwhile. It has
  // to close without a press, or the same order could be confirmed twice.
  await expect(payment).toBeHidden();
  await expect(lines(other)).toHaveCount(0);
  await expect(till(other).getByRole('button', { name: '结账' })).toBeDisabled();
  await expect.poll(async () => (await sales(page)).length).toBe(1);
});

test('a reload in the middle keeps the order, and after paying never brings it back', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  const products = await plainProducts(page, ownShop, 2);
  await openTill(page);
  for (const { barcode } of products) await scan(page, barcode);
  await expect(lines(page)).toHaveCount(2);
  await page.reload();
  await openTill(page);
  await expect(lines(page)).toHaveCount(2);

  // Holds the receipt back for a minute, so that the list can be seen and the page reloaded while
  // the sale is still unbooked.
  await orderFault(page, ownShop, {
    path: 'outage-checkout/receipts$',
    method: 'POST',
    kind: 'delay',
    ms: 60_000,
    times: 1,
  });
  await page.keyboard.press('F2');
  await expect(page.getByRole('dialog', { name: '确认结账' })).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(lines(page)).toHaveCount(0);
  // Still on its way, it is in the list already: nobody thinks it lost.
  await page.locator('#openOutageSettings').click();
  await expect(page.locator('#outageReceiptList button')).toContainText('待入账');
  await page.reload();
  await openTill(page);
  await expect(lines(page)).toHaveCount(0);
  await expect(async () => {
    // Each attempt tells the page that the network is back, which gives it a reason to send what
    // is waiting. The length must be exactly 1, so a receipt that is sent twice may be booked only
    // once.
    await page.evaluate(() => window.dispatchEvent(new Event('online')));
    expect(await sales(page)).toHaveLength(1);
  }).toPass();
});

test.describe('on the phone', () => {
  // Playwright's tap needs a context with hasTouch.
  test.use({ viewport: phone, hasTouch: true, isMobile: true });

  test('a sale by thumb alone', async ({ page, phoneShop }) => {
    await openSignedIn(page, phoneShop);
    await page.locator('.tab[data-tab="outage"]').tap();
    const signIn = page.getByRole('dialog', { name: '收银员登录' });
    // The password may only be filled in once the proposed name has settled.
    await untilNamed(signIn);
    await signIn.getByLabel('密码', { exact: true }).fill(password);
    await signIn.getByRole('button', { name: /^验证并/ }).tap();
    await expect(till(page)).toBeVisible();
    // The number is the price of an article without a barcode: 1500, raised to two pieces, makes
    // the 3000 that is due.
    await till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' }).fill('1500');
    await till(page).getByRole('button', { name: '无条码商品' }).tap();
    await till(page).getByRole('button', { name: '选中商品数量加一' }).tap();
    await expect(due(page)).toHaveText(money(3000));
    await till(page).getByRole('button', { name: '结账' }).tap();
    const payment = page.getByRole('dialog', { name: '确认结账' });
    await payment.getByRole('button', { name: '确认收款' }).tap();
    await expect(payment).toBeHidden();
    await expect(lines(page)).toHaveCount(0);
  });
});
