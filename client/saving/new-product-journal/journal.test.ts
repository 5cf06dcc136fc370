/*
 * Pins down what the journal promises to an editor and to the list of new products. Drafts live in
 * a plain map, the account is a variable, and the database is a set of hooks that each test bends
 * to its case. The first tests cover what may be saved and by whom; those on sending follow a
 * draft from pending through unknown or conflict to synced. Most expectations read the status and
 * the reason, since these are what the user is shown.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { OfflineProductImage } from '../../editor-layout/services';
import { canonicalBarcode } from '../new-product-fields/product-rules';
import type { NewProductFields, OfflineCreateHooks, OfflineNewProductDraft } from '../new-products/services';
import { createJournal } from './journal';
import { canSync } from './standing';
import { type StoredDrafts, storeOf } from './store-under-test';

const snapshot = 'a'.repeat(64);
/**
 * The barcode has leading zeros on purpose: it is kept as 7790001, and the tests below look for it
 * in that form.
 */
const product: NewProductFields = {
  barcode: '0007790001',
  name: 'YERBA',
  short_name: 'YERBA*1KG',
  category_code: '01',
  subcategory_code: '',
  unit_code: 'kg',
  specification: 1,
  retail_price: 3500,
  additional_info: '',
  print_label: false,
  expected_category_snapshot: snapshot,
};
const photo: OfflineProductImage = {
  name: 'yerba.jpg',
  type: 'image/jpeg',
  data_url: 'data:image/jpeg;base64,/9j/4AAQ',
  request_id: 'photo-of-yerba',
};

let stored: StoredDrafts;
let scope: string;
let journal: ReturnType<typeof createJournal>;
beforeEach(() => {
  stored = new Map();
  scope = 'ana';
  // The account is read through a function at each use, so a test switches users by assigning the
  // variable, with the same journal and store.
  journal = createJournal(storeOf(stored, () => scope));
});

const save = (changes: object = {}, options = {}) => journal.save({ ...product, ...changes }, options);

/** A database without the product, that answers everything. */
const hooks = (changes: Partial<OfflineCreateHooks> = {}): OfflineCreateHooks => ({
  // Before the product is sent, a read that finds nothing means that the barcode is free.
  read: async () => null,
  create: async ({ barcode }) => ({ product: { gid: 7, barcode } }) as never,
  ...changes,
});

// Spaces and leading zeros go before the length is judged: ' 000123456 ' becomes 123456, while
// 0000012345 has ten digits but only five that count. The second column is either the result or a
// part of the error.
test.each([
  [' 000123456 ', '123456'],
  ['0000012345', '至少需要6位'],
  ['12345', '6 到 32 位'],
  ['1'.repeat(33), '6 到 32 位'],
  ['12345A', '6 到 32 位'],
])('the barcode %j is taken as %j', (text, expected) => {
  // An expectation made of digits alone is a barcode; anything else is the text of a refusal.
  if (/^\d+$/.test(expected)) expect(canonicalBarcode(text)).toBe(expected);
  else expect(() => canonicalBarcode(text)).toThrow(expected);
});

