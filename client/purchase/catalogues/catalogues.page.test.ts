/*
 * Runs the price list panel together with the binding picker and list on their real markup, with a
 * made-up API behind the services. Requests are answered from `answers`, by path, and those with a
 * method are noted in `sent`. The page is started once and its state is shared, so `beforeEach`
 * resets the selection, the shop and the answers and loads the lists anew. Many tests hold an
 * answer back with `late` to see what an overtaken request does.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PdfCatalog } from '../../../contract/price-lists';
import { purchasePaths } from '../../../contract/purchase';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, services } from '../../core/services';
import { beginState, state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import listMarkup from '../bindings/list.html?raw';
import pickerMarkup from '../bindings/picker.html?raw';
import { startBindings } from '../bindings/start';
import { purchaseState } from '../state';
import markup from './panel.html?raw';
import { startCatalogues } from './start';

/**
 * `more` is spread last, so a test can override any field.
 */
const list = (id: string, more: Partial<PdfCatalog> = {}): PdfCatalog => ({
  ...{ id, name: `L${id}`, region: 'BS AS', template: 'luvik-v1', status: 'ready', pages_read: 2, page_count: 2 },
  ...{ item_count: 60, matched_count: 1, unbound_count: 59, unread_count: 0, unread_lines: [], error: null },
  ...{ valid_from: null, valid_to: null, tax_mode: 'unknown', tax_rate: 0.21, is_offered: false, ...more },
});
/**
 * The code is the index within one answer, so `data-bind-item="3"` means the fourth row. The
 * search name and specification together give the query, such as "UNO SUAVE".
 */
const items = (count: number, name: string) =>
  Array.from({ length: count }, (_, index) => ({
    ...{ page: 1, code: `${index}`, name: `${name}-${index}`, detail: '', status: '未绑定', search_name: `${name}` },
    ...{ search_specification: 'SUAVE', units_per_box: 6, box_count: 1, price: 10, original_price: null },
  }));
const products = ['779', '780'].map((barcode) => ({
  ...{ barcode, name: `P${barcode}`, specification: '1', unit: 'kg', retail_price: 9, match_score: 0.9 },
}));

let answers: Record<string, (options: ApiOptions, query: URLSearchParams) => unknown>;
/**
 * Read when the identity is asked for, so a test can change the shop in the middle of a request.
 */
let shop: string;
const sent = vi.fn<(request: string, body: unknown) => void>();
const notice = vi.fn();

async function api(address: string, options: ApiOptions = {}): Promise<unknown> {
  const [path = '', query] = address.split('?');
  if (options.method) sent(`${options.method} ${path}`, received(options.json));
  // Looked up at the moment of the call: replacing an entry later doesn't touch a request already
  // on its way. A path without an entry gets an empty list.
  const answer = answers[path.replace('/api/', '')];
  return answer ? answer(options, new URLSearchParams(query)) : [];
}

/** Answers when it is told to. */
function late(): { ask: () => Promise<unknown>; answer: (value: unknown) => void } {
  let answer = (_: unknown): void => {};
  // The executor runs at once, so `answer` is already the promise's own `resolve` when it is
  // returned.
  const promise = new Promise((resolve) => (answer = resolve));
  return { ask: () => promise, answer };
}

const text = (selector: string): string => element(selector).textContent ?? '';
const input = (selector: string): HTMLInputElement => element(selector);
const press = (selector: string): void => element(selector).click();
/**
 * A timer's turn comes after the promise callbacks that are waiting, so a late answer has been
 * dealt with by then.
 */
const settled = (): Promise<unknown> => new Promise((resolve) => setTimeout(resolve));
function choose(selector: string, value: string): void {
  const select = element<HTMLSelectElement>(selector);
  select.value = value;
  // Setting a value from a script fires no event, so the change has to be announced.
  select.dispatchEvent(new Event('change'));
}

beforeAll(() => {
  // The markup comes first, because the start functions look up their elements by id.
  document.body.innerHTML = markup + pickerMarkup + listMarkup;
  provide({
    ...{ api: api as never, notice, currentScopedIdentity: () => ({ resource_id: shop }) as never },
    ...{ loadDashboard: async () => {}, loadResultRuns: async () => {}, loadResults: async () => true },
  });
  beginState(purchaseState);
  startBindings();
  startCatalogues();
});

