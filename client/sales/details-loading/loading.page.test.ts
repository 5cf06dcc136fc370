/*
 * Loads sales details through a stubbed API whose answers are held back, so that a test decides
 * when and in which order they arrive. That makes the races visible: a newer search, a receipt or
 * a changed scope while an answer is still under way. The last group does the same for changes of
 * stock, which are read through the page's control instead of the API. Markup, shared state and
 * services are set up anew before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { startDetails } from '../details/start';
import type { SalesDetailsControl } from '../published';
import { reportQuery } from '../session/report-query';
import { clearSelectedSalesDocument } from '../session/selected-document';
import { salesState } from '../state';
import { loadSalesDetails } from './loading';
import { startDetailsLoading } from './start';

/**
 * One question that is still open; the test settles it by calling answer or fail.
 */
interface Request {
  path: string;
  signal: AbortSignal | null | undefined;
  answer(reply: Partial<SalesDetails>): void;
  fail(error: Error): void;
}
let requests: Request[] = [];
/**
 * The path is decoded so that tests can match it as plain text, and the signal is kept to see
 * whether the question was given up.
 */
const api = (path: string, { signal }: ApiOptions = {}): Promise<unknown> =>
  new Promise((answer, fail) => requests.push({ path: decodeURIComponent(path), signal, answer, fail }));

/**
 * Stands for the shop and the way to it. It is read at each call, so a change between question and
 * answer plays a switch that happens meanwhile.
 */
let scope = 'shop 1';
const notice = vi.fn();
/**
 * A page with a single line; what is passed as more replaces these values, such as a total of 120
 * for several pages.
 */
const reply = (name: string, more: Partial<SalesDetails> = {}): Partial<SalesDetails> => ({
  items: [{ record_id: name, product_name: name } as SalesDetailLine],
  total: 1,
  page: 1,
  page_size: 50,
  totals: { line_count: 1, product_count: 1, amount: 5, quantity: 1, receipt_amount: 5 },
  ...more,
});

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const body = (): string => element('#salesDetailsBody').textContent;
/**
 * Waits until the question with this index has been asked, counted from the start of the test:
 * waitFor tries again as long as the callback throws.
 */
async function request(index: number): Promise<Request> {
  return vi.waitFor(() => {
    const found = requests[index];
    if (!found) throw new Error('Nothing was asked.');
    return found;
  });
}

beforeEach(() => {
  vi.clearAllMocks();
  requests = [];
  scope = 'shop 1';
  // The report query outlives a test, so a question left open by the former one is given up first.
  reportQuery.cancel('details');
  document.body.innerHTML = `
    <section id="salesDetails"><form id="salesDetailsFilters">
      <input id="salesDetailsStart" value="2026-03-01"><input id="salesDetailsEnd" value="2026-03-04"><input id="salesDetailsProductSearch" value="leche">
      <button type="button" id="salesDetailsKind"></button></form>
      <span id="salesDetailsPage"></span><button id="salesDetailsPrev"></button><button id="salesDetailsNext"></button>
      <section id="inventoryDetailResults" hidden><p id="inventoryDetailStatus"></p><div id="inventoryDetailCards"></div></section>
      <div><table id="salesDetailsTable"><tbody id="salesDetailsBody"></tbody></table></div></section>`;
  // The state is shared by all tests. Cloning keeps changes to nested values from reaching the
  // initial state they are copied from.
  Object.assign(state, structuredClone(salesState), { salesDetailsController: null, salesDetailsGeneration: 0 });
  provide({
    api: api as never,
    notice,
    renderSelectedSalesDocument: () => {},
    posProductMetadataCacheKey: () => scope,
    currentScopedIdentity: () => ({ account_key: '1', permissions: [] }) as unknown as ScopedIdentity,
    androidProductBackupResource: () => null,
    databaseReadGuard: { applies: () => false } as never,
  });
  startDetails();
  startDetailsLoading();
});

