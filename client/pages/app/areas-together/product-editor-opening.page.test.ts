/*
 * Opens the product editor in a simulated page and checks what the user then sees, from the first
 * reading to changes that arrive while it is open. openEditorPage comes before the first open; the
 * page it returns answers requests through a replaceable answer function, holds the current
 * connection in scope and collects user messages in said. Services replaced with provide and
 * fields of the shared state are set before the step they are to affect. Where order matters, a
 * test holds back a promise and lets it go only after the event in question has happened.
 */
import { expect, test, vi } from 'vitest';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { storeDatabase } from '../../../database/records-under-test';
import { createTracker } from '../../../editor-layout/read-times-trace/tracker';
import { pretendHost } from '../../../ui/page-under-test';
import {
  barcode,
  contextReply,
  detailsOf,
  dialog,
  field,
  need,
  openEditorPage,
  product,
  status,
  type,
} from './editor-under-test';

/**
 * Looked up at each call, because the text follows the barcode field while a new product is typed
 * or scanned.
 */
const shownBarcode = (): string => need('#posEditorBarcode').textContent;

test('a product comes with its details and can be saved', async () => {
  const page = openEditorPage();
  page.answer = (path) => contextReply(path, product({ carton_price: 10.129 }));
  expect(await services.openPosProductEditor(barcode)).toBe(true);
  expect(dialog().open).toBe(true);
  expect([shownBarcode(), status(), need('#posEditorCurrentStock').textContent]).toEqual([barcode, '', '8']);
  const names = ['name', 'retail_price', 'carton_price', 'safe_stock', 'unit_code', 'chinese_name', 'product_form'];
  // In these values the dot groups thousands and the comma starts the decimals. So 10.129 is
  // rounded to two places and shown as 10,13, while 3.190 means three thousand one hundred and
  // ninety. A missing safe stock stays an empty field, not a zero.
  expect(names.map((name) => field(name).value)).toEqual(['YERBA MATE', '3.190', '10,13', '', 'u', '马黛茶', 'NORMAL']);
  expect(need<HTMLButtonElement>('#savePosProductDesktop').disabled).toBe(false);
});

test('the reading times tell when the product was shown', async () => {
  openEditorPage();
  const timing = createTracker(() => {});
  // The editor finds the tracker on the window, so it has to be there before the open starts. It
  // is taken away again before the check, which reads the tracker through the local variable.
  window.VarnoProductReadTiming = timing;
  await services.openPosProductEditor(barcode);
  delete window.VarnoProductReadTiming;
  expect(timing.capture()?.snapshot()).toMatchObject({ preview: expect.any(Number), complete: true });
});

test('a database whose computer is older gives the product and its details apart', async () => {
  const page = openEditorPage();
  const asked: string[] = [];
  page.answer = (path) => {
    // Cutting off the common path leaves just what tells the requests apart; the plain product
    // read becomes an empty string.
    asked.push(path.replace(`/api/pos-products/${barcode}`, ''));
    if (path.includes('/editor-context')) {
      // The 404 with this code sends the editor to the separate requests instead of ending in a
      // failure.
      throw Object.assign(new Error(''), { status: 404, code: 'EDITOR_CONTEXT_UNSUPPORTED' });
    }
    return path.includes('/editor-details') ? detailsOf(product(), { stock: 31 }) : product();
  };
  expect(await services.openPosProductEditor(barcode)).toBe(true);
  // The first request, dropped by the slice, is the refused combined one. The order of the rest
  // matters: product, then stock, then full details.
  expect(asked.slice(1)).toEqual([
    '',
    '/editor-details?scope=inventory&include_price_history=false',
    '/editor-details?scope=full',
  ]);
  // The details say 31, unlike the 8 of an ordinary reading, so the shown stock must come from
  // them.
  expect([need('#posEditorCurrentStock').textContent, field('chinese_name').value]).toEqual(['31', '马黛茶']);
});

