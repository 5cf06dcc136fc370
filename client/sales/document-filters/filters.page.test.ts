/*
 * Runs the filters on a real page built from their markup, with the document query replaced by
 * mocks. The tests act as a user does, by pressing keys and rows, and read the outcome from the
 * query parameters, the texts on the keys and the calls to the mocks. The filters are module state
 * that outlives a test, so each test starts with a new shop scope, which makes loadingPeople reset
 * them before a reply arrives.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { SalesDocuments } from '../../../contract/sales';
import { element, nextFrame } from '../../ui/page-under-test';
import dialogs from './dialogs.html?raw';
import markup from './filters.html?raw';
import { startDocumentFilters } from './start';

const documents = { query: vi.fn(async () => {}), invalidate: vi.fn() };

const register = (code: string | null, name: string, more = {}) => ({
  code,
  name,
  note: '',
  selectable: true,
  checkout_permitted: true,
  ...more,
});
/**
 * Each entry covers a rule: cashier 8 has no label and goes by its code, the markup in the other
 * label must appear as plain text, the second name for register 3 is ignored, the device without a
 * code is listed but can't be chosen, and the one that may not take cash is left out.
 */
const people = {
  multi_select: 1,
  operators: ['7', '8'],
  operator_labels: { 7: 'Ana <b>' },
  operator_filter_enabled: true,
  register_roster_verified: true,
  registers: ['1', '3'],
  register_options: [
    register('1', 'Caja 1'),
    register('3', 'Caja 3'),
    register('3', 'Caja 3 bis'),
    register(null, 'Sunmi', { selectable: false, note: '没有收过银' }),
    register('4', 'Oficina', { checkout_permitted: false }),
  ],
} as unknown as SalesDocuments;

let shop = 0;
const scope = (): string => `shop ${shop}`;
/**
 * A test can pass an earlier scope to deliver a reply that comes too late.
 */
const arrive = (changes: Partial<SalesDocuments> = {}, from = scope()): void =>
  window.VarnoDocumentQuery?.setPeople({ ...people, ...changes }, from);
const sent = (): Record<string, string> =>
  Object.fromEntries(window.VarnoReceiptSearch?.query(new URLSearchParams()) ?? []);
const press = (selector: string): void => element(selector).click();
/**
 * The text of a row runs together: name, then note, then the tick when it is chosen.
 */
const rows = (): string[] =>
  [...document.querySelectorAll('#salesMultiFilterOptions button')].map((row) => row.textContent);
const text = (id: string): string => element(`#${id}`).textContent;

function choose(key: string, ...codes: string[]): void {
  press(key);
  // A press toggles, so a code that is already chosen would be unticked here.
  for (const code of codes) press(`[data-multi-code="${code}"]`);
  press('#salesMultiFilterConfirm');
}

beforeEach(() => {
  document.body.innerHTML = `
    <form id="salesDocumentsFilters"><input id="salesDocumentsStartAt">${markup}</form>${dialogs}
    <form id="salesDetailsFilters"><select id="salesDetailsRegister"><option value="">全部收银台</option><option value="3">Caja 3</option></select>
      <button type="button" id="openDetailRegister"></button></form>
    <select id="salesComparisonRegister"></select><select id="salesComparisonOperator"></select>`;
  window.VarnoSalesDocumentsQuery = documents;
  startDocumentFilters();
  shop += 1;
  window.VarnoDocumentQuery?.loadingPeople(scope());
  arrive();
  // Setting up may already have called the mocks; the tests count only what comes after it.
  vi.clearAllMocks();
});

describe('several at once', () => {
  test('registers, cashiers and ways of paying narrow the list together, in one query', async () => {
    choose('#openSalesRegisters', '3', '1');
    choose('#openSalesCashiers', '7');
    choose('#openSalesPaymentMethods', 'qr', 'f9');
    // queryAgain puts the query off to the next animation frame and cancels the one before, so
    // three confirmed choices end in one call.
    expect(documents.query).not.toHaveBeenCalled();
    await nextFrame();
    expect(documents.query).toHaveBeenCalledOnce();
    // Registers were pressed as 3, 1 but are sent sorted. The hidden select holds 3, the first one
    // pressed.
    expect(sent()).toEqual({ register: '["1","3"]', operator: '7', payment_method: '["f9","qr"]' });
    expect(element<HTMLSelectElement>('#salesDocumentsRegister').value).toBe('3');
    expect(['openSalesRegisters', 'openSalesCashiers'].map(text)).toEqual(['已选2项', 'Ana <b>']);
  });

  test('what was ticked counts only once it is confirmed', async () => {
    press('#openSalesRegisters');
    press('[data-multi-code="3"]');
    press('#salesMultiFilterCancel');
    await nextFrame();
    expect([sent(), documents.query.mock.calls]).toEqual([{}, []]);
  });

  test('an older server takes one of each', () => {
    arrive({ multi_select: undefined });
    choose('#openSalesRegisters', '3', '1');
    // The refused dialog stays open with both codes pending. Pressing 1 again takes it away, and
    // the single code left can be confirmed.
    expect(text('salesMultiFilterError')).toContain('只能每类选一项');
    press('[data-multi-code="1"]');
    press('#salesMultiFilterConfirm');
    expect(sent()).toEqual({ register: '3' });
  });

  test('an answer that leaves one out is refused', () => {
    choose('#openSalesRegisters', '3', '1');
    // The reply reports "3" where the list of 1 and 3 was sent, so assertApplied throws through
    // setPeople.
    expect(() => arrive({ applied_filters: { register: '3', operator: '', payment_method: '' } })).toThrow('重新查询');
  });
});

