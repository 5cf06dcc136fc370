/*
 * Sets three things as the owner and looks for them at the till: the opening cash, a payment
 * method switched off, and a shortcut key for a category. Each panel is opened, changed and saved,
 * and its status has to say so before the next one is touched. Then a cashier signs in, and the
 * second half meets the three again in reverse: key, payment methods, cash.
 */
import { enterTill } from './cashier-sign-in.ts';
import { desktop, expect, openSignedIn, test } from './shop.ts';
import { due, lines, money, till } from './till.ts';

test.use({ viewport: desktop });

test('what the owner sets for the tills holds at the next sign-in: opening cash, ways to pay, keys', async ({
  page,
  ownShop,
}) => {
  // Pages of the store's own network come over plain http, where browsers make no ids.
  await page.addInitScript(() => Reflect.deleteProperty(Crypto.prototype, 'randomUUID'));
  await openSignedIn(page, ownShop);
  await page.getByRole('button', { name: '团队' }).first().click();
  await page.getByRole('button', { name: '收银员', exact: true }).click();

  const float = page.locator('#cashFloatSettings');
  await float.locator('summary').click();
  await float.getByRole('textbox', { name: '每次开班放进钱箱的现金' }).fill('20000');
  await float.getByRole('button', { name: '保存底金' }).click();
  await expect(float.getByRole('status')).toContainText('已保存');

  const payments = page.locator('#legacyPaymentSettings');
  await payments.locator('summary').click();
  await payments.getByRole('checkbox', { name: /PVS/ }).uncheck();
  await payments.getByRole('button', { name: '保存付款方式' }).click();
  await expect(payments.locator('#paymentChoiceStatus')).toContainText('已保存');

  const keys = page.locator('#categoryShortcutSettings');
  await keys.locator('summary').click();
  await expect(keys.getByRole('status')).toContainText('收银时输入价格');
  await keys.getByRole('button', { name: '添加快捷键' }).click();
  await keys.getByRole('textbox', { name: '快捷键' }).last().fill('Q');
  await keys.getByRole('combobox', { name: '分类' }).last().selectOption({ index: 1 });
  await keys.getByRole('button', { name: '保存到两边' }).click();
  await expect(keys.getByRole('status')).toContainText('已保存');

  await enterTill(page, '陈美玲');
  // A price followed by the key set above: 150Q has to give one line of 150.
  await till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' }).fill('150Q');
  await page.keyboard.press('Enter');
  await expect(lines(page)).toHaveCount(1);
  await expect(due(page)).toHaveText(money(150));
  await page.keyboard.press('F2');
  const dialog = page.getByRole('dialog', { name: '确认结账' });
  // Eleven are offered with the PVS box unticked above.
  await expect(dialog.locator('[data-payment-method]')).toHaveCount(11);
  // The dialog is closed again without a payment; the settings opened next lie outside it.
  await page.keyboard.press('Escape');
  await page.locator('#openOutageSettings').click();
  await page.getByText('班次与交班', { exact: true }).click();
  // The 20000 typed into the first panel, now as the shift's opening cash.
  await expect(page.locator('#outageShiftOpeningCash')).toHaveText(money(20_000));
});
