/*
 * Drives the batch price workspace in a browser page, together with the inquiry table it takes
 * over and later gives back. Before each test `open` closes a leftover workspace, builds an
 * inquiry with replaced services, puts the panel's raw markup in front of the table, draws three
 * rows, and then starts and opens the workspace. Tests queue answers on `page.catalogue`, act by
 * presses and keys, and read the outcome from data attributes in the document or from `batch` and
 * `state`. Those two objects outlive a single test, so flags set on them by hand have to be set
 * back.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PosProductMetadata } from '../../../../contract/editor';
import { inquiryPaths } from '../../../../contract/inquiry';
import panel from '../../../catalog/batch-changes/panel.html?raw';
import { start } from '../../../catalog/batch-changes/start';
import fields from '../../../catalog/batch-changes-fields/panel.html?raw';
import preview from '../../../catalog/batch-changes-preview/dialog.html?raw';
import { batch } from '../../../catalog/batch-changes-state/workspace';
import type { BatchPriceWorkspace } from '../../../catalog/services';
import { type DatabaseRequestRoute, type Services, services } from '../../../core/services';
import { state } from '../../../core/state';
import { start as startBatchRetail } from '../../../inquiry/batch-retail/start';
import { later, type OpenInquiry, openInquiry, product, products, settled } from '../../../inquiry/inquiry-under-test';
import { element, nextFrame } from '../../../ui/page-under-test';

let page: OpenInquiry;
/**
 * Returned as the metadata cache key. Changing it in the middle of a test makes the account or
 * database look like another one to the open workspace.
 */
let shop: string;

/**
 * Looks the workspace up at each call instead of keeping a reference, because `start` runs again
 * for every test. The error makes a missing start readable where a bare undefined would not be.
 */
const workspace = (): BatchPriceWorkspace => {
  if (!window.VarnoBatchPriceWorkspace) throw new Error('The workspace has not started.');
  return window.VarnoBatchPriceWorkspace;
};
/**
 * Gives barcodes in the order of the document. Tests that care only about which products are
 * listed sort the result first.
 */
const listed = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('[data-batch-listed]')].map(({ dataset }) => dataset.batchListed ?? '');
const chosen = (): string[] =>
  [...document.querySelectorAll<HTMLInputElement>('[data-batch-select]:checked')].map(
    ({ dataset }) => dataset.batchSelect ?? '',
  );
const status = (): string => element('#batchPriceStatus').textContent;
const box = (): HTMLInputElement => element('#globalSearchInput');
const press = async (selector: string): Promise<void> => {
  element(selector).click();
  await settled();
};

/**
 * Presses the mode button only when the mode differs, so repeated searches in one mode leave the
 * buttons alone. The text is set directly, but the box needs the focus because the Enter key goes
 * to whatever element has it.
 */
async function searchFor(text: string, mode = 'keyword'): Promise<void> {
  if (batch.searchMode !== mode) await press(`#androidInquiryActions [data-set-inquiry-search="${mode}"]`);
  box().value = text;
  box().focus();
  await userEvent.keyboard('{Enter}');
  await settled();
}

function open(answers: Partial<Services> = {}): void {
  // The optional call covers the first test, when no workspace exists yet. Later it ends the
  // workspace of the test before, whose page is about to be replaced.
  window.VarnoBatchPriceWorkspace?.close();
  shop = 'shop';
  page = openInquiry({
    databaseBackupReadOnly: () => false,
    databaseRequestRoute: () => ({ isLanDirect: true }) as DatabaseRequestRoute,
    posProductMetadataCacheKey: () => shop,
    loadPosProductMetadata: async () =>
      ({ categories: [], subcategories: [], units: [] }) as unknown as PosProductMetadata,
    retailEndingConfirmationEnabled: () => true,
    parsePosMoneyValue: Number,
    ...answers,
  });
  // Fills in the include comments of the raw panel, which nothing else resolves here. A path
  // containing "fields" gets the fields markup and any other path gets the preview dialog, so a
  // third kind of include would need its own case.
  const markup = panel.replace(/<!-- include (\S+) -->/g, (_, path) => (path.includes('fields') ? fields : preview));
  element('.market-table-wrap').insertAdjacentHTML('beforebegin', markup);
  // Barcodes 901 to 903 stay apart from the low numbers that the tests use in their search
  // answers. The count of three is what `isGivenBack` later looks for.
  state.marketSearchRows = products(3, 901);
  services.renderMarketSearchRows();
  start();
  workspace().open();
}

beforeEach(() => open());

