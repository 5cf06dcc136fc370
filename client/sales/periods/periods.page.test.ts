/*
 * Tries the date controls of the sales reports on a page built from their own HTML. The tests set
 * fields or press buttons and then look at the query that salesQuery builds, at the marks on the
 * buttons or at the shared state. Before each of them the markup, the state and the services are
 * set up anew, and startPeriods and initializeSalesDates run on that page. The date is held at one
 * moment, so "today" is known, and the loaders are mocks that fetch nothing.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { salesState } from '../state';
import categories from './categories.html?raw';
import details from './details.html?raw';
import documents from './documents.html?raw';
import { salesQuery } from './query';
import { initializeSalesDates } from './range-buttons';
import { startPeriods } from './start';

/** Thursday, 15:30 in the shop. */
const now = new Date('2026-03-12T18:30:00Z');

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
/**
 * Several reports have a preset with the same key, so it takes both attributes to find one button.
 */
const preset = (key: string, prefix = 'salesDocuments'): HTMLButtonElement =>
  element<HTMLButtonElement>(`[data-sales-range="${key}"][data-sales-prefix="${prefix}"]`);
const customToggle = (): HTMLElement => element('[data-sales-custom-range][data-sales-prefix="salesDocuments"]');
/**
 * Includes the button for a custom range, which carries the same prefix attribute.
 */
const activePresets = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('[data-sales-prefix="salesDocuments"].active')].map(
    ({ textContent }) => textContent,
  );
/**
 * As a plain object the query can be compared whole, so toEqual also notices a parameter too many.
 */
const asked = (prefix: Parameters<typeof salesQuery>[0], page?: number): Record<string, string> =>
  Object.fromEntries(salesQuery(prefix, page));

/**
 * A value set by script fires no event, so the one that typing would cause is sent by hand; it
 * bubbles to reach listeners further up.
 */
function fill(id: string, value: string): void {
  field(id).value = value;
  field(id).dispatchEvent(new Event('input', { bubbles: true }));
}

function chooseDetailsRange(key: string): void {
  const range = element<HTMLSelectElement>('#salesDetailsRange');
  range.value = key;
  range.dispatchEvent(new Event('change', { bubbles: true }));
}

const loadSalesDocuments = vi.fn(async () => {});

beforeEach(() => {
  // Just Date is faked; timers go on running for real.
  vi.useFakeTimers({ now, toFake: ['Date'] });
  // The search box and the two selects are added by hand beside the markup of the details, because
  // the tests below set them.
  document.body.innerHTML = `<form>${documents}</form><form>${details}
    <input id="salesDetailsProductSearch"><select id="salesDetailsOperator"><option></option><option>7</option></select>
    <select id="salesDetailsRegister"><option></option><option>3</option></select></form><form>${categories}</form>`;
  // The clone gives each test its own nested objects, so a change made in one doesn't reach the
  // next.
  Object.assign(state, structuredClone(salesState), { salesRangePresets: undefined });
  // Clears the counted calls and an answer left by another test, then lets loading succeed at
  // once.
  loadSalesDocuments.mockReset().mockResolvedValue(undefined);
  provide({ loadSalesDocuments, loadSalesCategories: async () => {}, resetSalesDetailsIdleState: vi.fn() });
  startPeriods();
  initializeSalesDates();
});

afterEach(() => {
  vi.useRealTimers();
});

test('“today” is the shop’s, also on a device where the next day has come', () => {
  // At 01:00 UTC on the 13th it is still 22:00 on the 12th in the shop.
  vi.setSystemTime(new Date('2026-03-13T01:00:00Z'));
  const days = { start_date: '2026-03-12', end_date: '2026-03-12' };
  for (const prefix of ['salesDocuments', 'salesCategories'] as const) {
    // Empties what the setup wrote, so the days have to be found again under the new time.
    field(`${prefix}Start`).value = field(`${prefix}End`).value = '';
    initializeSalesDates();
    expect(asked(prefix)).toMatchObject(days);
    expect(preset('today', prefix).ariaPressed).toBe('true');
    // Going to yesterday and back shows that a press on the preset finds the shop's day too, not
    // just the first filling.
    preset('yesterday', prefix).click();
    preset('today', prefix).click();
    expect([asked(prefix), preset('today', prefix).ariaPressed]).toEqual([expect.objectContaining(days), 'true']);
  }
});

describe('the presets', () => {
  test('one is marked: the one that was pressed, when two mean the same days', () => {
    // A Sunday: the last seven days and the current week both begin on Monday the 9th, so the
    // dates alone can't tell which button was pressed.
    vi.setSystemTime(new Date('2026-03-15T15:00:00Z'));
    preset('7').click();
    expect([activePresets(), field('salesDocumentsStart').value]).toEqual([['近7天'], '2026-03-09']);
    customToggle().click();
    expect(activePresets()).toEqual(['选择范围']);
    preset('week').click();
    expect([activePresets(), element('#salesDocumentsCustomRange').classList.contains('hidden')]).toEqual([
      ['本周'],
      true,
    ]);
  });

  test('one that loads can be pressed again only when its report is there', async () => {
    // Takes over the promise's resolve below, which keeps the report loading until the test calls
    // it.
    let answer = (): void => {};
    loadSalesDocuments.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    preset('week').click();
    expect([preset('week').disabled, preset('week').ariaBusy]).toEqual([true, 'true']);
    // click() does nothing on a disabled button, so the event is dispatched directly to try a
    // second press all the same.
    preset('week').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
    expect(loadSalesDocuments).toHaveBeenCalledTimes(1);
    answer();
    // The button is freed after the promise settles, not in the same step, hence the waiting.
    await vi.waitFor(() => expect([preset('week').disabled, preset('week').ariaBusy]).toEqual([false, null]));
  });
});