beforeEach(async () => {
  Object.assign(state, { selectedPdf: null, pdfItemsOffset: 0 });
  shop = '7';
  // List 1 has 45 articles: offsets 0 and 20 give 21 rows, offset 40 the last 5. List 2 has 15.
  answers = {
    'pdf-catalogs': () => [list('1'), list('2')],
    'pdf-catalogs/1': () => list('1'),
    'pdf-catalogs/2': () => list('2', { tax_mode: 'excluded', tax_rate: 0.105 }),
    'pdf-catalogs/1/items': (_, query) => items(Math.min(21, 45 - Number(query.get('offset'))), 'UNO'),
    'pdf-catalogs/2/items': (_, query) => items(Math.max(0, 15 - Number(query.get('offset'))), 'DOS'),
    'sku-bindings/products': () => products,
  };
  await services.loadPdfCatalogs();
  // Forgets what the loading above caused, so the tests count their own calls alone.
  for (const told of [sent, notice]) told.mockClear();
});

test('what is answered for another list is not shown, nor are its taxes', async () => {
  const slow = late();
  answers['pdf-catalogs/1'] = slow.ask;
  choose('#pdfCatalogSelect', '1');
  choose('#pdfCatalogSelect', '2');
  await vi.waitFor(() => expect(text('#pdfItemsBody')).toContain('DOS-14'));
  // The answer for list 1 arrives when list 2 is already shown, and brings another tax mode that
  // would be noticed.
  slow.answer(list('1', { tax_mode: 'included' }));
  await settled();
  expect([text('#pdfItemsBody'), element<HTMLSelectElement>('#pdfTaxMode').value]).toEqual([
    expect.not.stringContaining('UNO'),
    'excluded',
  ]);
  // The fraction 0.105 is shown as a percentage with two decimals.
  expect(input('#pdfTaxRate').value).toBe('10.50');
});

test('another list begins with its first page, however it was chosen', async () => {
  press('#pdfItemsNext');
  await vi.waitFor(() => expect(text('#pdfItemsPage')).toContain('第 2 页'));
  press('#pdfItemsNext');
  await vi.waitFor(() => expect(text('#pdfItemsPage')).toContain('第 3 页'));
  expect(element<HTMLButtonElement>('#pdfItemsNext').disabled).toBe(true);
  // List 1 is gone from the answer, so the selection moves to list 2 without the user. Its 15
  // articles would show nothing at the offset of a third page.
  answers['pdf-catalogs'] = () => [list('2')];
  await services.loadPdfCatalogs();
  expect([text('#pdfItemsPage'), text('#pdfItemsBody')]).toEqual([
    expect.stringContaining('第 1 页'),
    expect.stringContaining('DOS-0'),
  ]);
});

test('taxes that were chosen and not confirmed outlast a new reading, and are sent as a fraction', async () => {
  // The list's own tax mode is `unknown`, which can't be confirmed.
  press('#pdfSavePricing');
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('请先选择目录价是否含税', true));
  choose('#pdfTaxMode', 'excluded');
  input('#pdfTaxRate').value = '10.5';
  // The answer still says `unknown` and 0.21; what was chosen must survive it. 10.5 percent is
  // then sent as 0.105.
  await services.loadSelectedPdf();
  press('#pdfSavePricing');
  const path = 'PUT /api/pdf-catalogs/1/pricing';
  await vi.waitFor(() => expect(sent.mock.lastCall).toEqual([path, { tax_mode: 'excluded', tax_rate: 0.105 }]));
});

test('products found for one article are not offered for the next', async () => {
  const slow = late();
  answers['sku-bindings/products'] = slow.ask;
  press('[data-bind-item="3"]');
  // This answer gives the query back as the product's name, so the text shows which search is on
  // the screen.
  answers['sku-bindings/products'] = (_, query) => [{ ...products[0], name: query.get('q') }];
  press('[data-bind-item="4"]');
  await vi.waitFor(() => expect(text('#bindingProductResults')).toContain('UNO SUAVE'));
  slow.answer(products);
  await settled();
  expect([input('#bindingTargetSku').value, text('#bindingProductResults')]).toEqual([
    '4',
    expect.not.stringContaining('P780'),
  ]);
});