describe('finding products', () => {
  test('a new search takes the place of the last one, but for what is chosen', async () => {
    // Queued answers are used up in order, one for each search. The second holds products 11 to
    // 61, yet 51 rows are expected: fifty of them on the page plus product 2, which stays because
    // it is chosen. The remaining one is on the next page, so the pager shows.
    page.catalogue.answer(inquiryPaths.search, products(3), products(51, 11));
    await searchFor('leche');
    await press('[data-batch-listed="2"]');
    await searchFor('pan');
    expect([listed().length, listed().includes('2'), chosen()]).toEqual([51, true, ['2']]);
    expect(element('.batch-workspace-pages').hidden).toBe(false);

    // The new word is typed without Enter. Turning the page must still send it, with offset 50 for
    // the second page, and the rows are then the chosen 2 and the newly found 99.
    box().value = 'arroz';
    page.catalogue.answer(inquiryPaths.search, products(1, 99));
    await press('[data-batch-turn="1"]');
    expect(Object.fromEntries(page.catalogue.asked.at(-1)?.query ?? [])).toMatchObject({ q: 'arroz', offset: '50' });
    expect([listed().sort(), element('[data-batch-page]').textContent]).toEqual([['2', '99'], '第 2 页']);
  });

  test('only the newest search is answered, and none that the workspace no longer waits for', async () => {
    const [slow, slower] = [later(), later()];
    // Search "a" gets the slow promise, "b" an immediate answer and "c" the slower promise.
    page.catalogue.answer(inquiryPaths.search, slow.promise, products(1), slower.promise);
    await searchFor('a');
    await searchFor('b');
    // Products 50 to 54 arrive for "a" after "b" has been answered, so they must not replace
    // product 1.
    await slow.give(products(5, 50));
    expect(listed()).toEqual(['1']);

    // The second way to be late: the workspace was closed and opened again while "c" was pending.
    // Being active again is not enough to accept the old answer.
    await searchFor('c');
    workspace().close();
    workspace().open();
    await slower.give(products(5, 50));
    expect(listed()).toEqual([]);
  });

  test('barcodes join the list one by one, each once and as it is now', async () => {
    // Barcode 7 is read twice with different names. The second read must renew the existing row,
    // not add another, and reading a barcode does not choose the product. The empty answer is for
    // 9, which the status then has to name.
    page.catalogue.answer(
      inquiryPaths.batchRead,
      { items: [product('7', { name: 'VIEJO' })] },
      { items: [product('8')] },
      { items: [product('7', { name: 'NUEVO' })] },
      { items: [] },
    );
    for (const code of ['7', '8', '7']) await searchFor(code, 'barcode');
    expect([listed().sort(), chosen()]).toEqual([['7', '8'], []]);
    expect(element('[data-batch-listed="7"]').textContent).toContain('NUEVO');
    await searchFor('9', 'barcode');
    expect(status()).toContain('9');

    // Neither a word nor 33 digits may be sent as a barcode, since 32 is the limit. The count of
    // requests taken beforehand proves that both were stopped before the catalogue was asked.
    const { length } = page.catalogue.asked;
    for (const text of ['leche', '1'.repeat(33)]) await searchFor(text, 'barcode');
    expect([page.catalogue.asked.length, status()]).toEqual([length, expect.stringContaining('32 位')]);
  });

  test('ways to search that it doesn’t know stay as they are', async () => {
    await press('#similarSearchButton');
    expect([status(), services.inquirySearchMode()]).toEqual(['批量改价请使用关键词、条码或扫码查询商品', 'barcode']);
  });
});

describe('choosing', () => {
  test('fifty products and no more, by a press on the row or on its box', async () => {
    // The second search brings a single product, 51, while fifty others are already chosen. Its
    // box must spring back to unchecked, and pressing "all" must not get round the limit either.
    page.catalogue.answer(inquiryPaths.search, products(50), products(1, 51));
    await searchFor('a');
    await press('[data-batch-all]');
    expect(chosen()).toHaveLength(50);
    await searchFor('b');
    await press('[data-batch-select="51"]');
    expect([chosen().length, element<HTMLInputElement>('[data-batch-select="51"]').checked]).toEqual([50, false]);
    expect(status()).toContain('最多修改 50 件');
    await press('[data-batch-all]');
    expect(chosen()).toHaveLength(50);

    // Letting go of 1 makes room for 51. This time the press lands on a cell of the row, not on
    // the box, and has to choose the product just the same.
    await press('[data-batch-select="1"]');
    await press('[data-batch-listed="51"] [data-column-key="barcode"]');
    expect([chosen().includes('1'), chosen().includes('51')]).toEqual([false, true]);
  });

  // A handover is taken whole or not at all. Barcodes 2 and 4 with rows 1 to 3 are refused because
  // 4 has no row, and nothing of 2 remains chosen.
  test.each([
    ['all of them', products(50), products(50).map(({ barcode }) => barcode), true],
    ['some of them', products(3), ['2'], true],
    ['more than fifty', products(51), products(51).map(({ barcode }) => barcode), false],
    ['none', products(3), [], false],
    ['one that isn’t there', products(3), ['2', '4'], false],
  ])('products that another screen hands over: %s', (_, rows, barcodes, isOpened) => {
    // `beforeEach` has opened the workspace already; without closing it, `isActive` would say
    // nothing about the handover.
    workspace().close();
    expect(workspace().openForProducts(rows, barcodes)).toBe(isOpened);
    expect([workspace().isActive(), chosen().sort()]).toEqual([isOpened, isOpened ? [...barcodes].sort() : []]);
  });
});

