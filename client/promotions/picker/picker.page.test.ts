/*
 * Tests the product picker in a browser page, from typing, scanning or looking up a code to the
 * product being taken into the activity. The activity is a plain list of barcodes that the picker
 * reads through a function and that grows when a product is accepted, so the tests can follow both
 * sides. Products come from the shared promotion lists, while server and camera are mocks whose
 * answers each test gives itself. Shop, list and products are set anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import type { ScanOptions } from '../../inquiry/services';
import { element, pretendHost } from '../../ui/page-under-test';
import { type PromotionCatalogProduct, promotionLists } from '../lists';
import { createProductPicker, refreshProductPickers } from './picker';

/**
 * The price equals the barcode as a number, so the expected order by price can be read from the
 * barcodes: 77 comes before 779.
 */
const product = (barcode: string, product_name: string): PromotionCatalogProduct => ({
  barcode,
  product_name,
  internal_code: `i${barcode}`,
  supplier_codes: [],
  retail_price: Number(barcode),
});

let inActivity: string[];
let shop = 'a';
const api = vi.fn<(path: string, options?: ApiOptions) => Promise<unknown>>();
const choose = vi.fn<(product: PromotionCatalogProduct) => boolean>();
const openBarcodeScanner = vi.fn(async (_target?: string, _options?: ScanOptions) => true);
const stopBarcodeScanner = vi.fn();

beforeEach(async () => {
  await page.viewport(1280, 800);
  vi.clearAllMocks();
  inActivity = ['900'];
  shop = 'a';
  promotionLists.products = [
    product('900', '马黛茶'),
    product('77', 'Café'),
    product('779', 'Café molido'),
    product('5', 'Té'),
  ];
  window.VarnoPromotionCatalog = undefined;
  // Here push returns the new length, which is above 0, so a product is accepted unless a test
  // says otherwise.
  choose.mockImplementation(({ barcode }) => inActivity.push(barcode) > 0);
  provide({
    api: (path, options) => api(path, options) as never,
    posProductMetadataCacheKey: () => shop,
    openBarcodeScanner,
    stopBarcodeScanner,
  });
  document.body.innerHTML =
    '<dialog><form><div id="body"><fieldset id="days"></fieldset><input id="amount" inputmode="decimal"></div></form></dialog>';
  element<HTMLDialogElement>('dialog').showModal();
});

// One test replaces the clock; the others need the real one for polling.
afterEach(() => vi.useRealTimers());

function open() {
  // The list is passed as a function, so a test may replace the whole array and the picker still
  // sees the new one.
  const picker = createProductPicker(element('dialog'), element('#body'), element('#days'), () => inActivity, choose);
  picker.open();
  return picker;
}
const field = (): HTMLInputElement => element('.preview-picker-bar input');
const results = (): HTMLElement => element('.preview-picker-results');
const found = (): string[] =>
  [...results().querySelectorAll('tbody tr')].map((row) => (row as HTMLElement).dataset.barcode ?? '');
const status = (): string => element('.preview-picker-status').textContent;
async function search(mode: string, text: string): Promise<void> {
  element(`[data-search-mode=${mode}]`).click();
  await userEvent.fill(field(), text);
}

test('a barcode is taken as soon as it is whole, and the next one can follow at once', async () => {
  open();
  await userEvent.keyboard('5');
  // The 5 was taken without Enter. It is left selected in the field, so the 77 typed next replaces
  // it and doesn't make 577.
  expect([inActivity, field().selectionEnd]).toEqual([['900', '5'], 1]);
  await userEvent.keyboard('77');
  // 77 is a whole barcode but also the beginning of 779. It is shown and not yet taken, so the
  // count stays at 1 until Enter.
  expect([choose.mock.calls.length, results().hidden]).toEqual([1, false]);
  await userEvent.keyboard('{Enter}');
  expect([inActivity, found()]).toEqual([['900', '5', '77'], ['77']]);
  // 90 is only the beginning of 900. Nothing is shown while typing, and Enter then says that no
  // such product exists.
  await userEvent.keyboard('90');
  expect(results().hidden).toBe(true);
  await userEvent.keyboard('{Enter}');
  expect(results().textContent).toBe('没有找到商品');
});

