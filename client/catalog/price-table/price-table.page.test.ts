/*
 * Runs the import panel in a real page against a shop made of canned answers. `answers` maps a
 * path to its reply, `sent` records the requests, and `scope` and `way` make up the key that tells
 * one shop and connection from another. The page is built once and shared, so before each test a
 * new scope is activated and a small list is read. `readList` and `previewList` do what a user
 * does: choose a file, name the columns, ask for the preview and tick the confirmation. The tests
 * then look at the status, the controls and the request bodies.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { catalogPaths } from '../../../contract/catalog';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import '../../ui/look/components.css';
import './panel.css';
import markup from './panel.html?raw';
import { start } from './start';

const barcode = '7790000000011';
/**
 * The old price is 1000, so the new 1250.5 of `item` is an ordinary change, while 1 or 1.25 counts
 * as a jump.
 */
const product = { barcode, name: 'Yerba 1 kg', retail_price: 1000 };
const item = {
  barcode,
  name: 'Yerba 1 kg',
  original: product,
  changes: { retail_price: 1250.5 },
  errors: [],
  warnings: [],
};
const preview = {
  preview_id: 'p1',
  items: [item],
  save_available: true,
  total_count: 1,
  modified_count: 1,
  error_count: 0,
};
const saved = { items: [product], saved_count: 1, replayed: false };
const metadata = {
  categories: [{ code: '01', name: '食品' }],
  units: [{ code: 'kg', name: '公斤' }],
  category_snapshot: 'a',
};

/**
 * Looked up at the time of the request, so a test can change a reply halfway through.
 */
const answers: Record<string, (options: { json?: object }) => unknown> = {};
const sent: [path: string, body: unknown][] = [];
/**
 * Stands for all three dialog functions below, so a check for exactly one call also says that no
 * other dialog was opened or closed.
 */
const alert = vi.fn();
const applied = vi.fn();
/** The database, and the way there. */
let [scope, way] = ['shop 0', 'lan'];
/**
 * The panel reads this variable when it asks for access, so the last test can put a pending
 * promise in its place.
 */
let connection = Promise.resolve();

const input = (selector: string): HTMLInputElement => element(selector);
const status = (): string => element('#ptiStatus').textContent ?? '';
/**
 * Status 0 stands for a connection that broke without an answer, 409 for an answer that refuses.
 * The panel treats them differently: the first save stays open, the second is over.
 */
const refusal = (code: number, message: string): Error => Object.assign(new Error(message), { status: code });
/** Whether the browser asks before it leaves the page. */
const isHeldBack = (): boolean => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
/**
 * The bodies sent to one path, in the order of sending.
 */
const bodies = (path: string): unknown[] => sent.filter(([asked]) => asked === path).map(([, body]) => body);

function change(selector: string, value: string): void {
  const control = element<HTMLInputElement | HTMLSelectElement>(selector);
  control.value = value;
  // A value set by script fires nothing. Both events go out because the table stores typed cells
  // on `input` and choices on `change`.
  for (const type of ['input', 'change']) control.dispatchEvent(new Event(type, { bubbles: true }));
}

/**
 * The rows are given as the server would have read them; the content of the uploaded file plays no
 * part.
 */
async function readList(rows: string[][]): Promise<void> {
  answers[catalogPaths.readPriceTable] = () => ({
    ...{
      sheets: ['Lista'],
      sheet: 0,
      rows,
      row_count: rows.length,
      warnings: [],
      numeric_cells: [],
      file_name: 'lista.csv',
    },
  });
  // A `FileList` can't be constructed directly; a `DataTransfer` yields one that the input
  // accepts.
  const files = new DataTransfer();
  files.items.add(new File(['…'], 'lista.csv'));
  input('#ptiFile').files = files.files;
  input('#ptiFile').dispatchEvent(new Event('change'));
  element('#ptiRead').click();
  await vi.waitFor(() => expect(status()).toContain('已读取'));
}

async function previewList(): Promise<void> {
  // Columns count from 0. A choice draws the table again, so `change` looks its control up anew at
  // each call.
  change('[data-pti-column="0"]', 'barcode');
  change('[data-pti-column="1"]', 'retail_price');
  element('#ptiPreview').click();
  await vi.waitFor(() => expect(element('#ptiResults').hidden).toBe(false));
  // Must come after the results are shown, since `showPreview` unticks the boxes. With this tick,
  // a save that stays disabled has another reason.
  input('#ptiConfirm').click();
}

