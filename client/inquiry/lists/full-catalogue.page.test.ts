/*
 * Tests the desktop's product list in memory: when it is read, shared, thrown away or patched, and
 * how searches run in it. Each test opens a new page under a Windows host, scripts the server's
 * answers and checks both the visible rows and the number of list requests. Answers held back with
 * later() let a test act while a read is still on its way.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import {
  type Asked,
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
const lists = () => page.catalogue.to(inquiryPaths.list);
const listLine = () => element('#marketRecentStatus').textContent;

beforeEach(() => {
  page = openInquiry({ host: 'VarnoWindows/1.0' });
});

/**
 * Rows may also be a promise or an Error. With a promise still open this returns while the list is
 * being read, which the tests of late answers rely on.
 */
async function openList(rows: unknown = products(3)): Promise<void> {
  page.catalogue.answer(inquiryPaths.recent, products(1));
  page.catalogue.answer(inquiryPaths.list, rows);
  await services.runInquirySearch();
  await settled();
}

describe('the whole list of the desktop', () => {
  it('is read once for a store and its categories', async () => {
    const answer = later();
    page.catalogue.answer(inquiryPaths.list, answer.promise);
    // The second call comes before any answer and joins the first one's promise; the call after
    // them is served from memory. Hence one request for three calls.
    const reads = [services.loadWindowsFullMarketProducts(), services.loadWindowsFullMarketProducts()];
    await answer.give(products(3));
    expect(await Promise.all(reads)).toEqual([true, true]);
    expect(await services.loadWindowsFullMarketProducts()).toBe(true);
    expect(lists()).toHaveLength(1);

    // The category is part of the load key, so another one makes the list in memory unfit and
    // causes a second read.
    state.marketPrimaryCategory = { code: 'B', name: '饮料' };
    await services.loadWindowsFullMarketProducts();
    expect(lists()[1]?.query.get('category')).toBe('饮料');
  });

  it('belongs to the store on screen, however late another one arrives', async () => {
    const slow = later();
    await openList(slow.promise);
    page.catalogue.answer(inquiryPaths.list, products(2, 7));
    // Changing the store aborts the first read. Its nine products still arrive afterwards, but its
    // isCurrent check fails and 7 and 8 stay.
    await chooseStore('2');
    await slow.give(products(9));
    expect(shownBarcodes()).toEqual(['7', '8']);
    expect(lists()[0]?.signal?.aborted).toBe(true);
  });

  it('takes in what was saved while it was read, but nothing of another store', async () => {
    const saved = { storeId: '1', row: product('2', { name: '新名字' }) };
    state.marketSavedRow = saved;
    await openList();
    expect(state.marketAllRows.map(({ name }) => name)).toEqual(['商品1', '新名字', '商品3']);

    // The same saved row now belongs to store 2 while store 1 is read again: the server's name
    // returns, and the row keeps waiting for its own store.
    state.marketSavedRow = { ...saved, storeId: '2' };
    await services.loadWindowsFullMarketProducts({ force: true });
    expect(state.marketAllRows[1]?.name).toBe('商品2');
    expect(state.marketSavedRow).not.toBeNull();
  });

  it('can be read again after a failure, for which a backup is offered first', async () => {
    // Declining the backup leads handleFailedLoad on to the status line and the retry button.
    services.promptDatabaseBackup = vi.fn(async () => false);
    await openList(new Error('没有响应'));
    expect(services.promptDatabaseBackup).toHaveBeenCalledOnce();
    expect(listLine()).toContain('没有响应');
    expect(element('#retryWindowsMarketLoad').classList).not.toContain('hidden');
  });
});