describe('what is looked for', () => {
  test('is shown page by page', async () => {
    const loaded = loadSalesDetails(1);
    // Checked before any answer is given, so this is the text shown while reading.
    expect(body()).toContain('正在读取');
    (await request(0)).answer(reply('Leche', { total: 120 }));
    await loaded;
    // 120 lines at 50 a page make three pages, the last with 20.
    expect([body().includes('Leche'), element('#salesDetailsPage').textContent]).toEqual([
      true,
      '第 1 / 3 页 · 120 行',
    ]);
    expect([field('salesDetailsPrev').disabled, field('salesDetailsNext').disabled]).toEqual([true, false]);
  });

  test('takes its pages along when something else is read', async () => {
    const loaded = loadSalesDetails(1);
    (await request(0)).answer(reply('Leche', { total: 120 }));
    await loaded;
    state.selectedSalesDocument = { receiptNo: '0001-77', register: '1', operator: 'Ana', soldAt: '2026-03-04' };
    const receipt = loadSalesDetails(1);
    // The old page count has to go as soon as the receipt is asked for, or the next button would
    // lead on through the former search.
    expect([element('#salesDetailsPage').textContent, field('salesDetailsNext').disabled]).toEqual(['—', true]);
    (await request(1)).fail(new Error('门店电脑没有回答'));
    await receipt;
    // A failed reading doesn't bring the former pages back.
    expect(element('#salesDetailsPage').textContent).toBe('—');
  });

  test('is that which was asked for last, however late an earlier answer comes', async () => {
    const older = loadSalesDetails(1);
    await request(0);
    field('salesDetailsProductSearch').value = 'pan';
    const newer = loadSalesDetails(1);
    (await request(1)).answer(reply('Pan'));
    await newer;
    // The older answer arrives last although its question was aborted; it must not replace the
    // rows of the newer one.
    (await request(0)).answer(reply('Leche'));
    await older;
    expect([requests[0]?.signal?.aborted, body().includes('Pan')]).toEqual([true, true]);
  });

  test('is shown when the way to the shop was found meanwhile, without a second question', async () => {
    // The first part of the scope is empty at first and filled in by the time of the answer, while
    // the last part stays 7. Such a change still counts as the same shop.
    scope = '|server|https://shop|7';
    const loaded = loadSalesDetails(1);
    const { answer } = await request(0);
    scope = '4820|lan|http://localhost:3001|7';
    answer(reply('Leche'));
    await loaded;
    // Only paths with '/details?' are counted, as other questions may be asked beside them.
    expect([body().includes('Leche'), requests.filter(({ path }) => path.includes('/details?')).length]).toEqual([
      true,
      1,
    ]);
  });

  // Two reasons to ask again: in the first row the leading part changes from 4820 to 4821, so the
  // answer belongs to another shop; in the second it stays the same, but the way that was used
  // fails.
  test.each([
    ['another shop answers', '4821', ({ answer }: Request) => answer(reply('Pan'))],
    ['the former way fails', '4820', ({ fail }: Request) => fail(new Error('这台电脑的授权已过期'))],
  ])('is asked for once more where %s', async (_, shop, end) => {
    scope = '4820|server|https://shop|7';
    const loaded = loadSalesDetails(1);
    const first = await request(0);
    scope = `${shop}|lan|http://localhost:3001|7`;
    end(first);
    (await request(1)).answer(reply('Leche'));
    await loaded;
    // The second answer is shown under the same search text, and the failed first attempt isn't
    // reported to the user.
    expect([body().includes('Leche'), field('salesDetailsProductSearch').value]).toEqual([true, 'leche']);
    expect(notice).not.toHaveBeenCalled();
  });

  test('stays on the page when its next page can’t be read', async () => {
    const first = loadSalesDetails(1);
    (await request(0)).answer(reply('Leche', { total: 120 }));
    await first;
    const next = loadSalesDetails(2, false, true);
    // Beside it the product's sales are asked for.
    const page = await vi.waitFor(() => {
      // Found by its path, because its index depends on what else is asked at the same time.
      const found = requests.find(({ path }) => path.includes('page=2'));
      if (!found) throw new Error('The next page wasn’t asked for.');
      return found;
    });
    page.fail(new Error('no line'));
    await next;
    // The rows of page 1 stay in place, and the failure is told in a notice.
    expect([body().includes('Leche'), notice.mock.calls]).toEqual([true, [['no line', true]]]);
  });
});

