/*
 * Tests the category list as the phone app shows it, where subcategories unfold inside the list
 * and the products follow at once. `openPhoneInquiry` builds the page before each test, with the
 * metadata from `lists` and the spy `browse` in place of the catalogue query. The tests press keys
 * by selector and compare the state, the unfolded entries and the number of queries. The last
 * group covers the key that searches within a category, including a search that fails late.
 */
import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { PosProductMetadata } from '../../../contract/editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import { product, settled } from '../inquiry-under-test';
import { methodsKey, openPhoneInquiry } from '../phone/phone-under-test';

/**
 * 粮油 and 饮料 have one subcategory each, so that unfolding can move from one to the other; 日用 has
 * none.
 */
const lists: Partial<PosProductMetadata> = {
  categories: [
    { id: 1, code: 'A', name: '粮油', tax_rate: 21, default_profit_percent: null },
    { id: 2, code: 'B', name: '饮料', tax_rate: 21, default_profit_percent: null },
    { id: 3, code: 'C', name: '日用', tax_rate: 21, default_profit_percent: null },
  ],
  subcategories: [
    { id: 4, code: 'A1', name: '大米', category_code: 'A' },
    { id: 5, code: 'B1', name: '果汁', category_code: 'B' },
  ],
  units: [],
};

const browse = vi.fn();
/**
 * An empty choice reads as undefined here, not as null, because of the optional access to the
 * name.
 */
const chosen = () => [state.marketPrimaryCategory?.name, state.marketSecondaryCategory?.name];
const isOpen = () => element('#productCategoryFilterPanel').classList.contains('hidden') === false;
/**
 * Gathers the entries of all rows together: if a second level stayed open by mistake, its entries
 * would show up in the result too.
 */
const below = () =>
  [...document.querySelectorAll('[data-product-inline-children] .product-category-option')].map((option) =>
    option.textContent?.trim(),
  );

async function press(...selectors: string[]): Promise<void> {
  for (const selector of selectors) {
    element(selector).click();
    await settled();
  }
}
const opener = '#openProductCategoryFilter';
const row = (code: string) => `#productPrimaryCategoryList [data-category-code="${code}"]`;
const expander = (code: string) => `[data-product-primary-expand="${code}"]`;

beforeEach(() => {
  browse.mockClear();
  // Besides returning the lists, this puts them into the state, where the picker's code can read
  // them.
  const load = async () => {
    const metadata = lists as PosProductMetadata;
    state.posProductMetadata = metadata;
    return metadata;
  };
  // The category method has to be among the selected ones, as a stored choice is only read back
  // when there is a category key.
  const keys = { [methodsKey]: { selected: ['keyword', 'barcode', 'category'] } };
  openPhoneInquiry({ loadPosProductMetadata: load, applyAndroidCatalogQuery: browse }, keys);
  // Some tests put a bridge of their own on the window. It is taken away here so that the next one
  // starts without it.
  delete window.LumatraAppBridge;
});
afterAll(() => {
  delete window.VarnoAndroid;
});

