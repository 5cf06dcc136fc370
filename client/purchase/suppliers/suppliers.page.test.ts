/*
 * Tests the supplier page as a whole, from clicks on its real markup to the requests that leave
 * it. Two mocks take the shop's part: `write` receives everything sent with a body, and `asked`
 * records the query of each reading, which is answered from `suppliers` or from a prepared reply.
 * The page is started once and keeps its state between tests, so `beforeEach` leads it through
 * another account and back. Changing `place` stands for a switch of shop or account, `beOnPhone`
 * for running in the Android app.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element, pretendHost } from '../../ui/page-under-test';
import form from './edit-form.html?raw';
import markup from './panel.html?raw';
import { start } from './start';

/**
 * Id, code and name share one number, so 'S2' is the row 'LUMATRA:2'. `mobile` has a value because
 * the form has no field for it, which lets a test see that it survives a save.
 */
const supplier = (id: number): SupplierRecord => ({
  ...{ resource: '7', source: 'LUMATRA', id: String(id), revision: '1', code: String(id), name: `S${id}` },
  ...{ address: '', contact: '', phone: '', mobile: '15', email: '', website: '', note: '', stopped: false },
});
/**
 * `total` can be set apart from the items, to give one part of a longer list or to contradict an
 * earlier part. The next code '0007' appears in the form as '7'.
 */
const page = (items: SupplierRecord[], total = items.length): Partial<SupplierListReply> => ({
  ...{ protocol: 1, resource: '7', items, total, next_code: '0007', database_kind: 'own', catalog_version: 2 },
});

let suppliers: SupplierRecord[] = [];
/**
 * The shop comes first and the account last; emptying or changing a part makes the page find
 * itself somewhere else.
 */
let place = '7|lan||ana';
let isConnected = true;
/** Answers instead of the shop, once each. */
const readings: Partial<SupplierListReply>[] = [];
const write = vi.fn<(path: string, body: Record<string, unknown>) => Promise<unknown>>();
const asked = vi.fn<(query: string) => void>();

async function api(path: string, { json }: ApiOptions = {}): Promise<unknown> {
  // A body marks a write, and the preview of a deletion counts as one too.
  if (json) return write(path, received(json));
  const query = new URL(path, location.origin).searchParams;
  asked(query.toString());
  const [offset, limit] = [Number(query.get('offset')), Number(query.get('limit'))];
  const found = suppliers.filter(({ name }) => name.includes(query.get('q') ?? ''));
  // Prepared replies go first; after them the list is filtered and cut as the query asks.
  return readings.shift() ?? page(found.slice(offset, offset + limit), found.length);
}

const names = (): string[] => [...document.querySelectorAll('.supplier-name b')].map((name) => name.textContent ?? '');
const told = (): string => element('#supplierDirectoryStatus').textContent ?? '';
const toldInForm = (): string => element('#supplierEditStatus').textContent ?? '';
const button = (selector: string): HTMLButtonElement => element(selector);
const field = (name: string): HTMLInputElement => element(`#supplierEditForm [name="${name}"]`);
const row = (id: number): HTMLElement => element(`[data-key="LUMATRA:${id}"]`);
const open = (): Promise<unknown> | undefined => window.VarnoSupplierDirectory?.openManage?.();
/**
 * The shop appears twice in the storage key: in the place, together with the account, and as the
 * resource of the list.
 */
const keptOrder = (): string[] => JSON.parse(localStorage.getItem('varno-supplier-order-v1:["7|ana","7"]') ?? '[]');

function save(name: string): void {
  // Sets the value without an `input` event, so the check that counts is the one made by the save
  // itself.
  field('name').value = name;
  button('#supplierSave').click();
}

