/*
 * Drives the inquiry page through its search box against a scripted catalogue and checks what is
 * asked, what the table lists and which products open. A test queues the replies for a path,
 * searches, and then reads the page, the recorded requests and the shared state. Where the order
 * of answers matters, later() holds a reply back until give() releases it, so a newer question can
 * come in between. Conditions such as rights, edit mode or a pending scan are set directly on
 * services and state, which the page's code reads too.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import {
  chooseStore,
  later,
  type OpenInquiry,
  openInquiry,
  product,
  products,
  search,
  settled,
  shownBarcodes,
} from '../inquiry-under-test';

let page: OpenInquiry;
/**
 * Reads the element anew on each call, because openInquiry may have set up another page since.
 */
const status = () => element('#globalSearchStatus').textContent;
const resolution = (code: string) => inquiryPaths.barcodeResolution + code;

beforeEach(() => {
  page = openInquiry();
});

describe('a barcode', () => {
  it('leads to its product, typed with spaces or not, and is looked up once', async () => {
    const answer = later();
    page.catalogue.answer(resolution('7790060023653'), answer.promise);
    // The spaces are gone by the time the path is built, and both searches run while the first
    // answer is held back, so a second request would show up in asked.
    await search('779 0060 023653');
    await search('779 0060 023653');
    expect(page.catalogue.asked).toHaveLength(1);
    expect(element('#inquirySearchProgress').classList).not.toContain('hidden');

    await answer.give({ found: true, product: product('7790060023653') });
    expect(page.opened).toEqual(['7790060023653']);
    expect(shownBarcodes()).toEqual(['7790060023653']);
    expect(element('#inquirySearchProgress').classList).toContain('hidden');
  });

  it('can be looked up again after another question took its place', async () => {
    // The first reply never comes. The last search can therefore open the product only by asking
    // again and taking the second reply, not by waiting for the lookup that was given up.
    page.catalogue.answer(resolution('779'), later().promise, { found: true, product: product('779') });
    await search('779');
    await search('yerba', 'keyword');
    await search('779', 'barcode');
    expect(page.opened).toEqual(['779']);
  });

  // 0077 is offered as 77. Nothing is left of 0000 without its zeros, so null stands for no offer
  // at all.
  it.each([
    ['0077', '77'],
    ['0000', null],
  ])('that the shop lacks is offered as a new product without its leading zeros: %s', async (code, offered) => {
    page.catalogue.answer(resolution(code), { found: false, product: null });
    await search(code);
    // The message keeps the code as it was typed, zeros included; only the offer is shortened.
    expect(element('#marketSearchBody').textContent).toContain(`没有找到条码 ${code}`);
    if (offered) expect(services.showNewProductPrompt).toHaveBeenCalledWith(offered);
    else expect(services.showNewProductPrompt).not.toHaveBeenCalled();
  });

  it('opens nothing when the box, the mode or the store has changed meanwhile, or another product is open', async () => {
    // Each change breaks one condition between the question and its answer, so one that is no
    // longer checked makes the loop fail.
    const changes = [
      () => {
        element<HTMLInputElement>('#globalSearchInput').value = '78';
      },
      () => services.setInquirySearchMode('keyword'),
      () => {
        element<HTMLSelectElement>('#priceStoreSelect').value = '2';
      },
      () => element<HTMLDialogElement>('#posProductEditor').showModal(),
    ];
    for (const change of changes) {
      // beforeEach runs once for the whole loop, so each change needs a page of its own or it
      // would inherit the one before.
      page = openInquiry();
      const answer = later();
      // The second reply never comes, so a lookup that a change sets off can't open the product in
      // place of the first.
      page.catalogue.answer(resolution('77'), answer.promise, later().promise);
      await search('77');
      change();
      await answer.give({ found: true, product: product('77') });
      expect(page.opened).toEqual([]);
    }
  });

  it('gives up after twelve seconds and can be tried again', async () => {
    // The fake clock has to be in place before the search starts its timer, or advancing it would
    // have no effect.
    vi.useFakeTimers();
    page.catalogue.answer(resolution('77'), later().promise, { found: true, product: product('77') });
    await search('77');
    await vi.advanceTimersByTimeAsync(12_000);
    expect(status()).toContain('超时');
    // The request itself is cancelled; it isn't enough that its answer would be ignored.
    expect(page.catalogue.asked[0]?.signal?.aborted).toBe(true);
    await search('77');
    expect(page.opened).toEqual(['77']);
    vi.useRealTimers();
  });
});

