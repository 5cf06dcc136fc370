/*
 * Plays out with several pages at once who may use a shop's product database. The owner's page
 * makes a code that a guest's page enters, or a computer gives out a pairing code for a link, and
 * rights are changed or withdrawn on the card of the account. What one page changes is then looked
 * for on another that isn't reloaded, so these journeys rely on open pages hearing of changes by
 * themselves. The fixture `other` opens further accounts on phones of the same shop and closes
 * them when the journey is over.
 */
import type { Browser, Locator, Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { type HostPairingReply, storeHostPaths } from '../contract/store-host';
import {
  cardOf,
  confirm,
  enterCode,
  followToCode,
  makeCode,
  openDatabases,
  openDevices,
  toast,
  wire,
} from './authorising';
import { test as base, desktop, expect, openNewestProduct, openSignedIn, phone, signIn } from './shop';

interface Fixtures {
  /** Somebody else's phone, signed in. */
  other: (username: string, path?: string) => Promise<Page>;
}

/** Who may use the shop's database changes in every journey, so each has a shop of its own. */
const test = base.extend<Fixtures>({
  // Hands the journey a function and not a page, so that a journey can open as many phones as it
  // needs, each with its own account.
  other: async ({ browser, ownShop }, use) => {
    const opened: Page[] = [];
    await use(async (username, path) => {
      const page = await openPhone(browser);
      // Noted before signing in, so that the phone is also closed when the sign-in fails.
      opened.push(page);
      await openSignedIn(page, ownShop, path, username);
      // The header shows this general word until the account is known, so the page is handed over
      // only once it shows whose it is.
      await expect(page.locator('#headerAccountName')).not.toHaveText('账号');
      return page;
    });
    // Runs after the journey, when `use` has returned. Closing the context closes its page too.
    for (const page of opened) await page.context().close();
  },
});
test.use({ viewport: desktop });
// One shop at a time: there are few ports on which pages look for the store's computer.
test.describe.configure({ mode: 'default' });

/** Answers the card of the account whose device it is. */
async function switchOff(page: Page, name: string): Promise<Locator> {
  // Both summaries are pressed to unfold what they head, so the list and the card must still be
  // folded when this is called.
  await page.locator('#storeStaffAccessCard > summary').click();
  const card = cardOf(page, name);
  await card.locator('summary').click();
  await card.getByRole('button', { name: '停用此设备' }).click();
  await confirm(page, '停用');
  return card;
}

async function openPhone(browser: Browser): Promise<Page> {
  // A new context shares no cookies or storage with the owner's. With service workers blocked, its
  // requests aren't answered by a worker.
  const context = await browser.newContext({ viewport: phone, serviceWorkers: 'block', locale: 'zh-CN' });
  return context.newPage();
}

// The journey is registered three times, and the fixture option `host` tells the shop's pages
// whether they run in a browser or in one of the apps.
for (const host of [undefined, 'android', 'windows'] as const) {
  test.describe(`in ${host ? `the ${host} app` : 'a browser'}`, () => {
    test.use({ host });

    test('an owner lets another account in, switches its device off and on, and removes it', async ({
      page,
      ownShop,
      other,
    }) => {
      await openSignedIn(page, ownShop);
      const guest = await other('NUEVA');
      await expect(wire(guest)).toContainText('未连接');
      await wire(guest).click();
      await followToCode(guest);
      // The owner's page makes the code for this one account, and the guest's page has to be
      // waiting for a code by then.
      await enterCode(guest, await makeCode(page, 'NUEVA'));
      await expect(wire(guest)).toContainText('局域网已连接');

      // The owner's page learns of it by itself.
      const card = await switchOff(page, '周晓岚');
      await expect(card).toContainText('已停用');
      // Nothing is pressed on the guest's page from here on: it has to notice by itself that it
      // was switched off, on and removed.
      await expect(wire(guest)).toContainText('未连接');
      await expect(toast(guest)).toContainText('访问已被取消');

      // The card has folded again after the change and must be opened to reach its buttons.
      await card.locator('summary').click();
      await card.getByRole('button', { name: '启用此设备' }).click();
      await expect(card).toContainText('已授权');
      await expect(wire(guest)).toContainText('局域网已连接');

      await card.locator('summary').click();
      await card.getByRole('button', { name: '删除此设备' }).click();
      await confirm(page, '确认删除');
      await expect(card).toBeHidden();
      await expect(wire(guest)).toContainText('未连接');
    });
  });
}

test('who has no shop reads what helps on every page of its things, and sees them once he is let in', async ({
  page,
  ownShop,
  other,
}) => {
  await openSignedIn(page, ownShop);
  const guest = await other('NUEVA');
  // `other` opens a page of a phone's size; this journey goes through the wide layout.
  await guest.setViewportSize(desktop);
  await expect(wire(guest)).toContainText('未连接');
  // Each entry names what to press and which panel must then be the active one. The order counts,
  // since a tab inside sales or team can be pressed only after its parent. Team itself has null
  // because it is only the way to the cashiers.
  const pages = {
    '[data-tab="sales"]': '#salesDocuments',
    '[data-sales-tab="categories"]': '#salesCategories',
    '[data-mp-open]': '#mpBroadcast',
    '[data-tab="team"]': null,
    '[data-team-tab="cashiers"]': '#legacyCashiers',
    '[data-tab="promotions"]': '#promotions',
  };
  const help = guest.locator('#withoutShop');
  for (const [key, panel] of Object.entries(pages)) {
    await guest.locator(key).filter({ visible: true }).click();
    if (!panel) continue;
    // Active but hidden: the page did go to the panel, yet shows the help in its place.
    await expect(guest.locator(panel)).toHaveClass(/active/);
    await expect(guest.locator(panel)).toBeHidden();
    await expect(help).toContainText('还没有商品数据库');
  }
  // Going through the pages without a shop mustn't have raised an error message either.
  await expect(toast(guest)).toBeHidden();
  await help.getByRole('button', { name: '建立或连接商品数据库' }).click();
  await followToCode(guest);
  await enterCode(guest, await makeCode(page, 'NUEVA'));
  await expect(wire(guest)).toContainText('局域网已连接');

  const card = await switchOff(page, '周晓岚');
  await expect(wire(guest)).toContainText('未连接');
  // The help now gives another reason than before: the owner has switched this device off.
  await guest.locator('[data-tab="promotions"]').filter({ visible: true }).click();
  await expect(help).toContainText('店主已停用这台设备');

  await card.locator('summary').click();
  await card.getByRole('button', { name: '启用此设备' }).click();
  await expect(help).toBeHidden();
  // A row in the table shows that the promotions themselves were loaded, and not just that the
  // help went away.
  await expect(guest.locator('#promotions tbody tr').first()).toBeVisible();
});

test('a change whose answer was lost is made once, however often it is pressed', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await openDevices(page);
  const card = cardOf(page, 'Carlos');
  await card.locator('summary').click();

  const operations: string[] = [];
  // route.fetch lets the shop carry out the change, and only then is the reply thrown away. The
  // first and second replies are lost, the third reaches the page.
  await page.route(/\/grants\/[^/]+\/state$/, async (route) => {
    operations.push(route.request().postDataJSON().operation_id);
    const reply = await route.fetch();
    if (operations.length < 3) await route.abort();
    else await route.fulfill({ response: reply });
  });
  await card.getByRole('button', { name: '停用此设备' }).click();
  await confirm(page, '停用');
  // One press and two retries make the three requests that the route above counts on.
  for (const _ of [1, 2]) {
    await expect(toast(page)).toContainText('没有收到答复');
    // While it is unknown whether the change was made, no other change to this device may be
    // saved.
    await expect(card.getByRole('button', { name: '保存权限' })).toBeDisabled();
    await card.getByRole('button', { name: '重试停用' }).click();
  }
  await expect(toast(page)).toContainText('已停用此设备');
  await expect(card).toContainText('已停用');
  // All three requests carried the same id. By that the shop can tell a repetition from a new
  // change, and its log below has just one entry.
  expect(new Set(operations).size).toBe(1);
  await page.locator('.database-audit > summary').click();
  await expect(page.locator('#databaseAccessAuditList').getByText('停用设备')).toHaveCount(1);
});

