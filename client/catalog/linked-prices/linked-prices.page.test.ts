/*
 * Runs the linked prices in a real page: the editor's field, the list of recent codes, the dialog
 * of products with the same code and the question after a save. The page is built and `start` is
 * called once; `beforeEach` then gives each test a new shop, three products and fresh mocks.
 * `database` answers the requests, and the batch workspace is replaced by two mocks that record
 * what is handed to them. Tests go through the published `VarnoSimilarCode` or press elements,
 * then wait for the page to catch up.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import type { BatchPriceWorkspace, SavedSimilarCodeLink, SimilarCode } from '../services';
import dialogs from './dialogs.html?raw';
import field from './field.html?raw';
import { start } from './start';

// Areas count as loaded at once, so a press that waits for the batch changes goes on without
// loading them.
vi.mock('../../core/later-areas', () => ({ areaReady: async () => {} }));

const api = vi.fn();
const notice = vi.fn();
const openForProducts = vi.fn();
const configureWithValues = vi.fn();
let shop = '';
let products: { barcode: string; name: string; retail_price: number }[];
/** As the database has them. */
let used: string[];

const row = (barcode: string) => ({ barcode, name: `P${barcode}`, retail_price: 100 });
const editor = (): HTMLDialogElement => element('#posProductEditor');
const form = (): HTMLFormElement => element('#posProductEditForm');
const input = (): HTMLInputElement => element('#posSimilarCode');
const isOpen = (id: string): boolean => element<HTMLDialogElement>(`#${id}`).open;
const options = (): string[] =>
  [...document.querySelectorAll('[data-similar-code]')].map(({ textContent }) => textContent);
const press = (selector: string): void => element(selector).click();

/**
 * Asked for on each use, since nothing is published before `start` has run.
 */
function codes(): SimilarCode {
  if (!window.VarnoSimilarCode) throw new Error('Nothing was published.');
  return window.VarnoSimilarCode;
}

/**
 * Gives the two newest codes, and puts a code that is sent along in front first: from OLD-1,
 * sending A and then B leaves B and A in the answer.
 */
async function database(path: string, { json = { code: '' } } = {}): Promise<unknown> {
  if (path.includes('similar-products')) return { items: products, total: products.length };
  const { code } = json;
  if (code) used = [code, ...used];
  return { items: used.slice(0, 2).map((each) => ({ code: each })) };
}

/**
 * The form is the same throughout, so marks left by the previous product are removed before the
 * new one is opened. A new product has no record to load.
 */
function openProduct(record: object, mode = 'edit'): void {
  if (editor().open) editor().close();
  for (const mark of ['similarCodeSupported', 'offlineDraft']) delete form().dataset[mark];
  Object.assign(form().dataset, { mode, barcode: '1', productLoaded: 'true' });
  editor().showModal();
  if (mode === 'edit') codes().loadVerifiedProduct({ barcode: '1', ...record });
}

/**
 * An empty result means that the save doesn't mention the code at all, which differs from sending
 * an empty one.
 */
function bodyOfSave(): object {
  const body = {};
  codes().applyTo(body);
  return body;
}

beforeAll(() => {
  document.body.innerHTML = `<section class="tab-panel active" id="priceSearch"></section>
    <dialog id="posProductEditor"><form id="posProductEditForm"><input name="name">${field}</form></dialog>${dialogs}`;
  provide({
    api,
    notice,
    // Read on each call, so a test changes the shop by assigning `shop`.
    posProductMetadataCacheKey: () => shop,
    databaseBackupReadOnly: () => false,
    requireOnlinePriceChange: () => true,
    canUseSelectedDatabaseWrite: () => true,
    inquiryStoreDatabaseResource: () => null,
    hasTypedProductInput: () => false,
    closePosProductEditor: () => editor().close(),
  });
  start();
});

beforeEach(() => {
  localStorage.clear();
  Object.assign(state, { onlineProductDraftBase: null });
  // Each test gets a longer key, so codes remembered under an earlier one don't show up; clearing
  // the storage alone wouldn't empty what is held in memory.
  shop = `${shop}+`;
  products = ['1', '2', '3'].map(row);
  used = ['OLD-1'];
  for (const call of [api, notice, openForProducts, configureWithValues]) call.mockReset();
  api.mockImplementation(database);
  openForProducts.mockReturnValue(true);
  const workspace: Partial<BatchPriceWorkspace> = { openForProducts, configureWithValues };
  window.VarnoBatchPriceWorkspace = workspace as BatchPriceWorkspace;
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
});

