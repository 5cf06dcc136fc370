/*
 * Runs the receipts list, its settings form and the opened receipt against a small page with the
 * real styles, since some checks depend on layout and visibility. Before each test the markup, the
 * stored settings, the shared state and the services are set up afresh. The tests then draw or
 * open receipts through the same functions the page uses, and read the outcome from the elements,
 * the state and the local storage. The shop is a variable of its own, so that a test can change it
 * between two steps.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { SalesDocument, SalesDocuments } from '../../../contract/sales';
import type { ScopedIdentity } from '../../core/identity';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import details from '../periods/details.html?raw';
import type { DocumentQuery } from '../published';
import { salesLocalDate } from '../session/dates';
import { clearSelectedSalesDocument, documentsReturn } from '../session/selected-document';
import { salesState } from '../state';
import { salesDocumentsPreferences } from './preferences';
import './panel.css';
import { openSalesDocumentDetails, renderSelectedSalesDocument } from './selected-receipt';
import { renderSalesDocumentsTable } from './table';
import {
  renderSalesDocumentsTableSettingsForm,
  resetSalesDocumentsTableSettingsForm,
  saveSalesDocumentsTablePreferencesFromForm,
} from './table-settings';

/**
 * The account key is the ending of the storage name under which the settings are looked up further
 * down.
 */
const identity = { account_key: '1', resource_id: '7' } as unknown as ScopedIdentity;
let scope = 'shop 1';

/**
 * The angle brackets show whether text is escaped, and the count of 0 whether it is kept apart
 * from a missing one.
 */
const receipt = {
  receipt_no: '0003-<7>',
  register: '3',
  operator: '12',
  operator_name: 'Ana',
  sold_at: '2025-12-31 20:41:05',
  item_count: 0,
  sale_amount: 1234.5,
  discount_amount: 12.5,
} as SalesDocument;
const reply = (...items: SalesDocument[]) => ({ items, total: items.length, page: 1, page_size: 20 }) as SalesDocuments;

beforeEach(() => {
  document.body.innerHTML = `
    <section id="salesDocuments" class="active">
      <table class="sales-documents" id="salesDocumentsTable"><colgroup id="salesDocumentsColgroup"></colgroup>
        <thead id="salesDocumentsHeader"></thead><tbody id="salesDocumentsBody"></tbody></table>
      <form id="salesDocumentsTableSettingsForm"><input name="header_font_size"><input name="body_font_size">
        <input type="checkbox" name="show_decimals"><div id="salesDocumentsColumnSettingsRows"></div></form>
    </section>
    <section id="salesDetails">
      <div id="salesSelectedDocument" class="hidden"><b id="salesSelectedDocumentTitle"></b><small id="salesSelectedDocumentMeta"></small></div>
      <form id="salesDetailsFilters">${details}
        <select id="salesDetailsRegister"><option value="">全部收银台</option></select><input id="salesDetailsProductSearch"></form>
    </section>`;
  localStorage.clear();
  scope = 'shop 1';
  // The clone keeps what one test writes into nested state out of the next one's starting values.
  Object.assign(state, structuredClone(salesState));
  // The way back is held outside the shared state, so resetting that state wouldn't clear it.
  documentsReturn.scope = null;
  provide({
    currentScopedIdentity: () => identity,
    // Read through a function, so that a later assignment to the variable counts from the next
    // call on.
    posProductMetadataCacheKey: () => scope,
    renderSelectedSalesDocument,
    resetSalesDetailsIdleState: () => {},
    openSales: vi.fn(async () => {}),
  });
});

describe('a receipt in the list', () => {
  const cell = (key: string): HTMLElement => element(`[data-sales-document-key="${key}"]`);
  // Any white space becomes a plain space, so a non-breaking one within an amount still equals the
  // expected text.
  const value = (key: string) => element('.sales-document-value', cell(key)).textContent.replace(/\s/g, ' ');

  test('shows what was sold, and text as text', () => {
    renderSalesDocumentsTable(reply(receipt));
    const keys = ['receipt_no', 'sold_at', 'operator', 'sale_amount', 'discount_amount', 'item_count'];
    // The year is expected only when it isn't the current one; otherwise the result would depend
    // on when the test runs.
    const year = new Date().getFullYear() === 2025 ? '' : '2025-';
    expect(keys.map(value)).toEqual(['0003-<7>', `${year}12-31 20:41:05`, 'Ana', '$ 1.234,50', '-$ 12,50', '0']);
    expect({ ...element('.sales-document-row').dataset }).toEqual({
      receiptNo: '0003-<7>',
      register: '3',
      operator: 'Ana',
      soldAt: '2025-12-31 20:41:05',
    });
  });

  test('has a line for each pair of fields, and one alone takes all of it', () => {
    const keys = ['receipt_no', 'sold_at', 'register', 'operator', 'sale_amount', 'discount_amount', 'item_count'];
    // Register leaves operator alone in the second pair, and the third pair disappears altogether.
    const hidden = new Set(['register', 'sale_amount', 'discount_amount']);
    const columns = keys.map((key) => ({ key, visible: !hidden.has(key) }));
    // With the present order version the given order is kept. Payments isn't among the keys, so it
    // is added at the end, visible, as the partner of the item count.
    state.salesDocumentsTablePreferences = salesDocumentsPreferences({ orderVersion: 8, columns });
    renderSalesDocumentsTable(reply(receipt));
    const cells = [...document.querySelectorAll<HTMLElement>('.sales-document-row > td')];
    // Cells with the same top edge stand on one line, so this reads the lines as they are laid out
    // and not as the markup orders them.
    const lines = [...new Set(cells.map(({ offsetTop }) => offsetTop))].map((top) =>
      cells.filter(({ offsetTop }) => offsetTop === top).map(({ dataset }) => dataset.salesDocumentKey),
    );
    expect(lines).toEqual([['receipt_no', 'sold_at'], ['operator'], ['item_count']]);
    // Operator spans the full line. The item count has just half of one, because its partner
    // payments keeps its place although no cell is drawn for it here.
    expect(cell('operator').offsetWidth).toBeGreaterThan(1.5 * cell('item_count').offsetWidth);
  });
});

