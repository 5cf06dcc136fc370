/*
 * Enters a monthly task for the 28th, marks next month's as done and looks again after a reload,
 * to prove that the tick was stored and not just shown.
 */
import { expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: phone, hasTouch: true });

test('a bill of every month is written down, ticked off, and still done the next time', async ({ page, shop }) => {
  await openSignedIn(page, shop);
  const openCalendar = async (): Promise<void> => {
    await page.locator('[data-tab="tools"]:visible').first().tap();
    await page.locator('[data-tools-tab="calendar"]').tap();
  };
  await openCalendar();
  await page.getByRole('button', { name: '我知道了' }).tap();
  await page.getByRole('button', { name: '待办事项', exact: true }).tap();
  await page.getByLabel('待办内容').fill('交水费（AySA）');
  // Every month has a 28th, February included, so the task never lacks its day.
  await page.getByLabel('每月几号').fill('28');
  await page.getByRole('button', { name: '保存待办' }).tap();
  await expect(page.locator('#calendarTaskStatus')).toContainText('已保存');
  await page.getByRole('button', { name: '收起', exact: true }).tap();

  // Next month's, whatever day it is today
  await page.getByRole('button', { name: '下一个月' }).tap();
  // A locator holds no element, so the same one finds the day again after the reload. The done
  // mark follows the matched text and does not disturb it.
  const day = page.locator('#calendarGrid').getByRole('button', { name: /\/28 · .*交水费（AySA）/ });
  await day.tap();
  const bill = page.locator('dialog[open] .calendar-day-detail', { hasText: '交水费' });
  await bill.getByRole('button', { name: '标记为完成' }).tap();
  await expect(bill.getByRole('button', { name: '已完成' })).toBeEnabled();

  await page.reload();
  await openCalendar();
  await page.getByRole('button', { name: '下一个月' }).tap();
  await expect(day).toHaveAccessibleName(/交水费（AySA）（已完成）/);
});
