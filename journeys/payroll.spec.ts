/*
 * Settles a fortnight's wages on the phone and follows the slip from the calculation to paper or
 * to the gallery. The first test enters lateness, overtime and a purchase, checks that the lines
 * add up to the total, completes the settlement, and then opens the team's page anew to find the
 * same slip in the history. The second starts from a slip that is already there, in the app that
 * can't print.
 */
import type { Page } from '@playwright/test';
import { expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

/**
 * Also serves to come back later: it opens the shop again, so what is shown then comes from what
 * was saved.
 */
async function openPayroll(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await page.locator('[data-tab="team"]:visible').first().click();
  await page.getByRole('button', { name: '工资计算' }).click();
}

/** In centavos, from "-$ 1.234,50". */
const centavos = (text: string): number => Number(text.replace(/[^\d-]/g, ''));

test.describe('on the phone', () => {
  test.use({ viewport: phone, hasTouch: true });

  test('a fortnight with lateness, overtime and rice is paid, printed on one sheet, and stays as it was', async ({
    page,
    ownShop,
  }) => {
    await openPayroll(page, ownShop);
    const marta = page.locator('article', { hasText: 'Marta Giménez' });
    await marta.getByRole('button', { name: '开始工资结算' }).tap();
    const firstDay = page.locator('#payrollAttendanceBody > tr').first();
    await firstDay.locator('.payroll-day-toggle').tap();
    await firstDay.getByLabel('迟到分钟').fill('95');
    await firstDay.getByLabel('加班小时').fill('2');
    await page.getByText('员工购物与其他加减项目').tap();
    await page.getByPlaceholder('商品或物资').fill('大米 5 kg');
    // Wherever the finger lands, what is typed takes the place of the 0: before it, it would be ten times as much.
    await page.getByLabel('原价', { exact: true }).tap({ position: { x: 4, y: 20 } });
    // Typed key by key, since `fill` would replace the whole value and hide where the cursor
    // landed.
    await page.keyboard.type('11900');
    await page.getByLabel('其他奖金 / 补贴').tap({ position: { x: 4, y: 20 } });
    await page.keyboard.type('5000');

    await page.getByRole('button', { name: '计算工资' }).tap();
    const slip = page.getByRole('article', { name: /^员工工资条/ });
    // The purchase of 11900 is taken off at nine tenths: 11900 × 0.9 = 10710. `\s` also accepts a
    // space that doesn't break, and the `s` flag lets the match run over lines.
    await expect(slip).toContainText(/大米 5 kg.*-\$\s10\.710,00/s);
    const amounts = (await slip.locator('tbody td').allTextContents()).map(centavos);
    const paid = await slip.locator('tfoot td').innerText();
    // Deductions keep their minus, so the rice counts as -1071000 centavos. Whole centavos must
    // match exactly.
    expect(amounts.reduce((sum, amount) => sum + amount, 0)).toBe(centavos(paid));

    await page.getByRole('button', { name: '完成结算并保存快照' }).tap();
    // Completing locks the settlement, so it takes a second key to confirm.
    await page.getByRole('button', { name: '确认完成' }).tap();
    await expect(page.getByText('已完成 · 配置快照已锁定')).toBeVisible();

    await openPayroll(page, ownShop);
    await marta.getByRole('button', { name: '历史工资' }).tap();
    await page.getByRole('button', { name: '查看工资条' }).tap();
    // Compared with the text from before it was completed: the saved slip may not be calculated
    // differently.
    await expect(slip.locator('tfoot td')).toHaveText(paid);
    // Counts the page objects in the raw file. The `\b` leaves out `/Pages`, the node that merely
    // groups them.
    const sheets = (await page.pdf()).toString('latin1').match(/\/Type\s*\/Page\b/g);
    expect(sheets).toHaveLength(1);
    await page.emulateMedia({ media: 'print' });
    await expect(slip.getByText('员工签名')).toBeVisible();
    // Roles are looked up among what is shown, so keys that the print style hides don't count.
    await expect(page.getByRole('button')).toHaveCount(0);
    await expect(page.getByText('本期工资汇总')).toBeHidden();
  });

  test('where the app prints nothing, the slip goes into the gallery', async ({ page, phoneShop }) => {
    await openPayroll(page, phoneShop);
    await page.locator('article', { hasText: 'Lucía Fernández' }).getByRole('button', { name: '历史工资' }).tap();
    await page.getByRole('button', { name: '查看工资条' }).tap();
    await page.getByRole('button', { name: '打印 / 保存 PDF' }).tap();
    await expect(page.locator('#payrollCalculationStatus')).toContainText('已保存到相册');
    // Exactly one picture: one tap may not save the slip twice.
    expect(await page.evaluate(() => window.standIn?.gallery.length)).toBe(1);
  });
});
