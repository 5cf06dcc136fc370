/*
 * Drives the picker in a browser through its real controls, with answers from `answers` in place
 * of a server. A test sets the answers, presses, types or scans, waits for the page, and then
 * compares `page.products`, the document and the requests that `sentTo` reports. The setup puts
 * the markup in place before `startPicker`, which binds its listeners to the elements it finds
 * there. Module state such as the sort order outlives a single test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { provide, services } from '../../core/services';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import type { LabelProductRow } from '../../../contract/label-print';
import { element, nextFrame } from '../../ui/page-under-test';
import { page } from '../workbench-state/page';
import { isSelected, selectedCount } from '../workbench-state/selection';
import { answers, beginLabels, sentTo, signInToLabels } from '../workbench-under-test';
import '../picker-table/table.css';
import './panel.css';
import { chooseFirst } from './choosing';
import { answerProducts, answerSelection, markup, productRow, productRows } from './picker-under-test';
import { resolveSelectedLabelItems } from './selected-items';
import { startPicker } from './start';

const box = () => element<HTMLInputElement>('#lpDesktopSearch');
const dialog = () => element<HTMLDialogElement>('#lpFound');
const key = (id: string) => element<HTMLButtonElement>(`#${id}`);
const inDialog = (name: string) => element<HTMLButtonElement>(`[data-lp-found="${name}"]`);
/**
 * A click turns the tick over, so a second call takes it away. The row must be drawn at that
 * moment; only its barcode counts, so a freshly built row serves as well as the listed one.
 */
const tick = (row: LabelProductRow) => element<HTMLInputElement>(`#lpRows [data-label-code="${row.barcode}"]`).click();
/**
 * In the order in which the rows were loaded, not the order of ticking or of the sorted table.
 */
const chosen = () => page.products.rows.map(({ barcode }) => barcode).filter(isSelected);
const listed = () => page.products.rows.map(({ barcode }) => barcode);
const codes = (rows: readonly LabelProductRow[]) => rows.map(({ barcode }) => barcode);
/**
 * Passes at once if nothing has set `page.busy` yet, so the action before it must have begun its
 * task by the time it returns.
 */
const idle = () => vi.waitFor(() => expect(page.busy).toBe(false));

async function press(id: string): Promise<void> {
  key(id).click();
  await idle();
}

async function search(mode: string, text: string): Promise<void> {
  box().value = text;
  element(`[data-label-search-mode="${mode}"]`).click();
  await idle();
}

/**
 * Waits for the rows themselves. If the same barcodes are listed already, it returns before the
 * new answer is in.
 */
async function findWaiting(rows: readonly LabelProductRow[]): Promise<void> {
  answerProducts(rows);
  services.showWaitingLabels();
  await vi.waitFor(() => expect(listed()).toEqual(codes(rows)));
}

beforeEach(async () => {
  await screen.viewport(1280, 800);
  beginLabels();
  document.body.innerHTML = markup;
  // Without a limited height the list would have nothing to scroll, and every row would be in
  // view.
  element('#lpRows').style.maxHeight = '400px';
  // Running this before each test doesn't double the document's key and scan listeners:
  // `followKey` and `takeScan` are the same functions each time, and the document keeps one of
  // each.
  startPicker();
  // Otherwise each search would first wait for `loadLabelPage`.
  page.initialised = true;
  answerSelection();
});

test('what waits for a label is there at once, however many pages it takes', async () => {
  await findWaiting(productRows(450));
  // The first request stands apart because it has no cursor. The further ones continue at 200 and
  // 400, which makes three pages for 450 products.
  const [first, ...others] = sentTo('products').map(({ path }) => new URLSearchParams(path.split('?')[1]));
  expect([first?.get('pending_only'), first?.get('start_at')]).toEqual(['true', '2000-01-01T00:00:00-03:00']);
  expect(others.map((asked) => asked.get('cursor')?.split('.')[1])).toEqual(['200', '400']);
  expect(element('#lpPageLabel').textContent).toBe('共 450 件 · 第 1 / 3 页');
});