test('what was taken in last comes first, and a refused product changes nothing', async () => {
  const picker = open();
  await search('product_name', 'cafe');
  // The text "cafe" finds "Café" and "Café molido": neither capitals nor accents matter.
  expect(found()).toEqual(['77', '779']);
  await userEvent.click(element('[data-barcode="779"] button'));
  expect([found(), document.activeElement]).toEqual([['779', '77'], field()]);
  expect(element<HTMLButtonElement>('[data-barcode="779"] button').disabled).toBe(true);
  // The activity refuses 77 this once, so neither the order of the rows nor the list of barcodes
  // may change.
  choose.mockReturnValueOnce(false);
  element('[data-barcode="77"]').click();
  expect([found(), inActivity]).toEqual([
    ['779', '77'],
    ['900', '779'],
  ]);
  element('[data-sort-key=price]').click();
  // Sorting by price takes precedence over what was taken in last, and the cursor stays on the
  // sort key.
  expect([found(), document.activeElement]).toEqual([['77', '779'], element('[data-sort-key=price]')]);
  inActivity = [];
  // Calling the picker itself draws it again. With an empty activity no row may remain marked as
  // chosen.
  picker();
  expect(results().querySelector('.chosen')).toBeNull();
});

test('of a long list the first hundred are shown, with how many there are', async () => {
  promotionLists.products = Array.from({ length: 150 }, (_, index) => product(String(index), 'Té'));
  open();
  await search('product_name', 'te');
  expect([found().length, results().querySelector('p')?.textContent]).toEqual([100, expect.stringContaining('150')]);
});

test('“not found” is said only once the shop’s products have been read', async () => {
  // Holds the resolver of the pending read, so the test decides when the products arrive. Until
  // then an empty list means "still reading".
  let answer = (_products: PromotionCatalogProduct[]): void => {};
  window.VarnoPromotionCatalog = () => new Promise((resolve) => (answer = resolve));
  promotionLists.products = [];
  open();
  await search('product_name', 'cafe');
  expect(results().textContent).toBe('正在读取商品…');
  promotionLists.products = [product('77', 'Café')];
  answer(promotionLists.products);
  await expect.poll(found).toEqual(['77']);
  // Now that the read has ended, the same empty list means that nothing was found.
  promotionLists.products = [];
  refreshProductPickers(document);
  expect(results().textContent).toBe('没有找到商品');
});

test('suppliers’ numbers are read when they are first asked for, and again after a failure', async () => {
  open();
  api.mockRejectedValueOnce(new Error('供方资料没有回应'));
  await search('supplier_code', 'ab1');
  await expect.poll(() => results().textContent).toBe('供方资料没有回应');
  api.mockResolvedValueOnce({ relations: [{ barcode: '5', supplier_name: 'Vital', item_code: ' AB1 ' }] });
  // Leaving the mode and coming back asks again after the failure. The number also matches in
  // spite of its capitals and the spaces around it.
  await userEvent.keyboard('{F1}{F3}');
  await expect.poll(found).toEqual(['5']);
  await userEvent.keyboard('{F1}{F3}');
  // One failed read and one good one: the second return to the mode uses what is already known.
  expect(api).toHaveBeenCalledTimes(2);
});

test('suppliers’ numbers find products that come later than they', async () => {
  const products = promotionLists.products;
  promotionLists.products = [];
  api.mockResolvedValueOnce({ relations: [{ barcode: '5', supplier_name: 'Vital', item_code: 'AB1' }] });
  open();
  await search('supplier_code', 'ab1');
  await expect.poll(() => results().textContent).toBe('没有找到商品');
  promotionLists.products = products;
  // The supplier's number was kept although no product matched it at first, so the refreshed list
  // finds product 5 at once.
  refreshProductPickers(document);
  expect(found()).toEqual(['5']);
});