test('a right taken from an employee takes the page behind it from his screen', async ({ page, ownShop, other }) => {
  await openSignedIn(page, ownShop);
  const manager = await other('LINMEI');
  await expect(wire(manager)).toContainText('已连接');
  // Listening starts before the tab is pressed, so the reply can't slip by. That it succeeds shows
  // that the manager still had the right.
  const receipts = manager.waitForResponse(/\/api\/pos-sales\/documents\?/);
  await manager.locator('[data-tab="sales"]').click();
  expect((await receipts).ok()).toBe(true);
  await expect(manager.locator('#salesDocuments')).toBeVisible();

  await openDevices(page);
  const card = cardOf(page, '林梅');
  await card.locator('summary').click();
  // The right is kept separately for the local and the remote network, so both boxes are cleared.
  for (const network of ['局域网', '外网远程']) {
    // force leaves out Playwright's checks of whether the box itself can be clicked.
    await card.getByRole('checkbox', { name: `${network}：查看报表` }).uncheck({ force: true });
  }
  await card.getByRole('button', { name: '保存权限' }).click();
  await expect(toast(page)).toContainText('设备权限已保存');

  await expect(toast(manager)).toContainText('店主更改了这台设备的权限');
  await expect(manager.locator('#salesDocuments')).toBeHidden();
  await expect(manager.locator('[data-tab="sales"]')).toBeHidden();
  // The page behind the right was open, so the manager has to be taken somewhere he may still be.
  await expect(manager.locator('#priceSearch')).toBeVisible();
});