test('rows are drawn as they come into view, ticked as they were', async () => {
  const rows = productRows(200);
  await findWaiting(rows);
  const drawn = () => document.querySelectorAll('#lpRows [data-label-code]').length;
  expect(drawn()).toBeLessThan(60);
  tick(productRow(2));
  element('#lpRows').scrollTo({ top: 5000 });
  // Once the row has left the document, the checkbox found after scrolling back must be a newly
  // drawn one, so its tick can only come from the kept selection.
  await vi.waitFor(() => expect(document.querySelector('#lpRows [data-label-code="7792"]')).toBeNull());
  element('#lpRows').scrollTo({ top: 0 });
  await vi.waitFor(() => expect(element<HTMLInputElement>('#lpRows [data-label-code="7792"]').checked).toBe(true));
  expect(drawn()).toBeLessThan(60);
});

// Each second page breaks one rule of `readProducts`. The cursor `same` returns after it was
// already followed; a total of 8 contradicts the 9 of the first page; or the pages end after 2 + 2
// = 4 products where 9 were announced.
test.each([
  ['a page that comes back', '分页结果异常，请重新加载', { query_id: 'q', total: 9, next_cursor: 'same' }],
  ['another total', '商品在加载时有变化，请重新加载', { query_id: 'q', total: 8, next_cursor: null }],
  ['a page too few', '商品尚未完整加载，请重试', { query_id: 'q', total: 9, next_cursor: null }],
])('%s fails the load and leaves the list as it was', async (_, message, second) => {
  const before = productRows(3);
  await findWaiting(before);
  const items = productRows(2, 50);
  // Further pages are told from the first by the cursor in the path, so both kinds of request can
  // get their own reply.
  answers.set('products', (_options: unknown, path: string) =>
    path.includes('cursor=') ? { ...second, items } : { query_id: 'q', total: 9, next_cursor: 'same', items },
  );
  await press('lpLoadUpdated');
  // The rows of the first page were valid, yet none of them may show: the list changes only once
  // the whole load has succeeded.
  expect([page.statusText, page.statusIsError, listed()]).toEqual([message, true, codes(before)]);
});

test('who changes what the list is made of drops it, and the answer that is still on its way', async () => {
  await findWaiting(productRows(3));
  tick(productRow(1));
  // Does nothing until the request is made and its `resolve` is stored here. The click must
  // therefore have sent the request before `answer` is called.
  let answer = (_reply: unknown) => {};
  answers.set('products', () => new Promise((resolve) => (answer = resolve)));
  key('lpLoadUpdated').click();
  element<HTMLSelectElement>('#lpRange').value = 'today';
  element('#lpRange').dispatchEvent(new Event('change'));
  // Comes after the filter change has dropped the list. If this reply were still taken, 7791 would
  // be listed.
  answer({ query_id: 'late', total: 1, next_cursor: null, items: productRows(1) });
  await idle();
  expect([listed(), selectedCount(), page.products.result]).toEqual([[], 0, null]);
});

test('a scanned product joins the list chosen, without a question', async () => {
  await findWaiting(productRows(3));
  answerProducts([productRow(9)]);
  await search('barcode', '7799');
  // The new row goes to the end and is the only one chosen; those that were merely listed stay
  // unticked.
  expect([dialog().open, listed(), chosen()]).toEqual([false, ['7791', '7792', '7793', '7799'], ['7799']]);
  expect(box().value).toBe('');
});

test('from several searches products join one choice, each with the query that found it', async () => {
  await findWaiting(productRows(3));
  key('lpSelectAll').click();
  // Leaves 7791 and 7793 chosen. The search that follows finds 7793, 7794 and 7795, so 7793
  // belongs to both results.
  tick(productRow(2));
  answerProducts(productRows(3, 3));
  await search('keyword', 'producto');
  expect(dialog().open).toBe(true);
  element<HTMLInputElement>('#lpFound [data-label-code="7793"]').click();
  element<HTMLInputElement>('#lpFound [data-label-code="7795"]').click();
  inDialog('confirm').click();
  await idle();
  expect([dialog().open, chosen()]).toEqual([false, ['7791', '7793', '7795']]);

  const { items } = await resolveSelectedLabelItems();
  expect(items.map(({ barcode }) => barcode)).toEqual(['7791', '7793', '7795']);
  // One request goes out for each query. 7793 was found twice and goes with the later query,
  // beside 7795, because a barcode is kept with just one query.
  expect(sentTo('selection').map(({ body }) => body)).toMatchObject([
    { selected: ['7791'], select_all: false },
    { selected: ['7793', '7795'], select_all: false },
  ]);
});

