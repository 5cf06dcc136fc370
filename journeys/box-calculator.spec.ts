/*
 * Types forty rows into the case calculator with nothing but Enter between the fields, once for
 * each of three places, and checks that the focused field is fully in view after each step.
 */
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

const keyboardHeight = 336;

for (const place of ['phone app', 'browser on a phone', 'desktop shell']) {
  test(`forty cases are typed with the confirm key alone, in the ${place}, and the field in hand is always seen`, async ({
    page,
    shop,
    phoneShop,
    desktopShop,
  }) => {
    const isPhone = place !== 'desktop shell';
    const size = isPhone ? phone : desktop;
    await page.setViewportSize(size);
    await openSignedIn(page, { 'phone app': phoneShop, 'desktop shell': desktopShop }[place] ?? shop);
    await page.locator('.tab[data-tab="tools"]').click();
    await page.locator('#toolsSubnav').getByRole('button', { name: '计算器' }).click();
    const calculator = page.getByRole('region', { name: '整箱计算器' });
    await expect(calculator.getByRole('button', { pressed: true })).toHaveText(isPhone ? '加减' : '乘法');
    await calculator.getByRole('button', { name: '整箱' }).click();
    await calculator.getByLabel('第 1 行箱数').click();
    // The smaller viewport stands for the phone with its on-screen keyboard up.
    if (isPhone) await page.setViewportSize({ ...size, height: size.height - keyboardHeight });

    // Resolved anew at each check, so it follows the focus from field to field.
    const inHand = page.locator(':focus');
    for (let row = 1; row <= 40; row += 1) {
      for (const typed of [row, 24, '850.5']) {
        await page.keyboard.type(String(typed));
        await page.keyboard.press('Enter');
        await expect(inHand).toBeInViewport({ ratio: 1 });
      }
    }
    await expect(inHand).toHaveAccessibleName('第 41 行箱数');
    // The row numbers 1 to 40 add up to 820 cases; with 24 pieces at 850.5 each that is 820 × 24 ×
    // 850.5 = 16737840.
    await expect(page.locator('#boxCalculatorTotal')).toHaveText('16.737.840,00');
    await expect(page.locator('#boxCalculatorChineseTotal')).toHaveText('一千六百七十三万 七千八百四十');
    // Nothing has to be moved sideways to see what a row costs.
    await expect(page.getByRole('scrollbar', { name: '计算表格左右滚动' })).toBeHidden();
  });
}