beforeAll(() => {
  // The markup must stand before `start`, which looks for the controls and passes over those it
  // doesn't find.
  document.body.innerHTML = `<section class="catalog-panel"><div id="supplierManagementPanel">
    ${markup.replace(/<!-- include purchase.suppliers.edit-form.html -->/, form)}</div></section>`;
  provide({
    api: api as never,
    notice: () => {},
    canManagePosSuppliers: () => isConnected,
    hasSupplierRight: () => true,
    posProductMetadataCacheKey: () => place,
  });
  start();
});
beforeEach(async () => {
  localStorage.clear();
  write.mockReset();
  readings.length = 0;
  suppliers = [1, 2, 3].map(supplier);
  // A place never used before makes the page begin anew, which closes the form, lowers the flags
  // and empties the search. Opening the usual place directly could find it still valid and keep
  // what the last test left.
  place = `7|lan||${crypto.randomUUID()}`;
  await open();
  place = '7|lan||ana';
  await open();
  // The two openings have asked for lists themselves; counting starts after them.
  asked.mockClear();
});
afterEach(() => {
  isConnected = true;
  pretendHost();
  Object.assign(window, { VarnoAndroid: undefined, VarnoCatalogReference: undefined });
});

test('a creation without an answer is sent again only after the list was read, and as the same request', async () => {
  write.mockRejectedValueOnce(new ApiError(0, { message: '连接中断' })).mockResolvedValueOnce({});
  button('#supplierAdd').click();
  await vi.waitFor(() => expect(field('code').value).toBe('7'));
  save('Nini');
  await vi.waitFor(() => expect(toldInForm()).toContain('还不知道有没有保存成功'));
  button('#supplierSave').click();
  // The second press falls on a disabled button, so there is still one write, and the typed name
  // has not been lost.
  expect([write.mock.calls.length, button('#supplierSave').disabled, field('name').value]).toEqual([1, true, 'Nini']);

  asked.mockClear();
  write.mockImplementationOnce(async () => expect(asked).toHaveBeenCalled());
  button('#supplierEditStatus button').click();
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(2));
  const [[, first], [, second]] = write.mock.calls as [[string, object], [string, object]];
  // Equality includes `request_id`, which is what makes the second write a repetition of the
  // first.
  expect(second).toEqual(first);
  await vi.waitFor(() => expect(element('#supplierManagementEditor').hidden).toBe(true));
});

// 503 and 0 leave open whether the change was made; 409 and 422 are clear refusals.
test.each([
  [503, true],
  [0, true],
  [409, false],
  [422, false],
])('after a change that ended with %d nothing is written before the list was read: %s', async (status, isUnknown) => {
  write.mockRejectedValueOnce(new ApiError(status, { message: '没有保存' }));
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  save('Otro');
  await vi.waitFor(() => expect(toldInForm()).toContain('没有保存'));
  expect([button('#supplierSave').disabled, field('name').value]).toEqual([isUnknown, 'Otro']);
  button('#supplierEditCancel').click();
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  // After an unclear end the form can be closed but not opened again; after a refusal it opens as
  // usual.
  expect(element('#supplierManagementEditor').hidden).toBe(isUnknown);
  // An open form would hold back the reading that the next press asks for.
  if (!isUnknown) button('#supplierEditCancel').click();
  button('#supplierRefresh').click();
  await vi.waitFor(() => expect(button('#supplierAdd').disabled).toBe(false));
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  // The name is 'S2' again: the form is filled from the list, and what was typed before the
  // cancelling is gone.
  expect([element('#supplierManagementEditor').hidden, field('name').value]).toEqual([false, 'S2']);
});

test('whoever was second to change a supplier reads it anew, and then can', async () => {
  write.mockRejectedValueOnce(new ApiError(409, { message: '刚刚改过' })).mockResolvedValueOnce({});
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  save('Otro');
  await vi.waitFor(() => expect(toldInForm()).toContain('刚刚改过'));
  // Stands for somebody else's change, which has given the suppliers a new revision in the shop.
  suppliers = suppliers.map((each) => ({ ...each, revision: '2' }));
  button('#supplierEditStatus button').click();
  await vi.waitFor(() => expect(names()).toHaveLength(3));
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  save('Otro');
  // With revision '1' the form would have kept the old record; '2' shows that it was opened from
  // the newly read list.
  await vi.waitFor(() => expect(write.mock.lastCall?.[1]).toMatchObject({ id: '2', revision: '2' }));
});