describe('a product is kept only as the database would take it', () => {
  // The stock may have a sign, no digit before the point and up to four after it. Less than zero
  // needs the confirmation, and a reason that is refused for a stock of 3 is accepted for 0.
  const accepted = [
    { inventory_delta: '1.2345' },
    { inventory_delta: '+5' },
    { inventory_delta: '.5' },
    { inventory_delta: '-5', confirm_negative_stock: true },
    { inventory_delta: '0', inventory_reason: '销售' },
    { category_snapshot_required: false, expected_category_snapshot: undefined },
  ];
  test.each(accepted)('%j', async (changes) => {
    // Takes the undefined entries out, so that the field is really absent and not merely present
    // without a value.
    const fields = Object.fromEntries(
      Object.entries({ ...product, ...changes }).filter(([, value]) => value !== undefined),
    );
    expect(await journal.save(fields as unknown as NewProductFields)).toMatchObject({ status: 'pending' });
  });

  // Each row changes one thing in a valid product, so the reason can only come from that change.
  // The spaced reason with a zero-width character shows that such padding does not hide the word.
  const refused: [object, string][] = [
    [{ name: ' ' }, '请填写名称'],
    [{ retail_price: 0 }, '请填写名称'],
    [{ specification: Number.NaN }, '请填写名称'],
    [{ gid: 7 }, '正式编号'],
    [{ supplier_selection: {} }, '供应商'],
    [{ inventory_delta: '1.23456' }, '初始库存'],
    [{ inventory_delta: '5.' }, '初始库存'],
    [{ inventory_delta: 1_000_000_000 }, '初始库存'],
    [{ inventory_delta: '-5' }, '小于 0'],
    [{ inventory_delta: '3', inventory_reason: ' 销 售\u200b ' }, '收银台'],
    [{ category_snapshot_required: false }, '分类凭据无效'],
    [{ expected_category_snapshot: 'old' }, '分类凭据无效'],
    [{ additional_info: 'x'.repeat(16_000) }, '太长'],
  ];
  test.each(refused)('not %j', async (changes, reason) => {
    await expect(save(changes)).rejects.toThrow(reason);
    // The refusal must come before the write; a bad product may not stay behind.
    expect(stored.size).toBe(0);
  });

  // One photo is a single character over 3 MiB (3145729 instead of 3145728), and one request id
  // has just seven characters. The title shows the index, as the data would flood it.
  test.each([
    { type: 'image/png' },
    { data_url: 'data:image/jpeg;base64,iVBORw0KGgo=' },
    { data_url: photo.data_url.padEnd(3 * 1024 * 1024 + 1, 'A') },
    { request_id: '1234567' },
  ])('not with a photo of %#', async (changes) => {
    await expect(save({}, { image: { ...photo, ...changes } })).rejects.toThrow('照片');
  });
});

test('saving again keeps what is left out, takes away what is null, and is another version of the same product', async () => {
  const details = { chinese_name: '马黛茶' };
  const first = await save({}, { details, image: photo, editorAction: { target: 'bluetooth' } });
  // Written without its zeros, the barcode still finds the first draft. The details and the label
  // target are left out and stay; the photo is null and goes.
  const second = await save({ barcode: '7790001', retail_price: 3600 }, { image: null });
  expect(second).toMatchObject({
    ...{ barcode: '7790001', draft_id: first.draft_id, image: null, product: { retail_price: 3600 } },
    ...{ details: { chinese_name: '马黛茶' }, editorAction: { target: 'bluetooth', staged: true } },
  });
  // The new content needs a new request id, or the database could take it for the request it
  // already knows. The draft_id is what stays the same.
  expect(second.request_id).not.toBe(first.request_id);
  expect(await journal.list()).toHaveLength(1);
  // The copy from before the second save is out of date and must not be sent.
  await expect(journal.submit(first, hooks())).rejects.toThrow();
});

test('an editor that does not know the category list may keep the category, but not change it', async () => {
  await save();
  const { expected_category_snapshot: _list, ...unbound } = product;
  // The list credential is taken over from the stored draft, which holds only as long as the
  // category is the same one.
  expect((await journal.save({ ...unbound, name: 'YERBA MATE' })).product.expected_category_snapshot).toBe(snapshot);
  await expect(journal.save({ ...unbound, category_code: '02' })).rejects.toThrow('重新选择');
});

test('others neither see nor change, send or drop the products of one account', async () => {
  const mine = await save();
  scope = 'beto';
  expect([await journal.list(), await journal.find(mine.barcode)]).toEqual([[], null]);
  // The methods are called without their journal, so they must not rely on this. The hooks mean
  // nothing to remove.
  for (const act of [journal.submit, journal.remove]) await expect(act(mine, hooks())).rejects.toThrow('已切换');
  // The same barcode under another account is a draft of its own; the last line shows that it left
  // the first one untouched.
  await save({ name: 'OTRA' });
  scope = '';
  await expect(journal.list()).rejects.toThrow('授权已失效');
  scope = 'ana';
  expect(await journal.list()).toEqual([mine]);
});