describe('the edit dialog', () => {
  const isOpen = (): boolean => element<HTMLDialogElement>('#batchProductEditDialog').open;

  test('opens for chosen products only, with what another screen wants filled in', async () => {
    await press('[data-batch-configure]');
    expect([isOpen(), status()]).toEqual([false, '请先勾选要修改的商品']);

    workspace().openForProducts(products(3), ['1', '3']);
    const filled = workspace().configureWithValues({ cost_price: 12.345, profit_percent: 30 });
    await filled;
    expect(element('#batchProductSelectedQuantity').textContent).toBe('已勾选 2 件商品');
    // The number 12.345 appears with a decimal comma, so this is a little over twelve and not
    // twelve thousand.
    expect(element<HTMLInputElement>('[data-batch-price-input="cost_price"]').value).toBe('12,345');
    expect([batch.basis, isOpen()]).toEqual(['cost', true]);
  });

  test('says what couldn’t be read, and stays usable', async () => {
    // Both reads fail, and the dialog must join the two messages, products first, instead of
    // letting the first failure hide the second or keep it closed.
    open({ loadPosProductMetadata: async () => Promise.reject(new Error('没有分类')) });
    page.catalogue.answer(inquiryPaths.batchRead, new Error('没有商品'));
    workspace().openForProducts(products(1), ['1']);
    await workspace().configureWithValues();
    expect([isOpen(), element('#batchProductEditStatus').textContent]).toEqual([true, '没有商品；没有分类']);
  });
});

describe('the inquiry gets its table back', () => {
  // Three rows are the inquiry's own. The search in the cases below answers with five, so the
  // count tells a restored table from one that still shows the workspace's finds.
  const isGivenBack = (): boolean =>
    !workspace().isActive() && element('#marketSearchBody').querySelectorAll('[data-barcode]').length === 3;

  test.each<[string, () => unknown]>([
    ['its key is pressed again', () => workspace().open()],
    ['Escape is pressed in the search box', () => userEvent.type(box(), '{Escape}')],
    ['another page opens', () => element('#priceSearch').classList.remove('active')],
    ['prices are changed the other way', () => element('#batchRetailSwitch').click()],
  ])('when %s', async (_, leave) => {
    page.catalogue.answer(inquiryPaths.search, products(5));
    await searchFor('leche');
    await leave();
    // Removing a class calls nothing in the workspace directly, so it gets a frame to notice that
    // the page has changed.
    await nextFrame();
    expect([isGivenBack(), box().value, services.inquirySearchMode()]).toEqual([true, '', 'barcode']);
  });

  test('and one press is enough for its own way to change prices', async () => {
    // Only this test starts the retail mode as well, so one click has to close the workspace and
    // also switch the mode on.
    startBatchRetail();
    await press('#batchRetailSwitch');
    expect([workspace().isActive(), state.batchRetailEditMode]).toEqual([false, true]);
  });

  test('with the products that were still being read, whatever was looked for meanwhile', async () => {
    // The rows are emptied and the first read is held back until the workspace is open. It then
    // brings two products, so the three rows expected at the end can come only from the second
    // queued answer, asked for after closing. The category set meanwhile must be gone too.
    workspace().close();
    state.marketSearchRows = [];
    const slow = later();
    page.catalogue.answer(inquiryPaths.recent, slow.promise, products(3));
    void services.runInquirySearch();
    await settled();
    workspace().open();
    state.marketPrimaryCategory = { code: '01', name: '饮料' };
    await slow.give(products(2));
    workspace().close();
    await settled();
    expect([isGivenBack(), state.marketPrimaryCategory]).toEqual([true, null]);
  });

  test('but not while a save is running', async () => {
    // With these flags set, neither `close` nor leaving the page may end the workspace. They are
    // cleared at the end because `open` begins the next test with a `close`, which would be
    // refused as well.
    Object.assign(batch, { busy: true, saving: true });
    workspace().close();
    element('#priceSearch').classList.remove('active');
    await nextFrame();
    expect(workspace().isActive()).toBe(true);
    element('#priceSearch').classList.add('active');
    Object.assign(batch, { busy: false, saving: false });
  });

  test('and nothing is asked once account or database have changed', async () => {
    shop = 'another';
    // Taken before the search, so that equal counts afterwards show that the changed key closed
    // the workspace before a request went out.
    const { length } = page.catalogue.asked;
    await searchFor('7', 'barcode');
    expect([workspace().isActive(), page.catalogue.asked.length]).toEqual([false, length]);
    expect(page.said.at(-1)).toContain('已变化');
  });
});