test('a change keeps what the form does not show, and no code that only the shop’s own list allows', async () => {
  // Eight digits are one more than may be typed for this source, but a code already stored is
  // accepted unchanged.
  suppliers = [{ ...supplier(1), code: '12345678' }];
  await open();
  button('.supplier-table-settings').click();
  save('Otro');
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(1));
  expect(write.mock.lastCall?.[1]).toMatchObject({ code: '12345678', mobile: '15', revision: '1', stopped: false });
  await vi.waitFor(() => expect(element('#supplierManagementEditor').hidden).toBe(true));
  button('.supplier-table-settings').click();
  field('code').value = '12345679';
  save('Otro');
  // The count stays at 1, the save from before: the faulty code is stopped in the form and never
  // sent.
  expect([field('code').validationMessage, write.mock.calls.length]).toEqual(['供应商编号请填写1～7位数字', 1]);
  button('#supplierEditCancel').click();
});

/**
 * More than the 100 that one request brings, so reading them takes two. The page shows 50 at a
 * time, which makes three pages.
 */
const many = Array.from({ length: 120 }, (_, index) => supplier(index + 1));

// Each second part breaks another rule. A total of 121 no longer matches 120. Starting at index 99
// repeats S100 although the numbers add up to 120, so only the test for distinct keys notices. An
// empty part would never complete the list. Resource '8' belongs to another shop.
test.each([
  ['one came', page(many.slice(100), 121)],
  ['one moved into the next page', page([...many.slice(99, 119)], 120)],
  ['nothing follows', page([], 120)],
  ['it is another shop', { ...page(many.slice(100), 120), resource: '8' }],
])('a list that changes between two pages is not shown: %s', async (_, second) => {
  readings.push(page(many.slice(0, 100), 120), second);
  await open();
  // The first hundred were read properly, yet none of them is shown.
  expect([names(), told()]).toEqual([[], '供应商刚刚有变动，名单没有读完整。请点“重新查询”。']);
});

test('a supplier moves over the edge of a page, and the page goes with him', async () => {
  suppliers = many;
  await open();
  button('#supplierNext').click();
  await vi.waitFor(() => expect(names()[0]).toBe('S51'));
  expect(element('#supplierCount').textContent).toBe('共 120 条 · 51–100');
  // S51 is the first on the second page. One step up makes it the fiftieth, the last on the first
  // page, and the display turns back to follow it.
  button('[data-key="LUMATRA:51"] [data-supplier-rank="-1"]').click();
  // Indexes 48 to 50 of the kept order are the places 49 to 51, on both sides of the edge.
  expect([names().slice(-2), keptOrder().slice(48, 51)]).toEqual([
    ['S49', 'S51'],
    ['LUMATRA:49', 'LUMATRA:51', 'LUMATRA:50'],
  ]);
});

test('whom a search leaves out keeps his place, whatever is arranged among the found', async () => {
  suppliers = ['Ana', 'Beto', 'Anahí', 'Carla', 'Anabel'].map((name, index) => ({ ...supplier(index + 1), name }));
  await open();
  // Anabel goes above Carla, which gives the order 1, 2, 3, 5, 4 by id.
  button('[data-key="LUMATRA:5"] [data-supplier-rank="-1"]').click();
  expect(names()).toEqual(['Ana', 'Beto', 'Anahí', 'Anabel', 'Carla']);
  const box = element<HTMLInputElement>('#supplierQuery');
  box.value = 'Ana';
  box.dispatchEvent(new Event('input'));
  await vi.waitFor(() => expect(names()).toEqual(['Ana', 'Anahí', 'Anabel']));
  // Among the found 1, 3, 5 the first steps down, giving 3, 1, 5. These fill the places that the
  // three held in 1, 2, 3, 5, 4, so the result is 3, 2, 1, 5, 4, with Beto and Carla unmoved.
  button('[data-key="LUMATRA:1"] [data-supplier-rank="1"]').click();
  box.value = '';
  // Emptying the box by code raises no `input` event, so the list has to be asked for by hand.
  button('#supplierRefresh').click();
  await vi.waitFor(() => expect(names()).toEqual(['Anahí', 'Beto', 'Ana', 'Anabel', 'Carla']));
});