test('who may change products but not see the sales gets the editor without them', async () => {
  openEditorPage();
  // Permissions are listed per network. The connection set below is lan, where editing is granted;
  // the remote list is empty and would grant nothing.
  const granted = storeDatabase({ is_owner: false, network_permissions: { lan: ['edit_product'], remote: [] } });
  const loadPosSales = vi.fn(async () => false);
  provide({ selectedDatabaseResource: () => granted, loadPosSales });
  state.databaseConnection = { mode: 'lan', label: '', reason: '' };
  expect(await services.openPosProductEditor(barcode)).toBe(true);
  expect(loadPosSales).not.toHaveBeenCalled();
});

test('the sales are waited for two seconds; then the product opens, and they follow while somebody types', async () => {
  openEditorPage();
  // The clock is replaced before the open, so that the two-second limit runs on it. Faking just
  // these two functions leaves promises and the other clocks alone.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let fail = (_reason: Error): void => {};
  // The test keeps the reject function, so the reading stays undecided until long after the editor
  // has opened.
  const reading = new Promise<boolean>((_, reject) => {
    fail = reject;
  });
  provide({ loadPosSales: () => reading });
  const opening = services.openPosProductEditor(barcode);
  await vi.advanceTimersByTimeAsync(1999);
  expect(dialog().open).toBe(false);
  // The limit is exact: closed at 1999 ms, open one millisecond later at 2000.
  await vi.advanceTimersByTimeAsync(1);
  expect([await opening, dialog().open]).toEqual([true, true]);
  vi.useRealTimers();
  type('name', 'YERBA');
  // The reading fails after the name was typed. This late failure may neither refill the fields
  // nor put a message into an editor that is already in use.
  fail(new Error('断线'));
  await expect.poll(() => field('name').value).toBe('YERBA');
  expect([dialog().open, status()]).toEqual([true, '']);
});

test.each([
  ['remote', false],
  ['lan', true],
] as const)(
  'on the phone the sales are read once, over %s with the product shown first: %s',
  async (mode, isShownFirst) => {
    pretendHost('VarnoAndroid/2.0');
    Object.assign(window, { VarnoAndroid: { searchProductBackupProductsPage: () => '' } });
    openEditorPage();
    state.databaseConnection = { mode, label: '', reason: '' };
    // Each call answers whether the dialog was open at that moment, so the results record both how
    // often the sales were read and whether that came before or after the product was shown.
    const loadPosSales = vi.fn(async () => dialog().open);
    provide({ loadPosSales, cachedPosProductMetadata: () => null });
    await services.openPosProductEditor(barcode);
    pretendHost();
    delete window.VarnoAndroid;
    // The recorded results are promises, as the mock is async, and must be awaited first. The
    // array of one element also proves that there was a single call.
    expect(await Promise.all(loadPosSales.mock.results.map(({ value }) => value))).toEqual([isShownFirst]);
  },
);

test('a second product asked for meanwhile answers as the first one does', async () => {
  openEditorPage();
  // Neither call is awaited before the other starts. The second resolves to true with the first,
  // although its own product 123 is not the one shown.
  const [first, second] = [services.openPosProductEditor(barcode), services.openPosProductEditor('123')];
  expect([await first, await second]).toEqual([true, true]);
  expect(shownBarcode()).toBe(barcode);
});

test('who may only look reads the price, and gets the editor with the right to change it', async () => {
  // Both the permission check and save_ready in the reply read this variable when they are called,
  // so changing it and then calling followProductRights is enough to switch the right on or off.
  let mayChange = false;
  const page = openEditorPage({
    matrixProductReadDenied: () => false,
    canUseSelectedDatabaseRead: () => true,
    canUseSelectedDatabaseWrite: () => mayChange,
  });
  page.answer = (path) => ({ ...contextReply(path, product()), save_ready: mayChange });
  const isEditable = (): boolean => !need<HTMLButtonElement>('#savePosProductDesktop').disabled;
  await services.openPosProductEditor(barcode);
  expect([dialog().open, isEditable(), need('.pos-read-price').textContent]).toEqual([true, false, '$3.190']);

  mayChange = true;
  await services.followProductRights();
  expect([dialog().open, isEditable()]).toEqual([true, true]);
  field('retail_price').value = '3.500';
  // Setting a value from code raises no input event, so the event is sent by hand. With this
  // unsaved price in the form, losing the right has something to report.
  field('retail_price').dispatchEvent(new InputEvent('input', { bubbles: true }));

  mayChange = false;
  await services.followProductRights();
  expect([dialog().open, isEditable()]).toEqual([true, false]);
  // The list holds exactly one message: gaining the right said nothing, and losing it told that
  // the input was not saved.
  expect(page.said).toEqual([expect.stringContaining('没有保存')]);
  // The browser tells of each closing later.
  await vi.waitFor(() => expect(state.posEditorCloseSkipCount).toBe(0));
});

