/*
 * Describes changes to a shop as data: each entry joins the request that carries the change with
 * the steps before it, the key that sends it and the notice that follows. `fillIn` brings the page
 * to where `key` can be pressed and leaves the pressing to the caller. `count` then looks for the
 * entry's text in a reply through `occurrences`, or, for the staff member, in the page itself.
 * Entries build on one another, so their order matters: switching a schedule off has no steps of
 * its own and needs the schedule added just before.
 */
import type { Locator, Page } from '@playwright/test';
import { calendarPaths } from '../contract/calendar';
import { cashierPaths } from '../contract/cashier';
import { catalogPaths } from '../contract/catalog';
import { inquiryPaths } from '../contract/inquiry';
import { paymentNoticePaths } from '../contract/payment-notices';
import { payrollPaths } from '../contract/payroll';
import { peoplePaths } from '../contract/people';
import { priceSharingPaths } from '../contract/price-sharing';
import { promotionPaths } from '../contract/promotions';
import { purchasePaths } from '../contract/purchase';
import { salesPaths } from '../contract/sales';
import { teamPaths } from '../contract/team';
import { expect, password } from './shop';

/** What a shopkeeper changes at the computer, in the order in which it can be done. */
export interface ShopChange {
  name: string;
  /** Of the request that carries it. */
  method: 'POST' | 'PUT';
  /**
   * Most entries anchor it with `exactly`; those whose address has a changing part, such as an id,
   * match its ending.
   */
  path: RegExp;
  fillIn(page: Page): Promise<unknown>;
  /**
   * A function rather than a locator, because the table is built before there is a page.
   */
  key(page: Page): Locator;
  /** What is asked before it is sent. */
  confirm?: string;
  /** Pressed again, when it isn't the same key. */
  again?(page: Page): Locator;
  /** What is told once it is done. */
  done: RegExp;
  /** A list may show it, whatever was told. */
  shown?(page: Page): Locator;
  /** The key that leads on from there. */
  afterwards?(page: Page): Locator;
  /** How often the shop has it; left out where it can't be there twice. */
  count?(read: (path: string) => Promise<unknown>, page: Page): Promise<number>;
}

/**
 * Several menus may carry the same `data-tab`. Hidden ones are dropped and the first of the rest
 * is taken, since a click on a locator with more than one match is an error in Playwright.
 */
const tab = (page: Page, name: string): Promise<void> =>
  page.locator(`[data-tab="${name}"]`).filter({ visible: true }).first().click();
/**
 * With a string, `exact` demands the whole name in the same case; with a regular expression it has
 * no effect, so the pattern must set its own bounds.
 */
const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).first().click();

/**
 * Starts from the management tab each time, so that an entry doesn't depend on the part that the
 * one before it left open.
 */
async function openCatalogSettings(page: Page, part: string): Promise<void> {
  await tab(page, 'management');
  await page.locator('[data-management-tab="catalog"]').click();
  await page.locator(`[data-catalog-settings-tab="${part}"]`).click();
}

/**
 * The anchors keep a path from matching a longer one that begins with it: `/a/b` doesn't match
 * `/a/b/c`. The path goes in unescaped, so a character with a meaning in regular expressions would
 * act as a pattern.
 */
const exactly = (path: string): RegExp => new RegExp(`^${path}$`);

/**
 * Splitting at the text gives one piece more than there are matches: a name found twice leaves
 * three pieces, so 2. The reply is searched as compact JSON, without spaces after colons, and a
 * text with quotes in it has to be written that way. An undefined reply has no JSON and throws
 * instead of counting 0.
 */
const occurrences = (reply: unknown, text: string): number => JSON.stringify(reply).split(text).length - 1;