test.each([
  [true, '779'],
  [false, null],
])('the chosen products are bound, the first as the primary one: %s', async (isFirst, primary_barcode) => {
  answers['sku-bindings'] = ({ method }) => (method ? { bound_count: 2 } : []);
  press('[data-bind-item="5"]');
  // The focus reaches the first checkbox after the results are drawn, so the boxes can be clicked
  // from here on.
  await vi.waitFor(() => expect(document.activeElement?.matches('#bindingProductResults input')).toBe(true));
  const boxes = document.querySelectorAll<HTMLInputElement>('#bindingProductResults input');
  // Ticked from the bottom up, to show that the order sent, and with it the primary barcode,
  // follows the list and not the clicks.
  for (const box of [...boxes].reverse()) box.click();
  input('#bindingFirstPrimary').checked = isFirst;
  press('#bindingBulkAddButton');
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('已绑定 2 个 EAN'));
  const body = { supplier_key: '5', barcodes: ['779', '780'], primary_barcode };
  expect(sent.mock.calls).toEqual([[`POST ${purchasePaths.skuBindings}`, body]]);
  expect([input('#skuBindingSearch').value, text('#bindingSelectedCount')]).toEqual(['5', '已选择 0 个 EAN']);
  // The article that follows stands ready.
  expect(document.activeElement).toBe(document.querySelectorAll('[data-bind-item]')[5]);
  // The notice is given before `saveSkuBinding` has finished; once it has, the emptied picker
  // leaves the button disabled.
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#bindingBulkAddButton').disabled).toBe(true));
});

test('a page that learns its shop while it reads shows the lists of that one', async () => {
  shop = '';
  answers['pdf-catalogs/1'] = () => {
    // Once the shop is known, list 1 must not be asked for again: the lists themselves have to be
    // read anew, which leads to list 2.
    if (shop) throw new Error('It is another shop’s.');
    shop = '8';
    answers['pdf-catalogs'] = () => [list('2')];
    return list('1');
  };
  await services.loadPdfCatalogs();
  expect([input('#pdfCatalogSelect').value, text('#pdfItemsBody')]).toEqual(['2', expect.stringContaining('DOS-0')]);
});

test('the taxes of one list can’t be confirmed for the next, whose own are still on their way', async () => {
  const slow = late();
  answers['pdf-catalogs/2'] = slow.ask;
  choose('#pdfCatalogSelect', '2');
  press('#pdfSavePricing');
  // Checked without waiting, while list 2 is unanswered: the old rows are gone at once and nothing
  // was sent.
  expect([sent.mock.calls.length, text('#pdfItemsBody'), text('#pdfCatalogStatus')]).toEqual([
    0,
    '',
    '正在读取价格表…',
  ]);
  slow.answer(list('2', { tax_mode: 'included' }));
  await vi.waitFor(() => expect(element<HTMLSelectElement>('#pdfTaxMode').disabled).toBe(false));
  expect(element<HTMLSelectElement>('#pdfTaxMode').value).toBe('included');
});

test('the articles of a PDF come by themselves, also when the line was gone for a moment', async () => {
  // Fakes just these two timers, so promises go on working as usual while the waiting between
  // readings is skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  answers['pdf-catalogs/1'] = () => list('1', { status: 'parsing' });
  await services.loadSelectedPdf();
  answers['pdf-catalogs/1'] = () => {
    // The first reading after this fails and puts a good answer in place for the one that follows.
    answers['pdf-catalogs/1'] = () => list('1');
    throw new Error('没有网络');
  };
  // The failed reading and the next must both begin within these 4000 ms, since a timer still
  // waiting in the faked clock won't run once the real ones are back.
  await vi.advanceTimersByTimeAsync(4000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(text('#pdfItemsBody')).toContain('UNO-0'));
});