beforeAll(() => {
  document.body.innerHTML = `<section id="priceTableImport">${markup}</section>`;
  const resource = { id: '7', is_owner: true };
  const members: object = {
    // A path without an entry in `answers` gives undefined, not an error.
    api: async (path: string, options: { json?: object }) => {
      sent.push([path, received(options.json)]);
      return answers[path]?.(options);
    },
    // The first part names the shop, the second the way to it: `shop 0+|lan||ana`. Tests change
    // one part at a time.
    posProductMetadataCacheKey: () => `${scope}|${way}||ana`,
    loadPosProductMetadata: async () => metadata,
    databaseBackupReadOnly: () => false,
    requireOnlinePriceChange: () => true,
    canUseSelectedDatabaseWrite: () => true,
    inquiryStoreDatabaseResource: () => resource,
    applyProductsToInquiry: applied,
  };
  provide({
    ...members,
    canUseSelectedDatabaseRead: () => false,
    ensureInquiryDatabaseAccess: () => connection,
  });
  window.LumatraDialog = { alert, confirm: alert, close: alert };
  start();
});

beforeEach(async () => {
  // Grows by a plus sign per test, so no test shares its shop with the one before, and `activate`
  // sees a change of shop.
  scope = `${scope}+`;
  window.LumatraPriceTableImport?.activate();
  answers[catalogPaths.batchPreview] = () => preview;
  answers[catalogPaths.batchSave] = () => saved;
  await readList([
    ['Código', 'Precio'],
    [barcode, '1.250,50'],
  ]);
  // Emptied after the list is read, so that index 0 of `bodies` is the test's own first request.
  // The mocks are cleared here too, since activating may have called them.
  sent.length = 0;
  alert.mockClear();
  applied.mockClear();
});

test('a save without an answer holds the page until the same save is answered, on whichever way', async () => {
  await previewList();
  answers[catalogPaths.batchSave] = () => Promise.reject(refusal(0, '连接中断'));
  element('#ptiSave').click();
  await vi.waitFor(() => expect(status()).toContain('不会重复修改'));
  const free = [...element('#priceTableImport').querySelectorAll<HTMLButtonElement>('button, input, select')];
  // Ids of what is still enabled, in document order: the save can be repeated, but no other file,
  // column or preview can be chosen meanwhile.
  expect(free.filter(({ disabled }) => !disabled).map(({ id }) => id)).toEqual([
    ...['ptiConfirm', 'ptiBelow', 'ptiNegative', 'ptiSave'],
  ]);
  expect(isHeldBack()).toBe(true);

  // Another way to the same shop: the scope part of the key stays, so the open save must survive
  // the activation.
  way = 'remote';
  window.LumatraPriceTableImport?.activate();

  answers[catalogPaths.batchSave] = () => ({ ...saved, replayed: true });
  element('#ptiSave').click();
  await vi.waitFor(() => expect(status()).toContain('没有重复修改'));
  const [first, second] = bodies(catalogPaths.batchSave);
  // Equal bodies carry the same `preview_id`, so the shop can tell a repeated save from a new one.
  expect(second).toEqual(first);
  // Two requests were sent, yet the products reach the inquiry page once.
  expect(applied).toHaveBeenCalledExactlyOnceWith(saved.items);
  // With the answer the page is free again: clearing is enabled, the results are gone and leaving
  // isn't held back.
  expect([input('#ptiClear').disabled, element('#ptiResults').hidden, isHeldBack()]).toEqual([false, true, false]);
});

test('a refused save is over: the list stays, and is looked at again', async () => {
  await previewList();
  answers[catalogPaths.batchSave] = () => Promise.reject(refusal(409, '商品已被修改。'));
  element('#ptiSave').click();
  await vi.waitFor(() => expect(status()).toBe('没有保存：商品已被修改。请重新核对改动。'));
  // The old preview is gone, but a new one can be asked for at once, without reading the file
  // again.
  expect([element('#ptiResults').hidden, input('#ptiPreview').disabled]).toEqual([true, false]);
});

test('when the shop changes, an unanswered save is not forgotten without a word', async () => {
  await previewList();
  answers[catalogPaths.batchSave] = () => Promise.reject(refusal(0, '连接中断'));
  element('#ptiSave').click();
  await vi.waitFor(() => expect(status()).toContain('不会重复修改'));
  // Here the shop itself changes, unlike the change of way in the first test; the open save can't
  // be finished from this shop, so a dialog tells of it.
  scope = `${scope}+`;
  window.LumatraPriceTableImport?.activate();
  expect(status()).toBe('门店、账号或权限已切换，请重新预览');
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title: '上次导入的结果没有确认' }));
  expect(input('#ptiPreview').disabled).toBe(false);
});