test('of more products than fit into one batch those at the top of the table stay chosen', async () => {
  await findWaiting(productRows(450));
  element('#lpRows [data-label-sort="retail_price"]').click();
  // The first press sorts by rising price, the second by falling price, which puts 779450 and
  // 779449 at the top.
  element('#lpRows [data-label-sort="retail_price"]').click();
  await press('lpSelectAll');
  chooseFirst(2);
  // The two dearest, though 449 stands before 450 here: sorting the table leaves the order of
  // `page.products.rows` as it was loaded.
  expect(chosen()).toEqual(['779449', '779450']);
});

test('a selection that comes back with other products is not printed', async () => {
  await findWaiting(productRows(2));
  key('lpSelectAll').click();
  answers.set('selection', { items: [{ barcode: '1', gid: 1, expected_version: 'now' }] });
  await expect(resolveSelectedLabelItems()).rejects.toThrow('商品选择结果不一致，请重新查询');
  // 7791 is one of those asked for, so the check for foreign barcodes passes and the count fails:
  // 1 item for 2 chosen.
  answers.set('selection', { items: [{ barcode: '7791', gid: 1, expected_version: 'now' }] });
  await expect(resolveSelectedLabelItems()).rejects.toThrow('请重新查询');
});

// Both sides of the limit for one batch: 500 can be confirmed, while 501 locks the confirm key and
// asks for single choices.
test.each([
  [500, '已选 500 件', false],
  [501, '结果超过500件，请逐页勾选需要的商品。', true],
])('all of %d results at once: %s', async (count, said, isRefused) => {
  answerProducts(productRows(count));
  await search('keyword', 'producto');
  inDialog('all').click();
  expect([element('#lpFoundSummary').textContent, inDialog('confirm').disabled]).toEqual([said, isRefused]);
});

test('once the paper is out its products leave the list; what else is chosen stays', async () => {
  await findWaiting(productRows(4));
  // Not waiting for a label, so it is in the list only because it was scanned, and reading the
  // waiting products again won't return it.
  answerProducts([productRow(9, { label_pending: false })]);
  await search('barcode', '7799');
  tick(productRow(1));
  tick(productRow(2));
  // Products 2, 3 and 4 still wait. 7791 is missing from the answer and loses its tick with its
  // row; 7799 is missing too but stays, as it doesn't depend on waiting.
  answerProducts(productRows(3, 2));
  services.showWaitingLabels();
  await vi.waitFor(() => expect(listed()).toEqual(['7792', '7793', '7794', '7799']));
  expect(chosen()).toEqual(['7792', '7799']);
});

test('a list that is read anew and hasn’t changed stays under the finger', async () => {
  await findWaiting(productRows(3));
  tick(productRow(2));
  const [pressed, before] = [element('#lpRows [data-label-code="7791"]'), page.products];
  services.showWaitingLabels();
  // Even an unchanged answer replaces the `page.products` object, which shows that the reading is
  // over. The rows alone couldn't tell, being equal before and after.
  await vi.waitFor(() => expect(page.products).not.toBe(before));
  // Still the same element in the document, so a press that began on it can end on it.
  expect(pressed.isConnected).toBe(true);
});

test('a preview outlasts a look at another page', async () => {
  await findWaiting(productRows(3));
  tick(productRow(1));
  // Set after the tick, so that only the second reading is watched.
  const clearPreview = vi.spyOn(services, 'clearLabelPreview');
  await findWaiting(productRows(4));
  expect(clearPreview).not.toHaveBeenCalled();
});

test('a list of one’s own is still there after a look at another page', async () => {
  await findWaiting(productRows(3));
  const choose = () => {
    element<HTMLSelectElement>('#lpRange').value = 'today';
    element('#lpRange').dispatchEvent(new Event('change'));
  };
  const asked = () => sentTo('products').map(({ path }) => path.includes('start_at=2000'));
  choose();
  services.showWaitingLabels();
  // The one entry comes from `findWaiting`. With the range changed and nothing loaded yet, the
  // call to show what waits sends no request.
  expect(asked()).toEqual([true]);
  await press('lpLoadUpdated');
  services.showWaitingLabels();
  // Once the own list has been loaded, coming back reads it again with its own range instead of
  // the one from 2000 on.
  expect(asked()).toEqual([true, false, false]);
});