describe('the settings of the list', () => {
  const tick = (key: string): HTMLInputElement => element<HTMLInputElement>(`[name="column_visible_${key}"]`);

  test('are kept for the account and used at once', () => {
    renderSalesDocumentsTable(reply(receipt));
    renderSalesDocumentsTableSettingsForm();
    tick('register').checked = false;
    // Moving the row in the form is what changes the order: receipt number comes first, and with
    // register hidden the time follows it.
    element('#salesDocumentsColumnSettingsRows').prepend(element('[data-column-key="receipt_no"]'));
    element<HTMLInputElement>('[name="show_decimals"]').checked = false;
    // Above the greatest body size of 28, so the value kept must be 28 and not 40.
    element<HTMLInputElement>('[name="body_font_size"]').value = '40';
    saveSalesDocumentsTablePreferencesFromForm();
    const shown = [...document.querySelectorAll<HTMLElement>('#salesDocumentsBody td')];
    expect(shown.slice(0, 2).map(({ dataset }) => dataset.salesDocumentKey)).toEqual(['receipt_no', 'sold_at']);
    // The comma separates the decimals, as in 1.234,50, so its absence shows that they are gone.
    expect(element('[data-sales-document-key="sale_amount"]').textContent).not.toContain(',');
    // Read back through the same parser that a new visit would use, so the comparison covers the
    // stored form as well as the state.
    const kept = salesDocumentsPreferences(JSON.parse(localStorage.getItem('varno-sales-documents-table:1') ?? ''));
    expect(kept).toEqual(state.salesDocumentsTablePreferences);
    expect(kept).toMatchObject({ bodyFontSize: 28, showDecimals: false });
  });

  test('leave at least one field, and change nothing before they are saved', () => {
    renderSalesDocumentsTableSettingsForm();
    for (const box of document.querySelectorAll<HTMLInputElement>('[name^="column_visible_"]')) box.checked = false;
    // The function itself is passed, without a call, so that the expectation can catch what it
    // throws; the text is matched as a part of the message.
    expect(saveSalesDocumentsTablePreferencesFromForm).toThrow('至少');
    resetSalesDocumentsTableSettingsForm();
    // The boxes were all cleared by hand, so a ticked one proves that the form was drawn again
    // from the settings in force.
    expect(tick('register').checked).toBe(true);
    expect(localStorage.length).toBe(0);
  });
});

describe('a receipt that was opened', () => {
  const field = (id: string): string => element<HTMLInputElement | HTMLSelectElement>(`#salesDetails${id}`).value;
  const search = (): string[] => ['Start', 'End', 'Register', 'ProductSearch'].map(field);
  // Opening needs nothing but the data attributes, so a plain object does in place of a table row.
  const open = (receiptNo: string, soldAt?: string) =>
    openSalesDocumentDetails({ dataset: { receiptNo, register: '3', soldAt } });

  test('takes the place of a search, which then has the same days and words as before', async () => {
    Object.assign(element('#salesDetailsStart'), { value: '2026-03-01' });
    Object.assign(element('#salesDetailsEnd'), { value: '2026-03-07' });
    Object.assign(element('#salesDetailsProductSearch'), { value: 'leche' });
    // The register select offers no 3 at first; its option has to be added for the choice to hold.
    await open('7', '2025-12-31 20:41:05');
    expect(search()).toEqual(['2025-12-31', '2025-12-31', '3', '']);
    expect(element('#salesSelectedDocumentTitle').textContent).toBe('单据 7');
    expect(element('#salesDetailsFilters').checkVisibility()).toBe(false);
    // This text has no date in front, so the search falls on today. It is also a second receipt in
    // a row, which must not replace the remembered search: clearing has to bring back March and
    // not the last day of 2025.
    await open('8', 'ayer');
    expect(search()).toEqual([salesLocalDate(), salesLocalDate(), '3', '']);
    // The spy returns the register at the moment of the call. Its last result being empty proves
    // that the old choice was written before the people were brought in line with it.
    const registerShown = vi.fn(() => field('Register'));
    window.VarnoDocumentQuery = { syncDetailPeople: registerShown } as unknown as DocumentQuery;
    clearSelectedSalesDocument();
    expect(search()).toEqual(['2026-03-01', '2026-03-07', '', 'leche']);
    expect(registerShown).toHaveLastReturnedWith('');
    // The window outlives the markup and isn't reset before each test, so the query is taken off
    // again here.
    delete window.VarnoDocumentQuery;
    expect(element('#salesDetailsFilters').checkVisibility()).toBe(true);
  });

  test('leads back to the list of its shop, also by way of another receipt', async () => {
    await open('7');
    // The list is no longer the active page, but the bar of receipt 7 is still shown, so opening 8
    // keeps the first shop although the scope has changed.
    element('#salesDocuments').classList.remove('active');
    scope = 'shop 2';
    await open('8');
    expect(documentsReturn.scope).toBe('shop 1');
    clearSelectedSalesDocument();
    // By now neither the list is active nor the bar shown, so this receipt has no list to lead
    // back to.
    await open('9');
    expect(documentsReturn.scope).toBeNull();
  });
});
