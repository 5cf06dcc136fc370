import type { Page } from 'playwright';
import { password } from '../../journeys/shop-process.ts';

interface Screen {
  /** From the main page, but for the first, which is taken before anybody has signed in. */
  open(page: Page): Promise<void>;
  /** Comes last, once everything has been read. */
  last: string;
  /** What the arrows point at, by the number of the step. */
  arrows: Record<number, string>;
}

async function press(page: Page, ...selectors: string[]): Promise<void> {
  for (const selector of selectors) await page.locator(selector).filter({ visible: true }).first().click();
}

/** A full basket: the picture shows the lower half of the screen, which is empty with two or three products. */
const basket = [
  '7793006029740',
  '7793001010262',
  '7793026051424',
  '7793014034125',
  '7793007044445',
  '7793009011315',
  '7793814832136',
  '7793011025911',
];

/** By the keys of the tutorial's pages. */
export const screens: Record<string, Screen> = {
  install: {
    open: async () => {},
    last: '#registerButton:enabled',
    arrows: { 1: '#registerButton', 2: '#submitButton' },
  },
  database: {
    open: (page) => press(page, '.tab[data-tab="management"]', '[data-management-tab="system"]'),
    last: 'text=核对一致',
    arrows: { 2: '#databaseHealthTitle', 3: 'text=让别的设备使用' },
  },
  roles: {
    open: (page) => press(page, '.tab[data-tab="team"]'),
    last: 'text=Lucía Fernández',
    arrows: { 1: 'text=添加设备', 2: 'text=设备管理' },
  },
  checkout: {
    async open(page) {
      await press(page, '.tab[data-tab="outage"]');
      await page.locator('dialog[open] input[type="password"]').fill(password);
      await press(page, 'text=验证并进入收银');
      await page.locator('#outageBarcodeInput:focus').waitFor();
      await page.getByText('正在准备商品资料').waitFor({ state: 'hidden' });
      for (const [index, barcode] of basket.entries()) {
        await page.locator('#outageBarcodeInput').fill(barcode);
        await press(page, 'text=加入/查询');
        await page.locator('#outageCartList [data-outage-item]').nth(index).waitFor();
      }
    },
    last: 'text=清空订单',
    arrows: { 2: 'text=加入/查询', 3: 'text=结账' },
  },
  products: {
    async open(page) {
      await press(page, '.tab[data-tab="priceSearch"]');
      const search = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
      await search.fill('7793814832136');
      await search.press('Enter');
    },
    last: '#posProductEditor :text-is("促销")',
    arrows: { 1: '.pos-retail-field .cap b', 2: 'text=电脑打印' },
  },
  devices: {
    open: (page) => press(page, '.tab[data-tab="management"]', '[data-management-tab="profile"]'),
    last: 'text=已是最新版本',
    arrows: { 1: 'text=登录密码', 3: 'text=柏砚安卓版' },
  },
  reports: {
    open: (page) => press(page, '.tab[data-tab="sales"]', 'text=昨天'),
    last: 'text=按半小时',
    arrows: { 1: 'text=昨天', 2: 'text=付款明细' },
  },
  tools: {
    open: (page) => press(page, '.tab[data-tab="tools"]', '[data-tools-tab="scaleTracking"]'),
    last: 'text=全部标签',
    arrows: { 1: '.tab[data-tab="tools"]', 2: '#scaleStart' },
  },
};
