/*
 * Follows an edited or new product through its save: what is sent, what happens when the answer is
 * bad, late or lost, and how the input returns. page.answer decides each reply, taking a request
 * without a method as a read, and page.writes records the writes, failed ones included. After a
 * failure the editor closes and the input is kept behind the restore button, where comeBack
 * fetches it. A lost answer leaves the outcome open, so the same request is repeated under its id;
 * after a clear refusal, corrected input goes out as a new save.
 */
import { expect, test, vi } from 'vitest';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import { metadata } from '../../../editor/form-under-test';
import {
  barcode,
  contextReply,
  dialog,
  type EditorUnderTest,
  field,
  need,
  openEditorPage,
  product,
  save,
  snapshot,
  status,
  type,
} from './editor-under-test';

/**
 * The button doubles as the sign of kept input: it is enabled just while the current database has
 * something to restore.
 */
const unsavedKey = (): HTMLButtonElement => need('#restoreUnsavedProduct');

/** Writes fail one after the other as told; afterwards they succeed. */
function failWrites(page: EditorUnderTest, ...errors: Error[]): void {
  // The earlier answer function is kept for reads. A test that needs special replies to reads must
  // set them before calling failWrites.
  const read = page.answer;
  page.answer = (path, options) => {
    if (!options.method) return read(path, options);
    // Each write takes the next error off the list. With one error given, the first write fails
    // and the second succeeds.
    const error = errors.shift();
    if (error) throw error;
    return { product: product(), editor_details: { gid: 7 } };
  };
}

/**
 * Types a new retail price of 4150 into the known product and saves it, with the given errors
 * lying in wait. Without errors the save succeeds; with one, the input ends up behind the restore
 * button.
 */
async function openAndSave(page: EditorUnderTest, ...errors: Error[]): Promise<void> {
  failWrites(page, ...errors);
  await services.openPosProductEditor(barcode);
  type('retail_price', '4150');
  await save();
}

/**
 * Waits for the button first, because a click on a disabled button does nothing and the kept input
 * may be registered only after save has returned.
 */
async function comeBack(): Promise<void> {
  await vi.waitFor(() => expect(unsavedKey().disabled).toBe(false));
  unsavedKey().click();
  await vi.waitFor(() => expect(dialog().open).toBe(true));
}

/**
 * Carries no status, so the client can't tell whether the write reached the shop. The outcome
 * counts as unknown, unlike the refusal below.
 */
const offline = (): Error => new Error('连接请求失败，请检查网络后重试');
/**
 * A 409 is a definite answer: nothing was stored, so the input may be changed and sent again as
 * another save.
 */
const refusedAsOld = (): Error =>
  Object.assign(new Error('该商品已在其他设备更新，请重新打开后再修改。'), { status: 409, code: 'BASE_FAILED' });

test('an edit sends the product with its version, and a category only when another was chosen', async () => {
  const page = openEditorPage();
  await openAndSave(page);
  expect(page.writes).toHaveLength(1);
  const [write] = page.writes;
  expect(write).toMatchObject({
    path: `/api/pos-products/${barcode}/editor-save`,
    body: {
      gid: 7,
      version: 3,
      product: { retail_price: 4150, cost_price: 2000, expected_updated_at: product().updated_at },
    },
  });
  // Object turns even a missing body into something whose keys can be listed, so a missing write
  // would show as a failed comparison instead of an exception.
  const sent = Object.keys(Object(write?.body.product));
  expect(sent).not.toContain('barcode');
  // The category was left alone, so the expected one goes along for comparison and no new choice
  // is sent.
  expect(sent.filter((name) => name.includes('category'))).toEqual(['expected_category_id']);
  expect(dialog().open).toBe(false);
  // The list isn't on screen here: then the save is told.
  await vi.waitFor(() => expect(page.said).toEqual(['已保存：YERBA MATE']));
});