describe('the phone’s category list', () => {
  it('opens what lies below a category in its place, and the products follow at once', async () => {
    await press(opener, expander('A'));
    expect([chosen(), below(), isOpen()]).toEqual([['粮油', undefined], ['全部粮油', '大米'], true]);
    // Unfolding 饮料 must fold 粮油, and each of the two presses runs one query. The third press, on
    // the open 饮料, only folds it, so the count stays at 2; a fourth unfolds it again, so that 果汁
    // can be chosen.
    await press(expander('B'));
    expect([chosen(), below()]).toEqual([
      ['饮料', undefined],
      ['全部饮料', '果汁'],
    ]);
    expect(browse).toHaveBeenCalledTimes(2);
    await press(expander('B'));
    expect([chosen(), below(), browse.mock.calls.length]).toEqual([['饮料', undefined], [], 2]);
    await press(expander('B'), row('B1'));
    expect([chosen(), isOpen()]).toEqual([['饮料', '果汁'], false]);
  });

  it('takes a category with one tap, in place of what was looked for before', async () => {
    // Leaves a barcode search behind, with its mode and its text, to show that the tap on 粮油
    // clears both.
    services.setInquirySearchMode('barcode');
    element<HTMLInputElement>('#globalSearchInput').value = '779';
    await press(opener, row('A'));
    expect([chosen(), isOpen()]).toEqual([['粮油', undefined], false]);
    expect([services.inquirySearchMode(), element<HTMLInputElement>('#globalSearchInput').value]).toEqual([
      'keyword',
      '',
    ]);
  });

  it('is left step by step with the back key', async () => {
    await press(opener, expander('A'));
    // The first step folds the level and keeps the list open, the second closes the list.
    expect([services.closeInquiryList(), below(), isOpen()]).toEqual([true, [], true]);
    expect([services.closeInquiryList(), isOpen()]).toEqual([true, false]);
  });

  it('comes from the phone’s copy without the database, or says that there is none', async () => {
    // Makes the page work from the chosen backup instead of the database. With no bridge on the
    // window there are no lists to offer, and the status has to say so.
    services.usingChosenDatabaseBackup = () => true;
    await press(opener);
    expect(element('#productCategoryFilterStatus').textContent).toContain('请联网后再试');
    await press(opener);
    // Now the bridge can give the offline lists, and 日用 can be chosen from them.
    Object.assign(window, { LumatraAppBridge: { offlineProductMetadata: () => lists } });
    await press(opener, row('C'));
    expect(chosen()).toEqual(['日用', undefined]);
  });
});

it('any other way to search goes through the whole shop', async () => {
  await press(opener, row('A'));
  state.marketSearchRows = [product('1')];
  // Setting keyword mode again keeps the category, whereas barcode mode drops it together with the
  // rows found so far. The emptied table must not claim that nothing was found, since no search
  // has run yet.
  services.setInquirySearchMode('keyword', { focus: false });
  expect(chosen()[0]).toBe('粮油');
  services.setInquirySearchMode('barcode', { focus: false });
  expect([chosen()[0], state.marketSearchRows]).toEqual([undefined, []]);
  expect(element('#marketSearchBody').textContent).not.toContain('没有找到');
});

describe('the key that searches in a category', () => {
  const key = () => element<HTMLButtonElement>('#categoryInlineSearch');

  it('comes with a category that was picked by hand, and goes with it', async () => {
    await press('#globalSearchButton');
    // Written straight into the state, past the picker: such a category must not bring up the key.
    // Choosing 饮料 in the list does, and the change to barcode mode takes it away again.
    state.marketPrimaryCategory = { code: 'A', name: '粮油' };
    services.setInquirySearchMode('keyword');
    // The key's visibility is checked a frame later, when the page has had time to update it.
    await nextFrame();
    expect(key().hidden).toBe(true);
    await press(opener, row('B'));
    await nextFrame();
    expect(key().hidden).toBe(false);
    services.setInquirySearchMode('barcode');
    await nextFrame();
    expect(key().hidden).toBe(true);
  });

  it('rests while it searches, but for whoever types on', async () => {
    // Holds the `reject` of the search started last, so that the test decides when that search
    // fails.
    let finish = (_failure: Error): void => {};
    const search = () => new Promise((_, reject) => (finish = reject));
    Object.assign(window, { LumatraAppBridge: { searchCategoryKeywords: search } });
    const said: string[] = [];
    services.notice = (message) => said.push(message);
    await press(opener, row('B'));
    await nextFrame();
    await press('#categoryInlineSearch');
    expect(key().disabled).toBe(true);
    // Typing frees the key while the first search is still running. That search is then out of
    // date, so its failure must not be reported.
    element('#globalSearchInput').dispatchEvent(new InputEvent('input', { bubbles: true }));
    expect(key().disabled).toBe(false);
    finish(new Error('断开'));
    await settled();
    expect(said).toEqual([]);
    // The same failure again, but with no typing in between: this time it is reported once, and
    // the key can be used again.
    await press('#categoryInlineSearch');
    finish(new Error('断开'));
    await settled();
    expect([said, key().disabled]).toEqual([['查询失败：断开'], false]);
  });
});