// The columns are the mode, the code before, what is typed and the expected body. An unchanged
// code is left out, 'k7 ' is trimmed and put into capitals, and a code taken away is sent as an
// empty string.
test.each([
  ['untouched', 'edit', 'K7', 'K7', {}],
  ['given', 'edit', '', 'k7 ', { similar_code: 'K7' }],
  ['taken away', 'edit', 'K7', '', { similar_code: '' }],
  ['blank for a new product', 'create', '', ' ', {}],
  ['given to a new product', 'create', '', 'k7', { similar_code: 'K7' }],
])('a code %s is saved as it should be', async (_, mode, before, typed, saved) => {
  openProduct({ similar_code: before }, mode);
  await vi.waitFor(() => expect([form().dataset.similarCodeSupported, input().disabled]).toEqual(['true', false]));
  input().value = typed;
  expect(bodyOfSave()).toEqual(saved);
});

test('a product that was open before the field was there has its code all the same', async () => {
  openProduct({ similar_code: '' });
  codes().reset();
  Object.assign(state, { onlineProductDraftBase: { barcode: '1', product: { similar_code: 'K7' } } });
  // Writing the same value still counts as a change for a MutationObserver, and that makes the
  // open product be looked at again.
  form().dataset.mode = 'edit';
  await vi.waitFor(() => expect(input().value).toBe('K7'));
  expect(bodyOfSave()).toEqual({});
});

// Two cases that must not be mixed up: with a code that exists but wasn't read, `applyTo` throws;
// with a record that has no `similar_code`, the field is off and the save goes out without one.
test('no save goes out with a code that was never read, and none where there are no codes', async () => {
  openProduct({ similar_code: 'K7' });
  codes().reset();
  await vi.waitFor(() => expect(input().disabled).toBe(false));
  expect(bodyOfSave).toThrow('还没有读出来');
  openProduct({});
  await vi.waitFor(() => expect(input().disabled).toBe(true));
  expect([bodyOfSave(), element('#posSimilarCodeHint').textContent]).toEqual([
    {},
    expect.stringContaining('没有价格联动'),
  ]);
});

test('offers the codes used last, newest first, each shop its own', async () => {
  openProduct({ similar_code: '' });
  await vi.waitFor(() => expect(input().disabled).toBe(false));
  // B comes twice and moves to the front instead of being listed again; the code of 129 characters
  // is left out.
  for (const code of ['A', 'B', 'C', 'D', 'E-1', 'B', 'X'.repeat(129)]) codes().recordUsed(code);
  input().focus();
  expect(options()).toEqual(['B', 'E-1', 'D', 'C', 'A']);
  // The list shown at first comes from what was recorded here; the database's answer, its two
  // newest codes, then replaces it.
  await vi.waitFor(() => expect(options()).toEqual(['B', 'E-1']));
  await userEvent.keyboard('e');
  expect([input().value, options()]).toEqual(['E', ['E-1']]);
  press('[data-similar-code="E-1"]');
  expect([input().value, element('.similar-code-options').hidden]).toEqual(['E-1', true]);
  shop = 'another';
  input().value = '';
  press('#togglePosSimilarCodes');
  // Checked without waiting, before the database can answer for the new shop, so a code from the
  // old one would show.
  expect(options()).toEqual([]);
});

test('hands the ticked products to the batch workspace and closes the editor; fifty at most', async () => {
  products = Array.from({ length: 51 }, (_, index) => row(String(index + 1)));
  openProduct({ similar_code: 'K7' });
  await vi.waitFor(() => expect(input().disabled).toBe(false));
  press('#viewSimilarProducts');
  await vi.waitFor(() => expect(document.querySelectorAll('[data-similar-select]')).toHaveLength(51));
  press('[data-similar-all]');
  press('#editSimilarProducts');
  // With 51 products, ticking all of them ticks none, so nothing is handed over and the dialog
  // stays open.
  expect([openForProducts.mock.calls, isOpen('similarProductsDialog')]).toEqual([[], true]);
  // Ticked one by one, the first 50 stay and the 51st is taken back.
  for (const tick of document.querySelectorAll<HTMLInputElement>('[data-similar-select]')) tick.click();
  expect(element<HTMLInputElement>('[data-similar-select="51"]').checked).toBe(false);
  openForProducts.mockReturnValue(false);
  press('#editSimilarProducts');
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith(expect.stringContaining('无法进入批量修改'), true));
  // The editor is closed even though the workspace refused the products.
  expect([openForProducts.mock.calls[0]?.[1].length, editor().open]).toEqual([50, false]);
});