test('a save that fails comes back at the user’s press, under the same id', async () => {
  const page = openEditorPage();
  await openAndSave(page, offline());
  expect([dialog().open, page.said.at(-1)]).toEqual([false, expect.stringContaining('请点“恢复未保存商品”查看')]);
  await comeBack();
  expect([field('retail_price').value, status()]).toEqual(['4150', expect.stringContaining('本次输入已恢复')]);
  await save();
  const [first, second] = page.writes;
  // The whole body is equal, request id included. A second id could make the shop carry out a save
  // twice that it had already stored.
  expect(second?.body).toEqual(first?.body);
  expect(String(first?.body.request_id)).toMatch(/^single-/);
  expect(unsavedKey().disabled).toBe(true);
});

test('while the outcome is unknown the same product can’t be saved with other input', async () => {
  const page = openEditorPage();
  await openAndSave(page, offline());
  await comeBack();
  type('retail_price', '9990');
  await save();
  // One write in all: the changed price of 9990 is stopped in the editor, because the earlier 4150
  // may already be stored.
  expect([page.writes.length, status()]).toEqual([1, expect.stringContaining('上次保存的结果还没确认')]);
});

test('a save goes on when another way to the same database is found under its question', async () => {
  const page = openEditorPage();
  const read = page.answer;
  const keys: unknown[] = [];
  page.answer = (path, options) => {
    if (!options.method) return read(path, options);
    // Records the scope key given with each write, to show which way the save was really sent on.
    keys.push(options.productSaveScopeKey);
    return { product: product(), editor_details: { gid: 7 } };
  };
  await services.openPosProductEditor(barcode);
  // A stock change makes the editor ask before it saves, which leaves a pause in which the
  // connection can change.
  need<HTMLInputElement>('#posInventoryDelta').value = '3';
  need('#savePosProductDesktop').click();
  await vi.waitFor(() => expect(need<HTMLDialogElement>('#varnoActionDialog').open).toBe(true));
  page.scope = page.scope.replace('lan|http://host', 'remote|https://server');
  need('#varnoActionConfirm').click();
  await vi.waitFor(() => expect(dialog().open).toBe(false));
  // The key is that of the new way; one taken before the question would name the way that was
  // left.
  expect(keys).toEqual([page.scope]);
});

test('a product stays with its shop: while another window has chosen another one it waits, and is saved afterwards', async () => {
  const page = openEditorPage();
  failWrites(page);
  const shops = [
    { id: '7', shop_name: 'Don Pepe' },
    { id: '8', shop_name: 'La Nueva' },
  ];
  // The names are looked up here by id, so that the message can name both the product's shop and
  // the chosen one.
  state.databaseAccess = { resources: shops } as typeof state.databaseAccess;
  let isSearched = true;
  await services.openPosProductEditor(barcode, { isCurrent: () => isSearched });
  type('retail_price', '4150');
  const own = page.scope;
  // replace changes just the first 7, which is the database id at the front of the scope.
  page.scope = own.replace('7', '8');
  // The list behind the editor is that of the other shop now, and so is the copy of its products.
  isSearched = false;
  state.posEditorOpenGeneration = (state.posEditorOpenGeneration ?? 0) + 1;
  await save();
  // Nothing is sent to the wrong shop, and the input stays in the open editor for a later press.
  expect([page.writes, status()]).toEqual([[], expect.stringMatching(/属于“Don Pepe”.*“La Nueva”/)]);
  page.scope = own;
  await save();
  // Once its own shop is chosen again, the product is saved a single time with the price typed
  // before the change.
  expect(page.writes.map(({ body }) => body.product)).toEqual([expect.objectContaining({ retail_price: 4150 })]);
});

test('a refused save may be corrected and is another save then', async () => {
  const page = openEditorPage();
  await openAndSave(page, refusedAsOld());
  await comeBack();
  expect(status()).toContain('可以看最新资料');
  type('retail_price', '9990');
  await save();
  // Two different ids among the two writes: the corrected price is a request of its own and not a
  // repeat of the refused one.
  expect(new Set(page.writes.map(({ body }) => body.request_id)).size).toBe(2);
});

