/*
 * Follows overdue scale labels through two pages of the same shop, and then a sale that has no
 * label. In the first test the phone voids a tray, and the office page, opened before and never
 * reloaded, has to follow. The second works alone on one page and settles the sale with a note.
 */
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

test('whoever finds a tray too old voids it on the phone, and the office sees it go', async ({ ownShop, browser }) => {
  const office = await browser.newPage({ viewport: desktop });
  await openSignedIn(office, ownShop);
  await office.getByRole('button', { name: /张标签超期未销售/ }).click();
  const inOffice = office.locator('#scaleList [data-scale-id]');
  // Two trays to begin with, so that one is left when the other is voided.
  await expect(inOffice).toHaveCount(2);

  const counter = await browser.newPage({ viewport: phone });
  await openSignedIn(counter, ownShop);
  const tools = counter.locator('.tab[data-tab="tools"]');
  // A page that has just opened looks after its tools last.
  await expect(tools.locator('#toolsNavBadge')).toHaveText('2', { timeout: 60_000 });
  await expect(counter.getByRole('button', { name: /张标签超期未销售/ })).toBeHidden();
  await tools.click();
  const key = counter.getByRole('button', { name: /^核销/ });
  // A word at 100 that is 30 wide puts the badge at 130 or further right. A word without a box
  // counts as Infinity, so the check can not pass by accident.
  const [word, badge] = await Promise.all([
    key.getByText('核销', { exact: true }).boundingBox(),
    key.locator('#scaleNavBadge').boundingBox(),
  ]);
  // It counts beside the word, and covers none of it
  expect(badge?.x).toBeGreaterThanOrEqual((word?.x ?? Infinity) + (word?.width ?? 0));
  await key.click();
  await counter.getByRole('button', { name: /^超期未销售/ }).click();
  const tray = counter.locator('#scaleList [data-scale-id]').first();
  await expect(tray).toContainText('超期未销售');
  // Read before the tray is voided, to look for the very same one in the office later.
  const id = await tray.getAttribute('data-scale-id');
  await tray.click();
  const story = counter.getByRole('dialog', { name: '标签详情' });
  await story.getByLabel('说明').fill('漏气了');
  await story.getByRole('button', { name: '作废标签' }).click();
  // The reason comes first, and the typed note is added to it.
  await expect(story).toContainText('包装破损或变质 · 漏气了');
  await expect(story.getByRole('button', { name: '作废标签' })).toBeHidden();

  await expect(inOffice).toHaveCount(1);
  // The count alone would not tell which of the two went.
  await expect(office.locator(`[data-scale-id="${id}"]`)).toHaveCount(0);
  await expect(office.locator('#scaleNavBadge')).toHaveText('1');
});

test('a sale without a label is looked into, and what was found is noted once', async ({ ownShop, page }) => {
  await openSignedIn(page, ownShop);
  await page.getByRole('button', { name: /张标签超期未销售/ }).click();
  await page.getByRole('button', { name: /^待核对/ }).click();
  const exceptions = page.locator('#scaleExceptionList');
  const noting = exceptions.getByRole('button', { name: '记录核查结果' });
  // Pressed with nothing written: the page must ask for a result, and the sale must stay in the
  // list.
  await noting.click();
  await expect(page.locator('#scaleMessage')).toHaveText('请写下核查结果。');
  await exceptions.getByLabel('核查结果').fill('早上漏扫，已补登');
  await noting.click();
  await expect(exceptions).toHaveText('标签和销售都对得上。');
  await expect(page.locator('#scaleExceptionCount')).toHaveText('0');
  // The complaint about the missing text has to go once the note is accepted.
  await expect(page.locator('#scaleMessage')).toBeHidden();
});
