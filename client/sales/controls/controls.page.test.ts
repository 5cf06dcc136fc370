/*
 * Runs the controls of the sales pages on real markup, with the requests and drawings behind
 * `services` replaced by mocks. The tests press, type and submit, or call the published control
 * directly, and then look at the calls and at `state`. The shop is played by `scope` and the
 * rights by `identity`; changing either shows what may be kept and what has to be read again.
 * Markup, state and services are set up anew before each test, in that order, and the controls are
 * started last.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { SalesDetails } from '../../../contract/sales';
import { databaseChangeEvent } from '../../core/host/change-stream';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { services as present, provide } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import details from '../periods/details.html?raw';
import { documentsReturn } from '../session/selected-document';
import { startSalesSession } from '../session/start';
import { salesState } from '../state';
import { publishSalesControls, startSalesControls } from './start';

/**
 * The fields of the details come from the real `details.html`, so the test notices when their ids
 * change. The rest is the least that the controls look for; `max` is the last page that can be
 * jumped to.
 */
const markup = `
  <section id="salesDocuments">
    <div id="salesDocumentsPagination"><form id="salesDocumentsPage"><input id="salesDocumentsPageInput" max="9"></form></div>
    <table id="salesDocumentsTable"><tbody><tr tabindex="0" data-receipt-no="98-7"><td>98-7</td><td><button>付款</button></td></tr></tbody></table>
    <details id="salesComparisonDetails"><summary><span id="salesComparisonToggleText"></span></summary></details>
  </section>
  <section id="salesDetails">
    <button id="backToSalesDocuments"></button>
    <form id="salesDetailsFilters">${details}<div><input id="salesDetailsProductSearch"></div></form>
    <span id="salesDetailsPage"></span><button id="salesDetailsPrev"></button><button id="salesDetailsNext"></button>
  </section>`;

/**
 * Read through a function at each call, so a test moves to another shop by assigning it.
 */
let scope = 'shop 1';
/**
 * By default nothing fails and no product editor is waiting to be restored.
 */
const services = {
  loadSalesDocuments: vi.fn(async () => {}),
  loadSalesDetails: vi.fn(async () => {}),
  resetSalesDetailsIdleState: vi.fn(),
  renderSalesDetailsTable: vi.fn(),
  renderSelectedSalesDocument: vi.fn(),
  openSalesDocumentDetails: vi.fn(async () => {}),
  openSales: vi.fn(async () => {}),
  restorePosRecentSalesEditor: vi.fn(() => false),
  notice: vi.fn(),
};
const identity = { account_key: '1', resource_id: '7', permissions: ['view_sales'] } as unknown as ScopedIdentity;

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
/**
 * Asked for at each use, because the control is published again before each test.
 */
const control = () => {
  if (!window.VarnoSalesDetailsControl) throw new Error('Nothing reaches the details.');
  return window.VarnoSalesDetailsControl;
};

beforeEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = markup;
  scope = 'shop 1';
  // A deep copy, so that a test which changes `salesPages` doesn't change the starting state of
  // the next one.
  Object.assign(state, structuredClone(salesState), { salesDetailsController: null, salesDetailsGeneration: 0 });
  // Provided before the session starts, which may already ask for the shop.
  provide({ ...services, posProductMetadataCacheKey: () => scope, currentScopedIdentity: () => identity });
  startSalesSession();
  publishSalesControls();
  startSalesControls();
});

describe('the list of receipts', () => {
  const jump = (page: string): void => {
    field('salesDocumentsPageInput').value = page;
    element<HTMLFormElement>('#salesDocumentsPage').requestSubmit();
  };

  test('turns to pages that there are', async () => {
    // None of these leads to a request: zero, a fraction, a page past the last and an empty field
    // are no pages to turn to, and the call for 9 must stay the only one.
    for (const page of ['0', '1', '2.5', '10', '']) jump(page);
    jump('9');
    await vi.waitFor(() => expect(services.loadSalesDocuments.mock.calls).toEqual([[9, false, true]]));
  });

  test('leads into a receipt by mouse and key, but for the row’s own keys', () => {
    const row = element('[data-receipt-no]');
    // A cell stands for its row, and Enter on the row does the same. The button inside has its own
    // purpose, so two calls are expected from three actions.
    element('td:first-child', row).click();
    row.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    element('button', row).click();
    expect(services.openSalesDocumentDetails.mock.calls).toEqual([[row], [row]]);
  });
});

