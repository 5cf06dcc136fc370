/*
 * Tests the category picker on a whole inquiry page with a stubbed catalogue, by keyboard, by
 * mouse and through the back key's service. Before each test `open` builds a new page, whose
 * metadata comes from `lists`. `choose` and `press` act as a user would and wait until the page
 * has settled; `lastAsked` then shows which category reached the catalogue.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { PosProductMetadata } from '../../../contract/editor';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { chooseStore, type OpenInquiry, openInquiry, products, search, settled } from '../inquiry-under-test';

/**
 * 粮油 has two subcategories and 饮料 none, so the tests meet both ways: a category that opens a
 * level, and one that is taken at once.
 */
const lists: Partial<PosProductMetadata> = {
  categories: [
    { id: 1, code: 'A', name: '粮油', tax_rate: 21, default_profit_percent: null },
    { id: 2, code: 'B', name: '饮料', tax_rate: 21, default_profit_percent: null },
  ],
  subcategories: [
    { id: 3, code: 'A1', name: '大米', category_code: 'A' },
    { id: 4, code: 'A2', name: '面粉', category_code: 'A' },
  ],
  units: [],
};

let page: OpenInquiry;
const label = () => element('#productCategoryFilterLabel').textContent;
const panel = () => element('#productCategoryFilterPanel');
const isOpen = () => !panel().classList.contains('hidden');
const focused = () => document.activeElement?.textContent?.trim();

function open(): void {
  page = openInquiry({
    // Keeps the lists in the state as well as returning them, since other code may read them from
    // there.
    loadPosProductMetadata: async () => {
      const metadata = lists as PosProductMetadata;
      state.posProductMetadata = metadata;
      return metadata;
    },
  });
  page.catalogue.answer(inquiryPaths.recent, products(1));
}

async function press(...keys: string[]): Promise<void> {
  for (const key of keys) {
    const target = document.activeElement ?? document.body;
    // `dispatchEvent` gives false when a handler has called `preventDefault`. A key event made by
    // script does not click a button by itself, so for Enter the click is added here, unless the
    // page refused the key.
    const isUntouched = target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    if (key === 'Enter' && isUntouched && target instanceof HTMLElement) target.click();
    await settled();
  }
}

async function choose(...names: string[]): Promise<void> {
  element('#openProductCategoryFilter').click();
  await settled();
  for (const name of names) {
    const options = [...panel().querySelectorAll<HTMLElement>('.product-category-option')];
    // Takes the last option of that name in the panel. An unknown name is passed over silently, so
    // a typing error shows up only in the later expectations.
    options.findLast((option) => option.textContent?.trim() === name)?.click();
    await settled();
  }
}

/**
 * A parameter that was not sent reads as null, so `[null, null]` means the whole shop.
 */
const lastAsked = () => {
  const query = page.catalogue.asked.at(-1)?.query;
  return [query?.get('category'), query?.get('subcategory')];
};

beforeEach(open);

describe('the category list', () => {
  it('narrows the inquiry with the keyboard alone', async () => {
    element('#openProductCategoryFilter').focus();
    // Enter opens the list at 全部商品, the arrow down leads to 粮油, and the arrow right opens its
    // level, where 全部粮油 has the focus. One more step down reaches 大米.
    await press('Enter', 'ArrowDown', 'ArrowRight');
    expect(focused()).toBe('全部粮油');
    await press('ArrowDown', 'Enter');
    expect(lastAsked()).toEqual(['粮油', '大米']);
    expect(label()).toBe('大米');
    expect(isOpen()).toBe(false);
  });

  it('closes on Escape and on a press beside it, not on one inside', async () => {
    await choose('粮油');
    expect(isOpen()).toBe(true);
    await press('Escape');
    expect(isOpen()).toBe(false);
    expect(document.activeElement).toBe(element('#openProductCategoryFilter'));
    await choose();
    element('.market-table-wrap').click();
    expect(isOpen()).toBe(false);
  });

  it('is left step by step with the phone’s back key, and so is the search history', async () => {
    await choose('粮油');
    element('#searchHistoryToggle').click();
    await choose();
    await choose('粮油');
    // The first step leaves the second level and focuses 粮油, the second closes the picker, and the
    // third finds nothing open and answers false.
    const steps = [1, 2, 3].map(() => [services.closeInquiryList(), focused(), isOpen()]);
    expect(steps).toEqual([
      [true, '粮油', true],
      [true, '粮油', false],
      [false, '粮油', false],
    ]);
    element('#searchHistoryToggle').click();
    expect([services.closeInquiryList(), services.closeInquiryList()]).toEqual([true, false]);
  });

  it('says why it has nothing to offer', async () => {
    // Replaced before the picker is opened for the first time, so that loading the lists fails.
    // The picker has to stay open, because the reason is shown inside it.
    services.loadPosProductMetadata = async () => {
      throw new Error('数据库没有响应');
    };
    await choose();
    expect(element('#productCategoryFilterStatus').textContent).toContain('数据库没有响应');
    expect(isOpen()).toBe(true);
  });
});

describe('the chosen category', () => {
  it('belongs to its store, and outlasts the page', async () => {
    await choose('粮油', '面粉');
    // Store 2 has no choice yet and shows the plain label. Each store then gets its own category,
    // and taking back the one of store 1 must leave 饮料 in store 2.
    await chooseStore('2');
    expect(label()).toBe('分类');
    await choose('饮料');
    await chooseStore('1');
    expect(label()).toBe('面粉');

    await choose('全部商品');
    expect(lastAsked()).toEqual([null, null]);
    await chooseStore('2');
    expect(label()).toBe('饮料');
  });

  it('of another kind drops the subcategory', async () => {
    await choose('粮油', '大米');
    // 饮料 has no children, so one click applies it with a null subcategory; 大米 must not be sent
    // along with it.
    await choose('饮料');
    expect(lastAsked()).toEqual(['饮料', null]);
  });

  it('is left behind by a search for linked prices', async () => {
    await choose('饮料');
    page.catalogue.answer(inquiryPaths.similarProducts, { items: [], total: 0 });
    await search('AGUA', 'similar');
    expect(label()).toBe('分类');
  });
});
