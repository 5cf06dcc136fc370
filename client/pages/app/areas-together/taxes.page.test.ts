/*
 * Drives the tax panel and the year's curve in a real page, with a fake api, notice and shop scope
 * behind the services. Before each test the shared state and both fakes are reset, the markup is
 * rebuilt, both panels are started and the current month is loaded once. Tests then type, click or
 * change `scope` and `stored`, and compare the page's text, the paths asked for and the bodies
 * sent by PUT. That first load stays among the recorded calls, so a test either counts it in or
 * clears the mock first.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { headers } from '../../../../contract/core';
import type { DatabaseAccessSession } from '../../../../contract/database';
import { salesPaths, type TaxInbound, type TaxInvoiceMonth } from '../../../../contract/sales';
import { ApiError } from '../../../core/requests/error';
import type { ApiOptions } from '../../../core/requests/options';
import { received } from '../../../core/requests/received-under-test';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import type { DatabaseConnectionState } from '../../../database/services';
import { startMoneyFields } from '../../../editor/numbers/money-fields';
import { publishSalesControls } from '../../../sales/controls/start';
import { localMonthKey } from '../../../sales/session/dates';
import { reportQuery } from '../../../sales/session/report-query';
import { startSalesSession } from '../../../sales/session/start';
import { salesState } from '../../../sales/state';
import panel from '../../../sales/tax/panel.html?raw';
import { startTax } from '../../../sales/tax/start';
import trendPanel from '../../../sales/tax-trend/panel.html?raw';
import { startTaxTrend } from '../../../sales/tax-trend/start';
import { element } from '../../../ui/page-under-test';

/**
 * Both keys are fixed when the module loads, so `thisMonth` still names the month on the screen
 * after a test moves the clock into the next one.
 */
const thisMonth = localMonthKey();
const lastMonth = localMonthKey(-1);
/**
 * Null says that no amount per platform is known, which differs from the zeros in `entered`: with
 * nulls the page keeps the single stored bank total instead of adding up the platforms.
 */
const noPlatforms = { mercado_pago: null, cuenta_dni: null, other_platform: null };
const entered = (amounts: Partial<TaxInbound> = {}): TaxInbound => ({
  ...{ inbound_total: 1000, inbound_tax: 100, bank_deposit_total: 0, updated_at: '2026-03-09T12:00:00Z' },
  ...{ mercado_pago: 0, cuenta_dni: 0, other_platform: 0 },
  ...amounts,
});
/**
 * The comparison is a constant that ignores `inbound`, so a percentage seen on the page can't have
 * come from here. Every month ends on the 28th, which the expected range labels repeat.
 */
const monthOf = (month: string, inbound: TaxInbound | null = null): TaxInvoiceMonth => ({
  ...{ month, start_date: `${month}-01`, end_date: `${month}-28`, inbound, arca: {} },
  outbound: { total_amount: 1210, tax_amount: 210, invoice_total: 1210 },
  comparison: {
    ...{ output_tax: 210, input_tax: 0, tax_difference: 210, tax_difference_percent: null },
    ...{ output_invoice_total: 1210, bank_deposit_total: 0, bank_deposit_percent: null },
  },
});

let scope: string;
let stored: TaxInbound | null;
const api = vi.fn<(path: string, options?: ApiOptions) => Promise<unknown>>();
const notice = vi.fn();
/**
 * Formatted currency can hold a no-break space between the sign and the digits; it becomes a plain
 * one so that expectations can be written as '$ 700'.
 */
const text = (selector: string): string => element(selector).textContent.replaceAll('\u00a0', ' ');
const input = (id: string): HTMLInputElement => element(`#${id}`);
const asked = (): string[] => api.mock.calls.map(([path]) => path);
const saved = (): unknown[] =>
  api.mock.calls.filter(([, options]) => options?.method === 'PUT').map(([, options]) => received(options?.json));

/**
 * Setting a value from a script fires no event, so the input event that typing would cause is sent
 * by hand.
 */
