import type { Page } from '@playwright/test';
import { expect, password, phone, signIn, test } from './shop';

test.use({ host: 'android', viewport: phone });

/** The demonstration's butcher. */
const account = '6001000001';

async function signInAsStaff(page: Page, url: string): Promise<void> {
  await page.goto(`${url}/login`);
  await page.locator('#authForm [name="username"]').fill(account);
  await page.locator('#authForm [name="password"]').fill(password);
  await page.locator('#authForm [type="submit"]').click();
  await expect(page.locator('#staffIdentity')).toContainText('Raúl Medina');
}

async function findLeche(page: Page): Promise<string> {
  const answer = page.waitForResponse(/products\/search/);
  await page.getByLabel('查找商品名称').fill('leche');
  await page.getByLabel('查找商品名称').press('Enter');
  const reply = await answer;
  expect(reply.status()).toBe(200);
  // Until then the page takes no other question.
  await expect(page.locator('#staffSearch [type="submit"]')).toBeEnabled();
  return new URL(reply.url()).origin;
}

test('the butcher’s phone asks the store’s computer, and the server where it can’t be reached', async ({
  page,
  ownShop,
}) => {
  const readByOthers: string[] = [];
  page.on('request', (request) => {
    const isOnStoreNetwork = !request.url().startsWith(ownShop.url);
    if (isOnStoreNetwork && request.postData()?.includes(password)) readByOthers.push(request.url());
  });
  await signInAsStaff(page, ownShop.url);
  // A computer that is slow to show itself is looked for again after a while.
  await expect.poll(() => findLeche(page), { timeout: 60_000 }).not.toBe(ownShop.url);

  // The owner looks something up at the same phone: the butcher’s session isn’t his.
  await signIn(page, ownShop);
  await page.request.post(`${ownShop.url}/__test/host`, { data: { lan: 'absent' } });
  await page.reload();
  await expect(page.locator('#staffIdentity')).toContainText('Raúl Medina');
  expect(await findLeche(page)).toBe(ownShop.url);
  expect(readByOthers).toEqual([]);
});