test.each([
  ['typed', () => box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))],
  ['scanned', () => document.dispatchEvent(new CustomEvent('varno:scan', { detail: '7799', cancelable: true }))],
])('what is %s while the page still loads is found as soon as it can be', async (_, begin) => {
  let load = () => {};
  // Together with a `loadLabelPage` that stays open until `load` is called, this holds the search
  // at its first step.
  page.initialised = false;
  provide({ loadLabelPage: () => new Promise((resolve) => (load = resolve)) });
  answerProducts([productRow(9)]);
  box().value = '7799';
  begin();
  expect(sentTo('products')).toEqual([]);
  // A scan looks at this flag a second time when its search starts after the wait. Were it still
  // false then, the page load would be awaited again.
  page.initialised = true;
  load();
  // `page.busy` may still be false here because the search hasn't begun, so the result is awaited
  // rather than `idle`.
  await vi.waitFor(() => expect(chosen()).toEqual(['7799']));
});

test('of two looks at what waits the later one counts, whichever answer comes first', async () => {
  await findWaiting(productRows(3));
  let answer = (_reply: unknown) => {};
  answers.set('products', () => new Promise((resolve) => (answer = resolve)));
  services.showWaitingLabels();
  await findWaiting(productRows(2));
  // The older request gets its reply last, with a third product that the newer list lacks.
  answer({ query_id: 'early', total: 3, next_cursor: null, items: productRows(3) });
  // Gives the late reply time to do harm before the list is compared.
  await nextFrame();
  expect(listed()).toEqual(['7791', '7792']);
});

test('a search that ends after its page was left opens nothing over the other one', async () => {
  answerProducts(productRows(2));
  box().value = 'producto';
  element('[data-label-search-mode="keyword"]').click();
  // The click has already begun the search, but its answer is handled only after this line, when
  // the page is hidden.
  element('#labels').hidden = true;
  await idle();
  expect(dialog().open).toBe(false);
});

test('a list that could not be read says so, and a press reads it', async () => {
  answers.set('products', new Error('网络中断'));
  services.showWaitingLabels();
  await vi.waitFor(() => expect(element('#lpRows').textContent).toContain('没有读到商品'));
  answerProducts(productRows(2));
  await press('lpAllPending');
  expect(listed()).toEqual(['7791', '7792']);
});

test('F1 looks for the barcode that was typed, but not with another key or under a dialog', async () => {
  answerProducts([productRow(9)]);
  box().value = '7799';
  const pressKey = (init: KeyboardEventInit = {}) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F1', bubbles: true, cancelable: true, ...init }));
  // Neither this press nor the one under the dialog may send a request: `followKey` passes over
  // keys with a modifier and leaves the keys to an open dialog.
  pressKey({ ctrlKey: true });
  element<HTMLDialogElement>('#lpCategoryDialog').showModal();
  pressKey();
  element<HTMLDialogElement>('#lpCategoryDialog').close();
  expect(sentTo('products')).toEqual([]);
  // `dispatchEvent` returns false when a listener has prevented the default, which here means that
  // the search took the key from the browser.
  expect(pressKey()).toBe(false);
  await idle();
  expect(chosen()).toEqual(['7799']);
});

test('scanned codes join the list wherever the cursor is, also after one that nobody knows', async () => {
  const scan = async (code: string) => {
    const target = document.activeElement ?? document.body;
    // If the box has the focus, the event meets `takeScan` there and again on the document. The
    // first call prevents the default, which is why the event must be cancelable, and so the code
    // is queued once.
    target.dispatchEvent(new CustomEvent('varno:scan', { detail: code, bubbles: true, cancelable: true }));
    await idle();
  };
  // An empty search sends no request but switches the mode to keyword. The scans that follow must
  // look for barcodes all the same.
  await search('keyword', '');
  key('lpSelectAll').focus();
  answerProducts([productRow(1)]);
  await scan('7791');
  answerProducts([]);
  await scan('7790');
  // The dialog with no results stays open. The next scan closes it first, since otherwise an open
  // dialog would keep its code out of the list.
  expect(dialog().open).toBe(true);
  answerProducts([productRow(2)]);
  await scan('7792');
  expect([chosen(), dialog().open]).toEqual([['7791', '7792'], false]);
});

