/*
 * Plays the whole way of changing prices for several products at once: switching the mode on,
 * choosing rows, typing shared prices, previewing and saving. Requests to the batch paths go to
 * `answer`, which is normally `database`, a small store in memory that checks versions as it
 * saves. Tests replace `answer` midway to hold back, record or lose a reply. Each test calls
 * `open` itself, since many need other services, while `beforeEach` renews only the stored
 * products and the answer. Results are read from dialogs, from messages in `said` and from the
 * shared `state`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PosProduct } from '../../../../contract/editor';
import { type BatchRetailRequest, inquiryPaths } from '../../../../contract/inquiry';
import type { ApiOptions } from '../../../core/requests/options';
import { received } from '../../../core/requests/received-under-test';
import { type DatabaseRequestRoute, type Services, services } from '../../../core/services';
import { state } from '../../../core/state';
import { startMoneyFields } from '../../../editor/numbers/money-fields';
import { chooseStore, later, openInquiry, products, settled } from '../../../inquiry/inquiry-under-test';
import { element } from '../../../ui/page-under-test';

/**
 * The version that every stored product starts with. A save has to send it back as
 * `expected_updated_at`, or `database` refuses.
 */
const version = '2026-03-12T12:00:00.000Z';
/** What the database has, by barcode. */
let stored: Map<string, PosProduct>;
/**
 * Looked up at each request, so assigning it after `open` takes effect from the next request on.
 */
let answer: (path: string, body: unknown) => unknown;
let said: string[];

const storedProduct = (barcode: string): PosProduct =>
  ({
    barcode,
    name: `PRODUCTO ${barcode}`,
    cost_price: 100,
    total_fee_percent: 21,
    profit_percent: 30,
    retail_price: 150,
    updated_at: version,
  }) as PosProduct;

/** Reads and saves as the database does. */
function database(path: string, body: unknown): unknown {
  if (path === inquiryPaths.batchRead) {
    const { barcodes } = body as { barcodes: string[] };
    // A barcode without a product is left out, not reported: asking for 1 and 2 when 2 is deleted
    // returns just 1. The editor has to find out by itself which one is absent.
    return { items: barcodes.flatMap((barcode) => stored.get(barcode) ?? []) };
  }
  const { items } = body as BatchRetailRequest;
  // One outdated item refuses the whole request before anything is stored, so a batch is never
  // half saved. A barcode that is no longer stored has no version and fails the same comparison.
  if (items.some((item) => item.expected_updated_at !== stored.get(item.barcode)?.updated_at)) {
    throw new Error('“PRODUCTO 2”已在其他设备更新。');
  }
  // The new time makes the version sent with this save outdated, so sending the identical items
  // through here again would be refused.
  const saved = items.map((item) => ({
    ...storedProduct(item.barcode),
    ...item,
    updated_at: '2026-03-12T13:00:00.000Z',
  }));
  for (const product of saved) stored.set(product.barcode, product);
  return { items: saved, saved_count: saved.length };
}

function open({ host = '', count = 4, ...answers }: Partial<Services> & { host?: string; count?: number } = {}): void {
  ({ said } = openInquiry({
    host,
    // Paths outside the batch ones get an empty list, which keeps the rest of the inquiry quiet
    // and out of what a test records.
    api: async <T>(path: string, { json }: ApiOptions = {}) =>
      (path.startsWith('/api/pos-products/batch') ? await answer(path, received(json)) : []) as T,
    databaseBackupReadOnly: () => false,
    databaseRequestRoute: () => ({ isLanDirect: true }) as DatabaseRequestRoute,
    syncSelectedDatabaseConnection: async () => null,
    // Agrees to prices below cost by default, so only the test about that question has to deal
    // with it.
    confirmPosRetailBelowCost: async () => true,
    ...answers,
  }));
  startMoneyFields();
  // The rows show 150, the same as the stored products. The 160 that `typePrices` enters by
  // default is therefore visible as a change.
  state.marketSearchRows = products(count).map((row) => ({ ...row, retail_price: 150 }));
  services.renderMarketSearchRows();
}

