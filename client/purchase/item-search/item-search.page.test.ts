/*
 * Runs the supplier item search in a real browser page, with the dialog's own markup and a mocked
 * api in place of the shop. The mock answers from 120 invented suppliers and any number of
 * products, and single tests replace one reply or all of them to see what the dialog refuses. The
 * dialog is started once for all tests, so each test has to leave it closed and the host reset for
 * the next.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { SupplierItems, SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { provide, services } from '../../core/services';
import { element, pretendHost } from '../../ui/page-under-test';
import markup from './dialog.html?raw';
import { start } from './start';
import './panel.css';

/**
 * Id, code and name share one number, so S3 has the code 3. Number 2 is marked as stopped, and the
 * first test chooses just that one.
 */
const supplier = (id: number): SupplierRecord => ({
  ...{ resource: '7', source: 'LUMATRA', id: String(id), revision: '1', code: String(id), name: `S${id}` },
  ...{ address: '', contact: '', phone: '', mobile: '', email: '', website: '', note: '', stopped: id === 2 },
});
const suppliers = Array.from({ length: 120 }, (_, index) => supplier(index + 1));
const answer = vi.fn<(path: string, query: URLSearchParams) => Promise<unknown>>();

/**
 * Filters by name before cutting out the page, so total counts all matches and not just those
 * sent: S120 leaves one of 120.
 */
const page = (query: URLSearchParams): Partial<SupplierListReply> => {
  const [offset, limit] = [Number(query.get('offset')), Number(query.get('limit'))];
  const all = suppliers.filter(({ name }) => name.includes(query.get('q') ?? ''));
  return { protocol: 1, resource: '7', items: all.slice(offset, offset + limit), total: all.length };
};
/**
 * Echoes the supplier and item code it was asked for, because the dialog compares both with its
 * question before it shows anything. A total above the limit makes the caller read several pages.
 */
const found = (query: URLSearchParams, total = 1): SupplierItems => {
  const [offset, limit] = [Number(query.get('offset')), Number(query.get('limit'))];
  const items = Array.from({ length: total }, (_, index) => ({ barcode: String(index), name: `P${index}` }));
  const [supplier_code, item_code] = [query.get('supplier_code') ?? '', query.get('item_code') ?? ''];
  return { resource: '7', supplier_code, item_code, items: items.slice(offset, offset + limit) as never, total };
};

const rows = (): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>('#supplierItemSupplierList button'),
];
const text = (id: string): string => element(`#${id}`).textContent ?? '';
const box = (): HTMLInputElement => element('#supplierItemNumberQuery');
const scrollToEnd = (): void => element('#supplierItemSupplierList').scrollTo(0, 100_000);

/**
 * Both the host and its bridge object are pretended; findAllItems throws outside the phone's full
 * catalog mode.
 */
function usePhone(): void {
  pretendHost('VarnoAndroid/1.0');
  Object.assign(window, { VarnoAndroid: { searchProductBackupProductsPage: () => '' } });
}

/**
 * Waits for 50 rows, the first page on the phone, so that tests may pick a supplier by its
 * position.
 */
async function open(): Promise<void> {
  await services.openSupplierItemSearch();
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(49));
}

beforeAll(() => {
  document.body.innerHTML = `<input id="globalSearchInput"><button id="globalSearchButton"></button>
    <div><button id="supplierItemInlineSearch" hidden></button></div>${markup}`;
  provide({
    api: (async (path: string) => {
      // The origin is there only because URL can't read a path without a base.
      const { pathname, searchParams } = new URL(path, location.origin);
      return answer(pathname, searchParams);
    }) as never,
  });
  start();
});
beforeEach(() => {
  // Also drops one-time replies that a failed test left unused, and the call count that the
  // scrolling test relies on.
  answer.mockReset();
  answer.mockImplementation(async (path, query) => (path.endsWith('item-search') ? found(query) : page(query)));
});
afterEach(() => {
  element<HTMLDialogElement>('#supplierItemSearchDialog').close();
  // Without this the next test would still run as the phone.
  pretendHost();
  Object.assign(window, { VarnoAndroid: undefined });
});

test('on the computer a code leads to the product, which the inquiry then opens by its barcode', async () => {
  const inquire = vi.fn();
  element('#globalSearchButton').onclick = inquire;
  await open();
  rows()[1]?.click();
  expect(text('supplierItemSelected')).toBe('已选供应商：2 S2');
  box().value = ' A-1 ';
  element('#supplierItemSearchRun').click();
  await vi.waitFor(() => expect(text('supplierItemSearchStatus')).toBe('找到 1 个匹配商品'));
  element('#supplierItemSearchResults button').click();
  // The barcode of the first product that found makes up is 0, so this is the product's barcode
  // and not the code that was typed.
  expect([element<HTMLInputElement>('#globalSearchInput').value, inquire.mock.calls.length]).toEqual(['0', 1]);
});