test('the products of a category are found by its code', async () => {
  answers.set('categories', { categories: [{ code: '12', name: '饮料' }] });
  answerProducts(productRows(2));
  await press('lpCategoryOpen');
  element('#lpCategoryApply').click();
  // No category is chosen yet, so no request goes out, and the first one sent below is the one for
  // code 12.
  expect(element('#lpCategoryStatus').textContent).toBe('请先选择分类。');
  element<HTMLSelectElement>('#lpCategoryChoice').value = '12';
  element('#lpCategoryApply').click();
  await idle();
  const asked = new URLSearchParams(sentTo('products')[0]?.path.split('?')[1]);
  expect([asked.get('search_mode'), asked.get('query'), dialog().open]).toEqual(['category', '12', true]);
});

test('the table is as the user arranges it, for this account and database alone', async () => {
  await findWaiting([productRow(1, { stock: 7 })]);
  const heads = () => [...document.querySelectorAll<HTMLElement>('[data-label-sort]')].map(({ title }) => title);
  const save = () => element<HTMLFormElement>('#lpTableSettingsForm').requestSubmit();
  const boxes = () => document.querySelectorAll<HTMLInputElement>('[name^="column_visible_"]');
  key('lpTableSettings').click();
  for (const each of boxes()) each.checked = false;
  save();
  expect(element('#lpTableSettingsError').textContent).toBe('请至少显示一个表头。');
  for (const each of boxes()) each.checked = /visible_(name|stock)$/.test(each.name);
  // Comes back letter for letter as the title of the head, so a label is treated as text and not
  // as markup.
  element<HTMLInputElement>('[name="column_label_stock"]').value = '<b>剩余</b>';
  // Prepending an element that is already in the document moves it. Saving follows the order of
  // the rows, which puts stock before name.
  element('#lpColumnSettingsRows').prepend(element('#lpColumnSettingsRows [data-column-key="stock"]'));
  save();
  expect([element<HTMLDialogElement>('#lpTableSettingsDialog').open, heads()]).toEqual([
    false,
    ['<b>剩余</b>', '名称'],
  ]);
  // Another account has its own settings, so the retail price, hidden a moment ago, is among the
  // heads again.
  signInToLabels('8');
  page.contextKey = JSON.stringify(window.labelAccountContext?.());
  services.renderLabelProducts();
  expect(heads()).toContain('零售价');
});

test('a head puts the whole list in order, and turns it round', async () => {
  await findWaiting(productRows(250));
  const first = () => element('#lpRows [data-label-code]').dataset.labelCode;
  const sort = (column: string) => element(`[data-label-sort="${column}"]`).click();
  sort('retail_price');
  expect(first()).toBe('7791');
  sort('retail_price');
  // Product 250 lies beyond the first 200 that were read, so having it on top shows that the order
  // covers the whole list.
  expect(first()).toBe('779250');
  // For the tests after this one
  sort('source_updated_at');
  sort('source_updated_at');
});

test('a narrow window reads a page when it is turned to, once, and can choose them all', async () => {
  await screen.viewport(600, 800);
  answerProducts(productRows(120));
  await press('lpAllPending');
  const label = () => element('#lpPageLabel').textContent;
  // Goes to pages 2, 3, 2 and 3. With 50 to a page, 120 products take three requests, and turning
  // back or forward to a page already read adds none.
  for (const id of ['lpNextPage', 'lpNextPage', 'lpPreviousPage', 'lpNextPage']) await press(id);
  expect([sentTo('products').length, label()]).toEqual([3, '共 120 件 · 第 3 / 3 页']);
  key('lpSelectAll').click();
  expect(selectedCount()).toBe(120);
  answers.set('selection', { items: [] });
  await resolveSelectedLabelItems();
  // A narrow window sends the wish for all instead of the barcodes and leaves the server to work
  // out which they are.
  expect(sentTo('selection')[0]?.body).toMatchObject({ selected: [], select_all: true });
  tick(productRow(101));
  await screen.viewport(1280, 800);
  // Widening reads the whole list, and the choice of all but 779101 carries over to it: 119 of
  // 120.
  await vi.waitFor(() => expect([listed().length, chosen().length]).toEqual([120, 119]));
});
