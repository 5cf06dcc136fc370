/*
 * Walks through the shop's pages and dialogs on phone and desktop screens and examines each stop
 * with axe, adding a check for small letters on narrow screens. The tests bring a page into the
 * wanted state, then hand it to expectNoBarrier, whole or limited to one part. Its findings are
 * soft, so a walk goes on after a barrier and one run can report several. Areas with many tabs are
 * walked by visit, which reads the tab names from the page itself.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import type {} from '../client/ui/services';
import { desktop, expect, openNewestProduct, openSetup, openSignedIn, password, phone, test } from './shop';
import { freePort, launchShop, type ShopProcess } from './shop-process';

/** Letters that nobody reads at arm's length. Raised cents belong to the number before them. */
const tinyLetters = (page: Page, within: string): Promise<string[]> =>
  page
    .locator(within)
    .first()
    .evaluate((root) => {
      // Walking the text nodes finds the element that holds each text directly, whose font size is
      // the one that counts.
      const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      // A set, so that rows repeating the same text in the same style are reported once.
      const found = new Set<string>();
      for (let node = texts.nextNode(); node; node = texts.nextNode()) {
        const place = node.parentElement;
        const text = node.textContent?.trim() ?? '';
        // Text without a letter or digit, such as a lone arrow or dot, may be small.
        if (!place || !/[\p{L}\p{N}]/u.test(text)) continue;
        if (place.closest('sup, .visually-hidden, [aria-hidden="true"]')) continue;
        const size = Number.parseFloat(getComputedStyle(place).fontSize);
        // 11.5px is reported and 12px passes. Text hidden by opacity or visibility doesn't count.
        if (size < 12 && place.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
          found.add(`${size}px: ${text.slice(0, 30)} (${place.className || place.localName})`);
      }
      return [...found];
    });

/** Everything on screen, or only what stands in one part of it, must be usable without eyes and without a mouse. */
async function expectNoBarrier(page: Page, within = 'html'): Promise<void> {
  // The analysis looks at one moment only, so the part must be on screen before it starts.
  await expect(page.locator(within).first()).toBeVisible();
  // Without frames there is no need for the slower way through a second page.
  const { violations } = await new AxeBuilder({ page }).include(within).setLegacyMode().analyze();
  // Findings of moderate or minor impact are let through.
  const barriers = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`));
  expect.soft(barriers).toEqual([]);
  // A page without a fixed viewport counts as width 0, so its letters are measured too.
  if ((page.viewportSize()?.width ?? 0) <= phone.width) expect.soft(await tinyLetters(page, within)).toEqual([]);
}

/**
 * Waiting for the connected sign keeps the tests from starting on a page that is still connecting.
 * The handler stays registered on the page and presses the reminder's button whenever it would
 * block a later action.
 */
async function openApp(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  // Permits that expire say so when the calendar opens.
  await page.addLocatorHandler(page.locator('#confirmCalendarReminder'), (key) => key.click());
}

/** Presses, one after the other, the buttons that carry the mark and are on screen now. */
async function visit(page: Page, buttons: string, mark: string, look: (name: string) => Promise<void>): Promise<void> {
  const found = page.locator(`${buttons}[${mark}]:visible`);
  // The names are read as plain strings before the first click, because a click can change what is
  // on screen. Nothing is waited for here: if no button matches, the list is empty and visit does
  // nothing.
  const names = await found.evaluateAll((all, attribute) => all.map((one) => one.getAttribute(attribute) ?? ''), mark);
  for (const name of names) {
    // Found anew by its value on each round. With the mark data-tab and the name tools, the
    // selector ends in [data-tab="tools"]:visible.
    await page.locator(`${buttons}[${mark}="${name}"]:visible`).click();
    await test.step(name, () => look(name));
  }
}

// Triples the timeout, since one test here runs many analyses in a row.
test.slow();
// A key that is fading from grey to red has neither colour yet.
test.use({ contextOptions: { reducedMotion: 'reduce' } });

for (const [size, viewport] of Object.entries({ phone, desktop })) {
  test.describe(`on a ${size}`, () => {
    test.use({ viewport });

    test('signing in, in all its forms', async ({ page, shop }) => {
      await page.goto(`${shop.url}/login`);
      await expectNoBarrier(page);
      // Each form is opened from the sign-in page, so the way back must be taken before the next
      // entry can be pressed.
      for (const entry of ['#personnelButton', '#registerButton', '#recoverButton']) {
        await page.locator(entry).click();
        await expectNoBarrier(page);
        await page.getByRole('button', { name: '返回登录' }).click();
      }
    });

    test('every area of the shop', async ({ page, shop }) => {
      await openApp(page, shop);
      const area = page.locator('.tab-panel.active');
      const visitPages = (mark: string): Promise<void> =>
        visit(page, 'nav.subtabs > button', mark, () => expectNoBarrier(page, '.tab-panel.active'));
      // Tabs that announce a popup are left out, as pressing them doesn't simply show an area.
      await visit(page, 'nav.tabs .tab:not([aria-haspopup])', 'data-tab', async (tab) => {
        await expect(area).toBeVisible();
        await expectNoBarrier(page);
        // The mark is built from the tab's name: tools looks for data-tools-tab. An area without
        // such buttons has been covered by the check above.
        await visitPages(`data-${tab}-tab`);
        if (tab === 'tools') {
          // The pages under results carry a mark of their own, which the one built from the tab's
          // name doesn't match, so they need a second visit.
          await page.locator('#toolsSubnav [data-tab="results"]').click();
          await visitPages('data-purchase-tab');
        }
        if (tab === 'promotions') {
          await visit(page, '#promotionSubnav > button', 'id', async () => {
            // Content still marked busy would be examined half loaded.
            await expect(area.locator('[aria-busy="true"]')).toHaveCount(0);
            await expectNoBarrier(page, '#promotions');
          });
        }
      });
    });
  });
}

test('the staff’s own page', async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  await page.goto(`${phoneShop.url}/login`);
  await page.locator('#personnelButton').click();
  await expect(page.getByRole('heading', { name: '店内人员激活' })).toBeVisible();
  await expectNoBarrier(page);
  await page.getByRole('button', { name: '返回登录' }).click();
  await page.locator('#username').fill('8001000001');
  await page.locator('#password').fill(password);
  await page.locator('#submitButton').click();
  await expect(page.locator('#staffIdentity')).toContainText('林雅婷');
  // The staff page has its own bar and its own mark, and each module is examined together with the
  // whole page around it.
  await visit(page, '#staffModules > .tab', 'data-staff-module', () => expectNoBarrier(page));
});

for (const host of ['browser', 'desktop shell', 'phone app']) {
  test(`a product and the calendar for its sales, in the ${host}`, async ({ page, shop, desktopShop, phoneShop }) => {
    // The fallback satisfies the type checker, because host is a plain string to it. The three
    // names in the loop all have an entry.
    const place = { browser: shop, 'desktop shell': desktopShop, 'phone app': phoneShop }[host] ?? shop;
    await page.setViewportSize(place === phoneShop ? phone : desktop);
    await openApp(page, place);
    await page.locator('[data-tab="priceSearch"]').first().click();
    await expectNoBarrier(page, '#priceSearch');
    await openNewestProduct(page, place);
    await expectNoBarrier(page, '#posProductEditor');
    // The phone app offers the range as a button with options, where the other hosts have a select
    // element that selectOption can set.
    if (place === phoneShop) {
      await page.getByRole('button', { name: '选择范围' }).click();
      await page.getByRole('option', { name: '自定义' }).click();
    } else await page.locator('#posSalesRange').selectOption('custom');
    await expectNoBarrier(page, '#posSalesPanel');
    // The start date is pressed after the custom range has been chosen, and opens the picker
    // examined next.
    await page.getByRole('button', { name: /^开始日期/ }).click();
    await expectNoBarrier(page, '#varnoDatePicker');
  });
}

test('dialogs and notices', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openApp(page, shop);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await page.locator('#openInquiryTableSettings').click();
  await expectNoBarrier(page, '#inquiryTableSettingsDialog');
  // Closes the dialog, which would otherwise stand in the way of the next button.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '了解柏砚 Varno 的含义' }).click();
  await expectNoBarrier(page, '#brandStoryDialog');
  await page.keyboard.press('Escape');
  await page.evaluate(() => {
    const question = { icon: '删', title: '删除分类', message: '删除后不能恢复。' };
    // The result is not awaited, so evaluate returns while the question is still open and can be
    // examined.
    void window.showVarnoConfirm?.(question);
    window.lumatraNotice?.('保存失败：网络超时', true);
  });
  await expectNoBarrier(page, '#varnoActionDialog');
});

for (const host of ['browser', 'phone app']) {
  test(`many products changed at once, in the ${host}`, async ({ page, shop, phoneShop }) => {
    const isPhone = host === 'phone app';
    await page.setViewportSize(isPhone ? phone : desktop);
    await openApp(page, isPhone ? phoneShop : shop);
    await page.locator('[data-tab="priceSearch"]').first().click();
    await page.getByRole('button', { name: '批量修改', exact: true }).click();
    await expect(page.getByRole('region', { name: '批量修改商品' })).toBeVisible();
    await page
      .getByRole('button', { name: /^关键词/ })
      .filter({ visible: true })
      .click();
    // Narrowing by visibility picks the field on screen if the page holds another with the same
    // name.
    await page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true }).fill('vinagre');
    await page.keyboard.press('Enter');
    await page
      .getByRole('checkbox', { name: /VINAGRE/ })
      .first()
      .press('Space');
    await expectNoBarrier(page, '#priceSearch');
    // The steps build on each other: the product ticked above is what the form changes, and the
    // form's entry is what the preview shows.
    await page.getByRole('button', { name: '填写修改内容' }).click();
    await expectNoBarrier(page, '#batchProductEditDialog');
    await page.getByLabel('零售价调整').fill('99999');
    await page.getByRole('button', { name: '预览修改' }).click();
    await expect(page.getByRole('dialog', { name: '预览修改' })).toBeVisible();
    await expectNoBarrier(page, '#batchPricePreviewDialog');
  });
}

test('a photo that is chosen and cropped', async ({ page, shop }) => {
  await openApp(page, shop);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await openNewestProduct(page, shop);
  // The wait begins before the click, so the chooser can't open unnoticed. Awaiting it on this
  // line would block, because the click comes after.
  const picker = page.waitForEvent('filechooser');
  await page.locator('#choosePosProductImage').click();
  // The path is relative to the directory in which the tests are started.
  await (await picker).setFiles('docs/inquiry.png');
  await page.getByRole('button', { name: '裁剪' }).click();
  await expectNoBarrier(page, '.product-photo-crop');
  // Leaving the crop leads back to the photo dialog, which is examined as the last step.
  await page.getByRole('button', { name: '取消裁剪' }).click();
  await expectNoBarrier(page, '.product-photo-dialog');
});

test("the phone app's own settings", async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  await openApp(page, phoneShop);
  await page.locator('[data-tab="management"]').click();
  await page.getByText('按键声音与触感反馈').click();
  await expectNoBarrier(page, '#settings');
  // Each pair names the button and the dialog it opens. Escape closes the dialog before the next
  // pair, so the next button can be reached.
  for (const [opener, dialog] of [
    ['#buttonSoundChoice', '#buttonSoundDialog'],
    ['#androidMotionMode', '#androidMotionDialog'],
    ['#openAppFontSize', '#appFontSizeDialog'],
  ] as const) {
    await page.locator(opener).click();
    await expectNoBarrier(page, dialog);
    await page.keyboard.press('Escape');
  }
});

test.describe('in the phone app', () => {
  test.use({ host: 'android' });
  test('labels printed from the phone', async ({ page, ownShop }) => {
    await page.setViewportSize(phone);
    await openApp(page, ownShop);
    await page.locator('[data-tab="labels"]').click();
    // Chooses exactly one label. The print settings are later recognised by the text that says one
    // is chosen.
    await page.locator('.lp-cards li').first().click();
    await page.getByRole('button', { name: '筛选' }).click();
    await expectNoBarrier(page, '#labels');
    await page.getByRole('button', { name: '打印设置' }).click();
    await page.getByText('本批已选 1 件').click();
    await expectNoBarrier(page, '#lpPhoneSettings');
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: '列表设置' }).click();
    await expectNoBarrier(page, '#lpTableSettingsDialog');
  });
});

test('setting up a shop, its computer, and the way in for developers', async ({ page }) => {
  await page.setViewportSize(desktop);
  // A new directory for each run, so the shop starts without data and shows its set-up.
  const dataDir = mkdtempSync(join(tmpdir(), 'empty-'));
  // A free port keeps this shop's host from colliding with one that is already running.
  const shop = await launchShop({ dataDir, env: { DEMO_SHOP: '0', HOST_PORT: String(await freePort()) } });
  try {
    await page.goto(`${shop.url}/database-setup`);
    await expect(page.locator('#confirm_password')).toBeVisible();
    await expectNoBarrier(page);
    await openSetup(page, shop);
    await expectNoBarrier(page);
    // The patterns are anchored at the start only, so a button's name may go on after these words.
    // Each way is left again before the next is tried.
    for (const way of [/^新开店/, /^完全切换到柏砚/, /^U 盘导入/]) {
      await page.getByRole('button', { name: way }).click();
      await expectNoBarrier(page);
      await page.getByRole('button', { name: /返回选择/ }).click();
    }
    for (const path of ['/device-setup', '/admin']) {
      await page.goto(shop.url + path);
      await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
      await expectNoBarrier(page);
    }
  } finally {
    // Stops the launched shop even when a step above has thrown.
    await shop.stop();
  }
});
