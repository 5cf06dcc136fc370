/*
 * Makes each of the shop's changes while its answer is lost or late, and checks what the page says
 * about it and that it is stored once. noteDown collects the page's notices from its start,
 * toldSince fetches and empties them, and make arms the fault, presses the key and moves the
 * page's clock on. If the change isn't reported as done by then, the page has to admit that it
 * doesn't know, and the same change is sent again.
 */
import type { Page } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';
import { testPaths } from '../server/test-controls';
import { seedOfRun } from './faults';
import { takeClock } from './page-clock';
import { desktop, expect, openSignedIn, test } from './shop';
import { type ShopChange, shopChanges } from './shop-changes';
import type { ShopProcess } from './shop-process';

/** Of an answer; the work is done in any case. */
const fates = {
  lost: { fault: { kind: 'silent' }, ms: 30_000 },
  late: { fault: { kind: 'delay', hits: 'answer', ms: 120_000 }, ms: 20_000 },
} as const;

/** Whatever the page tells from now on, also in notices that are gone again. */
async function noteDown(page: Page): Promise<void> {
  // An init script only works for pages loaded later, so this has to run before the sign-in.
  await page.addInitScript(() => {
    const told: string[] = [];
    Reflect.set(window, 'told', told);
    new MutationObserver((records) => {
      for (const { target } of records) {
        const element = target instanceof Element ? target : target.parentElement;
        const text = element?.closest('[role="status"], [role="alert"], [aria-live]')?.textContent;
        if (text) told.push(text.replace(/\s+/g, ' '));
      }
    }).observe(document, { subtree: true, childList: true, characterData: true });
  });
}

/**
 * Reading also empties the list, so a notice is handed out once and the caller has to keep it.
 */
const toldSince = (page: Page): Promise<string[]> => page.evaluate(() => Reflect.get(window, 'told').splice(0));

async function make(page: Page, { url }: ShopProcess, change: ShopChange, fate: keyof typeof fates): Promise<void> {
  const { method, path, key, again = key, confirm, done, shown, afterwards } = change;
  const { fault, ms } = fates[fate];
  const press = async (button = key): Promise<void> => {
    await button(page).click();
    if (confirm) await page.getByRole('button', { name: confirm }).click();
  };
  let told: string[] = [];
  // Each call moves new notices into told, so one that was seen earlier still counts.
  const isDone = async (): Promise<boolean> => {
    told.push(...(await toldSince(page)));
    return told.some((text) => done.test(text)) || (await shown?.(page).isVisible()) === true;
  };

  await change.fillIn(page);
  await page.request.post(url + testPaths.faults, { data: { path: path.source, method, times: 1, ...fault } });
  // Throws away what was told while the form was filled in; an old success would otherwise pass
  // for this one.
  await toldSince(page);
  // The wait starts before the press, or a quick request could be gone before anyone listens.
  const sent = page.waitForRequest(
    (request) => request.method() === method && path.test(new URL(request.url()).pathname),
  );
  await press();
  await sent;
  await page.clock.runFor(ms);
  // A key that isn't there within a second counts as not free, and the poll goes on.
  const isFree = (): Promise<boolean> =>
    again(page)
      .isEnabled({ timeout: 1000 })
      .catch(() => false);
  await expect
    .poll(async () => {
      if (fate === 'late') await page.request.delete(url + testPaths.faults);
      return (await isDone()) || (await isFree());
    })
    .toBe(true);

  if (!(await isDone())) {
    expect(told.join('\n')).toMatch(/没有收到|不知道/);
    // Claiming that nothing was saved would be untrue, as the work was done. The lookbehind still
    // lets 有没有保存 pass, which only asks whether it was saved.
    expect(told.join('\n')).not.toMatch(/(?<!有)没有保存|保存失败/);
    // From here on only the second attempt can prove the change done.
    told = [];
    await press(again);
    await expect.poll(isDone).toBe(true);
  }
  await afterwards?.(page).click();
}

test.use({ viewport: desktop });

test('what is changed is stored once and told truly, though its answer is lost or late', async ({ page, ownShop }) => {
  const chance = new Chance(seedOfRun());
  const read = async (path: string): Promise<unknown> => (await page.request.get(ownShop.url + path)).json();
  await takeClock(page);
  await noteDown(page);
  await openSignedIn(page, ownShop);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  for (const change of shopChanges) {
    const fate = chance.oneOf(['lost', 'lost', 'late'] as const);
    await test.step(`${change.name}, answer ${fate}`, async () => {
      await make(page, ownShop, change, fate);
      // The key may have been pressed twice, yet the shop must hold the change once.
      if (change.count) await expect.poll(() => change.count?.(read, page)).toBe(1);
    });
  }
});
