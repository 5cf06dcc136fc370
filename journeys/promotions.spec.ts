/*
 * Makes, changes, ends and deletes promotions through the shop's dialogs, and checks what was
 * stored by reading the rules back over HTTP. The kinds table drives one long test over its tabs,
 * run once at desktop size and once as the phone app. The other tests reach the same dialog from a
 * product, or repeat a save whose answer failed. Reading goes through page.request, which sends
 * the cookies of the page's context, so a test signs in before it calls readRules or freeProducts.
 */
import type { Locator, Page } from '@playwright/test';
import { type PromotionDirectory, type PromotionRule, promotionPaths } from '../contract/promotions';
import { orderFault, readProduct } from './product-editor';
import { desktop, expect, newestBarcodes, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

async function readRules(page: Page, shop: ShopProcess): Promise<PromotionRule[]> {
  const directory: PromotionDirectory = await (await page.request.get(shop.url + promotionPaths.directory)).json();
  return directory.items;
}

/**
 * A rule can name its products in three places: barcode, related_barcode and the products list.
 * Absent ones fall back to empty values and are filtered out, so a rule with barcode A and
 * related_barcode B gives [A, B], and one without products gives an empty list.
 */
const barcodesOf = ({ barcode = '', related_barcode = '', products = [] }: PromotionRule): string[] =>
  [barcode, related_barcode, ...products.map((product) => product.barcode)].filter(Boolean);

/** Products that no activity has yet. */
async function freeProducts(page: Page, shop: ShopProcess): Promise<string[]> {
  // The result is a snapshot in the order of newestBarcodes. It does not shrink as rules are
  // added, so a caller that makes several must keep track of what it has used.
  const taken = new Set((await readRules(page, shop)).flatMap(barcodesOf));
  return (await newestBarcodes(page, shop)).filter((barcode) => !taken.has(barcode));
}

/**
 * One locator serves new and existing activities, as it goes by the start of the dialog's name. It
 * is looked up afresh at each use and may be created before any dialog is open.
 */
const editorOf = (page: Page): Locator => page.getByRole('dialog', { name: /^(新增|修改)/ });
/**
 * Only presses the button. The request may still be under way when this returns, so callers wait
 * for a visible sign or poll the rules.
 */
const save = (page: Page): Promise<void> => editorOf(page).getByRole('button', { name: '保存活动' }).click();

interface Kind {
  /**
   * Completes the ids promotion-tab-… and promotion-panel-… and makes the activity's name unique.
   */
  tab: string;
  /**
   * How many unused barcodes the activity takes; with 0 the step that adds products is skipped.
   */
  products: number;
  /**
   * Input names with the text typed into them, in Argentine notation: a point groups thousands and
   * a comma starts the decimals.
   */
  fields: Record<string, string>;
  /**
   * Typed in the second round only. Inputs not listed here must keep their first value.
   */
  changed: Record<string, string>;
  /**
   * What the server must hold after the change, as numbers; properties left out here are not
   * compared.
   */
  stored: Partial<PromotionRule>;
}

/**
 * Each stored value joins both rounds of typing. For quantity, the 3 comes from fields and 12,5
 * from changed, which gives { quantity: 3, discount_percent: 12.5 }. For mixed, 4.800 must arrive
 * as 4800 and not as 4.8.
 */
const kinds: readonly Kind[] = [
  {
    ...{ tab: 'quantity', products: 2 },
    fields: { quantity: '3', discount_percent: '10' },
    changed: { discount_percent: '12,5' },
    stored: { tiers: [{ quantity: 3, discount_percent: 12.5 }] },
  },
  {
    ...{ tab: 'gift', products: 2 },
    fields: { buy_quantity: '2', gift_quantity: '1' },
    changed: { buy_quantity: '3' },
    stored: { buy_quantity: 3, gift_quantity: 1 },
  },
  {
    ...{ tab: 'multi', products: 1 },
    fields: { quantity: '3', unit_price: '90,50' },
    changed: { unit_price: '80' },
    stored: { tiers: [{ quantity: 3, unit_price: 80 }], price_mode: 'tier_total' },
  },
  {
    ...{ tab: 'mixed', products: 2 },
    fields: { quantity: '6', total_price: '5.000' },
    changed: { total_price: '4.800' },
    stored: { tiers: [{ quantity: 6, total_price: 4800 }] },
  },
  {
    ...{ tab: 'combo', products: 2 },
    fields: { bound_price: '50' },
    changed: { bound_quantity: '2' },
    stored: { bound_quantity: 2, bound_price: 50 },
  },
  {
    ...{ tab: 'amount', products: 0 },
    fields: { amount_threshold: '50.000', amount_off: '5.000' },
    changed: { amount_off: '4.000' },
    stored: { amount_threshold: 50000, amount_off: 4000 },
  },
];

async function fill(editor: Locator, values: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    const fields = editor.locator(`[name="${name}"]:visible`);
    // all() does not wait and may return an empty list, in which case the loop would fill nothing
    // without a word. This makes sure there is at least one field first.
    await expect(fields).not.toHaveCount(0);
    // A name can match several visible inputs, and each gets the same value.
    for (const field of await fields.all()) await field.fill(value);
  }
}