const press = async (selector: string): Promise<void> => {
  element(selector).click();
  await settled();
};
const isOpen = (selector: string): boolean => element<HTMLDialogElement>(selector).open;
const editorIsOpen = (): boolean => isOpen('#batchRetailEditorDialog');
const previewIsOpen = (): boolean => isOpen('#batchRetailPreviewDialog');
const field = (name: string): HTMLInputElement => element(`#batchRetail${name}`);
const text = (selector: string): string => element(selector).textContent;
const rowPrices = (): unknown[] => state.marketSearchRows.map(({ retail_price }) => retail_price);
/**
 * A set keeps the order of insertion, so this is also the order in which products were chosen. A
 * product let go and chosen again moves to the end.
 */
const chosen = (): string[] => [...state.batchSelectedBarcodes];

/**
 * The switch is pressed only when the mode is off, as a second press would turn it off again. Each
 * press on a product toggles it, so passing a barcode that is already chosen lets it go.
 */
async function choose(...barcodes: string[]): Promise<void> {
  if (!state.batchRetailEditMode) await press('#batchRetailSwitch');
  for (const barcode of barcodes) await press(`[data-batch-product="${barcode}"]`);
}

function type(name: string, value: string): void {
  field(name).value = value;
  // Setting `value` from a script fires no event, so the input event is sent by hand and bubbles
  // up as real typing would.
  field(name).dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/**
 * Cost, fee and profit match `storedProduct`; only the retail price differs, 160 against 150.
 * Without arguments this makes a valid change of exactly one price.
 */
function typePrices({ cost = '100', fee = '21', profit = '30', retail = '160' } = {}): void {
  type('CostPrice', cost);
  type('TotalFeePercent', fee);
  type('ProfitPercent', profit);
  type('SharedPrice', retail);
}

/**
 * Leads from choosing to a finished preview, and relies on `answer` still being able to read
 * products when the editor opens.
 */
async function preview(...barcodes: string[]): Promise<void> {
  await choose(...barcodes);
  await press('#openBatchRetailEditor');
  typePrices();
  await press('#previewBatchRetailPrices');
}

beforeEach(() => {
  // Built anew because tests delete, replace and even alter the stored products in place.
  stored = new Map(['1', '2', '3', '4'].map((barcode) => [barcode, storedProduct(barcode)]));
  answer = database;
});

describe('choosing', () => {
  test('a product is chosen by a press on it and let go by another, fifty at most', async () => {
    open({ count: 51 });
    // The 51st press is refused and named in a message, leaving 1 to 50 chosen.
    await choose(...products(51).map(({ barcode }) => barcode));
    expect(state.batchSelectedBarcodes.size).toBe(50);
    expect(said.at(-1)).toContain('50');
    // 1 is let go first, which makes room for 51. The set then ends in 50, 51 and its size is
    // fifty again.
    await choose('1', '51');
    expect(chosen().slice(-2)).toEqual(['50', '51']);
    expect(text('#batchRetailSelectedCount')).toBe('50');
    await press('#clearBatchRetailSelection');
    expect([chosen(), state.batchRetailEditMode]).toEqual([[], true]);
  });

  test('the keyboard alone chooses products', async () => {
    open();
    await press('#batchRetailSwitch');
    // Takes the focus off the switch, where a space would toggle the mode instead of choosing a
    // row.
    element('#batchRetailSwitch').blur();
    // Down reaches row 1 and the space chooses it; two more steps and Enter choose 3; one step up
    // and a space choose 2. The order 1, 3, 2 shows that both keys work. The cursor stays on 2, so
    // the next Enter lets that one go.
    await userEvent.keyboard('{ArrowDown} {ArrowDown}{ArrowDown}{Enter}{ArrowUp} ');
    expect(chosen()).toEqual(['1', '3', '2']);
    await userEvent.keyboard('{Enter}');
    expect(chosen()).toEqual(['1', '3']);
  });

  test.each([
    [
      'is refused without a network',
      { databaseRequestRoute: () => ({ isLanDirect: false }) as DatabaseRequestRoute },
      '没有网络',
    ],
    ['is refused on a backup', { host: 'VarnoWindows/1.0', databaseBackupReadOnly: () => true }, '备份'],
    ['is refused without the right to write', { canUseSelectedDatabaseWrite: () => false }, '不能修改'],
  ])('%s', async (_, answers, reason) => {
    // The device counts as offline in all three cases. Only the first also lacks the direct LAN
    // route; the other two keep the route from `open` and must name their own reason, not the
    // network.
    vi.stubGlobal('LumatraOffline', { isOffline: true });
    open(answers);
    await press('#batchRetailSwitch');
    // Done before the expectations, so that a failing one leaves no global behind for later tests.
    vi.unstubAllGlobals();
    expect(said.at(-1)).toContain(reason);
    // The box itself must go back to unchecked, or it would show a mode that is not on.
    expect([field('Switch').checked, state.batchRetailEditMode]).toEqual([false, false]);
  });

  test('is refused once, not for long, when only some other request has failed', async () => {
    // One object is shared on purpose: the refresh after the first refusal changes it in place.
    // The first press still fails, and the second finds the device online.
    const offline = { isOffline: true };
    vi.stubGlobal('LumatraOffline', offline);
    open({
      databaseRequestRoute: () => ({ isLanDirect: false }) as DatabaseRequestRoute,
      refreshOwnDatabaseStatus: async () => void Object.assign(offline, { isOffline: false }),
    });
    await press('#batchRetailSwitch');
    expect(state.batchRetailEditMode).toBe(false);
    await press('#batchRetailSwitch');
    vi.unstubAllGlobals();
    expect(state.batchRetailEditMode).toBe(true);
  });

  test('ends when the right to write is found to be gone', async () => {
    let mayWrite = true;
    const check = later();
    open({
      canUseSelectedDatabaseWrite: () => mayWrite,
      // The check is held back so that the mode is already on and a product chosen when its result
      // comes. The right is withdrawn in between, and the mode must then end with the choice
      // emptied.
      syncSelectedDatabaseConnection: async () => {
        await check.promise;
        return null;
      },
    });
    // `JSON.parse` returns `any`, which lets these incomplete objects into the typed state.
    state.databaseAccess = JSON.parse('{}');
    state.databaseConnection = JSON.parse('{"mode":"lan","reason":"已直接连接"}');
    await choose('1');
    mayWrite = false;
    await check.give(null);
    expect([state.batchRetailEditMode, chosen()]).toEqual([false, []]);
    expect(said.at(-1)).toContain('不能修改');
  });
});

describe('typing the prices', () => {
  test('the products are read anew, and a late answer to a closed editor is dropped', async () => {
    open();
    await choose('2', '1');
    const read = later();
    answer = () => read.promise;
    await press('#openBatchRetailEditor');
    expect(element<HTMLButtonElement>('#previewBatchRetailPrices').disabled).toBe(true);
    // The editor is closed while its read is pending. When the answer comes, it must not fill the
    // product list of an editor nobody is looking at.
    await press('#cancelBatchRetailEditor');
    await read.give({ items: [storedProduct('1'), storedProduct('2')] });
    expect(state.batchRetailProducts).toEqual([]);

    answer = database;
    await press('#openBatchRetailEditor');
    // The products keep the order in which they were pressed, 2 before 1.
    expect(state.batchRetailProducts.map(({ barcode }) => barcode)).toEqual(['2', '1']);
    expect(document.activeElement).toBe(field('CostPrice'));
  });

  test('a product that is gone is named, and nothing can be previewed', async () => {
    open();
    // Only the database loses product 2. Its row is still in the table, so it can be chosen, and
    // the gap shows up when the editor reads the products.
    stored.delete('2');
    await choose('1', '2');
    await press('#openBatchRetailEditor');
    expect(text('#batchRetailEditorStatus')).toContain('条码 2');
    expect(element<HTMLButtonElement>('#previewBatchRetailPrices').disabled).toBe(true);
  });

  // One wrong value for each field while the others stay valid: a cost of zero, a fee below minus
  // one hundred, an empty profit and a retail price of ten digits.
  test.each([
    ['CostPrice', { cost: '0' }, '成本价'],
    ['TotalFeePercent', { fee: '-101' }, '总费用'],
    ['ProfitPercent', { profit: '' }, '利润'],
    ['SharedPrice', { retail: '1000000000' }, '零售价'],
  ])('a wrong %s is said and marked', async (name, prices, label) => {
    open();
    await choose('1');
    await press('#openBatchRetailEditor');
    typePrices(prices);
    await press('#previewBatchRetailPrices');
    expect(said.at(-1)).toContain(label);
    expect([field(name).validity.valid, editorIsOpen()]).toEqual([false, true]);
    // Typing must clear the mark at once, without another press on preview. Otherwise the field
    // would stay invalid although its value is now fine.
    type(name, '20');
    expect(field(name).validity.valid).toBe(true);
  });

  test('Enter leads from field to field, and only the last one sends', async () => {
    open();
    await choose('1');
    await press('#openBatchRetailEditor');
    // No field is focused by hand, because opening the editor puts the cursor in the cost. After
    // three Enters no complaint about unchecked values may have appeared, which shows that nothing
    // was sent early.
    await userEvent.keyboard('100{Enter}21{Enter}30{Enter}');
    expect([said.filter((message) => message.includes('请核对')), document.activeElement]).toEqual([
      [],
      field('SharedPrice'),
    ]);
    await userEvent.keyboard('160{Enter}');
    // Keys sent directly do not wait for the requests to settle as `press` does, so the preview is
    // polled for.
    await expect.poll(previewIsOpen).toBe(true);
  });

  test('a price below the cost is asked about; who declines keeps what was typed', async () => {
    const ask = vi.fn(async () => false);
    open({ confirmPosRetailBelowCost: ask });
    await choose('1');
    await press('#openBatchRetailEditor');
    typePrices({ retail: '90' });
    await press('#previewBatchRetailPrices');
    // The retail price comes first and the cost second: 90 is asked about against 100.
    expect(ask).toHaveBeenCalledWith(90, 100);
    expect([editorIsOpen(), previewIsOpen(), field('SharedPrice').value]).toEqual([true, false, '90']);
  });

  test('products that have these prices already need no preview', async () => {
    open();
    // Altered in place, so the next read returns 160. Together with the default cost, fee and
    // profit nothing is left to change.
    for (const product of stored.values()) product.retail_price = 160;
    await preview('1', '2');
    expect([previewIsOpen(), said.at(-1)]).toEqual([false, expect.stringContaining('没有需要修改')]);
  });
});

describe('saving', () => {
  test('all prices go out in one request, and the rows show them', async () => {
    open();
    const sent: unknown[] = [];
    await preview('2', '1');
    expect(text('#batchRetailPreviewStatus')).toContain('共 2');
    // Replaced only after the preview is up, so the read for the editor is not recorded and `sent`
    // holds the save alone.
    answer = (path, body) => {
      sent.push([path, body]);
      return database(path, body);
    };
    await press('#saveBatchRetailPrices');
    const prices = { cost_price: 100, total_fee_percent: 21, profit_percent: 30, retail_price: 160 };
    // Items follow the order of choice, and each carries the version that was read for it. The
    // request id differs from run to run, so only its type is compared.
    const items = ['2', '1'].map((barcode) => ({ barcode, ...prices, expected_updated_at: version }));
    expect(sent).toEqual([[inquiryPaths.batchRetail, { items, request_id: expect.any(String) }]]);
    expect(rowPrices()).toEqual([160, 160, 150, 150]);
    expect([previewIsOpen(), state.batchRetailEditMode, chosen()]).toEqual([false, false, []]);
    expect(said.at(-1)).toContain('已保存 2 件');
  });

  test('the phone and the desktop keep the new prices in the lists that they hold', async () => {
    open({ host: 'VarnoWindows/1.0' });
    // The desktop's full list starts as the very rows that the search shows.
    state.marketAllRows = state.marketSearchRows;
    await preview('1');
    await press('#saveBatchRetailPrices');
    expect(state.marketAllRows[0]?.retail_price).toBe(160);

    const remember = vi.fn();
    vi.stubGlobal('VarnoAndroid', { searchProductBackupProductsPage: () => '{}' });
    open({ host: 'VarnoAndroid/1.0', rememberAndroidCatalogWrite: remember, androidCatalogAvailable: () => true });
    state.androidCatalogRows = state.marketSearchRows;
    // The first half saved product 1 at 160. Left like that, it would already have the typed
    // prices and the second preview would not open.
    stored.set('1', storedProduct('1'));
    await preview('1');
    await press('#saveBatchRetailPrices');
    vi.unstubAllGlobals();
    expect(state.androidCatalogRows?.[0]?.retail_price).toBe(160);
    expect(remember).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ barcode: '1', retail_price: 160 }));
  });

  test('the rows of a store chosen meanwhile keep their own prices', async () => {
    open();
    await preview('1');
    const save = later();
    // Holds the save back while the preview is closed and another store is chosen. That store uses
    // the same barcodes, so matching by barcode alone would write 160 over its 999.
    answer = () => save.promise;
    await press('#saveBatchRetailPrices');
    await press('#cancelBatchRetailPreview');
    await chooseStore('2');
    state.marketSearchRows = products(4).map((row) => ({ ...row, retail_price: 999 }));
    await choose('3');
    // The message about the finished save still appears, but the mode and the new choice of 3
    // belong to the second store and must survive it.
    await save.give({ items: [{ ...storedProduct('1'), retail_price: 160 }], saved_count: 1 });
    expect(rowPrices()).toEqual([999, 999, 999, 999]);
    expect(said.at(-1)).toContain('已保存 1 件');
    expect([state.batchRetailEditMode, chosen()]).toEqual([true, ['3']]);
  });

  test('after a refusal nothing typed is lost, and the next try knows the latest prices', async () => {
    open();
    await preview('1', '2');
    // Product 2 changes after the preview was made. The save still expects 12:00 while 12:30 is
    // stored, so the request is refused as a whole and the row of product 1 keeps 150 too.
    stored.set('2', { ...storedProduct('2'), retail_price: 155, updated_at: '2026-03-12T12:30:00.000Z' });
    await press('#saveBatchRetailPrices');
    expect(text('#batchRetailPreviewStatus')).toContain('PRODUCTO 2');
    expect([previewIsOpen(), rowPrices()]).toEqual([true, [150, 150, 150, 150]]);

    // Going back reads the products again, which brings the 12:30 version, while the typed values
    // stay in the fields.
    await press('#backToBatchRetailEditor');
    expect(['CostPrice', 'TotalFeePercent', 'ProfitPercent', 'SharedPrice'].map((name) => field(name).value)).toEqual([
      '100',
      '21',
      '30',
      '160',
    ]);
    expect(text('#batchRetailEditorStatus')).toContain('“PRODUCTO 2”刚在别处改过');
    await press('#previewBatchRetailPrices');
    await press('#saveBatchRetailPrices');
    // This can succeed only if the second save sent the newer version of product 2, because
    // `database` compares it again.
    expect(rowPrices()).toEqual([160, 160, 150, 150]);
  });

  test('a save whose answer was lost can be sent again as the same one', async () => {
    open();
    await preview('1', '2');
    const ids: unknown[] = [];
    answer = (path, body) => {
      ids.push((body as BatchRetailRequest).request_id);
      // The first request is stored and then fails, as when a connection breaks before the reply.
      // The second is answered from what is stored, without `database`, whose version check would
      // refuse it because the first save has already renewed the versions.
      const reply =
        ids.length === 1 ? database(path, body) : { items: [...stored.values()].slice(0, 2), saved_count: 2 };
      if (ids.length === 1) throw new TypeError('Failed to fetch');
      return reply;
    };
    await press('#saveBatchRetailPrices');
    expect(text('#batchRetailPreviewStatus')).toContain('可能已经改好');
    await press('#saveBatchRetailPrices');
    // The same id is what lets a server recognise the repeat as a save it has already carried out.
    expect(ids[1]).toBe(ids[0]);
    expect([previewIsOpen(), rowPrices()]).toEqual([false, [160, 160, 150, 150]]);
  });
});
