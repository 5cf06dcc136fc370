/*
 * Changes how a running shop's database can be reached and checks that the page settles on the
 * store network or on the remote way round, as its connection button tells. Each test opens a
 * signed-in page, switches the host through the test controls and waits for the button to follow.
 * Two of them also count the page's requests, so that finding the way doesn't cost repeated
 * sessions.
 */
import type { Page } from '@playwright/test';
import { databasePaths } from '../contract/database';
import { desktop, expect, openNewestProduct, openSignedIn, phone, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';

test.use({ viewport: desktop });

interface HostSwitch {
  lan?: 'ready' | 'starting' | 'absent' | 'other-shop';
  /** Whether the server reaches it. */
  online?: boolean;
}

/**
 * Sends just the settings that are given. A refused switch fails here, not later as a puzzling
 * connection state.
 */
async function switchHost(page: Page, shop: ShopProcess, data: HostSwitch): Promise<void> {
  const reply = await page.request.post(`${shop.url}/__test/host`, { data });
  expect(reply.ok()).toBe(true);
}

/** What the connection asks for. On the store's network the shop's categories need a further session for the way round. */
function countRequests(page: Page): () => Record<string, number> {
  // The listener goes on filling this one object, and the returned function hands out the same
  // object, so each call sees the counts so far. Call countRequests before the page opens, or the
  // first requests are missed.
  const counts: Record<string, number> = {};
  page.on('request', (request) => {
    const { pathname } = new URL(request.url());
    const isSession = pathname === databasePaths.sessions;
    if (!isSession && pathname !== databasePaths.access) return;
    // Both kinds of session go to one path; the posted body tells them apart.
    const name = isSession ? (request.postDataJSON().remote ? 'remote session' : 'LAN session') : 'access read';
    // Remote sessions stop counting once there is a LAN session: remote, LAN, remote gives one of
    // each, while remote, remote, LAN gives two remote.
    if (name !== 'remote session' || !counts['LAN session']) counts[name] = (counts[name] ?? 0) + 1;
  });
  return () => counts;
}

const wire = (page: Page) => page.locator('#posSyncButton');
const toast = (page: Page) => page.locator('#saveResultNoticeMessage');

test('the page finds the way to the database that is open, and asks once for each thing', async ({ page, ownShop }) => {
  const counts = countRequests(page);
  await openSignedIn(page, ownShop);
  await expect(wire(page)).toContainText('局域网已连接');
  expect(counts()).toEqual({ 'access read': 1, 'remote session': 1, 'LAN session': 1 });

  for (const lan of ['absent', 'other-shop', 'starting'] as const) {
    await switchHost(page, ownShop, { lan });
    await page.reload();
    await expect(wire(page)).toContainText('远程已连接');
  }
});

test('a computer that goes away is replaced by the way round, and found again', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await expect(wire(page)).toContainText('局域网已连接');

  await switchHost(page, ownShop, { lan: 'absent' });
  // The event stands in for a change of network, so that the page looks again without a reload.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect(toast(page)).toHaveText('已切换为外网远程');
  await expect(wire(page)).toContainText('远程已连接');

  await switchHost(page, ownShop, { lan: 'ready' });
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect(toast(page)).toHaveText('已切换为局域网内');
  await expect(wire(page)).toContainText('局域网已连接');
});

test('a search goes the way round when the computer leaves the store network', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop, '/?open=priceSearch');
  await expect(wire(page)).toContainText('局域网已连接');
  // No reload and no event follows: the search itself has to run into the missing computer and go
  // the other way.
  await switchHost(page, ownShop, { lan: 'absent' });
  await openNewestProduct(page, ownShop);
  await expect(wire(page)).toContainText('远程已连接');
});

test('a computer that was off is connected again as soon as it is on', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await expect(wire(page)).toContainText('局域网已连接');
  // Both ways are closed, so there is nothing to fall back on.
  await switchHost(page, ownShop, { lan: 'absent', online: false });
  await page.reload();
  await expect(wire(page)).toContainText('连接失败');
  await expect(page.locator('#overviewDatabaseState')).not.toHaveText('在线');

  await switchHost(page, ownShop, { lan: 'ready', online: true });
  // Nothing prompts the page here. It has to try again by itself, within a minute.
  await expect(wire(page)).toContainText('局域网已连接', { timeout: 60_000 });
  await expect(page.locator('#overviewDatabaseState')).toHaveText('在线');
});

test.describe('on a phone', () => {
  test.use({ host: 'android', viewport: phone });

  test('the relay gives way to the store network by itself, without a word', async ({ page, ownShop }) => {
    const counts = countRequests(page);
    await signIn(page, ownShop);
    await switchHost(page, ownShop, { lan: 'starting' });
    // A placeholder until the promise below is made; its executor runs at once, so start resolves
    // isStarted from then on.
    let start = () => {};
    const isStarted = new Promise<void>((resolve) => {
      start = resolve;
    });
    // The phone looks four times while it works through the relay. However slow this machine is, the computer is on by then.
    await page.route(`**${databasePaths.lanProbe}`, async (route) => {
      // Probes before the first remote session pass and meet a computer that is still starting.
      // Later ones wait for start().
      if (counts()['remote session']) await isStarted;
      await route.continue();
    });
    await page.goto(`${ownShop.url}/app`);
    await expect(wire(page)).toContainText('远程已连接');
    // The host has to be ready before start() lets the held probes go, or they would still find it
    // starting.
    await switchHost(page, ownShop, { lan: 'ready' });
    start();
    await expect(wire(page)).toContainText('局域网已连接');
    expect(counts()).toEqual({ 'access read': 1, 'remote session': 1, 'LAN session': 1 });
    await expect(toast(page)).toBeHidden();
  });
});