test('another way to the shop takes nothing from whoever looks at the products that share a code', async () => {
  shop = '7|lan||1';
  openProduct({ similar_code: 'K7' });
  await vi.waitFor(() => expect(input().disabled).toBe(false));
  press('#viewSimilarProducts');
  // Changed while the products are still being read; the list has to appear all the same.
  shop = '7|remote||1';
  await vi.waitFor(() => expect(document.querySelectorAll('[data-similar-select]')).toHaveLength(3));
  shop = '7|lan||1';
  press('[data-similar-all]');
  press('#editSimilarProducts');
  await vi.waitFor(() => expect(openForProducts).toHaveBeenCalled());
});

/**
 * Reads the current shop when called, so it works only once `start` has published the service.
 */
const link = (more: Partial<SavedSimilarCodeLink> = {}): SavedSimilarCodeLink => ({
  ...{ code: 'K7', scope: codes().usageScope(), barcode: '1', values: { retail_price: 120, cost_price: 80 } },
  ...more,
});

test('after a save the other products get the chosen prices, and none is ticked beforehand', async () => {
  // Not awaited yet, since the promise settles only when the dialog is answered further down.
  const answer = codes().afterSaved(link());
  await vi.waitFor(() => expect(isOpen('similarSavedDialog')).toBe(true));
  const ticks = [...document.querySelectorAll<HTMLInputElement>('[data-related-product]')];
  expect(ticks.map(({ value, checked }) => [value, checked])).toEqual([
    ['2', false],
    ['3', false],
  ]);
  // Pressed with no product ticked: nothing may be handed over, and the question has to stay open
  // for the presses that follow.
  press('[data-related-edit]');
  expect(openForProducts).not.toHaveBeenCalled();
  press('[data-related-product="3"]');
  press('[data-related-field="cost_price"]');
  press('[data-related-edit]');
  expect(await answer).toBe(false);
  expect(openForProducts).toHaveBeenCalledWith([row('2'), row('3')], ['3']);
  expect(configureWithValues).toHaveBeenCalledWith({ retail_price: 120 });
});

// The links are wrapped in functions because this table is built before `beforeAll` runs, when
// `link()` would still throw.
test.each([
  ['without a code', () => link({ code: '' }), true],
  ['in another shop', () => link({ scope: 'another' }), false],
])('asks nothing %s', async (_, saved, goesOn) => {
  expect([await codes().afterSaved(saved()), api.mock.calls]).toEqual([goesOn, []]);
});

test('a question that comes late doesn’t lie over the till', async () => {
  const till = document.createElement('dialog');
  document.body.append(till);
  till.showModal();
  // Another open dialog lets the save go on with true, and the question isn't shown.
  expect([await codes().afterSaved(link()), isOpen('similarSavedDialog')]).toEqual([true, false]);
  till.remove();
});

test('what follows a save goes on when nobody else has the code, or it can’t be read', async () => {
  // The saved product is the only one with the code, so there is nobody to ask about.
  products = [row('1')];
  expect(await codes().afterSaved(link())).toBe(true);
  api.mockRejectedValue(new Error('连接中断'));
  expect(await codes().afterSaved(link())).toBe(true);
  expect(notice).toHaveBeenCalledWith(expect.stringContaining('连接中断'), true);
});

// The last column is what the waiting caller gets. In the case of the changed shop nothing is
// pressed, so the answer comes from the timer that looks at the question.
test.each([
  ['the user keeps to this product', () => press('[data-related-skip]'), true],
  ['the next save is there', () => void codes().afterSaved(link({ barcode: '2' })), false],
  ['the shop changes', () => (shop = `${shop}other`), false],
])('the question ends when %s', async (_, end, goesOn) => {
  const answer = codes().afterSaved(link());
  await vi.waitFor(() => expect(isOpen('similarSavedDialog')).toBe(true));
  end();
  expect(await answer).toBe(goesOn);
});
