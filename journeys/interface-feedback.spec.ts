/*
 * Covers what the interface tells its user beside the work itself: key sounds, large letters, the
 * card about the name, and the notices after a lost save. The tests stand alone, each with its own
 * sign-in and screen size. They measure effects in the browser, such as answered sound requests,
 * the width of titles, a loaded picture and where notices lie, and don't rely on words alone.
 */
import { editor, openInquiry, openProduct, price, saveKey, someProduct } from './product-editor';
import { desktop, expect, openSignedIn, phone, test } from './shop';

test('the phone settings offer six sounds, and each one can be heard', async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  // The chosen one is fetched before anybody presses a key.
  const heard = new Set<string>();
  // Listens before sign-in, so that early requests count too. The set holds file names, so a sound
  // fetched twice still counts once.
  page.on('response', (reply) => {
    const [file] = /\/sounds\/ui\/varno_ui_\w+\.wav/.exec(reply.url()) ?? [];
    if (file && reply.status() < 300) heard.add(file);
  });
  await openSignedIn(page, phoneShop);
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByText('按键声音与触感反馈').click();
  await page.getByRole('button', { name: /^声音方案/ }).click();
  const choices = page.getByRole('dialog', { name: '选择按键声' }).getByRole('listitem');
  // `all()` below doesn't wait for the list, so the six entries have to be there before it's
  // called.
  await expect(choices).toHaveCount(6);
  for (const choice of await choices.all()) await choice.getByRole('button', { name: /^试听/ }).click();
  await expect.poll(() => heard.size).toBe(6);
});

test.describe('on a small phone', () => {
  test.use({ viewport: { width: 360, height: 740 }, isMobile: true, hasTouch: true });

  test('the settings can be read whole in the largest letters', async ({ page, phoneShop }) => {
    // Set before the page loads, so the first layout already has the large letters.
    await page.addInitScript(() => localStorage.setItem('stand-in:text-zoom', '145'));
    await openSignedIn(page, phoneShop);
    await page.getByRole('button', { name: '设置', exact: true }).click();
    const titles = page.locator('.settings-uniform-title').filter({ visible: true });
    for (const pane of ['基础设置', '数据库']) {
      await page.getByRole('button', { name: pane, exact: true }).click();
      await expect(titles.first()).toBeVisible();
      // A title counts as cut when its text is more than one pixel wider than its box: 201 in 200
      // passes, 202 doesn't. The texts are returned so that a failure names the titles.
      const cut = () =>
        titles.evaluateAll((all) =>
          all.filter((title) => title.scrollWidth > title.clientWidth + 1).map(({ textContent }) => textContent),
        );
      await expect.poll(cut).toEqual([]);
    }
  });
});

test('the product tells what its name means, and the card goes by itself once it is read', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop);
  await page.getByRole('button', { name: '了解柏砚 Varno 的含义' }).click();
  const card = page.getByRole('dialog', { name: /^柏/ });
  // The natural width is 0 until a picture has loaded, so this also proves that the file arrived.
  await expect(card.getByRole('img')).toHaveJSProperty('naturalWidth', 841);
  await card.getByRole('button', { name: '知道了' }).click();
  await expect(card).toBeHidden();
});

test('the word that a save is lost stays when the page has found another way to the shop', async ({
  page,
  ownShop,
}) => {
  await page.setViewportSize(desktop);
  await openInquiry(page, ownShop);
  await openProduct(page, await someProduct(page, ownShop));
  await price(page).fill('5430');
  // The shop's computer goes off as the save reaches it: a moment before, the page would look for another way first.
  await page.route(/\/api\/pos-products\//, async (route) => {
    // Only requests that change something switch the host to `absent`; reads pass untouched. The
    // order goes through `page.request`, which page routes don't intercept, and is awaited before
    // the save goes on.
    if (route.request().method() !== 'GET')
      await page.request.post(`${ownShop.url}/__test/host`, { data: { lan: 'absent' } });
    await route.continue();
  });
  await saveKey(page).click();
  await expect(editor(page)).toBeHidden();
  const notices = page.locator('.result-toast').filter({ visible: true });
  // The list demands exactly these two notices in this order, so the first must still stand when
  // the second has come.
  await expect(notices).toHaveText([/还没确认保存成功/, /已切换为外网远程/]);
  const search = await page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true }).boundingBox();
  // Finds the notices that overlap the search box in height. With the box from 100 to 140, a
  // notice from 20 to 90 is clear and one from 90 to 120 covers it. Without a box all of them are
  // returned, so the check can't pass by accident.
  const covering = await notices.evaluateAll((all, field) => {
    const boxes = all.map((notice) => notice.getBoundingClientRect());
    return boxes.filter(({ top, bottom }) => !field || (bottom > field.y && top < field.y + field.height));
  }, search);
  expect(covering).toEqual([]);
});