for (const [device, viewport, host] of [
  ['in the browser', desktop, undefined],
  ['on the phone', phone, 'android'],
] as const) {
  test.describe(device, () => {
    test.use({ host, viewport });

    test('each kind of activity is made, changed, ended earlier and deleted', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      // Read once for the whole table. Every kind cuts its share off the front with splice, 2 + 2
      // + 1 + 2 + 2 + 0 = 9 barcodes in all, so no product lands in two activities.
      const free = await freeProducts(page, ownShop);
      await page.locator('[data-tab="promotions"]').click();
      const editor = editorOf(page);
      for (const { tab, products, fields, changed, stored } of kinds) {
        const name = `试一试 ${tab}`;
        const panel = page.locator(`#promotion-panel-${tab}`);
        const row = panel.getByRole('row').filter({ hasText: name }).first();
        const edit = (): Promise<void> => row.getByRole('button', { name: `修改${name}`, exact: true }).click();
        // Asks the server again at each call and keeps only the activity of this turn, whatever
        // else the shop holds.
        const own = async (): Promise<PromotionRule[]> =>
          (await readRules(page, ownShop)).filter((rule) => rule.name === name);

        await page.locator(`#promotion-tab-${tab}`).click();
        await panel.getByRole('button', { name: '新增活动', exact: true }).click();
        const chosen = free.splice(0, products);
        // The same input takes every barcode, so each must show up in the dialog before the next
        // is typed over it.
        for (const barcode of chosen) {
          await editor.getByPlaceholder('输入条码').fill(barcode);
          await expect(editor.getByText(barcode, { exact: true }).first()).toBeVisible();
        }
        await fill(editor, { ...fields, name });
        await save(page);
        await expect(row).toBeVisible();

        await edit();
        await fill(editor, changed);
        await save(page);
        // The row was visible before this save too and proves nothing, so the rules are polled
        // until the change has arrived.
        await expect.poll(async () => (await own())[0]).toMatchObject(stored);

        await edit();
        await editor.getByRole('button', { name: /^结束/ }).click();
        // Three days counted from the start must show as 剩 3 天 in the row.
        await page.getByLabel('从开始起').fill('3');
        await page.getByRole('dialog', { name: /结束/ }).getByRole('button', { name: '确定' }).click();
        await save(page);
        await expect(row.getByText('剩 3 天')).toBeVisible();
        const rules = await own();
        // The products must have outlived two edits. Both sides are sorted because their order
        // does not matter, and toSorted leaves chosen as it is.
        expect(rules.flatMap(barcodesOf).toSorted()).toEqual(chosen.toSorted());

        await edit();
        await editor.getByRole('button', { name: '删除活动' }).click();
        await page.getByRole('button', { name: '删除', exact: true }).click();
        await expect(row).toBeHidden();
        // The row's absence covers the screen; this covers the server.
        expect(await own()).toEqual([]);
      }
    });

    test('a product corrects its price from its activity, leaves it, and costs its full price', async ({
      page,
      ownShop,
    }) => {
      await openSignedIn(page, ownShop);
      // Relies on an activity already in the shop's data, found by its name, whose product stands
      // in barcode.
      const rule = (await readRules(page, ownShop)).find(({ name }) => name === '酸奶买二送一');
      const barcode = rule?.barcode ?? '';
      const product = page.locator('#posProductEditor');
      await page.locator('[data-tab="priceSearch"]').click();
      const search = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
      await search.fill(barcode);
      await search.press('Enter');
      await product.getByRole('button', { name: '编辑促销活动' }).click();
      const row = editorOf(page).getByRole('group').filter({ hasText: barcode });
      await row.getByRole('button', { name: '修改原价' }).click();
      // Starts from the price on the server, so the new one is sure to differ.
      const price = (await readProduct(page, ownShop, barcode)).retail_price + 100;
      await product.locator('[name="retail_price"]').fill(String(price));
      await product.getByRole('button', { name: /保存/ }).filter({ visible: true }).last().click();
      // Written as the shop shows it: 1600 becomes 1.600,00. The always setting keeps the point
      // even where a locale would leave four digits ungrouped.
      const shown = new Intl.NumberFormat('es-AR', { minimumFractionDigits: 2, useGrouping: 'always' }).format(price);
      await expect(row).toContainText(shown);

      await row.getByRole('button', { name: '移除商品' }).click();
      await page.getByRole('button', { name: '移除', exact: true }).click();
      await save(page);
      await expect(editorOf(page)).toBeHidden();
      // The product editor stayed open beneath the activity. It must drop its link to the activity
      // and must not take the shop's own change for one from another device.
      await expect(product.getByRole('button', { name: '编辑促销活动' })).toBeHidden();
      await expect(product.locator('#posEditorStatus')).not.toContainText('已在其他设备更新');
      expect((await readRules(page, ownShop)).filter((other) => other.barcode === barcode)).toEqual([]);
    });
  });
}