test('a preview for another shop is never shown', async () => {
  let answer = (_: unknown): void => {};
  // Keeps the request pending until the test calls `answer`.
  answers[catalogPaths.batchPreview] = () => new Promise((resolve) => (answer = resolve));
  change('[data-pti-column="0"]', 'barcode');
  change('[data-pti-column="1"]', 'retail_price');
  element('#ptiPreview').click();
  // Before the request arrives, `answer` is still the empty function, and calling it would settle
  // nothing.
  await vi.waitFor(() => expect(bodies(catalogPaths.batchPreview)).toHaveLength(1));
  scope = `${scope}+`;
  // The answer belongs to the shop of the request, but the scope has moved on, so `isCurrent()`
  // must say no.
  answer(preview);
  await vi.waitFor(() => expect(status()).toBe('门店、账号或权限已切换，请重新预览'));
  expect([element('#ptiResults').hidden, input('#ptiPreview').disabled]).toEqual([true, false]);
});

test('the prices alone tell how a file writes its numbers, each file anew, until the user says it', async () => {
  const format = (): string => element<HTMLSelectElement>('#ptiFormat').value;
  // The sizes are bait: 1.5 and 2.25 look like decimals with a point and would speak for `en` if
  // they counted.
  const [head, sizes] = [
    ['Código', 'Tamaño', 'Precio'],
    ['1.5', '2.25', '0.5'],
  ];
  // The index after the barcode keeps the rows from being duplicates.
  const listOf = (prices: string[]): string[][] => [
    head,
    ...prices.map((price, index) => [`${barcode}${index}`, sizes[index] ?? '', price]),
  ];
  await readList(listOf(['1250.50', '990.00']));
  change('[data-pti-column="2"]', 'retail_price');
  // In 1250.50 the point has two digits after it, so it marks decimals.
  expect(format()).toBe('en');

  // In 1.460 and 12.300 the point parts thousands. The result must be `ar` before a column is
  // named, and stay so once the sizes are named as a specification.
  await readList(listOf(['1.460', '12.300', '980']));
  const seen = [format()];
  change('[data-pti-column="1"]', 'specification');
  change('[data-pti-column="2"]', 'cost_price');
  seen.push(format());
  expect(seen).toEqual(['ar', 'ar']);

  change('#ptiFormat', 'en');
  // Naming a column calls `chooseFormat` again, which must not undo what the user just said.
  change('[data-pti-column="2"]', 'retail_price');
  expect(format()).toBe('en');
  // A new file resets `isFormatChosen`, so the prices decide again.
  await readList(listOf(['1.460']));
  expect(format()).toBe('ar');
});

test('a price that changes a thousandfold is asked about', async () => {
  // From 1000 to 1.25 is a factor of 800, enough to count as a jump.
  answers[catalogPaths.batchPreview] = () => ({ ...preview, items: [{ ...item, changes: { retail_price: 1.25 } }] });
  await previewList();
  // The server allows the save and the confirmation is ticked; the jump alone holds it back until
  // its own box is ticked.
  expect([status(), input('#ptiSave').disabled]).toEqual([expect.stringContaining('数字写法'), true]);
  input('#ptiJump').click();
  expect(input('#ptiSave').disabled).toBe(false);
});

test('the other prices are imported without those that change a thousandfold', async () => {
  await readList([
    ['Código', 'Precio'],
    [barcode, '1,00'],
    ['7790000000028', '1.250,50'],
  ]);
  // The shop's barcode differs from the listed one on purpose: the row to leave out can be found
  // through `listed_barcode` alone.
  const jump = { ...item, barcode: '0790', listed_barcode: barcode, changes: { retail_price: 1 } };
  answers[catalogPaths.batchPreview] = () => ({ ...preview, items: [jump, item] });
  await previewList();
  answers[catalogPaths.batchPreview] = () => preview;
  element('#ptiSkipJumps').click();
  await vi.waitFor(() => expect(element('#ptiItems').textContent).toContain('价格和现在相差几百倍，没有导入'));
  const [, last] = bodies(catalogPaths.batchPreview);
  // The second request has the other row alone; the jump is listed among the rows left out, with
  // its reason.
  expect(last).toMatchObject({ barcodes: ['7790000000028'] });
  expect(element('#ptiSkipJumps').hidden).toBe(true);
});

test('first prices that may be read in two ways are asked about, until the user has said how the list is written', async () => {
  // An old price of 0 counts as no old price, so nothing in the shop shows which reading is meant.
  const first = { ...item, original: { ...product, retail_price: 0 }, changes: { retail_price: 152375 } };
  answers[catalogPaths.batchPreview] = () => ({ ...preview, items: [first] });
  await readList([
    ['Código', 'Precio'],
    [barcode, '152,375'],
  ]);
  await previewList();
  // Read as `en`, the comma parts thousands: 152375. Read as `ar`, it marks decimals: 152.375,
  // shown with two places as 152,38.
  expect([element('#ptiReadingText').textContent, input('#ptiSave').disabled]).toEqual([
    '“152,375”是 152.375,00，不是 152,38',
    true,
  ]);
  input('#ptiReading').click();
  expect(input('#ptiSave').disabled).toBe(false);

  // Once the user has chosen a format, `openReading` gives undefined and no extra tick is needed.
  change('#ptiFormat', 'ar');
  await previewList();
  expect(input('#ptiSave').disabled).toBe(false);

  // An old price shows by itself how the list is meant.
  answers[catalogPaths.batchPreview] = () => ({ ...preview, items: [first, item] });
  // Reading the list again takes back the choice of format, so here it is the old price of 1000 in
  // the second item that settles the question.
  await readList([
    ['Código', 'Precio'],
    [barcode, '152,375'],
  ]);
  await previewList();
  expect(input('#ptiSave').disabled).toBe(false);
});