function type(id: string, typed: string): void {
  input(id).value = typed;
  input(id).dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Success and refusal both end in a notice, so the wait ends either way and an empty list means
 * that nothing was sent. It needs a `notice` not yet called in the test, or it returns too early.
 * Work after the notice may still be running, which is why some tests wait again.
 */
async function save(): Promise<unknown[]> {
  element('#saveArcaInbound').click();
  await vi.waitFor(() => expect(notice).toHaveBeenCalled());
  return saved();
}

startMoneyFields();
startSalesSession();

beforeEach(async () => {
  [scope, stored] = ['a|lan||ana', null];
  Object.assign(state, salesState, { databaseConnection: null, databaseAccessSession: null, databaseAccess: null });
  notice.mockReset();
  // The last seven characters of a path are its month key, such as 2025-03. `stored` is read at
  // the time of the call, so a test can change the server's content between two requests.
  api.mockReset().mockImplementation(async (path) => monthOf(path.slice(-7), stored));
  provide({
    ...{ api: api as typeof services.api, notice, posProductMetadataCacheKey: () => scope },
    currentScopedIdentity: () => ({ account_key: 'ana', resource_id: 'a', permissions: [] }) as never,
    databaseReadGuard: { applies: () => false } as never,
  });
  reportQuery.cancel('tax');
  // The markup has to stand before the two start calls below, and they run again for each test
  // because the earlier panels are gone.
  document.body.innerHTML = `<section id="taxInvoices">${panel}${trendPanel}</section>`;
  startTax();
  startTaxTrend();
  window.loadTaxInvoices = () => services.loadTaxInvoices();
  await services.loadTaxInvoices();
});

describe('a month', () => {
  test('is read at once by its button, and by 查询 after it was picked', async () => {
    element('[data-tax-month-range="previous"]').click();
    await vi.waitFor(() => expect(text('#taxInvoiceRangeLabel')).toBe(`${lastMonth}-01 至 ${lastMonth}-28`));
    input('taxInvoiceMonth').value = '2025-03';
    input('taxInvoiceMonth').dispatchEvent(new Event('change'));
    expect(document.querySelector('[data-tax-month-range].active')).toBeNull();
    // The two requests are the load before the test and the one by the button. Picking 2025-03 has
    // added none; it only took the mark off the range buttons.
    expect(asked()).toEqual([thisMonth, lastMonth].map((month) => salesPaths.taxMonths + month));
    element('#queryTaxInvoices').click();
    await vi.waitFor(() => expect(text('#taxInvoiceRangeLabel')).toBe('2025-03-01 至 2025-03-28'));
  });

  test('that has ended while the page stood open is last month, and what is typed is still saved as its', async () => {
    const pressed = (): string => text('[data-tax-month-range][aria-pressed="true"]');
    expect(pressed()).toBe('本月');
    // Only Date is replaced, so the timers behind `vi.waitFor` go on running. Noon UTC on the
    // first lies within the new month in every time zone.
    vi.useFakeTimers({ now: new Date(`${localMonthKey(1)}-01T12:00:00Z`), toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    document.dispatchEvent(new Event('visibilitychange'));
    expect(pressed()).toBe('上月');
    // The label has moved on to last month, but the form still belongs to the month it was loaded
    // for, and that is the month sent.
    expect(await save()).toEqual([expect.objectContaining({ month: thisMonth })]);
  });

  test('comes in the shop from its own computer, and what was entered from the server', async () => {
    state.databaseConnection = { mode: 'lan' } as DatabaseConnectionState;
    stored = entered({ inbound_tax: 200 });
    await services.loadTaxInvoices();
    // Over the shop's own network one load makes two requests, one for the output and one for the
    // entered amounts; the slice drops the load made before the test.
    expect(asked().slice(1)).toEqual([salesPaths.taxOutput + thisMonth, salesPaths.taxInput + thisMonth]);
    // The page works this out itself: output tax 210 less entered tax 200 leaves 10, and 10 / 200
    // is 5.00%.
    expect(text('#taxComparisonTotals')).toContain('税额差比例5.00%');
  });

  test('is asked for again under a new access when the old one was for another shop', async () => {
    const session = { access_token: 'old', resource_id: 'a' } as DatabaseAccessSession;
    Object.assign(state, { databaseAccessSession: session, databaseAccess: {} });
    provide({
      async syncSelectedDatabaseConnection() {
        state.databaseAccessSession = { ...session, access_token: 'new' };
        return null;
      },
    });
    // Only the first request is refused. The second falls back to the usual answer, since
    // `mockClear` forgets the calls but keeps the implementation.
    api.mockClear().mockRejectedValueOnce(new ApiError(403, { message: '当前授权不属于所选的商品数据库。' }));
    await services.loadTaxInvoices();
    const tokens = api.mock.calls.map(([, options]) => new Headers(options?.headers).get(headers.databaseAccess));
    // The same request goes out twice, first with the old token and then with the one the sync put
    // into the state, and the user hears nothing of the refusal.
    expect([tokens, notice.mock.calls]).toEqual([['old', 'new'], []]);
  });

  test('is read anew when the page finds another way to the shop meanwhile', async () => {
    // The scope changes while the request is under way, so its answer belongs to the former
    // connection. The odd month 2020-01 would show in the label if that answer were used.
    api.mockClear().mockImplementationOnce(async () => {
      scope = 'a|remote||ana';
      return monthOf('2020-01');
    });
    await services.loadTaxInvoices();
    expect([asked().length, text('#taxInvoiceRangeLabel')]).toEqual([2, `${thisMonth}-01 至 ${thisMonth}-28`]);
  });

  test('that can’t be read leaves no figures of another one', async () => {
    input('taxInvoiceMonth').value = '2025-03';
    api.mockRejectedValueOnce(new Error('门店电脑暂时没有响应'));
    await services.loadTaxInvoices();
    expect(text('#outboundTaxTotals')).toBe('门店电脑暂时没有响应');
    // The comparison has to lose its digits too, or the figures of the month loaded before would
    // stand beside the error for 2025-03.
    expect(text('#taxComparisonTotals')).not.toMatch(/\d/);
    expect(notice).toHaveBeenCalledWith('门店电脑暂时没有响应', true);
  });

  test('says on the phone why the shop can’t be reached', async () => {
    const beforeRead = vi.fn().mockRejectedValue(new Error('店主已停用这台设备'));
    provide({ databaseReadGuard: { applies: () => true, beforeRead } as never });
    publishSalesControls();
    api.mockClear();
    await services.loadSalesTarget('tax-invoices');
    // The guard's refusal comes before any request, so the api is never asked and its message
    // takes the place of the totals.
    expect([text('#outboundTaxTotals'), asked()]).toEqual(['店主已停用这台设备', []]);
  });
});

describe('what is entered', () => {
  test('while the month is still being read stays, and the field that was chosen takes the next digit', async () => {
    // Typing inside the fake answer puts it exactly between the request and its result.
    api.mockClear().mockImplementationOnce(async () => {
      type('monthlyMercadoPago', '700');
      input('arcaInboundTax').focus();
      return monthOf(thisMonth, entered({ ...noPlatforms, bank_deposit_total: 500_000 }));
    });
    await services.loadTaxInvoices();
    // The typed 700 outlasts the answer, and the total follows it: one platform amount is enough
    // to replace the stored 500.000.
    expect([input('monthlyMercadoPago').value, text('#monthlyBankDepositTotal')]).toEqual(['700', '$ 700']);
    const { value, selectionStart, selectionEnd } = input('arcaInboundTax');
    // The field in focus did take the loaded 100, and all three characters are selected, so the
    // next digit replaces them instead of being added.
    expect([value, selectionStart, selectionEnd]).toEqual(['100', 0, 3]);
    await services.loadTaxInvoices();
    // Nothing was typed during this second load, so its answer, a month without entries, clears
    // the 700 as well.
    expect(text('#monthlyBankDepositTotal')).toBe('$ 0');
  });

  test('is shown as it was saved, also when an earlier question is answered only then', async () => {
    let answerEarlier = (_: TaxInvoiceMonth): void => {};
    // This load hangs until the test calls `answerEarlier`, so that its answer can arrive after
    // the save.
    api.mockReturnValueOnce(new Promise((resolve) => (answerEarlier = resolve)));
    const earlier = services.loadTaxInvoices();
    await vi.waitFor(() => expect(asked()).toHaveLength(2));
    // The fake server doesn't keep what a PUT carries; `stored` has to be set by hand to what it
    // should give back from now on.
    stored = entered({ inbound_total: 5000 });
    await save();
    await vi.waitFor(() => expect(input('arcaInboundTotal').value).toBe('5.000'));
    answerEarlier(monthOf(thisMonth, entered()));
    await earlier;
    // The older answer holds 1000 and arrives last; it must not replace what was shown after the
    // save.
    expect(input('arcaInboundTotal').value).toBe('5.000');
  });

  test('adds up while it is typed, and is saved as typed', async () => {
    type('arcaInboundTotal', '10.000');
    type('arcaInboundTax', '10000');
    type('monthlyMercadoPago', '1.234,56');
    type('monthlyCuentaDni', '0,10');
    type('monthlyOtherPlatform', '');
    // 1234.56 + 0.10 + 0 is 1234.66. The screen rounds it to whole pesos, 1.235, while the request
    // below keeps the cents.
    expect(text('#monthlyBankDepositTotal')).toBe('$ 1.235');
    // Tax equal to the invoice total is accepted; the next test shows that a single cent above it
    // is refused.
    const amounts = { inbound_total: 10_000, inbound_tax: 10_000, bank_deposit_total: 1234.66 };
    const platforms = { mercado_pago: 1234.56, cuenta_dni: 0.1, other_platform: 0 };
    expect(await save()).toEqual([{ month: thisMonth, ...amounts, ...platforms }]);
    expect(notice).toHaveBeenCalledWith(`${thisMonth} 的数据已保存`);
  });

  test.each([
    ['no amount', 'monthlyCuentaDni', '12-3', '金额'],
    ['more tax than the invoices come to', 'arcaInboundTax', '0,01', '不能大于'],
  ])('is not saved with %s', async (_, id, typed, complaint) => {
    type(id, typed);
    expect(await save()).toEqual([]);
    expect(notice).toHaveBeenCalledWith(expect.stringContaining(complaint), true);
    // The refused text stays in the field as typed, so that it can be corrected.
    expect(input(id).value).toBe(typed);
  });

  test.each([
    ['month', () => (input('taxInvoiceMonth').value = '2025-03')],
    ['shop', () => (scope = 'b|lan||ana')],
    // It may have figures, which those in the empty form would replace.
    ['month that nobody could read', () => (state.taxInvoiceData = null)],
  ])('is not saved as that of another %s', async (_, change) => {
    // Nothing is loaded after the change, so the form still holds the former month or shop, and
    // saving has to be refused until it is read again.
    change();
    expect(await save()).toEqual([]);
    expect(notice).toHaveBeenCalledWith(expect.stringContaining('请先点“查询”'), true);
  });

  test('as one total stays so until somebody types a platform’s own amount', async () => {
    stored = entered({ ...noPlatforms, bank_deposit_total: 500_000 });
    await services.loadTaxInvoices();
    expect([text('#monthlyBankDepositTotal'), element('#taxBankLegacyNote').hidden]).toEqual(['$ 500.000', false]);
    const [request] = await save();
    // No platform keys are sent: the total stays undivided rather than being saved with three
    // zeros beside it.
    expect(request).toEqual({ month: thisMonth, inbound_total: 1000, inbound_tax: 100, bank_deposit_total: 500_000 });
    // The notice comes before the save is quite finished; the button's return marks the point from
    // which typing can go on.
    await vi.waitFor(() => expect(element<HTMLButtonElement>('#saveArcaInbound').disabled).toBe(false));
    type('monthlyMercadoPago', '700');
    expect(text('#monthlyBankDepositTotal')).toBe('$ 700');
  });

  test('is edited as a plain number that is chosen whole, and Enter leads on without saving', async () => {
    const [first, last] = [input('arcaInboundTotal'), input('monthlyOtherPlatform')];
    first.value = '1.234,5';
    first.focus();
    // Focus turns 1.234,5 into the plain 1234.5 and selects its six characters; leaving the field
    // writes it back with separators.
    expect([first.value, first.selectionStart, first.selectionEnd]).toEqual(['1234.5', 0, 6]);
    const enter = () => new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    first.dispatchEvent(enter());
    expect([first.value, document.activeElement?.id]).toEqual(['1.234,5', 'arcaInboundTax']);
    last.focus();
    last.value = '';
    last.dispatchEvent(enter());
    // After the last field Enter leaves the form: the empty field becomes 0, focus falls to the
    // body and no PUT has gone out.
    expect([last.value, document.activeElement, saved()]).toEqual(['0', document.body, []]);
  });
});

describe('the year’s curve', () => {
  const year = (tax_amount: number) => ({ points: [{ month: '2026-01', tax_amount }] });
  const fold = () => element<HTMLDetailsElement>('#taxInvoiceTrendDetails');

  test('is read when it is opened, and once for each shop', async () => {
    // The reset also takes away the usual answer, so exactly two years are on hand, one for each
    // shop.
    api.mockReset().mockResolvedValueOnce(year(70_000)).mockResolvedValueOnce(year(90_000));
    fold().open = true;
    await vi.waitFor(() => expect(text('#taxInvoiceTrendChart')).toContain('7万'));
    expect(text('#taxInvoiceTrendToggleText')).toBe('收起');
    await services.loadTaxInvoiceTrend();
    expect(api).toHaveBeenCalledOnce();
    scope = 'b|lan||ana';
    await services.loadTaxInvoiceTrend();
    expect(text('#taxInvoiceTrendChart')).toContain('9万');
  });

  test('of a shop that was left while it was read is not shown for the next', async () => {
    // These shops don't occur in the test above, so no curve already read for another one can
    // stand in for theirs.
    scope = 'c|lan||ana';
    let answer = (_: unknown): void => {};
    api.mockReset().mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    const late = services.loadTaxInvoiceTrend();
    scope = 'd|lan||ana';
    api.mockResolvedValueOnce(year(90_000));
    await services.loadTaxInvoiceTrend();
    // The first shop's 70,000 arrives only after the second shop's 90,000 is drawn; the chart must
    // go on showing 9万.
    answer(year(70_000));
    await late;
    expect(text('#taxInvoiceTrendChart')).toContain('9万');
  });
});