test.describe('on the phone, from a product', () => {
  test.use({ host: 'android', viewport: phone });

  test('any two of these for one price: begun with a product, which then leaves', async ({ page, ownShop }) => {
    await openSignedIn(page, ownShop);
    // The first product begins the activity and later leaves it; the second is added and stays.
    const [own = '', other = ''] = await freeProducts(page, ownShop);
    const search = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
    await search.fill(own);
    await search.press('Enter');
    await page.getByRole('button', { name: '新建促销活动' }).click();
    await page.getByRole('button', { name: '混合' }).click();
    const editor = editorOf(page);
    await editor.getByRole('button', { name: '添加商品' }).click();
    await editor.getByPlaceholder('输入条码').fill(other);
    await expect(editor.getByText('共 2 款商品')).toBeVisible();
    await fill(editor, { quantity: '2', total_price: '100', name: '任选两件' });
    await expect(editor.getByText('2 件 $ 100,00')).toBeVisible();
    await save(page);

    const offers = page.getByRole('region', { name: '商品促销活动' });
    await expect(offers).toContainText('混合满2件');
    await offers.getByRole('button', { name: '编辑促销活动' }).click();
    await editor.getByRole('button', { name: '移除商品' }).first().click();
    await page.getByRole('button', { name: '移除', exact: true }).last().click();
    await expect(editor.getByText('共 1 款商品')).toBeVisible();
    await save(page);
    // The page still shows the first product, which now has no activity.
    await expect(offers).toBeHidden();
    const left = (await readRules(page, ownShop)).find(({ name }) => name === '任选两件');
    // Leaving takes only the product away; the activity lives on with the other one. If it were
    // gone, left would be undefined and the comparison would fail.
    expect(left && barcodesOf(left)).toEqual([other]);
  });
});

test('an activity whose answer is lost is there once, as it was saved last', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await page.locator('[data-tab="promotions"]').click();
  await page.locator('#promotion-tab-amount').click();
  await page.locator('#promotion-panel-amount').getByRole('button', { name: '新增活动', exact: true }).click();
  const editor = editorOf(page);
  await fill(editor, { name: '满减', amount_threshold: '1.000', amount_off: '100' });
  // Only one POST is hit, and on its answer, so the first save looks failed to the page while the
  // second goes through.
  await orderFault(page, ownShop, {
    path: promotionPaths.rules,
    method: 'POST',
    times: 1,
    hits: 'answer',
    kind: 'status',
    status: 503,
  });
  await save(page);
  await expect(editor.locator('.promo-rule-error')).toBeVisible();
  await fill(editor, { name: '满减 周末', amount_off: '200' });
  await save(page);
  await expect(editor).toBeHidden();
  // The prefix matches both the first name and the corrected one, so a duplicate left by the first
  // save would show up here.
  const own = (await readRules(page, ownShop)).filter(({ name }) => name.startsWith('满减'));
  expect(own.map(({ name, amount_off }) => [name, amount_off])).toEqual([['满减 周末', 200]]);
});