test('a full device says that nothing was kept', async () => {
  const full = new DOMException('Encountered full disk', 'QuotaExceededError');
  // Only the transaction fails, as a browser does when its storage is full; the journal has to
  // turn that into words for the user.
  journal = createJournal({ scope: () => scope, list: async () => [], transaction: () => Promise.reject(full) });
  await expect(save()).rejects.toThrow('空间满了');
});

describe('sending', () => {
  test('a category without its list stays here until it is chosen again', async () => {
    const { expected_category_snapshot: _list, ...unbound } = product;
    // If the journal asked the database at all, this message would become the reason instead of
    // the one about the category.
    const read = () => Promise.reject(new Error('asked the database'));
    const result = await journal.submit(await journal.save(unbound), hooks({ read }));
    expect(result).toMatchObject({ status: 'pending', reason: expect.stringContaining('分类') });
  });

  test('the database is told of the category list, and gets each step once', async () => {
    const steps: string[] = [];
    // Records the attempt before it fails, so the list of steps shows tries and not only
    // successes.
    const step = (name: string, isDone: () => boolean) => async () => {
      steps.push(name);
      if (!isDone()) throw new Error('照片没有收到');
    };
    let isLineGood = false;
    const all = hooks({
      // The draft is declared further down, which works because this runs only once submit is
      // called. It notes whether the credential and the request id arrived as saved.
      create: async (sent, id) => {
        steps.push(`create ${sent.expected_category_snapshot === snapshot} ${id === draft.request_id}`);
        return { product: { gid: 7, barcode: sent.barcode } } as never;
      },
      // Free before the first step and taken afterwards, as in a database that has just created
      // the product.
      read: async () => (steps.length > 0 ? ({ gid: 7, barcode: '7790001' } as never) : null),
      afterDetails: step('details', () => true),
      afterCreate: step('photo', () => isLineGood),
      finish: step('label', () => true),
    });
    const draft = await save(
      {},
      { details: { chinese_name: '茶' }, image: photo, editorAction: { target: 'computer' } },
    );
    const stopped = await journal.submit(draft, all);
    expect(stopped).toMatchObject({ status: 'unknown', confirmed: { gid: 7 }, reason: '照片没有收到' });
    // Once the creation is confirmed, a new version would no longer match what the database has.
    await expect(save()).rejects.toThrow('不能再改');
    isLineGood = true;
    // The draft from before sending is enough: how far it got is taken from the store, not from
    // this copy.
    expect(await journal.resumePostCreate(draft, all)).toMatchObject({ status: 'synced', reason: '' });
    // Creation and details are not repeated after the failure; the photo appears twice because its
    // first try failed, and the label waits for it.
    expect(steps).toEqual(['create true true', 'details', 'photo', 'photo', 'label']);
    expect((await journal.list())[0]).not.toHaveProperty('image');
  });

  test('a database that has the barcode keeps its product; the user drops his, or lets it add what is missing', async () => {
    const create = () => Promise.reject(new Error('created'));
    // Any attempt to create would fail with its own message, so the conflict must come from the
    // read alone.
    const theirs = { gid: 9, barcode: '7790001', retail_price: 1 } as never;
    const all = hooks({ create, read: async () => theirs });
    const taken = await journal.submit(await save(), all);
    expect(taken).toMatchObject({ status: 'conflict', reason: '电脑已有该条码，未覆盖原商品' });
    expect(canSync(taken)).toBe(false);
    await journal.remove(taken);

    const progress: object[] = [];
    // Keeps the progress that the step starts with. Here it says that only missing fields may be
    // filled, which protects what the other product already has.
    const afterDetails: OfflineCreateHooks['afterDetails'] = async (_details, _reply, _note, before) =>
      progress.push(before);
    const again = await journal.submit(await save({}, { details: { chinese_name: '茶' } }), all);
    expect(await journal.settle(again, { ...all, afterDetails })).toMatchObject({
      status: 'synced',
      confirmed: { gid: 9 },
    });
    expect(progress).toEqual([{ only_missing: true }]);
  });

  const lost = new Error('Failed to fetch');
  const refusal = (status: number) => Object.assign(new Error('条码已存在'), { status });
  const ours = { product: { gid: 7, barcode: '7790001' } };
  // The third column is what the second create answers. It matters only when the barcode is there;
  // in the last row nothing is sent.
  test.each<[string, boolean, object, Partial<OfflineNewProductDraft>]>([
    ['has it from here', true, ours, { status: 'synced' }],
    ['has it from elsewhere', true, refusal(409), { status: 'conflict' }],
    ['cannot tell', true, refusal(503), { status: 'unknown' }],
    ['has none', false, lost, { status: 'pending' }],
  ])('after a lost answer the database %s', async (_what, isThere, answer, expected) => {
    const draft = await save();
    const unclear = await journal.submit(draft, hooks({ create: () => Promise.reject(lost) }));
    expect([unclear.status, unclear.reason, canSync(unclear)]).toEqual(['unknown', 'Failed to fetch', false]);
    // Follow-up steps need a confirmed creation, and a lost answer confirms nothing.
    await expect(journal.resumePostCreate(unclear, hooks())).rejects.toThrow('尚未确认');
    const sent: unknown[] = [];
    const create: OfflineCreateHooks['create'] = async (_fields, id) => {
      sent.push(id);
      if (answer instanceof Error) throw answer;
      return answer as never;
    };
    const read = async () => (isThere ? (ours.product as never) : null);
    expect(await journal.recheck(unclear, hooks({ create, read }))).toMatchObject(expected);
    // A barcode that is found does not tell who created it. Sending the same request id again
    // does: a reply means it came from here, 409 from elsewhere, and 503 leaves it open.
    expect(sent).toEqual(isThere ? [draft.request_id] : []);
  });

  test('a step that fails for good can be given up, and so can the rest of a product that is gone', async () => {
    const refuse = () => Promise.reject(new Error('已有图片'));
    const labels: object[] = [];
    let theirs: object | null = null;
    const all = hooks({
      read: async () => theirs as never,
      afterCreate: refuse,
      finish: async (reply) => labels.push(reply),
    });
    const options = { image: photo, editorAction: { target: 'bluetooth' } } as const;
    // First the product still exists, so only the photo is given up and the label follows. Then it
    // is gone, and the draft closes without a label, which is why one label is expected from two
    // rounds.
    for (const isGone of [false, true]) {
      // The barcode has to be free again, or the second submit would end in a conflict.
      theirs = null;
      const draft = await save({ barcode: isGone ? '7790002' : '7790001' }, options);
      await journal.submit(draft, all);
      theirs = isGone ? null : { gid: 7, barcode: draft.barcode };
      expect(await journal.giveUpStep(draft, all)).toMatchObject({ status: 'synced' });
    }
    expect(labels).toHaveLength(1);
  });

  test('one press sends everything, goes on after a refusal, and stops when the line is gone', async () => {
    // The message speaks of the connection and permissions, but the status and code are those of a
    // refusal. The run must go by these and carry on.
    const worded = Object.assign(new Error('连接、授权或权限'), { status: 409, code: 'VERSION_CONFLICT' });
    const failures: Record<string, Error> = { '7790002': worded, '7790003': refusal(503) };
    for (const barcode of ['7790001', '7790002', '7790003', '7790004']) await save({ barcode });
    const all = hooks({
      create: async ({ barcode }) => {
        if (failures[barcode]) throw failures[barcode];
        return { product: { gid: 7, barcode } } as never;
      },
    });
    // Not awaited yet, so that the second call meets a run in progress.
    const running = journal.syncAll(() => all);
    await expect(journal.syncAll(() => all)).rejects.toThrow('正在同步');
    // 7790001 is synced, 7790002 refused, and the 503 of 7790003 stops the run: three processed,
    // two needing attention, and 7790004 left.
    expect(await running).toMatchObject({
      ...{ total: 4, processed: 3, synced: 1, attention: 2, remaining: 1, stopped: true },
      results: [{ status: 'synced' }, { status: 'pending', reason: worded.message }, { status: 'unknown' }],
    });
    // Only 7790002 and 7790004 can be sent now. The first is refused again, the other succeeds,
    // and 7790003 still needs attention because its outcome is unknown.
    expect(await journal.syncAll(() => all)).toMatchObject({ total: 2, synced: 1, attention: 2, stopped: false });
  });
});
