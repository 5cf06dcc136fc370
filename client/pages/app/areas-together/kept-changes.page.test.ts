/*
 * Follows changes to products that were kept on the phone, from the question that offers to send
 * them to the moment they are sent, given up or forgotten. Before each test two changes are
 * stored, the drafts and the sync are started, and the first question is answered with no, so a
 * test begins with one question asked and the list closed. The variables answer and userId are
 * read at the time of each call, so a test can change the user's reply or the user himself
 * halfway. Results are read from the drafts' statuses, the list on the page and the requests the
 * scripted server received.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deleteDraft, listDrafts, markDraft, saveDraft } from '../../../../hosts/products/drafts';
import { answering } from '../../../../hosts/records';
import { json, openScriptedPage, type ScriptedServer } from '../../../core/requests-under-test';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import card from '../../../saving/draft-sync/card.html?raw';
import { chooseOfflineProductConflicts } from '../../../saving/draft-sync/conflicts';
import dialog from '../../../saving/draft-sync/conflicts.html?raw';
import { start } from '../../../saving/draft-sync/start';
import { startProductDrafts } from '../../../saving/drafts/start';
import { element, pretendHost } from '../../../ui/page-under-test';
import type { DialogOptions } from '../../../ui/services';

const product = {
  gid: 5,
  barcode: '779',
  name: 'Yerba',
  retail_price: 100,
  updated_at: '2026-09-07T12:00:00Z',
  editor_supplier: null,
};
const details = { gid: 5, resource: '7', database_resource_id: '7', version: 1, note: '', supplier: null };
/**
 * The resource, user and device that a draft belongs to. They match the lease and the resource
 * given to the services below; with another user the same drafts are not found.
 */
const owner = ['7', '1', 'phone'] as const;

let server: ScriptedServer;
let questions: DialogOptions[];
let answer: () => boolean;
let userId: string;
const said: string[] = [];

/**
 * The product is copied through JSON so that no two drafts share an object. Just the barcode
 * differs, so both drafts carry gid 5 and an original price of 100.
 */
const keep = (barcode: string, changes: object): void => {
  const copied = JSON.parse(JSON.stringify({ ...product, barcode }));
  saveDraft(copied, ...owner, barcode, JSON.stringify(changes));
};
/**
 * Object keys are strings, so an expected { 779: 'pending' } matches the barcode "779". A draft
 * that is gone is simply missing from the result.
 */
const kept = (): Record<string, string> =>
  Object.fromEntries(services.offlineProductDrafts().map(({ barcode, status }) => [barcode, status]));
const row = (barcode: string): HTMLElement | undefined =>
  [...document.querySelectorAll('li')].find((item) => item.textContent.includes(barcode));
/**
 * Does nothing when the row or its button isn't there; the test then fails at the next wait, not
 * here.
 */
const press = (barcode: string, action: string): void =>
  row(barcode)?.querySelector<HTMLElement>(`[data-draft-action="${action}"]`)?.click();
const status = (): string => element('#offlineProductSyncStatus').textContent;
const isShown = (selector: string): boolean => element(selector).checkVisibility();

/** A phone that is connected to its database and has kept changes to two products. */
beforeEach(async () => {
  localStorage.clear();
  pretendHost('VarnoAndroid/1.0.0');
  // Plays the phone's side of the bridge. Listing, marking and deleting run the real draft
  // functions, so the statuses the tests see come from them and not from a script.
  window.VarnoAndroid = {
    saveProductDraft: () => '',
    listProductDrafts: answering(listDrafts),
    markProductDraft: answering(markDraft),
    deleteProductDraft: answering(deleteDraft),
  };
  // The page's stylesheet isn't loaded, so the one rule that isShown depends on is written here.
  // Without it a panel with the hidden class would count as visible.
  document.body.innerHTML = `<style>.hidden { display: none }</style>${card}${dialog}`;
  server = openScriptedPage();
  questions = [];
  answer = () => true;
  userId = '1';
  provide({
    notice: (message) => said.push(message),
    // push returns the new length, which is at least 1, so the comparison is true and the result
    // is whatever answer gives. The question is thus recorded and answered in one expression.
    showVarnoConfirm: async (options = {}) => questions.push(options) > 0 && answer(),
    openManagement: async () => {},
    posProductMetadataCacheKey: () => '7',
    cachedPosProductMetadata: () => null,
    androidProductBackupResource: () => services.selectedDatabaseResource(),
    androidCatalogOnline: () => state.databaseConnection?.mode === 'remote',
    // The user is read at each call: setting userId to "2" is enough to make the next look at the
    // lease belong to somebody else.
    activeOfflineAuthorizationLease: () => ({
      ...JSON.parse('{}'),
      user_id: userId,
      device_id: 'phone',
      permissions: ['view_products', 'edit_product', 'write'],
    }),
    runAndroidProductBackup: async () => ({ complete: true }),
    showSavedProduct: async () => {},
  });
  startProductDrafts();
  keep('779', { retail_price: 110 });
  keep('780', { retail_price: 5 });
  // Both drafts exist by now, so start finds them and asks. The reply is no for this question and
  // yes from then on; waiting for it first keeps the change from overtaking the question.
  answer = () => false;
  start();
  await vi.waitFor(() => expect(questions).toHaveLength(1));
  answer = () => true;
});
afterEach(() => {
  element('#closeOfflineProductSync').click();
  delete window.VarnoAndroid;
  pretendHost();
  localStorage.clear();
  document.body.replaceChildren();
});