describe('a search for words', () => {
  it('lists fifty products, tells that there are more and reads them', async () => {
    // The 51st row only tells that there is more: 50 are shown and the next page is asked from
    // offset 50. That page begins with product 50 again, as happens when a list shifts between two
    // reads.
    page.catalogue.answer(inquiryPaths.search, products(51), [product('50'), ...products(2, 51)]);
    await search('yerba', 'keyword');
    expect(shownBarcodes()).toHaveLength(50);
    expect(element('#marketRecentStatus').textContent).toMatch(/^已显示 50/);
    expect(element('#marketRecentSentinel').classList).not.toContain('hidden');

    // The event gives back no promise to wait for, so settled() lets the reading finish before the
    // checks.
    element('.market-table-wrap').dispatchEvent(new Event('scroll'));
    await settled();
    expect(page.catalogue.asked[1]?.query.get('offset')).toBe('50');
    expect(shownBarcodes()).toEqual(products(52).map(({ barcode }) => barcode));
    // The offset counts rows received, not rows shown: 50 and 3 make 53, although the repeated
    // product leaves only 52 in the table.
    expect(state.marketSearchOffset).toBe(53);
    expect(element('#marketRecentSentinel').classList).toContain('hidden');
  });

  it('shows five products and no further pages when a scanner asked', async () => {
    // A scan asks for 6 and shows 5. The sixth product exists, yet the sentinel stays hidden,
    // because a scan has no further pages.
    page.catalogue.answer(inquiryPaths.search, products(6));
    state.scanSearchPending = true;
    await search('abc-1');
    expect(page.catalogue.asked[0]?.query.get('limit')).toBe('6');
    expect(shownBarcodes()).toHaveLength(5);
    expect(element('#marketRecentSentinel').classList).toContain('hidden');
  });

  it('never shows an answer that a newer question has overtaken', async () => {
    const slow = later();
    // The newer question is answered first with 7, 8 and 9; products 1 and 2 arrive afterwards and
    // must change nothing.
    page.catalogue.answer(inquiryPaths.search, slow.promise, products(3, 7));
    await search('leche', 'keyword');
    await search('leche entera');
    await slow.give(products(2));
    expect(shownBarcodes()).toEqual(['7', '8', '9']);
    expect(element('#inquirySearchProgress').classList).toContain('hidden');
  });

  it('never shows the newest changes over its answer, nor its answer over them', async () => {
    // One held reply for each direction: the list is overtaken by a search first, then a search is
    // overtaken by the list.
    const [slowList, slowSearch] = [later(), later()];
    page.catalogue.answer(inquiryPaths.recent, slowList.promise, products(2, 20));
    page.catalogue.answer(inquiryPaths.search, products(2), slowSearch.promise);
    // Not awaited, since the call can't finish before slowList is given.
    void services.runInquirySearch();
    await settled();
    await search('yerba', 'keyword');
    await slowList.give(products(9, 30));
    expect(shownBarcodes()).toEqual(['1', '2']);

    await search('mate');
    // An empty box asks for the newest changes, which now takes the second reply, 20 and 21.
    await search('');
    await slowSearch.give(products(4, 40));
    expect(shownBarcodes()).toEqual(['20', '21']);
    // The overtaken search must not leave the button disabled behind it.
    expect(element('[data-run-inquiry-search]')).toHaveProperty('disabled', false);
  });

  it('is asked of the new store when the store is switched, and shows only its products', async () => {
    const slow = later();
    page.catalogue.answer(inquiryPaths.search, slow.promise, products(2, 5));
    await search('yerba', 'keyword');
    await chooseStore('2');
    // Products 1 to 3 belong to the question put to store 1 and come after the switch, so they are
    // dropped.
    await slow.give(products(3));
    expect(page.catalogue.asked.map(({ query }) => query.get('store_id'))).toEqual(['1', '2']);
    expect(shownBarcodes()).toEqual(['5', '6']);
  });

  it('says why it failed', async () => {
    page.catalogue.answer(inquiryPaths.search, new Error('商品数据库没有响应'));
    await search('yerba', 'keyword');
    // The status line puts the failure into a sentence, while the notice carries the bare reason.
    expect(status()).toBe('查询失败：商品数据库没有响应');
    expect(page.said).toEqual(['商品数据库没有响应']);
    expect(element('[data-run-inquiry-search]')).toHaveProperty('disabled', false);
  });
});