describe('a search in it', () => {
  const rows = [
    product('1', { name: 'LECHE ENTERA' }),
    product('2', { name: 'YERBA' }),
    product('3', { name: 'LECHE' }),
  ];

  it('counts what was typed while the list was still on its way', async () => {
    const slow = later();
    await openList(slow.promise);
    services.setInquirySearchMode('keyword');
    const box = element<HTMLInputElement>('#windowsInquiryInput');
    // Typed before any row exists; the text has to take effect once the list arrives.
    box.value = 'yerba';
    box.dispatchEvent(new InputEvent('input'));
    await slow.give(rows);
    expect(shownBarcodes()).toEqual(['2']);
  });

  it('answers at once, and again when a change has been announced', async () => {
    await openList(rows);
    // An event without detail names no product, so the whole list counts as outdated.
    document.dispatchEvent(new Event('lumatra-database-change'));
    const again = later();
    page.catalogue.answer(inquiryPaths.list, again.promise);
    await search('leche', 'keyword');
    // The second read is still open here: these rows come from the old list.
    expect(shownBarcodes().sort()).toEqual(['1', '3']);
    await again.give([...rows, product('4', { name: 'LECHE NUEVA' })]);
    expect(shownBarcodes().sort()).toEqual(['1', '3', '4']);
    // The new read has cleared the mark and the list is younger than 30 seconds, so this search
    // asks for no third one.
    await search('yerba');
    expect(lists()).toHaveLength(2);
  });

  it('reads again only the products that a change has named', async () => {
    await openList(rows);
    const announce = (barcode: string) =>
      document.dispatchEvent(new CustomEvent('lumatra-database-change', { detail: { kind: 'product', barcode } }));
    // One product changed, one gone and one new: 1 has a new name, 2 is no longer found by the
    // server, and 4 wasn't in the list before.
    for (const barcode of ['1', '2', '4']) announce(barcode);
    const now = [product('1', { name: 'LECHE CARA' }), product('4', { name: 'LECHE NUEVA' })];
    // Each named barcode is asked for by itself, so the reply depends on the query. An empty reply
    // for 2 takes it out of the list.
    page.catalogue.answer(inquiryPaths.search, ({ query }: Asked) =>
      now.filter((row) => row.barcode === query.get('q')),
    );
    await search('leche', 'keyword');
    expect(state.marketAllRows.map(({ name }) => name)).toEqual(['LECHE CARA', 'LECHE', 'LECHE NUEVA']);
    expect(shownBarcodes().sort()).toEqual(['1', '3', '4']);
    expect(lists()).toHaveLength(1);
  });

  it.each([
    { hears: 'r1', reads: 1, why: 'while the page hears of every change' },
    { hears: 'r2', reads: 2, why: 'after a while, when the page hears of another store only' },
  ])('is answered from the same list $why', async ({ hears, reads }) => {
    services.inquiryStoreDatabaseResource = () =>
      ({ id: 'r1' }) as ReturnType<typeof services.inquiryStoreDatabaseResource>;
    const detail = { resourceId: hears, connected: true };
    // Must come before the list is read: beginListReading notes which database is being heard at
    // that moment, and hearsEveryChange needs it to match.
    window.dispatchEvent(new CustomEvent('varno-database-stream', { detail }));
    await openList(rows);
    // An hour later the list is far beyond its 30 fresh seconds, so only hearing of its changes
    // can spare a new read. For r1 that leaves one request, for r2 it makes two.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
    await search('leche', 'keyword');
    vi.restoreAllMocks();
    expect(lists()).toHaveLength(reads);
  });

  it.each([
    [[product('2')], ['2']],
    [[product('2'), product('9')], []],
  ])('opens a single product only when the server knows no other: %j', async (known, opened) => {
    await openList(rows);
    page.catalogue.answer(inquiryPaths.search, known);
    await search('yerba', 'keyword');
    // Two rows are enough to tell a sole match from several. Product 9 is known to the server
    // alone, and it keeps product 2 from being opened.
    expect(page.catalogue.to(inquiryPaths.search)[0]?.query.get('limit')).toBe('2');
    expect(page.opened).toEqual(opened);
  });

  it('follows the typing, and an emptied box shows everything again', async () => {
    await openList(rows);
    services.setInquirySearchMode('keyword');
    const box = element<HTMLInputElement>('#windowsInquiryInput');
    for (const [typed, shown] of [
      ['yer', ['2']],
      ['', ['1', '2', '3']],
    ] as const) {
      box.value = typed;
      box.dispatchEvent(new InputEvent('input'));
      // The rows are looked at only after the next frame, not right after the input event.
      await nextFrame();
      expect(shownBarcodes().sort()).toEqual(shown);
    }
    expect(lists()).toHaveLength(1);
  });

  it('looks through the whole shop', async () => {
    state.marketCategoryStoreId = '1';
    state.marketPrimaryCategory = { code: 'B', name: '饮料' };
    await openList(rows);
    await search('leche', 'keyword');
    // The first read is narrowed to the category. The search drops it, which changes the load key,
    // so the second request carries no category at all.
    expect(lists().map(({ query }) => query.get('category'))).toEqual(['饮料', null]);
  });

  it('for an unknown barcode begins a new product, and is ready for the next code afterwards', async () => {
    await openList(rows);
    // The server is asked for the code as typed, with its zeros, while the new product is begun
    // with '99'.
    page.catalogue.answer(`${inquiryPaths.barcodeResolution}0099`, { found: false, product: null });
    await search('0099', 'barcode');
    expect(services.openNewPosProduct).toHaveBeenCalledWith('99');
    // Ends the creation by hand, since the stubbed form never closes by itself; the focus is
    // checked a frame later.
    services.finishAutoBarcodeCreation();
    await nextFrame();
    expect(document.activeElement).toBe(element('#windowsInquiryInput'));
    expect(element<HTMLInputElement>('#windowsInquiryInput').value).toBe('');
  });
});