describe('a range to the minute', () => {
  // Opens the custom panel, without which the receipts are asked by whole days.
  beforeEach(() => customToggle().click());

  test('is asked for as it was typed, on the shop’s clock', () => {
    fill('salesDocumentsStartAt', '2024-05-01T08:00');
    fill('salesDocumentsEndAt', '2024-05-01T12:30');
    expect([asked('salesDocuments'), element('#salesDocumentsDateLabel').textContent]).toEqual([
      {
        start_date: '2024-05-01',
        end_date: '2024-05-01',
        start_at: '2024-05-01T08:00',
        end_at: '2024-05-01T12:30',
        page: '1',
        page_size: '20',
      },
      '2024-05-01',
    ]);
  });

  // One row for each refusal: before 2016-01-01, after the end of today, start behind end, and a
  // missing start.
  test.each([
    ['2015-06-01T00:00', '2026-03-12T10:00', '最多向前选择10年'],
    ['2026-03-12T00:00', '2026-03-13T00:00', '时间还没到'],
    ['2026-03-12T11:00', '2026-03-12T10:00', '晚于'],
    ['', '2026-03-12T10:00', '完整'],
  ])('from %j to %s is refused', (start, end, reason) => {
    fill('salesDocumentsStartAt', start);
    fill('salesDocumentsEndAt', end);
    expect(() => salesQuery('salesDocuments')).toThrow(reason);
  });

  test('that begins with this week ends today, and not on a Sunday to come', () => {
    // This week runs to Sunday the 15th, so the end has to be drawn back to the 12th at 23:59.
    preset('week').click();
    customToggle().click();
    expect(asked('salesDocuments')).toMatchObject({ start_at: '2026-03-09T00:00', end_at: '2026-03-12T23:59' });
  });

  test('of the details ends now at the latest, and counts only without a receipt', () => {
    chooseDetailsRange('custom');
    fill('salesDetailsStartAt', '2026-03-12T08:00');
    // One minute past the fixed time. The receipts would accept it, since their limit is 23:59.
    fill('salesDetailsEndAt', '2026-03-12T15:31');
    expect(() => salesQuery('salesDetails')).toThrow('时间还没到');
    fill('salesDetailsEndAt', '2026-03-12T15:30');
    expect(asked('salesDetails')).toMatchObject({ end_at: '2026-03-12T15:30' });
    // The select still says custom, yet the chosen receipt switches the minute range off.
    state.selectedSalesDocument = { receiptNo: '98-1', register: '', operator: '', soldAt: '' };
    expect(asked('salesDetails')).not.toHaveProperty('start_at');
  });

  test('must come back with the report', () => {
    // %3A is an encoded colon; URLSearchParams decodes it, so the text equals the one in the
    // reply.
    const path = '/api/pos-sales/documents?start_at=2024-05-01T08%3A00&end_at=2024-05-01T12%3A30';
    const verify = (reply: object, asked = path): unknown => window.VarnoSalesMinuteRange?.verify(asked, reply);
    const reply = { start_at: '2024-05-01T08:00', end_at: '2024-05-01T12:30' };
    // toBe asks for the very same object, so a matching reply has to come back uncopied.
    expect(verify(reply)).toBe(reply);
    expect(() => verify({ ...reply, end_at: '2024-05-01T12:31' })).toThrow('不是所选时间');
    // Two cases that go unchecked: a route that isn't listed, and a listed one asked without
    // bounds.
    expect(() => verify({ items: [] }, path.replace('documents', 'details'))).not.toThrow();
    expect(() => verify({ items: [] }, '/api/pos-sales/documents?page=1')).not.toThrow();
  });
});

describe('the details', () => {
  // Digits with spaces between them are joined and sent as a barcode; other text is trimmed and
  // sent as a product name.
  test.each([
    ['779 123 456', { barcode: '779123456' }],
    ['  Leche 1 L ', { product_name: 'Leche 1 L' }],
  ])('look for %j', (text, expected) => {
    field('salesDetailsProductSearch').value = text;
    // Seven days with today included: from the 6th to the 12th.
    expect(asked('salesDetails', 2)).toMatchObject({
      ...expected,
      start_date: '2026-03-06',
      page: '2',
      page_size: '50',
    });
  });

  test('of the last seven days end today, though the page has stood open since yesterday', () => {
    // It is now 08:00 on the next day in the shop, and the range moves along by a day without a
    // press.
    vi.setSystemTime(new Date('2026-03-13T11:00:00Z'));
    expect(asked('salesDetails')).toMatchObject({ start_date: '2026-03-07', end_date: '2026-03-13' });
  });

  test('of a receipt ask for nothing but that', () => {
    // Chosen beforehand to show that a receipt's query leaves the operator out.
    element<HTMLSelectElement>('#salesDetailsOperator').value = '7';
    state.selectedSalesDocument = { receiptNo: '98-1', register: '', operator: '', soldAt: '' };
    expect(asked('salesDetails')).toMatchObject({ receipt_no: '98-1' });
    expect(asked('salesDetails')).not.toHaveProperty('operator');
  });

  test('forget their lines and the register when their days change', () => {
    element<HTMLSelectElement>('#salesDetailsRegister').value = '3';
    chooseDetailsRange('yesterday');
    // Compared whole, so a register still in the query would fail the test.
    expect([asked('salesDetails'), state.salesDetailsDatesChanged]).toEqual([
      { start_date: '2026-03-11', end_date: '2026-03-11', page: '1', page_size: '50' },
      true,
    ]);
  });
});

test('categories are asked by their days alone', () => {
  // Page 3 is passed in and must not appear, nor a page size.
  expect(asked('salesCategories', 3)).toEqual({ start_date: '2026-03-12', end_date: '2026-03-12' });
});