test('three letters typed in a row ask once, and an earlier answer is not shown', async () => {
  const box = element<HTMLInputElement>('#supplierQuery');
  // The last text ends in a space, and the shop's filter here would find no name with it; S3 is
  // found because the query is sent without it.
  for (const text of ['S', 'S3', 'S3 ']) {
    box.value = text;
    box.dispatchEvent(new Event('input'));
  }
  // Outside the phone the old list goes at the first letter, before any request is made.
  expect(names()).toEqual([]);
  await vi.waitFor(() => expect(names()).toEqual(['S3']));
  // The three events come within the typing pause, and each restarts it, so one request leaves
  // with the last text.
  expect(asked).toHaveBeenCalledTimes(1);
});

// The last column counts writes, and the preview is the first of them; 2 means that the deletion
// itself was sent. A version in capital letters is refused before any question is asked.
test.each([
  ['a preview without a proper version', { delete_version: 'A'.repeat(64), affected_products: 2 }, [], 1],
  ['the first question refused', { delete_version: 'a'.repeat(64), affected_products: 2 }, [false], 1],
  ['the second question refused', { delete_version: 'a'.repeat(64), affected_products: 2 }, [true, false], 1],
  ['both confirmed', { delete_version: 'a'.repeat(64), affected_products: 2 }, [true, true], 2],
])('a supplier is deleted only after two questions: %s', async (_, preview, answers, writes) => {
  // The running call is already counted, hence the minus one: the first question takes the first
  // answer. A question beyond the list is answered with no.
  const confirm = vi.fn(async (_question: unknown) => answers[confirm.mock.calls.length - 1] ?? false);
  window.LumatraDialog = { confirm, alert: confirm, close: () => {} };
  write.mockResolvedValueOnce(preview);
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  button('#supplierDelete').click();
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(writes));
  await vi.waitFor(() => expect(window.VarnoSupplierDirectory?.catalogContext().canManage).toBe(true));
  expect([confirm.mock.calls.length, write.mock.calls.length]).toEqual([answers.length, writes]);
  // The number in the question comes from `affected_products` in the preview.
  if (answers.length > 0)
    expect(confirm.mock.calls[0]?.[0]).toMatchObject({ message: expect.stringContaining('2 件商品') });
  // Without a deletion the form is still open and has to be closed here.
  if (writes < 2) button('#supplierEditCancel').click();
  else {
    const [path, body] = write.mock.lastCall ?? [];
    expect(path).toBe(purchasePaths.supplierDelete);
    expect(body).toMatchObject({ id: '2', revision: '1', confirmed_first: true, confirmed_final: true });
    await vi.waitFor(() => expect(told()).toContain('供应商已删除'));
  }
});

test('whoever turned to another shop can’t write into it what he began here', async () => {
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  place = '8|lan||ana';
  save('Otro');
  // No waiting is needed, since the save notices the other shop before its first request and
  // empties the page at once.
  expect([write.mock.calls.length, names(), told()]).toEqual([0, [], '商品数据库或账号已经切换，请点“重新查询”。']);
});