test('a failed save can be given up, and the product is shown as it is stored', async () => {
  const page = openEditorPage();
  await openAndSave(page, offline());
  await comeBack();
  const answer = async (key: string): Promise<void> => {
    need('#discardUnsavedProduct').click();
    // Until the question is open, the lookup or the click throws and waitFor tries again. The
    // selector asks for an open dialog, so a button in a closed one is not pressed.
    await vi.waitFor(() => need(`dialog[open] ${key}`).click());
  };
  await answer('#varnoActionCancel');
  // Cancelling the question keeps both the editor and the typed price.
  expect([dialog().open, field('retail_price').value]).toEqual([true, '4150']);
  await answer('#varnoActionConfirm');
  // After confirming, the product is read again: the stored 3.190 replaces the 4150 that was given
  // up.
  await vi.waitFor(() => expect([dialog().open, field('retail_price').value]).toEqual([true, '3.190']));
  expect(need('#discardUnsavedProduct').hidden).toBe(true);
  services.closePosProductEditor();
  await vi.waitFor(() => expect([dialog().open, unsavedKey().disabled]).toEqual([false, true]));
});

test('a failed save that is closed again stays at hand, and the product in front comes back by itself', async () => {
  const page = openEditorPage();
  await openAndSave(page, offline());
  // A second product is now open with input of its own, while the failed save of the first is
  // still kept.
  await services.openPosProductEditor('123');
  type('name', 'OTHER');
  need('#restoreUnsavedProductInEditor').click();
  await vi.waitFor(() => expect([dialog().open, field('retail_price').value]).toEqual([true, '4150']));
  services.closePosProductEditor();
  expect(page.said.at(-1)).toContain('未保存内容已保留');
  // Closing the restored product keeps its failed save and brings back the one that had been moved
  // aside, with its typed name and without a leftover message.
  await vi.waitFor(() => expect([dialog().open, field('name').value]).toEqual([true, 'OTHER']));
  expect(status()).toBe('');
  services.closePosProductEditor();
  await vi.waitFor(() => expect(unsavedKey().disabled).toBe(false));
  // Another database has none of it; the same one on another way has.
  const account = page.scope.split('|').at(-1);
  // The account stays the same and the database id becomes 8, so the id alone makes the kept input
  // unavailable.
  page.scope = `8|lan|http://host|${account}`;
  document.dispatchEvent(new CustomEvent('lumatra-database-change'));
  expect(unsavedKey().disabled).toBe(true);
  // Way and address differ from those at the time of the save, yet id 7 and the account match.
  // Kept input belongs to the database, not to the way there.
  page.scope = `7|remote||${account}`;
  document.dispatchEvent(new CustomEvent('lumatra-database-change'));
  expect(unsavedKey().disabled).toBe(false);
});

test.each([
  ['at once, where the line is back by then', false],
  ['when it is wanted back', true],
])('a new product that the shop has is no longer among the unsaved ones: %s', async (_, isAway) => {
  const page = openEditorPage();
  const created = product({ barcode: '779' });
  // The first write passes the line for answered writes, clears this flag and then fails, like a
  // write that was stored but whose answer got lost. A later write is answered with the product.
  let isLost = true;
  // While this is set, reads fail too, so the editor can't find out that the product exists until
  // the user presses the button.
  let isSilent = isAway;
  page.answer = (path, { method }) => {
    if (method === 'PATCH') return { gid: 7, resource: '7', version: 1, net_quantity: '400', net_unit: 'g' };
    if (method && !isLost) return { product: created };
    isLost = false;
    if (method || isSilent) throw offline();
    return path === '/api/pos-products/779' ? created : contextReply(path, created);
  };
  await fillNewProduct();
  await save();
  if (isAway) {
    await vi.waitFor(() => expect(unsavedKey().disabled).toBe(false));
    isSilent = false;
    unsavedKey().click();
  }
  await vi.waitFor(() => expect(page.said.at(-1)).toBe('已保存：YERBA MATE'));
  expect([unsavedKey().disabled, dialog().open]).toEqual([true, false]);
  const [first, second] = page.writes;
  // The creating request is repeated unchanged. With its id the same, it asks for the outcome of
  // the first and does not create another product.
  expect(second).toEqual(first);
});