test('a right given or taken changes the product that an employee has open', async ({ page, ownShop, other }) => {
  await openSignedIn(page, ownShop);
  const employee = await other('CARLOS');
  await openNewestProduct(employee, ownShop);
  const price = employee.locator('.pos-read-price');
  const save = employee.locator('#posProductEditor').getByRole('button', { name: /^保存/ });
  await expect(price).toBeVisible();
  // Without the right to edit there is no save button at all, not just a disabled one.
  await expect(save).toHaveCount(0);

  await openDevices(page);
  const card = cardOf(page, 'Carlos');
  // The card must be folded when this starts, because pressing the summary of an open one would
  // close it. It ends with the card folded, so it can be called again.
  const change = async (isGiven: boolean): Promise<void> => {
    await card.locator('summary').click();
    await card.getByRole('checkbox', { name: '局域网：编辑商品' }).setChecked(isGiven, { force: true });
    await card.getByRole('button', { name: '保存权限' }).click();
    await expect(toast(page)).toContainText('设备权限已保存');
    // The card closes when the page has read the rights anew.
    await expect(card.getByRole('button', { name: '保存权限' })).toBeHidden();
  };
  await change(true);
  await expect(save.first()).toBeEnabled();
  // The typed price is never saved. It gives the withdrawal something to lose, and the message at
  // the end must say that it wasn't saved.
  await employee.locator('[name="retail_price"]').fill('1');
  await change(false);
  await expect(price).toBeVisible();
  await expect(save).toHaveCount(0);
  await expect(toast(employee)).toContainText('没有保存');
});