describe('a developer', () => {
  const offer = { supplier: 'vital', match_barcode: '1', display_code: 'VI-1', ean: '1', supplier_name: 'Yerba 1kg' };

  // The second case lets only the supplier request fail: its reason stands in the supplier table
  // and the products are listed all the same. In the first, the code cell reads VI-1 · 1, which
  // contains VI-1.
  it.each([
    [[offer], 'VI-1'],
    [new Error('没有权限'), '没有权限'],
  ])('also sees what suppliers ask, or why not, beside the products', async (answer, shown) => {
    Object.assign(state, { account: { id: '1', capabilities: { developer_access: true } } });
    page.catalogue.answer(inquiryPaths.search, products(2));
    page.catalogue.answer(inquiryPaths.priceSearch, answer);
    await search('yerba', 'keyword');
    expect(shownBarcodes()).toEqual(['1', '2']);
    expect(element('#globalSearchBody').textContent).toContain(shown);
  });
});

describe('the newest changes', () => {
  it('of another store take the place of those that are still being read', async () => {
    const slow = later();
    page.catalogue.answer(inquiryPaths.recent, slow.promise, products(2, 5));
    // Left running on purpose: the list of the first store must still be open when the store
    // changes.
    void services.runInquirySearch();
    await settled();
    await chooseStore('2');
    await slow.give(products(3));
    expect(shownBarcodes()).toEqual(['5', '6']);
  });

  // With exactly 50 products nothing follows, so scrolling asks for nothing more. With 51 the
  // second page brings 51 to 53, which makes 53 rows.
  it.each([
    [50, false],
    [51, true],
  ])('go on after %i products: %s', async (count, goesOn) => {
    page.catalogue.answer(inquiryPaths.recent, products(count), products(3, 51));
    await services.runInquirySearch();
    element('.market-table-wrap').dispatchEvent(new Event('scroll'));
    await settled();
    expect(shownBarcodes()).toHaveLength(goesOn ? 53 : 50);
    expect(page.catalogue.to(inquiryPaths.recent).map(({ query }) => query.get('offset'))).toEqual(
      goesOn ? ['0', '50'] : ['0'],
    );
  });
});

describe('a search with a single result', () => {
  it('opens it once, and not again when the inquiry comes back from the editor', async () => {
    page.catalogue.answer(inquiryPaths.search, [product('8')]);
    await search('leche entera 1l', 'keyword');
    expect(page.opened).toEqual(['8']);

    await services.restoreInquiryAfterProductEditor();
    // The search is run again on the way back, so it is the memory of having opened the result,
    // not a missing request, that keeps the editor closed.
    expect(page.catalogue.to(inquiryPaths.search)).toHaveLength(2);
    expect(shownBarcodes()).toEqual(['8']);
    expect(page.opened).toEqual(['8']);
  });

  it.each<[string, () => void]>([
    [
      'prices are changed together',
      () => {
        state.batchRetailEditMode = true;
      },
    ],
    [
      'the workspace for prices opens',
      () => {
        Object.assign(window, {
          VarnoBatchPriceWorkspace: { isActive: () => true, search: async () => {}, refresh: () => {} },
        });
      },
    ],
  ])('stays in the list while %s', async (_, change) => {
    const answer = later();
    page.catalogue.answer(inquiryPaths.search, answer.promise);
    await search('leche', 'keyword');
    // The change comes after the question. An active workspace would otherwise have taken over the
    // search itself, and the check before opening would go untested.
    change();
    await answer.give([product('8')]);
    // Removed before the checks, so that a failing one can't leave the workspace active for the
    // next test.
    delete window.VarnoBatchPriceWorkspace;
    expect(shownBarcodes()).toEqual(['8']);
    expect(page.opened).toEqual([]);
  });
});

describe('linked prices', () => {
  // Each row gets an id because the loader takes source_row from it when the row has none.
  const answer = (total: unknown) => ({ items: products(2).map((row) => ({ ...row, id: row.barcode })), total });

  // A total of '2' is turned into a number and matches the two items. A total of 3 means that one
  // is missing, so no row is shown and the user is told.
  it.each([
    [2, 2],
    ['2', 2],
    [3, 0],
  ])('are shown only when all of them have come: total %s', async (total, shown) => {
    state.marketPrimaryCategory = { code: 'B', name: '饮料' };
    page.catalogue.answer(inquiryPaths.similarProducts, answer(total));
    await search('AGUA', 'similar');
    expect(shownBarcodes()).toHaveLength(shown);
    expect(page.said.length > 0).toBe(shown === 0);
  });

  it('forget the products when the page works on another database', async () => {
    page.catalogue.answer(inquiryPaths.similarProducts, answer(2));
    await search('AGUA', 'similar');
    // The set was stored under the old key. With another one it no longer counts as valid, so the
    // view stays the similar one, hence true, but has no rows.
    services.posProductMetadataCacheKey = () => '8|lan||1';
    expect(services.applyInquirySimilarQuery()).toBe(true);
    expect(shownBarcodes()).toEqual([]);
  });
});