test('an input that was changed since is not taken for the one that the shop has', async () => {
  const page = openEditorPage();
  const created = product({ barcode: '779' });
  let isSilent = true;
  page.answer = (path) => {
    // Reads and writes both fail, so nothing can yet be learned about the product.
    if (isSilent) throw offline();
    return path === '/api/pos-products/779' ? created : contextReply(path, created);
  };
  await fillNewProduct();
  await save();
  await comeBack();
  expect(status()).toContain('没有收到答复');
  type('retail_price', '2500');
  services.closePosProductEditor();
  isSilent = false;
  await comeBack();
  // The shop now has a product under this barcode, but the price was changed to 2500 since. The
  // input comes back for the user to decide, and still just one write was made.
  expect([field('retail_price').value, page.writes.length]).toEqual(['2500', 1]);
});

test('the product in front waits while the next one is looked up', async () => {
  const page = openEditorPage();
  await openAndSave(page, offline());
  await services.openPosProductEditor('123');
  type('name', 'OTHER');
  need('#restoreUnsavedProductInEditor').click();
  await vi.waitFor(() => expect([dialog().open, field('retail_price').value]).toEqual([true, '4150']));
  // A pending lookup means that another product is about to open, so bringing back the one in
  // front now would get in its way.
  state.barcodeLookupPendingRequestId = 1;
  services.closePosProductEditor();
  await window.VarnoProductBackgroundSave?.waitForClose();
  // It would come back within two turns.
  for (let turn = 0; turn < 2; turn += 1) await new Promise((next) => setTimeout(next));
  expect(dialog().open).toBe(false);
  // With the lookup over, the next closing of an editor brings the waiting product back.
  state.barcodeLookupPendingRequestId = null;
  await services.openPosProductEditor(barcode);
  services.closePosProductEditor();
  await vi.waitFor(() => expect([dialog().open, field('name').value]).toEqual([true, 'OTHER']));
});

/** Answers how to let the writes go on. */
function holdWrites(page: EditorUnderTest, reply: unknown): () => void {
  const read = page.answer;
  let finish = (): void => {};
  // The function given to a promise runs at once, so finish is already the real one when it is
  // returned. All writes share this promise and get the same reply.
  const held = new Promise((done) => {
    finish = () => done(reply);
  });
  page.answer = (path, options) => (options.method ? held : read(path, options));
  return finish;
}

test('a product opens as it was saved, also while that save still runs', async () => {
  const page = openEditorPage();
  await services.openPosProductEditor(barcode);
  const finish = holdWrites(page, { product: product(), editor_details: {} });
  // Not awaited: the save can't end before finish is called, so waiting here would block the test.
  void save();
  await vi.waitFor(() => expect([page.writes.length, dialog().open]).toEqual([1, false]));
  expect(need('#productSavesRunning').textContent).toBe('正在保存 1 件商品…');
  const opening = services.openPosProductEditor(barcode);
  const saved = product({ retail_price: 4150 });
  // Affects later requests alone; the running write already holds its promise. The price of 4.150
  // shows that the product is read after its save, since an earlier read could still give the old
  // price.
  page.answer = (path) => contextReply(path, saved);
  finish();
  expect([await opening, field('retail_price').value]).toEqual([true, '4.150']);
  expect(need('#productSavesRunning').textContent).toBe('');
});

