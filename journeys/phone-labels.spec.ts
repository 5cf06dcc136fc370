import type { Page } from '@playwright/test';
import type {} from '../hosts/scanner';
import { orderFault } from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ host: 'android', viewport: phone });

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).click();
const next = (page: Page, text: string | RegExp) => expect(page.locator('.lp-keys .main')).toHaveText(text);

/**
 * Needs a page of the shop to be open, as the record goes into its storage. An empty object lifts
 * the faults.
 */
const setPrinter = (page: Page, faults: object) =>
  page.evaluate((record) => localStorage.setItem('stand-in:printer-faults', record), JSON.stringify(faults));

/** How many labels came out whole, and how many different ones they are. */
const papers = (page: Page): Promise<[count: number, kinds: number]> =>
  page.evaluate(() => {
    // Labels cut off by the end of the roll don't count. The set compares the pictures themselves:
    // one label printed twice among thirty kinds would give 31 and 30.
    const whole = (window.standIn?.labels ?? []).filter(({ isCutOff }) => !isCutOff);
    return [whole.length, new Set(whole.map(({ white_bits_base64 }) => white_bits_base64)).size];
  });

async function chooseTemplate(page: Page): Promise<void> {
  await page.getByRole('tab', { name: '价签模板' }).click();
  await press(page, '新建模板');
  await press(page, '58 × 32 mm');
  await page.getByRole('tab', { name: '打印价签' }).click();
}

/** Ten products of each kind. */
async function chooseKinds(page: Page): Promise<void> {
  const cards = page.locator('.lp-cards li');
  for (let place = 0; place < 30; place += 1) await cards.nth(place).click();
  await press(page, '打印设置');
  await page.getByText('本批已选 30 件').click();
  const kinds = page.locator('.lp-batch-line select');
  // Places 0 to 9 get the first kind and 10 to 19 the second; the last ten keep what they had,
  // which makes the third.
  for (let place = 0; place < 20; place += 1) {
    await kinds.nth(place).selectOption(place < 10 ? '带图促销' : '无图促销');
  }
  await press(page, '完成');
}

test('thirty labels of three kinds come out group after group, whatever the paper and the line do', async ({
  page,
  ownShop,
}) => {
  // Runs before the page's own scripts on each load, so it has to be added before the shop is
  // opened. The inner quotes make the value a JSON string.
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, ownShop);
  await page.locator('[data-tab="labels"]').filter({ visible: true }).click();
  await chooseTemplate(page);
  await chooseKinds(page);

  // The roll ends in the middle of the first group: the phone knows what it hasn't sent.
  await setPrinter(page, { builtin: { labelsLeft: 4 } });
  await press(page, '打印 30 件');
  await press(page, '全部勾选');
  await press(page, '确认 4 件已出纸');
  await setPrinter(page, {});
  await press(page, '补打没出纸的 6 件');
  await press(page, '确认 6 件已出纸');
  await press(page, '发送下一组价签');

  // What is on the paper can be said without a line.
  await next(page, '确认 10 件已出纸');
  // With this request failing, the confirmation stays on the phone and the main key offers to send
  // it again.
  await orderFault(page, ownShop, { path: 'label-print/jobs/', kind: 'abort' });
  await press(page, '确认 10 件已出纸');
  await next(page, '同步出纸确认');
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await press(page, '同步出纸确认');
  await press(page, '发送下一组价签');
  await press(page, '确认 10 件已出纸');
  await next(page, '开始下一批');
  // Thirty whole labels, no two alike: none was lost and none printed twice, despite the reprint
  // and the repeated confirmation.
  expect(await papers(page)).toEqual([30, 30]);
});