test.each([
  ['the user gives up', () => services.cancelPosProductLoading()],
  ['the database changes', (page: { scope: string }) => Object.assign(page, { scope: '8|lan|http://host|1' })],
])('nothing opens once %s', async (_, happen) => {
  const page = openEditorPage();
  const finish = vi.fn((_: unknown): void => {});
  // Every request gets a promise that stays open, and finish is pointed at the resolver of the
  // latest one. The test thus decides when the answer arrives.
  page.answer = vi.fn(() => new Promise((done) => finish.mockImplementation(done)));
  const opening = services.openPosProductEditor(barcode);
  // Waiting for the request makes sure that the event falls into a running read and not before it.
  await vi.waitFor(() => expect(page.answer).toHaveBeenCalled());
  happen(page);
  // The answer is a good one and still must be dropped: the open yields false, without a dialog or
  // a message.
  finish(contextReply('?generation=g1', product()));
  expect(await opening).toBe(false);
  expect([dialog().open, page.said]).toEqual([false, []]);
});

test('a read that fails leaves the editor closed and says why', async () => {
  const page = openEditorPage();
  page.answer = () => Promise.reject(new Error('没有找到该商品'));
  expect(await services.openPosProductEditor(barcode)).toBe(false);
  expect([dialog().open, page.said]).toEqual([false, ['没有找到该商品']]);
});

test('an access session that is renewed by the read itself is no reason to fail', async () => {
  const page = openEditorPage();
  let reads = 0;
  // The scope differs from the first request on. Taking every such difference for a change of
  // database would throw away the very answer that renewed the session.
  provide({ productEditorContextScope: () => (reads > 0 ? 'renewed' : 'first') });
  page.answer = (path) => {
    reads += 1;
    return contextReply(path, product());
  };
  expect(await services.openPosProductEditor(barcode)).toBe(true);
});

test('a category that the list doesn’t know yet has the list read once more', async () => {
  const page = openEditorPage();
  page.answer = (path) => contextReply(path, product({ category_code: '99' }));
  await services.openPosProductEditor(barcode);
  // The first read has no arguments and the second is forced. Comparing the whole list of calls
  // also rules out a third.
  expect(vi.mocked(services.loadPosProductMetadata).mock.calls).toEqual([[], [{ force: true }]]);
});

test('a press that began in a field doesn’t close the editor outside', async () => {
  openEditorPage();
  await services.openPosProductEditor(barcode);
  const press = (target: Element, event: string) => target.dispatchEvent(new MouseEvent(event, { bubbles: true }));
  // This is what selecting text in a field and letting go outside it looks like: the click lands
  // on the dialog, but the press did not. Closing needs both on the dialog itself.
  press(field('name'), 'pointerdown');
  press(dialog(), 'click');
  expect(dialog().open).toBe(true);
  press(dialog(), 'pointerdown');
  press(dialog(), 'click');
  expect(dialog().open).toBe(false);
});

