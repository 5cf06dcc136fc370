/*
 * Checks what the inquiry's table and messages say while a search waits, fails or finds nothing,
 * and what happens once the connection is back. Tests lay replies ready by address, and the
 * searches take them in the order given. What is expected is mostly read back from the text of the
 * table body, as a user would see it.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { later, type OpenInquiry, openInquiry, products, search, settled, shownBarcodes } from '../inquiry-under-test';

let page: OpenInquiry;
const lookup = `${inquiryPaths.barcodeResolution}77`;
const hosts = ['', 'VarnoWindows/1.0'];

const table = () => element<HTMLTableSectionElement>('#marketSearchBody');
const said = (): string => table().textContent ?? '';
/** As when the window changes its size, columns arrive or products are being chosen. */
const redraw = (): void => services.renderMarketSearchRows();

beforeEach(() => {
  page = openInquiry();
});

describe.each(hosts)('the table of a page in "%s"', (host) => {
  beforeEach(() => {
    page = openInquiry({ host });
  });

  it('never says that nothing was found before there was an answer', async () => {
    // The reply is held back, so that the table can be read while the request is still under way.
    const answer = later();
    page.catalogue.answer(lookup, answer.promise);
    await search('77', 'barcode');
    redraw();
    expect(said()).toContain('正在查找本店商品…');

    await answer.give(new Error('没有响应'));
    // Drawing anew must keep the failure: an empty list by itself looks the same as a search that
    // found nothing.
    redraw();
    expect(said()).toContain('没有查到结果');
    expect(said()).not.toContain('没有找到');
  });

  it.each([
    ['types on', 'barcode', '778'],
    ['looks for words now', 'keyword', '77'],
  ] as const)('waits for nothing once somebody %s', async (_, mode, text) => {
    const answer = later();
    page.catalogue.answer(lookup, answer.promise);
    await search('77', 'barcode');
    // Either case outdates the search before its reply: the first changes the text from 77 to 778,
    // the second only the mode. The late "not found" must then leave no trace in the table.
    const box = services.setInquirySearchMode(mode);
    if (box instanceof HTMLInputElement) box.value = text;
    await answer.give({ found: false, product: null });
    expect(said()).toBe('输入条码或商品名称查询');
  });
});

it('a message takes the width of the columns that are shown, and makes way for the next answer', async () => {
  const preferences = services.readInquiryTablePreferences();
  // Indexes 0, 1 and 2 stay visible, hence the span of 3 below.
  for (const [index, column] of preferences.columns.entries()) column.visible = index < 3;
  state.inquiryTablePreferences = preferences;
  // One reply for each of the three searches: a failure, two products, an empty list.
  page.catalogue.answer(inquiryPaths.search, new Error('没有响应'), products(2), []);
  await search('yerba', 'keyword');
  expect(table().rows[0]?.cells[0]?.colSpan).toBe(3);
  expect(element('#marketRecentStatus').classList).toContain('hidden');

  await search('leche');
  expect(table().querySelectorAll('[data-market-row]')).toHaveLength(2);
  await search('nada');
  expect(said()).toContain('没有找到商品');
});

it.each([
  ['barcode', '这里只查条码'],
  ['keyword', '换一个关键词'],
] as const)('who looks in vain for words as a %s is told: %s', async (mode, advice) => {
  page.catalogue.answer(inquiryPaths.search, []);
  await search('leche', mode);
  expect(said()).toContain(advice);
});

// An object around a list and a plain string both arrive as successful replies, yet neither is an
// array.
it.each([[{ items: [] }], ['<html>']])('a reply that is no list of products is a failure: %j', async (reply) => {
  page.catalogue.answer(inquiryPaths.search, reply);
  await search('yerba', 'keyword');
  expect(page.said).toEqual(['商品数据库的答复不完整，请重新查询']);
});

describe('once the connection is back', () => {
  const reconnect = async (): Promise<void> => {
    window.dispatchEvent(new CustomEvent('varno:catalog-connected'));
    await settled();
  };

  it('a list that failed is read again', async () => {
    page.catalogue.answer(inquiryPaths.search, new Error('没有响应'), products(1));
    await search('yerba', 'keyword');
    await reconnect();
    expect(shownBarcodes()).toEqual(['1']);
    expect(page.opened).toEqual([]);
    // The list has been read by now, so a further reconnection asks nothing: the count stays at
    // the failed request and its repetition.
    await reconnect();
    expect(page.catalogue.to(inquiryPaths.search)).toHaveLength(2);
  });

  it('no product opens that was scanned long ago', async () => {
    // The second reply holds a product, so that a lookup repeated on reconnection would have
    // something to open.
    page.catalogue.answer(lookup, new Error('没有响应'), { found: true, product: { barcode: '77' } });
    await search('77', 'barcode');
    await reconnect();
    expect(page.opened).toEqual([]);
    expect(said()).toContain('请再查一次');
  });

  it('the failure before is told no more, though the question about a backup stood until then', async () => {
    const question = later();
    provide({ promptDatabaseBackup: () => question.promise.then(() => false) });
    page.catalogue.answer(lookup, new Error('没有响应'));
    await search('77', 'barcode');
    await reconnect();
    // The question is answered only after the reconnection, when the failure that led to it is out
    // of date.
    await question.give(false);
    expect(said()).toContain('请再查一次');
    expect(page.said).toEqual([]);
  });
});