test('a new product whose save still runs is neither saved again nor pushed aside', async () => {
  const page = openEditorPage();
  await fillNewProduct();
  const finish = holdWrites(page, { product: product({ barcode: '779' }) });
  void save();
  await vi.waitFor(() => expect([page.writes.length, dialog().open]).toEqual([1, false]));
  await fillNewProduct();
  await save();
  // The second save of the same barcode is refused on this side, so the number of writes stays at
  // one.
  expect([page.writes.length, page.said.at(-1)]).toEqual([1, expect.stringContaining('已有待处理保存')]);
  expect(() => window.VarnoProductBackgroundSave?.suspendForNavigation()).toThrow('正在保存');
  finish();
  // Waits until the running save has ended, so that it can't reach into the next test.
  await vi.waitFor(() => expect(need('#productSavesRunning').textContent).toBe(''));
});

test('scanning on twice keeps one copy of the open editor, with its latest input', async () => {
  const page = openEditorPage();
  await services.openPosProductEditor(barcode);
  const saving = window.VarnoProductBackgroundSave;
  type('name', 'ONE');
  // The first copy holds ONE. The second call replaces it with TWO, so the restored editor has the
  // latest input.
  saving?.suspendForNavigation();
  type('name', 'TWO');
  expect(saving?.suspendForNavigation()).toBe(true);
  services.closePosProductEditor();
  await saving?.waitForClose();
  // With the editor closed there is nothing left to set aside, which the call reports as false.
  expect([saving?.suspendForNavigation(), dialog().open]).toEqual([false, false]);
  unsavedKey().click();
  await vi.waitFor(() => expect([dialog().open, field('name').value]).toEqual([true, 'TWO']));
  expect([unsavedKey().disabled, page.writes.length]).toEqual([true, 0]);
});

test('scanning on leaves nothing behind of a product that was only looked at', async () => {
  openEditorPage();
  await services.openPosProductEditor(barcode);
  // True says that navigation may go on, not that something was kept: without any input the
  // restore button stays disabled.
  expect(window.VarnoProductBackgroundSave?.suspendForNavigation()).toBe(true);
  services.closePosProductEditor();
  await window.VarnoProductBackgroundSave?.waitForClose();
  expect([dialog().open, unsavedKey().disabled]).toEqual([false, true]);
});

/**
 * Fills in a new product far enough to be saved. The net quantity and unit cause a second request,
 * a PATCH after the creating POST, so a test that wants the POST alone has to empty them.
 */
async function fillNewProduct(): Promise<void> {
  await services.openNewPosProduct('779');
  type('name', 'galletitas');
  type('specification', '400');
  field('unit_code').value = 'u';
  field('category_code').value = '01';
  type('retail_price', '1890');
  need<HTMLInputElement>('#posNetQuantity').value = '400';
  need<HTMLInputElement>('#posNetUnit').value = 'g';
}

test('a new product whose net content didn’t arrive owes only that', async () => {
  const page = openEditorPage();
  const created = product({ barcode: '779' });
  let isAway = true;
  page.answer = (_, { method }) => {
    if (method === 'POST') return { product: created };
    // Fails everything but the creation. The writes counted below include just one PATCH, so the
    // first attempt already stopped at the read before it.
    if (isAway) throw offline();
    return { gid: 7, resource: '7', version: 0, net_quantity: null, net_unit: null };
  };
  await fillNewProduct();
  await save();
  await comeBack();
  // What else would be changed here wouldn't be sent.
  expect([status(), field('name').disabled]).toEqual([expect.stringContaining('商品已新建'), true]);
  isAway = false;
  await save();
  // The second save sends the missing PATCH and no second POST; the product that already exists is
  // not created again.
  expect(page.writes.map(({ method }) => method)).toEqual(['POST', 'PATCH']);
  expect(page.writes[1]?.body).toEqual({ gid: 7, resource: '7', version: 0, net_quantity: '400', net_unit: 'g' });
  expect([dialog().open, page.said.at(-1)]).toEqual([false, '商品已全部保存']);
  await services.openNewPosProduct('780');
  // The fields were locked for the half-finished product alone; the next new one must be free.
  expect(field('name').disabled).toBe(false);
});