export const shopChanges: readonly ShopChange[] = [
  {
    name: 'cashier',
    method: 'POST',
    path: exactly(cashierPaths.cashiers),
    async fillIn(page) {
      await tab(page, 'team');
      await press(page, '收银员');
      await press(page, '添加收银员');
      const form = page.getByRole('dialog', { name: '添加收银员' });
      await form.getByRole('textbox', { name: '姓名' }).fill('王芳芳');
      await form.getByRole('textbox', { name: /^密码/ }).fill('432165');
    },
    key: (page) => page.getByRole('dialog', { name: '添加收银员' }).getByRole('button', { name: '保存' }),
    done: /王芳芳 已添加/,
    // Counts the name wherever it stands in the reply, so 1 means that a repeated request didn't
    // add her twice, as long as one record names her once.
    count: async (read) => occurrences(await read(cashierPaths.cashiers), '王芳芳'),
  },
  {
    name: 'category',
    method: 'POST',
    path: exactly(catalogPaths.categories),
    async fillIn(page) {
      await openCatalogSettings(page, 'categories');
      await press(page, '新建分类');
      await page.locator('#catalogCategoryForm').getByRole('textbox', { name: '分类名称' }).fill('节日用品');
    },
    key: (page) => page.locator('#catalogCategoryForm').getByRole('button', { name: '新增分类' }),
    done: /“节日用品”已新增/,
    count: async (read) => occurrences(await read(`${catalogPaths.posCategories}`), '节日用品'),
  },
  {
    name: 'order of categories',
    method: 'PUT',
    path: exactly(catalogPaths.categoryOrder),
    // Moves the first category one place down, which needs at least two categories. Sending the
    // same order again changes nothing, hence no `count`.
    async fillIn(page) {
      await openCatalogSettings(page, 'categories');
      await page.locator('.category-block > .category-line').first().getByRole('button', { name: '下移' }).click();
    },
    key: (page) => page.getByRole('button', { name: '保存分类排序' }),
    // After an attempt without a clear outcome the key to press bears another name, so `key` would
    // no longer find it.
    again: (page) => page.getByRole('button', { name: '核对并恢复分类排序' }),
    done: /分类排序已保存/,
  },
  {
    name: 'unit',
    method: 'POST',
    path: exactly(catalogPaths.units),
    async fillIn(page) {
      await openCatalogSettings(page, 'specifications');
      await press(page, '新建单位');
      await page.locator('#catalogUnitCreateForm [name="name"]').fill('fardo99');
    },
    key: (page) => page.getByRole('button', { name: '保存单位' }),
    done: /“fardo99”已/,
    // The field name and both quotes belong to the search text, so a longer name such as
    // `fardo990` isn't counted.
    count: async (read) => occurrences(await read(catalogPaths.unitsManage), '"name":"fardo99"'),
  },
  {
    name: 'supplier',
    method: 'POST',
    path: exactly(purchasePaths.suppliers),
    async fillIn(page) {
      await openCatalogSettings(page, 'suppliers');
      await press(page, '新建供应商');
      await page.getByLabel('名称（必填）').fill('ALFAJORES DEL PUERTO');
    },
    key: (page) => page.locator('#supplierSave'),
    again: (page) => page.getByRole('button', { name: '核对后再保存' }),
    done: /ALFAJORES DEL PUERTO 已保存/,
    // The query narrows the list to what can match, and the quotes count whole values: the bare
    // `ALFAJORES` of the query itself would not add to the number.
    count: async (read) =>
      occurrences(await read(`${purchasePaths.suppliers}?query=ALFAJORES`), '"ALFAJORES DEL PUERTO"'),
  },
  {
    name: 'taxes',
    method: 'PUT',
    path: exactly(salesPaths.saveTaxInput),
    async fillIn(page) {
      await tab(page, 'sales');
      await press(page, '税票');
      await press(page, '上月');
      // The figures belong to the chosen month, so the range has to be on show before they are
      // typed.
      await expect(page.locator('#taxInvoiceRangeLabel')).toContainText('至');
      // The two figures fit together: 1,210,000 less 210,000 of tax leaves 1,000,000, on which the
      // tax is 21 percent.
      await page.getByLabel('合计金额（ARS）').fill('1210000');
      await page.getByLabel('缴税金额 / IVA（ARS）').fill('210000');
    },
    key: (page) => page.locator('#saveArcaInbound'),
    done: /的数据已保存/,
  },
  {
    name: 'price sharing',
    method: 'PUT',
    path: exactly(priceSharingPaths.sharing),
    // Touches no setting: the form is saved as it stands, which is enough to send the request.
    async fillIn(page) {
      await tab(page, 'management');
      await press(page, '价格共享');
    },
    key: (page) => page.getByRole('button', { name: '保存设置' }),
    done: /价格共享设置已保存/,
  },
  {
    name: 'crawling schedule',
    method: 'POST',
    path: exactly(purchasePaths.crawlerSchedules),
    async fillIn(page) {
      await tab(page, 'tools');
      await page.locator('#toolsSubnav [data-tab="results"]').click();
      await page.locator('#purchaseSubnav [data-purchase-tab="crawler"]').click();
      await press(page, '展开 Vital');
      const vital = page.getByRole('region', { name: 'Vital', exact: true });
      await vital.getByLabel('重复').selectOption('每周');
      await vital.getByText('周一', { exact: true }).click();
    },
    key: (page) => page.getByRole('region', { name: 'Vital', exact: true }).getByRole('button', { name: '添加定时' }),
    done: /定时采集已添加/,
    // Counts the `"id"` keys of the whole reply, thus every schedule and not just this one. A key
    // such as `"store_id"` doesn't match, because the quote stands directly before `id`.
    count: async (read) => occurrences(await read(purchasePaths.crawlerSchedules), '"id"'),
  },
  {
    name: 'schedule switched off',
    method: 'POST',
    path: /toggle$/,
    // Empty on purpose: the key is on the page that the crawling schedule's entry leaves open,
    // beside the schedule it has added. Moved elsewhere in the list, this entry would find no such
    // key.
    async fillIn() {},
    key: (page) => page.getByRole('button', { name: '停用', exact: true }),
    done: /定时采集已切换/,
    // The same place offers the opposite action once the schedule is off, so this key shows the
    // new state even if the notice was missed.
    shown: (page) => page.getByRole('button', { name: '启用', exact: true }),
    count: async (read) => occurrences(await read(purchasePaths.crawlerSchedules), '"enabled":false'),
  },
  {
    name: 'batch retail',
    method: 'PUT',
    path: exactly(inquiryPaths.batchRetail),
    async fillIn(page) {
      await tab(page, 'priceSearch');
      await page.locator('label', { hasText: '批量改价' }).click();
      const rows = page.locator('#marketSearchBody [data-market-row]');
      await rows.nth(0).click();
      await rows.nth(1).click();
      await press(page, '编辑所选售价');
      const editor = page.getByRole('dialog', { name: '批量改价' });
      // What follows is typed at the keyboard and goes to whatever has the focus. Without this
      // wait the first value could be lost while the dialog is still opening.
      await expect(editor.getByLabel('成本价')).toBeFocused();
      // The first value is the cost price, with a decimal comma. No field is clicked in between,
      // so the rest depend on Enter moving the focus on, and their order has to follow that of the
      // fields.
      for (const value of ['1250,50', '10,5', '30', '4990']) {
        await page.keyboard.type(value);
        await page.keyboard.press('Enter');
      }
    },
    key: (page) => page.locator('#saveBatchRetailPrices'),
    done: /已保存 2 件商品的新价格/,
  },
  {
    name: 'payments read anew',
    method: 'POST',
    path: exactly(paymentNoticePaths.sync),
    async fillIn(page) {
      await tab(page, 'sales');
      await press(page, '播报');
      // Waits until the banner tells of the last synchronisation, so that the key is pressed on a
      // page that has loaded its state.
      await expect(page.locator('#mpBanner')).toContainText('最近同步');
    },
    key: (page) => page.locator('#mpRefresh'),
    done: /已开始同步官方记录/,
  },
  {
    name: 'promotion',
    method: 'POST',
    path: exactly(promotionPaths.rules),
    async fillIn(page) {
      await tab(page, 'promotions');
      await page.locator('#promotion-tab-amount').click();
      await page.locator('#promotion-panel-amount').getByRole('button', { name: '新增活动', exact: true }).click();
      const editor = page.getByRole('dialog', { name: /^新增/ });
      for (const [name, value] of Object.entries({ name: '满减试试', amount_threshold: '50.000', amount_off: '5.000' }))
        await editor.locator(`[name="${name}"]:visible`).first().fill(value);
    },
    key: (page) => page.getByRole('button', { name: '保存活动' }),
    done: /活动已|满减试试.*已/,
    count: async (read) => occurrences(await read(promotionPaths.directory), '"满减试试"'),
  },
  {
    name: 'staff member',
    method: 'POST',
    path: exactly(peoplePaths.profiles),
    async fillIn(page) {
      await tab(page, 'team');
      await press(page, '设备与账号');
      const card = page.locator('#storeDeviceAddCard');
      await card.locator('summary').first().click();
      await card.locator('.team-people-create [data-device-role="carnicero"]').click();
      await card.getByLabel('设备名称').fill('肉柜手机 2');
      await card.getByLabel('持有人姓名').fill('Rosa Giménez');
    },
    key: (page) => page.locator('#storeDeviceAddCard').getByRole('button', { name: '保存', exact: true }),
    done: /人员资料已保存/,
    afterwards: (page) => page.getByRole('button', { name: '查看员工' }),
    // Counted in the page, so the staff list has to be open, which is where `afterwards` leads.
    // `count()` doesn't wait: on a list still loading it gives 0 at once.
    count: (_read, page) => page.locator('#storeStaffList .team-person-card', { hasText: 'Rosa Giménez' }).count(),
  },
  {
    name: 'calendar entry',
    method: 'POST',
    path: exactly(calendarPaths.tasks),
    async fillIn(page) {
      await tab(page, 'tools');
      await page.locator('[data-tools-tab="calendar"]').click();
      // The notice has to be put away first. `press` waits for its button, so this step fails
      // where the notice doesn't appear.
      await press(page, '我知道了');
      await press(page, '待办事项');
      await page.getByLabel('待办内容').fill('交水费（AySA）');
    },
    key: (page) => page.getByRole('button', { name: '保存待办' }),
    done: /已保存“交水费/,
    count: async (read) => occurrences(await read(calendarPaths.tasks), '交水费（AySA）'),
  },
  {
    name: 'wage',
    method: 'POST',
    path: /\/periods$/,
    async fillIn(page) {
      await tab(page, 'team');
      await press(page, '工资计算');
      await page.locator('article', { hasText: 'Marta Giménez' }).getByRole('button', { name: '开始工资结算' }).click();
      await press(page, '计算工资');
    },
    key: (page) => page.getByRole('button', { name: '完成结算并保存快照' }),
    confirm: '确认完成',
    done: /本期工资已完成/,
    afterwards: (page) => page.locator('#payrollHistoryDialog [data-close]'),
    async count(read) {
      // `read` promises no type; `Object` makes its result open to `.items` without a cast.
      const employees = Object(await read(payrollPaths.employees)).items;
      const { id } = employees.find((one: { name: string }) => one.name.startsWith('Marta'));
      const today = new Date().toISOString().slice(0, 7);
      // Seven characters keep the year and month, and the search text leaves its last quote open,
      // so a period starting on any day of this month counts. Wages settled for other months
      // don't.
      return occurrences(await read(`${payrollPaths.employees}/${id}/periods`), `"period_start":"${today}`);
    },
  },
  {
    name: 'user name',
    method: 'PUT',
    path: exactly(teamPaths.username),
    async fillIn(page) {
      await page.locator('#headerAccountButton').click();
      await page.getByText('用户名', { exact: true }).click();
      await page.getByRole('textbox', { name: '新的用户名' }).fill('陈老板');
    },
    key: (page) => page.getByRole('button', { name: '保存用户名' }),
    confirm: '确认修改',
    done: /用户名已改为“陈老板”/,
    count: async (read) => occurrences(await read('/api/auth/me'), '陈老板'),
  },
  {
    name: 'password',
    method: 'PUT',
    path: exactly(teamPaths.password),
    // Fills in the password that the shop was started with, so it works once per shop. It stands
    // last because any sign-in after it needs the new one.
    async fillIn(page) {
      await page.locator('#headerAccountButton').click();
      await page.getByRole('heading', { name: '登录密码' }).click();
      await page.getByLabel('现在的密码').fill(password);
      await page.getByLabel('新的密码').fill('otra-clave-2026');
      await page.getByLabel('再输入一次').fill('otra-clave-2026');
    },
    key: (page) => page.getByRole('button', { name: '确认修改密码' }),
    done: /密码已修改/,
  },
];