describe('who can be chosen', () => {
  test('are the devices that take cash, each register once, and whoever was chosen before', () => {
    press('#openSalesRegisters');
    expect(rows()).toEqual(['全部收银台✓', 'Caja 1', 'Caja 3', 'Sunmi没有收过银']);
    press('#salesMultiFilterClose');
    choose('#openSalesCashiers', '7');
    // A cashier who is gone stays chosen and listed, unlike a register, which setPeople drops.
    arrive({ operators: ['8'] });
    press('#openSalesCashiers');
    expect(rows()).toEqual(['全部收银员', '8', '7（已不在名单）✓']);
  });

  test('a register that is gone is asked for no longer, and the list is read without it', async () => {
    choose('#openSalesRegisters', '3', '1');
    // Lets the query for the choice itself run first, so the one counted below can only come from
    // the reply.
    await nextFrame();
    vi.clearAllMocks();
    // These must match what was sent, because setPeople compares them before it drops register 3;
    // otherwise it would throw.
    const applied_filters = { register: '["1","3"]', operator: '', payment_method: '' };
    arrive({ applied_filters, register_options: [register('1', 'Caja 1')] });
    expect(documents.invalidate).toHaveBeenCalled();
    await nextFrame();
    expect(documents.query).toHaveBeenCalledOnce();
    expect([sent(), text('openSalesRegisters')]).toEqual([{ register: '1' }, 'Caja 1']);
  });

  test('another shop begins with all, and a late answer of the last one changes nothing', () => {
    choose('#openSalesPaymentMethods', 'qr');
    const before = scope();
    shop += 1;
    window.VarnoDocumentQuery?.loadingPeople(scope());
    // The reply carries the scope of the last shop and is ignored, so the cashier key and the
    // comparison select stay disabled as loadingPeople left them.
    arrive({}, before);
    expect(sent()).toEqual({});
    expect(element<HTMLButtonElement>('#openSalesCashiers').disabled).toBe(true);
    expect(element<HTMLSelectElement>('#salesComparisonOperator').disabled).toBe(true);
  });

  test('stay chosen, and can be, when a page that has just opened finds its shop', () => {
    window.VarnoDocumentQuery?.loadingPeople('|server|https://shop|7');
    choose('#openSalesPaymentMethods', 'qr');
    press('#openSalesPaymentMethods');
    press('[data-multi-code="f9"]');
    // The scope changes while qr is confirmed and f9 is only pending. This pair of scopes counts
    // as the same shop, so the choice is kept and the open dialog can still be confirmed.
    window.VarnoDocumentQuery?.loadingPeople('4820|lan|http://localhost:3001|7');
    press('#salesMultiFilterConfirm');
    expect(sent()).toEqual({ payment_method: '["f9","qr"]' });
    // Here only the leading number differs, 4820 against 4821, and that is another shop: the
    // choices are reset.
    window.VarnoDocumentQuery?.loadingPeople('4821|lan|http://localhost:3001|7');
    expect(sent()).toEqual({});
  });

  test('one register or cashier is chosen for the details, by arrow keys too', () => {
    const changed = vi.fn();
    element('#salesDetailsRegister').addEventListener('change', changed);
    press('#openDetailRegister');
    expect(document.activeElement?.getAttribute('data-cashier-code')).toBe('');
    // Focus starts on the row for all, the first one; going up from there must end on Caja 3.
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
    (document.activeElement as HTMLElement).click();
    expect([changed.mock.calls.length, text('openDetailRegister')]).toEqual([1, 'Caja 3']);
    expect(element<HTMLDialogElement>('#salesCashierPicker').open).toBe(false);
  });
});

describe('a receipt', () => {
  const type = (typed: string): void => {
    // Setting the value from code fires no event, so the input event is sent by hand, and it has
    // to bubble as a real one does.
    element<HTMLInputElement>('#salesDocumentsSearch').value = typed;
    element('#salesDocumentsSearch').dispatchEvent(new Event('input', { bubbles: true }));
  };

  test('is found by its number or by its amount', async () => {
    type(' 0003-17 ');
    // Typing makes the present list invalid at once but doesn't ask for a new one; switching to
    // the amount does.
    expect(documents.invalidate).toHaveBeenCalledOnce();
    expect(documents.query).not.toHaveBeenCalled();
    expect(sent()).toEqual({ receipt_query: '0003-17' });
    type('1.234,50');
    press('[data-receipt-search="amount_query"]');
    expect(sent()).toEqual({ amount_query: '1234.50' });
    expect(documents.query).toHaveBeenCalledOnce();
  });

  test('is not looked for by an amount that can not be read', () => {
    // Keeps the page from being left when the form is submitted, and records whether a submit got
    // as far as the form.
    const submitted = vi.fn((event: Event) => event.preventDefault());
    element('#salesDocumentsFilters').addEventListener('submit', submitted);
    type('0003-17');
    press('[data-receipt-search="amount_query"]');
    press('#querySalesDocuments');
    expect([documents.query.mock.calls, submitted.mock.calls]).toEqual([[], []]);
    expect(element('#salesDocumentsSearchStatus').checkVisibility()).toBe(true);
    // 17 can be read as an amount, so the message goes while typing and the same button now
    // submits.
    type('17');
    expect(element('#salesDocumentsSearchStatus').checkVisibility()).toBe(false);
    press('#querySalesDocuments');
    expect(submitted).toHaveBeenCalledOnce();
  });
});