test('the net content of a new product that a broken line sent twice is saved', async () => {
  const page = openEditorPage();
  const net = { gid: 7, resource: '7', version: 0, net_quantity: '', net_unit: '' };
  page.answer = (_, { method }) => {
    if (method === 'POST') return { product: product({ barcode: '779' }) };
    // A copy is returned, because the object is changed below and an answer given earlier must not
    // change with it.
    if (method !== 'PATCH') return { ...net };
    // The values are stored and the request is refused all the same, as when a doubled request
    // finds that its first arrival has already raised the version from 0 to 1. Reading 400 g back
    // afterwards settles the save as done.
    Object.assign(net, { version: 1, net_quantity: '400', net_unit: 'g' });
    throw refusedAsOld();
  };
  await fillNewProduct();
  await save();
  expect([unsavedKey().disabled, page.writes.length]).toEqual([true, 2]);
});

test('a new product that lacks only details may be closed for good', async () => {
  const page = openEditorPage();
  page.answer = (_, { method }) => {
    if (method === 'POST') return { product: product({ barcode: '779' }) };
    throw offline();
  };
  await fillNewProduct();
  await save();
  await comeBack();
  services.closePosProductEditor();
  // The product exists and the user chose to close it, so the rest of the input is not kept; the
  // message tells that the product was created.
  expect([unsavedKey().disabled, page.said.at(-1)]).toEqual([true, expect.stringContaining('商品已新建')]);
});

test.each([
  ['arrive', null, '商品已全部保存'],
  ['are lost', offline(), '商品 779 已新建'],
])('details that %s once their product was closed leave the next one alone', async (_, failure, told) => {
  const page = openEditorPage();
  const net = { gid: 7, resource: '7', version: 0, net_quantity: null, net_unit: null };
  const created = { product: product({ barcode: '779' }) };
  page.answer = (_, { method }) => {
    if (method === 'POST') return created;
    throw offline();
  };
  await fillNewProduct();
  await save();
  await comeBack();
  let answer = (): void => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  page.answer = async (_, { method }) => {
    // The PATCH waits for answer, which leaves time to close its editor and open the next new
    // product.
    if (method === 'PATCH') await answered;
    if (method === 'PATCH' && failure) throw failure;
    return net;
  };
  const saved = save();
  await vi.waitFor(() => expect(page.writes.at(-1)?.method).toBe('PATCH'));
  services.closePosProductEditor();
  void services.openNewPosProduct('780');
  await vi.waitFor(() => expect(dialog().open).toBe(true));
  answer();
  await saved;
  // The outcome goes to the general messages. The status line belongs to product 780 by now and
  // must show nothing about 779.
  expect([dialog().open, status(), page.said.at(-1)]).toEqual([
    true,
    expect.not.stringContaining('商品'),
    expect.stringContaining(told),
  ]);
});

test('a new product that comes back goes on making up its short name', async () => {
  const page = openEditorPage();
  const read = page.answer;
  await fillNewProduct();
  failWrites(page, refusedAsOld());
  await save();
  page.answer = read;
  // Opening and closing a stored product in between overwrites what the form remembers, so the
  // restored one has to bring its own state back.
  await services.openPosProductEditor(barcode);
  services.closePosProductEditor();
  await comeBack();
  type('name', 'otra cosa');
  // Built from the new name in capitals, a star, the specification 400 and the unit u: OTRA
  // COSA*400U.
  expect(field('short_name').value).toBe('OTRA COSA*400U');
});

test('what comes back can be saved although the product opened since was never read', async () => {
  const page = openEditorPage();
  await openAndSave(page, refusedAsOld());
  page.answer = (_, { method }) => {
    if (method) return { product: product(), editor_details: {} };
    throw offline();
  };
  // This open fails and brings no product data, so the restored input can't lean on what such a
  // reading would have left behind.
  expect(await services.openPosProductEditor('123')).toBe(false);
  await comeBack();
  await save();
  expect([page.writes.length, status()]).toEqual([2, expect.not.stringContaining('单位')]);
});