test('the user is asked once for each time that the database comes back, unless he is looking at them', async () => {
  expect(questions[0]?.message).toContain('2 个商品');
  // The connection hasn't been away since the first question, so asking again adds nothing.
  await services.maybePromptOfflineProductSync();
  expect(questions).toHaveLength(1);
  // Prompting while the connection is unavailable is what lets the service notice the loss. Only
  // then does the second call count as a return.
  const comesBack = async (): Promise<void> => {
    const connected = state.databaseConnection;
    state.databaseConnection = { mode: 'unavailable', label: '', reason: '', resource_id: '7' };
    await services.maybePromptOfflineProductSync();
    state.databaseConnection = connected;
    await services.maybePromptOfflineProductSync();
  };
  await comesBack();
  expect(questions).toHaveLength(2);
  expect(isShown('#offlineProductSyncPanel')).toBe(true);
  // The yes to the second question opened the list, and while it is open another return asks
  // nothing: the count stays at 2.
  await comesBack();
  expect(questions).toHaveLength(2);
});

test('the list opens and closes by its own key, and closes for another user', async () => {
  const toggle = element('#openOfflineProductDrafts');
  toggle.click();
  // The kept change shows the old price before the new one, 100,00 and then 110,00.
  await vi.waitFor(() => expect(row('779')?.textContent).toMatch(/100,00.*110,00/));
  toggle.click();
  await vi.waitFor(() => expect(isShown('#offlineProductSyncPanel')).toBe(false));
  // Unlike the key, which opens and closes by turns, this call leaves an open list open, so
  // calling it twice must not close it.
  await services.openOfflineProductSyncDialog();
  await services.openOfflineProductSyncDialog();
  expect(isShown('#offlineProductSyncPanel')).toBe(true);
  userId = '2';
  services.renderOfflineProductDraftCard();
  expect([isShown('#offlineProductDraftsCard'), row('779')]).toEqual([false, undefined]);
});

test('changes that were given up are gone, unless another user has come meanwhile', async () => {
  await services.openOfflineProductSyncDialog();
  // The other user arrives while the question is open. The yes that follows must not delete a
  // draft of the user who was there when it was asked.
  answer = () => {
    userId = '2';
    return true;
  };
  press('779', 'discard');
  // One question came from the start and the second from the discard, so at 2 the reply has been
  // asked for.
  await vi.waitFor(() => expect(questions).toHaveLength(2));
  userId = '1';
  await services.openOfflineProductSyncDialog();
  expect(kept()).toEqual({ 779: 'pending', 780: 'pending' });
  answer = () => true;
  press('779', 'discard');
  await vi.waitFor(() => expect(kept()).toEqual({ 780: 'pending' }));
});

test('a save whose connection ends under way stays as it was, to be sent again', async () => {
  server.answer('/api/pos-products/779', json(product));
  server.answer('/api/pos-products/779/editor-details', json(details));
  // The connection is lost just before the save's answer is returned. Even though the answer
  // itself is a good one, the draft is expected to stay pending.
  server.answer('/api/pos-products/779/editor-save', () => {
    state.databaseConnection = { mode: 'unavailable', label: '', reason: '', resource_id: '7' };
    return json({ product });
  });
  await services.openOfflineProductSyncDialog();
  press('779', 'sync');
  await vi.waitFor(() => expect(status()).toContain('还在手机上'));
  expect(kept()).toEqual({ 779: 'pending', 780: 'pending' });
});

test('a change is sent, and known to be sent, while each answer brings the phone a new lease', async () => {
  // The service is taken out before it is replaced; a lookup inside the replacement would find the
  // replacement and call itself without end.
  const { activeOfflineAuthorizationLease: verified } = services;
  provide({ activeOfflineAuthorizationLease: (...of) => (state.pendingLeaseVerification ? null : verified(...of)) });
  // Returns an answer that starts a lease check as it is given and ends it one timer later. In
  // between there is no lease, so whoever reads the user's scope right after an answer must first
  // wait for the promise.
  const withNewLease = (body: unknown) => (): Response => {
    const promise = new Promise((done) => setTimeout(done)).then(() => {
      state.pendingLeaseVerification = null;
    });
    state.pendingLeaseVerification = { isCurrent: () => true, promise };
    return json(body);
  };
  server.answer('/api/pos-products/779', withNewLease(product));
  server.answer('/api/pos-products/779/editor-details', withNewLease(details));
  server.answer('/api/pos-products/779/editor-save', withNewLease({ product }));
  await services.openOfflineProductSyncDialog();
  press('779', 'sync');
  // Being marked as synced is the real proof: the save's own answer also starts a check, and
  // without a lease the draft could not be found to mark it.
  await vi.waitFor(() => expect(kept()).toEqual({ 779: 'synced', 780: 'pending' }));
  await vi.waitFor(() => expect(status()).toContain('已同步'));
  expect(isShown('#offlineProductSyncPanel')).toBe(true);
});