test('a save that ends while another shop is open leaves the page usable on the way back', async () => {
  let reply = (_: unknown): void => {};
  // The answer is held back, so the test can change the shop while the save is still under way.
  write.mockImplementationOnce(() => new Promise((resolve) => (reply = resolve)));
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  save('Otro');
  const home = place;
  place = '8|lan||ana';
  reply({});
  // The form closes although the shop is another one, because it is still the form that was saved.
  await vi.waitFor(() => expect(element('#supplierManagementEditor').hidden).toBe(true));
  place = home;
  await open();
  // A usable add button shows that `isWriting` was lowered, even though the save ended without
  // reading a list.
  expect([names(), button('#supplierAdd').disabled]).toEqual([['S1', 'S2', 'S3'], false]);
});

/**
 * `lists` brings the phone's own sources: `cached` for the copy, and `suppliers` for a fresh
 * reading where a test needs one. `afterEach` takes all this away again.
 */
function beOnPhone(lists: object, { offline = false } = {}): void {
  pretendHost('VarnoAndroid/1.0');
  const context = { key: 'k', resource: '7', epoch: 0, denied: false, offline, canReadBackup: true };
  Object.assign(window, {
    VarnoAndroid: { searchProductBackupProductsPage: () => '' },
    VarnoCatalogReference: { context: () => context, ...lists },
  });
}

test('a phone that is refused the lists can change suppliers again once it is allowed to', async () => {
  beOnPhone({ cached: () => null, suppliers: async () => page(suppliers) });
  await open();
  button('[data-key="LUMATRA:2"] .supplier-table-settings').click();
  // Arrives while a form is open, so both the form and the list have to go.
  window.dispatchEvent(new Event('varno:catalog-reference-denied'));
  expect(names()).toEqual([]);
  await open();
  button('[data-key="LUMATRA:3"] .supplier-table-settings').click();
  // Opening another supplier works only if the refusal has left no edit or write behind.
  expect([element('#supplierManagementEditor').hidden, field('name').value]).toEqual([false, 'S3']);
  button('#supplierEditCancel').click();
});

test('without the database the phone shows its copy, which can be arranged and not changed', async () => {
  // No `suppliers` is given: offline the page must not ask for it, and trying would end in a
  // different message from the one expected.
  beOnPhone({ cached: () => page(suppliers) }, { offline: true });
  isConnected = false;
  await open();
  expect(told()).toBe('当前显示备份供应商，连接电脑后可修改');
  expect([button('#supplierAdd').disabled, button('.supplier-table-settings').disabled]).toEqual([true, true]);
  // The order is kept on the device, so arranging needs no database. S3 moves to the middle, and
  // its button for moving down is therefore usable.
  button('[data-key="LUMATRA:3"] [data-supplier-rank="-1"]').click();
  expect([names(), row(3).querySelector<HTMLButtonElement>('[data-supplier-rank="1"]')?.disabled]).toEqual([
    ['S1', 'S3', 'S2'],
    false,
  ]);
});

test('what is typed before the page knows its shop is looked for there', async () => {
  // The empty first part means that the shop isn't known yet.
  place = '|server||ana';
  await open();
  const box = element<HTMLInputElement>('#supplierQuery');
  box.value = 'S2';
  // Not awaited, so that the shop becomes known while the list is being read. The page then finds
  // its place outdated and opens a second time by itself.
  const opening = open();
  place = '7|lan||ana';
  await opening;
  // The typed text survives because the earlier place was incomplete; coming from a fully known
  // one, the box would have been emptied.
  expect([names(), box.value, told()]).toEqual([['S2'], 'S2', '']);
  box.value = '';
});

test('a phone that finds the shop again still opens the form for which the user has pressed', async () => {
  beOnPhone({ cached: () => null, suppliers: async () => page(suppliers) });
  await open();
  button('#supplierAdd').click();
  // Comes right after the press, while the number for the new supplier is still being fetched. A
  // reading started now could get in the way of the form.
  window.dispatchEvent(new Event('varno:catalog-connected'));
  await vi.waitFor(() => expect(field('code').value).toBe('7'));
  expect(element('#supplierManagementEditor').hidden).toBe(false);
  button('#supplierEditCancel').click();
});