test('a number that the user takes away is sent as taken away, an empty one not at all', async () => {
  const page = openEditorPage();
  await services.openPosProductEditor(barcode);
  failWrites(page);
  for (const name of ['cost_price', 'profit_percent']) type(name, '');
  await save();
  const sent = Object(page.writes[0]?.body.product);
  // The two emptied numbers go out as null, which clears them, and the untouched 21 is sent as it
  // is. The safe stock was empty from the start and is left out.
  expect(sent).toMatchObject({ cost_price: null, profit_percent: null, total_fee_percent: 21 });
  expect(sent).not.toHaveProperty('safe_stock');
});

test('an empty new product is asked for its name first', async () => {
  openEditorPage();
  await services.openNewPosProduct('779');
  await save();
  expect(status()).toContain('请填写商品名称');
});

test('labels that were asked for once are asked for with every product', async () => {
  openEditorPage();
  const tick = (): HTMLInputElement => need('#posPrintAfterSaveDesktop');
  await services.openPosProductEditor(barcode);
  tick().click();
  await services.openPosProductEditor('123');
  expect(tick().checked).toBe(true);
  // Unticked again at the end, because the choice outlives the single product and could carry over
  // into later tests.
  tick().click();
});

test('a first stock below zero is asked about', async () => {
  const page = openEditorPage();
  page.answer = () => ({ product: product({ barcode: '779' }) });
  await fillNewProduct();
  // Without net content, creating the product is the only write, and its body can be checked
  // alone.
  need<HTMLInputElement>('#posNetQuantity').value = '';
  need<HTMLInputElement>('#posNetUnit').value = '';
  need<HTMLInputElement>('#posInventoryDelta').value = '-3';
  const saving = save();
  // The save pauses at its question, so it must not be awaited before this click. The confirmation
  // then travels with the request as confirm_negative_stock.
  await vi.waitFor(() => need('dialog[open] #varnoActionConfirm').click());
  await saving;
  expect(page.writes[0]?.body).toMatchObject({
    barcode: '779',
    name: 'GALLETITAS',
    expected_category_snapshot: snapshot,
    inventory_delta: '-3',
    confirm_negative_stock: true,
  });
});

test('a category chosen from a list without its mark isn’t sent', async () => {
  const page = openEditorPage();
  // The round trip through JSON keeps the plain data and drops what JSON can't carry, such as
  // symbol keys. The list looks the same, but a category chosen from it is refused before anything
  // is sent.
  vi.mocked(services.loadPosProductMetadata).mockImplementation(async () => JSON.parse(JSON.stringify(metadata)));
  await fillNewProduct();
  await save();
  expect([page.writes, status()]).toEqual([[], expect.stringContaining('请重新选择分类')]);
});

test.each([
  ['stays under a save that goes out on it', { scope: 'present', state: 'queued' }, true],
  ['stays under one that only the user can settle there', { scope: 'present', state: 'unknown' }, true],
  ['stays while one that may take any way is being sent', { scope: 'any', state: 'sending' }, true],
  ['may change for a save that waits for another way', { scope: 'other', state: 'queued' }, false],
  ['may change once the database has them all', { scope: 'present', state: 'confirmed' }, false],
])('the way to the database %s', (_title, job, expected) => {
  openEditorPage();
  // A queue with a single job, seen from the way called present. A queued job holds that way if
  // its scope is the same, one with scope any holds it too while being sent, and a confirmed one
  // holds nothing.
  const queue = { context: () => ({ scope: 'present' }), engine: { rows: () => [job] } };
  vi.stubGlobal('VarnoProductSaveQueueUI', queue);
  expect(services.productSavesUnderWay()).toBe(expected);
  vi.unstubAllGlobals();
});