test('one receipt after another brings its own lines, and takes them with it when it is left', async () => {
  const select = (receiptNo: string): void => {
    state.selectedSalesDocument = { receiptNo, register: '', operator: '', soldAt: '2026-03-01' };
  };
  // Without a search text the page has nothing to show once the receipt is left, which the end of
  // the test relies on.
  field('salesDetailsProductSearch').value = '';
  select('98-1');
  const older = loadSalesDetails(1);
  await request(0);
  select('98-2');
  const newer = loadSalesDetails(1);
  const { path, answer } = await request(1);
  // A selected receipt is read from its own path and not from the search of the details.
  expect(path).toMatch(/receipt-lines.*receipt_no=98-2/);
  answer(reply('Pan', { page_size: 500 }));
  // The older receipt is answered after the newer one, and both loads have ended before the rows
  // are looked at, so a late overwrite would be noticed.
  await Promise.all([newer, requests[0]?.answer(reply('Leche')), older]);
  expect(body()).toContain('Pan');
  // Leaving the receipt drops both the rows and the data behind them, and the prompt to enter
  // something returns.
  clearSelectedSalesDocument();
  expect([body(), state.salesDetailsData]).toEqual([expect.stringContaining('请输入'), null]);
});

describe('changes of stock', () => {
  const readInventory = vi.fn<SalesDetailsControl['readInventory']>();
  const status = (): string => element('#inventoryDetailStatus').textContent;

  beforeEach(() => {
    // The guard gives the same scope as the services above, so one assignment switches both. A
    // query goes back to the real loading.
    window.VarnoSalesDetailsControl = {
      guard: () => scope,
      kindChanged: () => {},
      query: (page?: number) => loadSalesDetails(page),
      readInventory,
    } as unknown as SalesDetailsControl;
  });

  test('take the place of the sales, and go when another product is typed', async () => {
    // The reason holds markup on purpose: finding the tags in the text content shows that they
    // were written as text and not turned into elements.
    const change = { delta: 2.5, reason: '<i>盘点</i>', changed_at: '2026-03-01T14:05:00-03:00' };
    readInventory.mockResolvedValueOnce({ items: [change, { ...change, delta: -3 }], notes: [] } as never);
    element('#salesDetailsKind').click();
    await vi.waitFor(() => expect(status()).toBe('共 2 条手动库存变动'));
    const cards = element('#inventoryDetailCards').textContent;
    // A gain gets a plus sign and a decimal comma, so 2.5 reads '+2,5'; a loss keeps its own
    // minus.
    for (const text of ['+2,5', '-3', '<i>盘点</i>', '2026-03-01 14:05']) expect(cards).toContain(text);
    // Typing alone clears the cards and asks for a new query; it doesn't start one.
    field('salesDetailsProductSearch').dispatchEvent(new Event('input', { bubbles: true }));
    expect([status(), element('#inventoryDetailCards').childElementCount]).toEqual([
      expect.stringContaining('重新查询'),
      0,
    ]);
    // Changes of stock leave the API for sales untouched.
    expect(requests).toEqual([]);
  });

  test('are asked for once more where the way to the shop was found meanwhile', async () => {
    readInventory.mockImplementationOnce(async () => {
      // The scope changes while the first reading is under way, so its empty result is dropped.
      // The count of 1 can only come from the second reading.
      scope = 'shop 1, on the way that was found';
      return { items: [], notes: [] } as never;
    });
    readInventory.mockResolvedValueOnce({ items: [{ delta: 1 }], notes: [] } as never);
    element('#salesDetailsKind').click();
    await vi.waitFor(() => expect(status()).toBe('共 1 条手动库存变动'));
  });

  test('aren’t asked for without a product, and say why they can’t be read', async () => {
    readInventory.mockRejectedValueOnce(new Error('不是唯一的'));
    element('#salesDetailsKind').click();
    await vi.waitFor(() => expect(status()).toContain('不是唯一的'));
    // A blank counts as no product: the prompt appears and the number of readings stays at one.
    field('salesDetailsProductSearch').value = ' ';
    await loadSalesDetails(1);
    expect([status(), readInventory.mock.calls.length]).toEqual([expect.stringContaining('请输入'), 1]);
  });

  test('give way to a receipt', async () => {
    element('#salesDetailsKind').click();
    state.selectedSalesDocument = { receiptNo: '98-1', register: '', operator: '', soldAt: '' };
    const loaded = loadSalesDetails(1);
    // The receipt's question is the first one here, since the click before it went to the control
    // and not to the API.
    (await request(0)).answer(reply('Pan', { page_size: 500 }));
    await loaded;
    // The receipt's lines show in the table and the stock results are hidden, although that kind
    // was chosen before.
    expect([element('#inventoryDetailResults').hidden, body().includes('Pan')]).toEqual([true, true]);
  });
});