test('an unknown code is offered as a new product, as plain text', async () => {
  openEditorPage();
  services.showNewProductPrompt('<b>1</b>');
  // If the code were inserted as markup, textContent would give 1 without the tags.
  expect(need('#globalSearchStatus').textContent).toContain('未查询到条码 <b>1</b>');
  services.showNewProductPrompt('779');
  need('[data-new-product]').click();
  await vi.waitFor(() => expect(need('#posProductEditForm').dataset.productLoaded).toBe('true'));
  expect([need('#posProductEditForm').dataset.mode, field('barcode').value]).toEqual(['create', '779']);
  // What is typed there is what will be saved.
  field('barcode').value = '12-3 4';
  field('barcode').dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect([field('barcode').value, shownBarcode()]).toEqual(['1234', '1234']);
  // A scanner types its code behind that.
  field('barcode').value = '12347790123456789';
  field('barcode').dispatchEvent(new CustomEvent('varno:scan', { detail: '7790123456789' }));
  expect([field('barcode').value, shownBarcode()]).toEqual(['7790123456789', '7790123456789']);
});

test('a new product can be filled in although another way to the same database is found meanwhile', async () => {
  const page = openEditorPage();
  // Taken out before provide replaces it; otherwise the replacement would call itself without end.
  const { loadPosProductMetadata } = services;
  provide({
    loadPosProductMetadata: async () => {
      // The way and the address change while the lists load; the database at the front and the
      // account at the end stay. Filling in therefore goes on.
      page.scope = page.scope.replace('lan|http://host', 'remote|https://server');
      return loadPosProductMetadata();
    },
  });
  await services.openNewPosProduct('779');
  expect([need('#posProductEditForm').dataset.productLoaded, status()]).toEqual(['true', '']);
});

test('the unit of a new product may be typed before there are any to choose from', async () => {
  openEditorPage();
  const { loadPosProductMetadata } = services;
  let letCome = (): void => {};
  const come = new Promise<void>((done) => {
    letCome = done;
  });
  // The lists wait for letCome, so the unit is typed while there is nothing to match it with.
  provide({ loadPosProductMetadata: () => come.then(() => loadPosProductMetadata()) });
  const opening = services.openNewPosProduct('779');
  await vi.waitFor(() => expect(dialog().open).toBe(true));
  type('unit_code', '公斤');
  letCome();
  await opening;
  // Once the lists are there, the typed word is resolved: the field shows kg and the code 2 is
  // kept in its data attribute.
  expect([field('unit_code').value, field('unit_code').dataset.unitCode]).toEqual(['kg', '2']);
});

test('what was half saved is completed, and the fields are free again, on whatever way its answer finds', async () => {
  const page = openEditorPage();
  const half = { request_id: 'r', state: 'unfinished', can_complete: true, payload: { gid: 7 } };
  page.answer = (path, { method }) => {
    const context = contextReply(path, product());
    // A request without a method is a read. It reports the unfinished save, which is what locks
    // the field below.
    if (!method) return { ...context, details: { ...context.details, recovery: [half] } };
    // The connection moves to another way before the answer to the completing write is returned;
    // that answer must still be accepted and shown.
    page.scope = page.scope.replace('lan|http://host', 'remote|https://server');
    return { product: product(), editor_details: detailsOf(product(), { chinese_name: '绿茶' }) };
  };
  await services.openPosProductEditor(barcode);
  expect(field('chinese_name').disabled).toBe(true);
  need('#recoverAndroidNetSave').click();
  await vi.waitFor(() => expect(field('chinese_name').disabled).toBe(false));
  expect(field('chinese_name').value).toBe('绿茶');
});

test('a change made elsewhere is told to whoever has that product open', async () => {
  // Stands for the check of whether a change came from this device: just a detail containing own
  // counts as such.
  const page = openEditorPage({ isOwnProductMutation: (detail) => JSON.stringify(detail).includes('own') });
  await services.openPosProductEditor(barcode);
  const tell = (changed: string, request_id: string): boolean => {
    const detail = { kind: 'product', barcode: changed, mutation: { request_id } };
    // dispatchEvent runs its listeners before it returns, so the messages can be checked directly
    // after tell.
    return document.dispatchEvent(new CustomEvent('lumatra-database-change', { detail }));
  };
  tell('123', 'other');
  tell(barcode, 'own');
  expect(page.said).toEqual([]);
  tell(barcode, 'other');
  expect([status(), page.said]).toEqual([
    expect.stringContaining('已在其他设备更新'),
    [`商品 ${barcode} 已在其他设备更新`],
  ]);
});