test('an answer that was lost is looked up: what has arrived is done, the rest can be sent again', async () => {
  const scope = services.offlineProductDraftScope();
  for (const draft of services.offlineProductDrafts())
    if (scope) services.markOfflineProductDraft(scope, draft, 'unknown');
  // The database knows of no save for either product, so the product itself decides. Both now cost
  // 110: that is what the draft of 779 wanted, so it has arrived, while the draft of 780 wanted 5
  // and goes back to pending.
  for (const barcode of ['779', '780']) {
    server.answer(`/api/pos-products/${barcode}/editor-saves`, json({ items: [] }));
    server.answer(`/api/pos-products/${barcode}`, json({ ...product, barcode, retail_price: 110 }));
    server.answer(`/api/pos-products/${barcode}/editor-details`, json(details));
  }
  await services.openOfflineProductSyncDialog();
  press('779', 'check');
  await vi.waitFor(() => expect(status()).toContain('已经在电脑上'));
  press('780', 'check');
  await vi.waitFor(() => expect(status()).toContain('放回待同步'));
  expect(kept()).toEqual({ 779: 'synced', 780: 'pending' });
  // A check just looks things up; it must not send a change a second time.
  expect(server.sent.every(({ method }) => method === 'GET')).toBe(true);
});

test('a save that the database has begun is completed as it was', async () => {
  const [draft] = services.offlineProductDrafts();
  const scope = services.offlineProductDraftScope();
  if (!draft || !scope) throw new Error('The phone has kept nothing.');
  services.markOfflineProductDraft(scope, draft, 'unknown');
  const payload = { request_id: draft.request_id, gid: 5 };
  const begun = { request_id: draft.request_id, state: 'unfinished', can_complete: true, replayable: true, payload };
  const saves = '/api/pos-products/779/editor-saves';
  // The first check gets a record that can't be repeated yet, the second one that can. The draft
  // has to survive the first with its outcome still open.
  server.answer(saves, json({ items: [{ ...begun, replayable: false }] }), json({ items: [begun] }));
  server.answer(`${saves}/replay`, json({ product }));
  await services.openOfflineProductSyncDialog();
  press('779', 'check');
  await vi.waitFor(() => expect(status()).toContain('原保存记录仍为 未完成'));
  // A click on a disabled button does nothing, so the second check has to wait until the first has
  // released the row.
  await vi.waitFor(() => expect(row('779')?.querySelector('button:disabled')).toBeNull());
  press('779', 'check');
  await vi.waitFor(() => expect(kept()['779']).toBe('synced'));
  // The payload goes back exactly as the database had recorded it, and once; it isn't made anew
  // from the draft.
  expect(server.to(`${saves}/replay`).map(({ body }) => JSON.parse(body))).toEqual([payload]);
});

test('what was sent is forgotten once a later copy has it', () => {
  const scope = services.offlineProductDraftScope();
  const [draft] = services.offlineProductDrafts();
  if (!draft || !scope) throw new Error('The phone has kept nothing.');
  // A second is taken off or added around the marking, so the comparison doesn't hang on two calls
  // falling in the same millisecond.
  const before = Date.now() - 1000;
  services.markOfflineProductDraft(scope, draft, 'synced');
  // Neither call may forget the draft: the first copy is older than the sending, and the second is
  // later but of another resource.
  services.reconcileSyncedProductDrafts('7', before);
  services.reconcileSyncedProductDrafts('8', Date.now() + 1000);
  expect(kept()).toEqual({ 779: 'synced', 780: 'pending' });
  services.reconcileSyncedProductDrafts('7', Date.now() + 1000);
  // The draft of 780 was not sent, so a later copy doesn't remove it.
  expect(kept()).toEqual({ 780: 'pending' });
});

test('only a choice for each field counts; whoever closes the question has chosen nothing', async () => {
  const conflicts = [
    { field: 'retail_price', original: 100, phone: 110, computer: 120 },
    { field: 'name', original: 'Yerba', phone: 'Yerba 1 kg', computer: '<b>Yerba</b>' },
  ];
  const apply = element<HTMLButtonElement>('#applyOfflineProductConflict');
  const choose = (name: string, value: string): void => element(`[name=${name}][value=${value}]`).click();

  // Not awaited yet: the promise settles when the dialog is answered, and waiting here would keep
  // the choices below from being made.
  const chosen = chooseOfflineProductConflicts(conflicts);
  choose('retail_price', 'phone');
  // One of two fields is chosen, which isn't enough to apply.
  expect(apply.disabled).toBe(true);
  choose('name', 'computer');
  apply.click();
  expect(await chosen).toEqual({ retail_price: 'phone', name: 'computer' });

  const closed = chooseOfflineProductConflicts(conflicts);
  element<HTMLDialogElement>('#offlineProductConflictDialog').close();
  // Closing gives null rather than an empty object, so the caller can tell a question left
  // unanswered from a set of choices.
  expect(await closed).toBeNull();
});