// Nothing is clicked here. After each search the focus rests on the result's button, yet the next
// code typed must still reach the number field, and only a bare Enter may open the product.
test('a whole delivery note is typed without the mouse', async () => {
  const typeCode = async (code: string): Promise<void> => {
    await userEvent.keyboard(`${code}{Enter}`);
    await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('查看商品'));
    expect(answer.mock.lastCall?.[1].get('item_code')).toBe(code);
  };
  const inquire = vi.fn();
  element('#globalSearchButton').onclick = inquire;
  await services.openSupplierItemSearch();
  // Before the shop has answered what was typed
  await userEvent.keyboard('S120{Enter}');
  await vi.waitFor(() => expect(text('supplierItemSelected')).toContain('120 S120'));
  await typeCode('A1');
  await typeCode('B2');
  await userEvent.keyboard('{Enter}');
  // One call for two codes: the Enter that ended B2 did not open the product found for A1.
  expect(inquire).toHaveBeenCalledTimes(1);

  await services.openSupplierItemSearch();
  expect([window.VarnoSupplierItemSearch?.selected(), text('supplierItemSelected')]).toEqual([null, '尚未选择供应商']);
  // Reopening has dropped the choice, but Enter in the empty search takes the supplier chosen
  // last.
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(text('supplierItemSelected')).toContain('120 S120'));
  await typeCode('C3');
});

test('what was found for an earlier code or another supplier is not shown', async () => {
  await open();
  rows()[0]?.click();
  box().value = 'A1';
  // The chosen supplier has the code 1, so a reply for 9 belongs to another question.
  answer.mockImplementationOnce(async (_, query) => ({ ...found(query), supplier_code: '9' }));
  element('#supplierItemSearchRun').click();
  await vi.waitFor(() => expect(text('supplierItemSearchStatus')).toContain('查询条件已变化，请重新查询'));

  // Holds the reply back until the code has changed. It still fits the A1 that was asked for, so
  // only the newer input can make it out of date.
  let reply = (_: unknown): void => {};
  answer.mockImplementationOnce(() => new Promise((resolve) => (reply = resolve)));
  element('#supplierItemSearchRun').click();
  const [, query] = answer.mock.lastCall ?? [];
  box().value = 'A12';
  box().dispatchEvent(new Event('input'));
  reply(found(query ?? new URLSearchParams()));
  // Gives the late reply a frame to reach the page; checked at once, the empty texts would prove
  // nothing.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  expect([text('supplierItemSearchStatus'), text('supplierItemSearchResults')]).toEqual(['', '']);
});

test('on the phone the list grows as it is scrolled', async () => {
  usePhone();
  await open();
  expect(text('supplierItemSupplierCount')).toBe('已显示 50 / 120 家');
  scrollToEnd();
  await vi.waitFor(() => expect(rows()).toHaveLength(100));
  scrollToEnd();
  await vi.waitFor(() => expect(text('supplierItemSupplierCount')).toBe('共 120 家'));
  // Pages of 50, 50 and 20 make 120, and no further request follows.
  expect(answer).toHaveBeenCalledTimes(3);
});

// Each case changes one thing in the second page. The slice from 49 begins with S50, which already
// ended the first page; the empty page comes while 70 suppliers are still due.
test.each([
  ['one came meanwhile', { total: 121 }, '供应商列表已变化，请重新搜索'],
  ['one comes twice', { items: suppliers.slice(49, 99) }, '供应商列表前后不一致，请重新搜索'],
  ['nothing follows', { items: [] }, '供应商列表未完整返回，请重试'],
  ['another shop answers', { resource: '8' }, '商品数据库已经切换'],
])('a further page that does not fit is refused: %s', async (_, change, message) => {
  usePhone();
  await open();
  answer.mockImplementationOnce(async (_path, query) => ({ ...page(query), ...change }));
  scrollToEnd();
  await vi.waitFor(() => expect(text('supplierItemSupplierStatus')).toContain(message));
  // The 50 suppliers already shown stay, and the user can try again.
  expect([rows().length, element('#supplierItemSupplierRetry').hidden]).toEqual([50, false]);
});

test('on the phone the inquiry gets every match of the chosen supplier, or a failure', async () => {
  usePhone();
  const search = window.VarnoSupplierItemSearch;
  await open();
  rows()[2]?.click();
  expect(search?.selected()).toMatchObject({ name: 'S3', resource: '7' });
  search?.syncMode('supplier-item');
  expect(element('#supplierItemInlineSearch').hidden).toBe(false);

  answer.mockImplementation(async (_, query) => found(query, 230));
  // 230 products take three requests, of 100, 100 and 30.
  expect(await search?.search('A1')).toMatchObject({ total: 230, items: { length: 230 } });
  // The total grows between the first page and the second, so the pages no longer belong to one
  // list and none of them is returned.
  answer.mockImplementation(async (_, query) => found(query, query.get('offset') === '0' ? 230 : 231));
  await expect(search?.search('A1')).rejects.toThrow('商品刚刚有变动');
  answer.mockImplementation(async (_, query) => ({ ...found(query), resource: '8' }));
  await expect(search?.search('A1')).rejects.toThrow('商品数据库已经切换');
  search?.clear();
  expect([search?.selected(), element('#supplierItemInlineSearch').hidden]).toEqual([null, true]);
});

// Typing a code may put an end to a search for items, but not to the request for suppliers;
// asking.ts counts the two apart for this.
test('the suppliers come also to whoever types the code before they are there', async () => {
  let reply = (): void => {};
  answer.mockImplementationOnce((_, query) => new Promise((resolve) => (reply = () => resolve(page(query)))));
  const opening = services.openSupplierItemSearch();
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  box().value = 'A1';
  box().dispatchEvent(new Event('input'));
  reply();
  await opening;
  expect(rows().length).toBeGreaterThan(49);
});