describe('the way back from a receipt', () => {
  test.each([
    ['keeps the list that it was opened from', 'shop 1', true],
    ['reads the list anew in another shop', 'shop 2', false],
  ])('%s', (_, now, preserveDocuments) => {
    // The shop in which the receipt was opened. It is compared with the present one on the way
    // back.
    documentsReturn.scope = 'shop 1';
    scope = now;
    element('#backToSalesDocuments').click();
    expect(services.openSales).toHaveBeenCalledWith('documents', { preserveDocuments });
    // Used up by going back, so it can't vouch for the list a second time.
    expect(documentsReturn.scope).toBeNull();
  });

  // When the editor reports that it was restored, the list must not be opened over it.
  test('leads to the product that was being edited', () => {
    services.restorePosRecentSalesEditor.mockReturnValueOnce(true);
    element('#backToSalesDocuments').click();
    expect(services.openSales).not.toHaveBeenCalled();
  });
});

test('another shop’s sales take the place of those on the page, and no receipt stays open', () => {
  state.selectedSalesDocument = { receiptNo: '98-7', register: '', operator: '', soldAt: '' };
  const databaseChanged = () => document.dispatchEvent(new CustomEvent(databaseChangeEvent));
  // The event alone changes nothing while the shop is the same.
  databaseChanged();
  expect(services.loadSalesDocuments).not.toHaveBeenCalled();
  scope = 'shop 2';
  databaseChanged();
  expect(services.loadSalesDocuments).toHaveBeenCalled();
  expect(state.selectedSalesDocument).toBeNull();
});

// With an answer on the page, the search is repeated from page 1 instead of being reset to the
// idle state.
test('what was looked for in the details is looked for in the other shop', () => {
  Object.assign(state, { salesTarget: 'details', salesDetailsData: { items: [], total: 3 } });
  scope = 'shop 2';
  document.dispatchEvent(new CustomEvent(databaseChangeEvent));
  expect(services.loadSalesDetails).toHaveBeenCalledWith(1);
  expect(services.resetSalesDetailsIdleState).not.toHaveBeenCalled();
});

describe('the details', () => {
  const data = { items: [], total: 3 } as unknown as SalesDetails;

  test('come back from a receipt as they were, without a request', () => {
    field('salesDetailsProductSearch').value = 'leche';
    field('salesDetailsStart').value = '2026-03-01';
    Object.assign(state, { salesDetailsData: data, salesPages: { documents: 1, details: 2 } });
    element('#salesDetailsPage').textContent = '第 2 / 3 页';
    // Everything is altered after this, so that the comparison further down proves that fields,
    // page and data are all put back.
    const before = control().capture();
    field('salesDetailsProductSearch').value = '';
    field('salesDetailsStart').value = '2026-02-01';
    Object.assign(state, {
      salesDetailsData: null,
      salesPages: { documents: 1, details: 1 },
      selectedSalesDocument: { receiptNo: '98-7', register: '', operator: '', soldAt: '' },
    });

    control().restore(before);
    // Capturing again is the shortest way to compare the whole view. The open receipt isn't part
    // of it and is checked by itself.
    expect(control().capture()).toEqual(before);
    expect([state.selectedSalesDocument, services.loadSalesDetails.mock.calls]).toEqual([null, []]);
    // For another shop the snapshot is ignored altogether: no data appears, and nothing is
    // requested either.
    scope = 'shop 2';
    state.salesDetailsData = null;
    control().restore(before);
    expect([state.salesDetailsData, services.loadSalesDetails.mock.calls]).toEqual([null, []]);
  });

  test('are read anew on the way back when the access to the same shop has changed', () => {
    field('salesDetailsProductSearch').value = 'leche';
    Object.assign(state, { salesDetailsData: data, salesPages: { documents: 1, details: 2 } });
    const allow = (...permissions: string[]): void =>
      provide({ currentScopedIdentity: () => ({ ...identity, permissions }) as unknown as ScopedIdentity });
    // No rights are known yet at this moment. Rights that turn up later must not cost the list its
    // data.
    allow();
    const beforeRightsWereKnown = control().capture();
    allow('view_sales', 'view_cost');
    control().restore(beforeRightsWereKnown);
    expect([state.salesDetailsData, services.loadSalesDetails.mock.calls]).toEqual([data, []]);

    const before = control().capture();
    field('salesDetailsProductSearch').value = '';
    // Now the right to see costs is lost. The data read with it is dropped and page 2 is requested
    // again, but the search text stays.
    allow('view_sales');
    control().restore(before);
    expect([field('salesDetailsProductSearch').value, state.salesDetailsData]).toEqual(['leche', null]);
    expect(services.loadSalesDetails).toHaveBeenCalledWith(2);
  });

  test('can be searched while the phone still looks for its shop', () => {
    // A guard that never finishes, which holds the loading at its first wait.
    const databaseReadGuard = { applies: () => true, beforeRead: () => new Promise(() => {}) };
    provide({ databaseReadGuard: databaseReadGuard as never });
    // Not awaited, since it can't end. The reset has to happen before the wait, and so is already
    // visible on the next line.
    void present.loadSalesTarget('details');
    // Later it would take back what was looked for meanwhile.
    expect(services.resetSalesDetailsIdleState).toHaveBeenCalledOnce();
  });

  test('go when another product is typed', () => {
    const type = (text: string): void => {
      field('salesDetailsProductSearch').value = text;
      field('salesDetailsProductSearch').dispatchEvent(new Event('input', { bubbles: true }));
    };
    // With no answer on the page there is nothing to clear.
    type('leche');
    expect(services.resetSalesDetailsIdleState).not.toHaveBeenCalled();
    state.salesDetailsData = data;
    // Now the rows would belong to `leche` while the field says `leche 1`, so they go, with a
    // message to search again.
    type('leche 1');
    expect(services.resetSalesDetailsIdleState).toHaveBeenCalledWith(expect.stringContaining('重新搜索'));
  });

  // The same query is held back or sent depending on the flag alone.
  test('wait for the next search after the days were changed', () => {
    state.salesDetailsDatesChanged = true;
    void control().query(1);
    expect(services.loadSalesDetails).not.toHaveBeenCalled();
    state.salesDetailsDatesChanged = false;
    void control().query(1);
    expect(services.loadSalesDetails).toHaveBeenCalledOnce();
  });

  // Submitting the empty form gives a notice marked as an error instead of a request.
  test('aren’t asked for without a product', () => {
    element<HTMLFormElement>('#salesDetailsFilters').requestSubmit();
    expect(services.loadSalesDetails).not.toHaveBeenCalled();
    expect(services.notice).toHaveBeenCalledWith(expect.any(String), true);
  });
});