test('linked prices are asked for once the user has stopped typing, and only the last answer counts', async () => {
  await page.viewport(390, 844);
  open();
  // One resolver for each request, in the order of asking, so that the answers can be given when
  // the test wants.
  const answers: ((reply: unknown) => void)[] = [];
  api.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  // The user stops typing when this clock goes on, however long a key takes here.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await search('linked_price', 'K');
  await userEvent.type(field(), '7');
  // Two keys have been typed, but the clock stands still, so no request has gone out yet.
  expect([results().textContent, answers.length]).toEqual(['正在查询价格联动…', 0]);
  vi.runAllTimers();
  expect(api.mock.calls.map(([path]) => path)).toEqual(['/api/pos-products/similar-products?code=K7']);
  await userEvent.type(field(), '8{Enter}');
  vi.runAllTimers();
  expect(answers.length).toBe(2);
  // This answers K7, which K78 has replaced by now. It is dropped, and product 5 doesn't appear
  // among the results.
  answers[0]?.({ items: [{ barcode: '5' }] });
  answers[1]?.({ items: [{ barcode: '77' }, { barcode: '900' }] });
  await expect.poll(found).toEqual(['900', '77']);
});

test('the camera takes one product into the activity, but not of another shop', async () => {
  await page.viewport(390, 844);
  open();
  const read = async (code: string) => {
    element('.preview-picker-scan').click();
    await expect.poll(() => openBarcodeScanner.mock.lastCall).toBeDefined();
    const options = openBarcodeScanner.mock.lastCall?.[1];
    // The first code is no barcode and is passed over; the second is taken without its spaces.
    options?.onCodes?.(['https://x', code], { isCurrent: () => true } as never);
    return options;
  };
  field().blur();
  const options = await read(' 5 ');
  expect([inActivity, field().value, status()]).toEqual([['900', '5'], '5', '']);
  // The cursor was taken out of the field before the scan, and a scan must not put it back.
  expect(document.activeElement).not.toBe(field());
  // The event is sent by hand: the scanner stops as if the editor had closed, while the dialog
  // stays open for the next scans.
  element('dialog').dispatchEvent(new Event('close'));
  expect(stopBarcodeScanner).toHaveBeenCalledOnce();
  // The scan button is disabled until the scanner reports its closing, so the next press needs
  // this call first.
  options?.onClose?.();
  await read('900').then((next) => next?.onClose?.());
  // 900 is in the activity from the start. It is reported without asking to take it, so the count
  // is still 1, from product 5.
  expect([status(), choose.mock.calls.length]).toEqual(['这件商品已经在活动里', 1]);
  await read('123').then((next) => next?.onClose?.());
  expect(status()).toBe('没有找到该商品，请核对条码。');
  element('.preview-picker-scan').click();
  // The shop changes between the opening of the scanner and the arrival of the code. The code 77
  // belongs to a product in the list and is refused all the same.
  shop = 'b';
  openBarcodeScanner.mock.lastCall?.[1]?.onCodes?.(['77'], { isCurrent: () => true } as never);
  expect([status(), inActivity]).toEqual([expect.stringContaining('门店已切换'), ['900', '5']]);
});

test('a scanner that types into an amount still finds the product', () => {
  const picker = open();
  const scan = () => {
    const event = new CustomEvent('varno:scan', { bubbles: true, cancelable: true, detail: '779' });
    // dispatchEvent answers false for a cancelled event, so true here means that the picker has
    // taken the scan for itself.
    return !element('#amount').dispatchEvent(event);
  };
  expect([scan(), inActivity]).toEqual([true, ['900', '779']]);
  picker.close();
  // A closed picker leaves the scan to others, and the cursor is back on the key that opens it.
  expect([scan(), document.activeElement]).toEqual([false, picker.trigger]);
});

test('a phone’s keyboard that covers the results is put away by a key beside the field', async () => {
  pretendHost('VarnoAndroid/1.0.0');
  open();
  // The panel asks for the host while it is built, so the pretence can end before the key is used.
  pretendHost();
  const key = page.getByRole('button', { name: '收起键盘' });
  await userEvent.click(field());
  await userEvent.click(key);
  expect(field().matches(':focus')).toBe(false);
});
