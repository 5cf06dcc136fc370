/*
 * Takes a till through a power cut and checks that the open order survives while paid ones stay
 * paid. Two orders are paid and a third is left open, then the device is cut off and switched on
 * again with a localStorage from before the first payment. The order on the disk, read from
 * IndexedDB by orderOnDisk, is therefore newer than localStorage, and the till has to cope with
 * both.
 */
import { PoweredDevice } from './power-cut';
import { expect, signIn, test } from './shop';
import { lines, money, openTill, pay, plainProducts, sales, scan, till } from './till';

/** Whatever is on the disk by now. */
const orderOnDisk = (): Promise<string> =>
  new Promise((resolve, reject) => {
    // This function is sent to the page as text, so it can't use anything from outside its own
    // body.
    const opening = indexedDB.open('varno-kept-texts-v1');
    opening.onerror = reject;
    opening.onsuccess = () => {
      const reading = opening.result.transaction('entries').objectStore('entries').getAll();
      reading.onsuccess = () => {
        opening.result.close();
        resolve(reading.result.join());
      };
    };
  });

test('after a power cut the present customer’s order is there, and nothing that was paid', async ({ ownShop }) => {
  const device = new PoweredDevice(ownShop);
  try {
    let page = await (await device.switchOn()).newPage();
    await signIn(page, ownShop);
    await page.goto(`${ownShop.url}/app`);
    const products = await plainProducts(page, ownShop, 5);
    const [yerba = '', pan = '', leche = '', queso = '', arroz = ''] = products.map(({ barcode }) => barcode);
    await openTill(page);
    for (const code of [yerba, pan]) await scan(page, code);
    await expect(lines(page)).toHaveCount(2);
    // The cut may only come after the write has arrived, and the same goes for the poll on arroz
    // below.
    await expect.poll(() => page.evaluate(orderOnDisk)).toContain(pan);
    const aMinuteAgo = await page.evaluate(() => Object.entries(localStorage));
    await pay(page);
    await scan(page, leche);
    await expect(lines(page)).toHaveCount(1);
    await pay(page);
    for (const code of [queso, arroz]) await scan(page, code);
    await expect.poll(() => page.evaluate(orderOnDisk)).toContain(arroz);
    await device.cutPower();

    page = await (await device.switchOn()).newPage();
    await signIn(page, ownShop);
    // The browser writes it down once a minute.
    await page.goto(`${ownShop.url}/robots.txt`);
    // The old entries go back while a plain text page of the same origin is open, so the app can't
    // read or overwrite them before it starts.
    await page.evaluate((entries) => {
      localStorage.clear();
      for (const [key, text] of entries) localStorage.setItem(key, text);
    }, aMinuteAgo);
    await page.goto(`${ownShop.url}/app`);
    await openTill(page);
    await expect(lines(page)).toHaveCount(2);
    // Products 0 to 2 are paid for; indexes 3 and 4, queso and arroz, are the open order.
    const total = products.slice(3).reduce((sum, { retail_price }) => sum + retail_price, 0);
    await expect(till(page).locator('#outageTotalAmount')).toHaveText(money(total));
    await expect(till(page).locator('#outageCheckoutMessage')).toContainText('请核对这张订单');
    await pay(page);
    await expect.poll(async () => (await sales(page)).length).toBe(3);
    // Three receipts need three different numbers, even though localStorage was set back to a time
    // before the first was given.
    expect(new Set((await sales(page)).map(({ receipt_number }) => receipt_number)).size).toBe(3);
  } finally {
    await device.discard();
  }
});