describe('changes of stock', () => {
  const { signal } = new AbortController();
  // What the product search answers. It is kept from one test to the next, so a test that searches
  // sets it first.
  let found: { barcode: string }[] = [];
  // A search gets `found`; any other path gets an empty list of changes.
  const api = vi.fn(async (path: string, _options?: ApiOptions) => (path.includes('/search?') ? found : { items: [] }));
  const read = (details: Record<string, string>) =>
    control().readInventory('leche', new URLSearchParams(details), signal);

  // Runs after the outer setup, and adds `api` to the services given there.
  beforeEach(() => provide({ api: api as never }));

  test('are asked for whole days, or to the minute', async () => {
    // A barcode is used without its space and without a search. Whole days are widened to run from
    // 00:00 on the first to 23:59 on the last; times to the minute are passed on as they are.
    await read({ barcode: '779 12', start_date: '2026-03-01', end_date: '2026-03-02' });
    await read({ barcode: '77912', start_at: '2026-03-01T10:30', end_at: '2026-03-01T12:00' });
    expect(api.mock.calls.map(([path]) => decodeURIComponent(path))).toEqual([
      '/api/pos-products/77912/inventory-changes?scope=manual&start_at=2026-03-01T00:00&end_at=2026-03-02T23:59',
      '/api/pos-products/77912/inventory-changes?scope=manual&start_at=2026-03-01T10:30&end_at=2026-03-01T12:00',
    ]);
  });

  test('are those of the product that the chosen way to search finds', async () => {
    found = [{ barcode: '77912' }];
    // Two requests follow one another: the search in the chosen mode, then the changes of the
    // barcode that it found.
    await read({ search_mode: 'internal', product_name: '489', start_date: '2026-03-01', end_date: '2026-03-02' });
    expect(api.mock.calls[0]?.[0]).toContain('mode=internal');
    expect(api.mock.calls[1]?.[0]).toContain('/77912/inventory-changes');
  });

  // A name has to mean exactly one product, or the changes of the wrong one might be shown.
  test.each([
    ['no product', []],
    ['two', [{ barcode: '1' }, { barcode: '2' }]],
  ])('of a name that means %s aren’t read', async (_, products) => {
    found = products;
    await expect(read({ product_name: 'leche' })).rejects.toThrow('唯一');
    // The search alone was sent; no changes were asked for.
    expect(api).toHaveBeenCalledTimes(1);
  });
});