test('a list of products that the shop doesn’t have leads to adding them', async () => {
  const unknown = { ...item, original: null, changes: {} };
  // The server's own message would lead nowhere; the hint about adding products must win over it.
  const message = '没有需要修改的内容。';
  answers[catalogPaths.batchPreview] = () => ({ ...preview, items: [unknown], save_available: false, message });
  await previewList();
  expect(status()).toContain('店里没有的商品也新增');
});

test('prices below cost and stock below zero are each agreed to, or nothing is saved', async () => {
  answers[catalogPaths.batchPreview] = () => ({
    ...preview,
    items: [{ ...item, retail_below_cost: true }],
    requires_negative_confirmation: true,
  });
  await previewList();
  const may = (): boolean => !input('#ptiSave').disabled;
  // Taken with neither box ticked, then after one, then after both: the save opens at the third
  // look.
  const seen = [may()];
  for (const id of ['#ptiBelow', '#ptiNegative']) {
    input(id).click();
    seen.push(may());
  }
  expect(seen).toEqual([false, false, true]);
  element('#ptiSave').click();
  await vi.waitFor(() => expect(status()).toContain('已保存'));
  expect(bodies(catalogPaths.batchSave)[0]).toEqual({
    preview_id: 'p1',
    print_label: false,
    confirm_below_cost: true,
    confirm_negative_stock: true,
    import_permissions: [],
  });
});

test('a value for a whole column reaches the rows of every page, and counts for new products only', async () => {
  // Thirty products and the title row make 31 rows on two pages, six of them on the second.
  await readList([['Código', 'Precio'], ...Array.from({ length: 30 }, (_, index) => [`77900000${10 + index}`, '10'])]);
  input('#ptiCreate').click();
  change('[data-pti-whole="unit_code"]', 'kg');
  element('#ptiNext').click();
  expect(element('#ptiPage').textContent).toBe('2 / 2');
  // The whole-column value was chosen on the first page; these fields are drawn on the second and
  // must hold it already.
  const units = [...document.querySelectorAll<HTMLSelectElement>('[data-pti-added$=":unit_code"]')];
  expect(units.map(({ value }) => value)).toEqual(Array(6).fill('kg'));
  await previewList();
  // `toMatchObject` wants the same array length, so this also proves that 30 rows were sent, the
  // title row not among them.
  expect(bodies(catalogPaths.batchPreview)[0]).toMatchObject({
    import_rows: Array(30).fill({ unit_code: 'kg' }),
    new_product_fields: ['name', 'category_code', 'specification', 'unit_code'],
  });
  // The markup is shared by the tests, so the box is unticked again for those that follow.
  input('#ptiCreate').click();
});

test('a wrong row leads to its place, and what a file says is text', async () => {
  await readList([
    ['Código', 'Precio'],
    ...Array.from({ length: 30 }, () => ['779', '10']),
    ['7,79E+12', '10', '<img src=x>'],
  ]);
  change('[data-pti-column="0"]', 'barcode');
  change('[data-pti-column="1"]', 'retail_price');
  element('#ptiPreview').click();
  // No request is made, so the status can be read without waiting. Rows are told from 1: the third
  // row, index 2, repeats the barcode of index 1.
  expect(status()).toBe('第3行的条码 779 和第2行重复，请只留一行');
  // The attribute counts from 0: title 0, the thirty equal rows 1 to 30, this one 31. It lies on a
  // later page, so the click must also turn to it.
  element('[data-pti-problem="31"]').click();
  // Had the cell been taken as markup, it would be an image element and its text would be missing
  // here.
  expect(element('.pti-found').textContent).toContain('<img src=x>');
  expect(bodies(catalogPaths.batchPreview)).toEqual([]);
});

test('a list that is chosen while the page still connects is read once it has', async () => {
  let connect = (): void => {};
  connection = new Promise((resolve) => {
    connect = resolve;
  });
  // Not awaited yet: the click has run, and the reading hangs on the pending connection.
  const reading = readList([['Código', 'Precio']]);
  expect(status()).toBe('正在读取文件…');
  // The shop becomes known while connecting. The reading takes its scope after that, so the change
  // must not make it void.
  scope = `${scope}+`;
  connect();
  await reading;
});