test('a new owner binds his first computer by the link that it shows', async ({ page, ownShop, other, request }) => {
  await openSignedIn(page, ownShop);
  const access: DatabaseAccessData = await (await page.request.get(ownShop.url + databasePaths.access)).json();
  // Signed in at the computer itself: only its owner may hand it on.
  const cookies = await page.context().cookies();
  // The fixture `request` doesn't share the cookies of the page, so the session is copied into the
  // headers by hand. The token in its cookie is percent-encoded and has to be decoded for the
  // header.
  const signedIn = {
    cookie: cookies.map(({ name, value }) => `${name}=${value}`).join('; '),
    [headers.csrf]: decodeURIComponent(cookies.find(({ name }) => name === csrfCookie)?.value ?? ''),
  };
  const data = { central_url: ownShop.url, device_name: 'CAJA-NUEVA', rebind: true };
  const address = `${access.resources[0]?.lan_url}${storeHostPaths.pairingCode}`;
  const reply = await request.post(address, { data, headers: signedIn });
  const { pairing_code }: HostPairingReply = await reply.json();

  // The code stands after the #, a part of the address that a browser keeps to itself and doesn't
  // send to the server.
  const owner = await other('NUEVA', `/app#client-pair=${pairing_code}`);
  await expect(toast(owner)).toContainText('CAJA-NUEVA 已连接到您的账号');
  await expect(wire(owner)).toContainText('已连接');
  await expect(owner.locator('#databaseAccessResourceList')).toContainText('店主');
  // The page has taken the used code out of its address, so a reload doesn't find it there again.
  expect(new URL(owner.url()).hash).toBe('');
  // The former owner's page hears of it, too.
  await expect(wire(page)).toContainText('未连接');
});

test('the inquiry follows whoever goes from one database to another', async ({ page, ownShop, other }) => {
  await openSignedIn(page, ownShop);
  const owner = await other('HONGYUN');
  const current = owner.locator('#databaseAccessResourceList .is-current');
  const products = owner.locator('#marketSearchBody [data-market-row]');
  const store = owner.locator('#priceStoreSelect option:checked');
  await openDatabases(owner);
  // This account already has a database of its own, so the journey starts with one in use and adds
  // a second.
  await expect(current).toContainText('鸿运');

  // A claimed database is the chosen one from then on.
  await enterCode(owner, await makeCode(page, 'HONGYUN'));
  await expect(current).toContainText('永兴');
  await owner.locator('[data-tab="priceSearch"]').click();
  // The store chosen in the inquiry has to change along with the database, without being chosen
  // there.
  await expect(store).toContainText('永兴');
  await expect(products.first()).toBeVisible();

  await openDatabases(owner);
  // Only the database that isn't in use offers this button, so it leads back to the account's own.
  await owner.getByRole('button', { name: '使用此数据库' }).click();
  await expect(current).toContainText('鸿运');
  await owner.locator('[data-tab="priceSearch"]').click();
  await expect(store).toContainText('鸿运');
  // A product opens only from a list of the database in use.
  await products.first().dblclick();
  await expect(owner.locator('#posProductEditor')).toBeVisible();
});

test('names that look like markup are shown as they were written', async ({ page, ownShop, browser }) => {
  await openSignedIn(page, ownShop);
  // Read as HTML this would put a picture on the page, and its broken source would run the
  // handler. Read as text it stays as it is.
  const name = '<img src=x onerror="document.title=1"><b>Caja</b>';
  const guest = await openPhone(browser);
  await signIn(guest, ownShop, 'HONGYUN', name);
  // The page tells the server again what its device is called.
  await guest.addInitScript((text) => localStorage.setItem('lumatraLoginDeviceName', text), name);
  await guest.goto(`${ownShop.url}/app`);
  await enterCode(guest, await makeCode(page, 'HONGYUN'));
  await expect(toast(guest)).toContainText('授权成功');

  await page.locator('#storeStaffAccessCard > summary').click();
  const card = cardOf(page, '黄鸿运');
  await card.locator('summary').click();
  await expect(card).toContainText(name);
  await page.locator('.database-audit > summary').click();
  await expect(page.locator('#databaseAccessAuditList')).toContainText(name);
  // The name was seen as text just before, so the panel is filled, and a count of 0 means that no
  // picture was made from it.
  await expect(page.locator('#databaseAccessOwnerPanel img')).toHaveCount(0);
  await guest.context().close();
});
