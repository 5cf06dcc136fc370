/*
 * Follows single jobs through one or more attempts of the executor against an in-memory shop. open
 * provides the setting: send starts an attempt with a copy of the recorded progress, the
 * checkpoint replaces that record, and requests lists what was sent. A test typically breaks one
 * request, clears the fault and looks at where the next attempt resumes. Other tests write the
 * progress themselves, replace the shop's answer or pass their own options.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { rejected, transient } from '../queue/failures';
import type { ExistingReviewRecord, ProductSaveJob, SaveProgress } from '../queue/job';
import type { ProductSaveExecutorOptions } from '../queue/services';
import type { SaveQueueContext } from '../services';
import { createExecutor } from './executor';
import { Shop } from './shop-under-test';

const identity = '["1","7"]';
const path = '/api/pos-products/779';
/**
 * Has no status, so it cannot be read as a refusal by the shop.
 */
const lost = new Error('Failed to fetch');

/**
 * The changes replace whole members: a given request or followups is not merged with the default.
 * The default request is built anew for each call, so a test may alter its body.
 */
const creation = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob => ({
  id: 'a',
  identity,
  scope: 'lan',
  barcode: '779',
  name: 'YERBA',
  mode: 'create',
  request: {
    url: '/api/pos-products',
    method: 'POST',
    body: { request_id: 'a', barcode: '779', name: 'YERBA', retail_price: 120 } as never,
  },
  followups: {},
  snapshot: [],
  base: null,
  state: 'sending',
  error: '',
  progress: {},
  ...changes,
});
const edit = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob =>
  creation({
    mode: 'edit',
    base: { gid: 1 },
    request: { url: path, method: 'PATCH', body: { request_id: 'a', expected_updated_at: 'v1', retail_price: 120 } },
    ...changes,
  });

/** Sends jobs to a shop, attempt after attempt, and keeps what they have written down. */
function open(options: Partial<ProductSaveExecutorOptions> = {}) {
  const shop = new Shop();
  const requests: string[] = [];
  const context: SaveQueueContext = { identity, scope: 'lan', editorScope: 'lan', online: true };
  // Kept inside an object because the checkpoint replaces the progress; a test that took the
  // progress out directly would go on seeing the old one.
  const recorded: { progress: SaveProgress } = { progress: {} };
  /** What happens to a request, by its method and address. */
  const faults = new Map<string, unknown>();
  const execute = createExecutor({
    // A copy, so that a test can change the context during an attempt without changing what the
    // executor has already taken.
    context: () => ({ ...context }),
    api: async <Reply>(address: string, request?: ApiOptions) => {
      const name = `${request?.method ?? 'GET'} ${address}`;
      // Noted before a fault is thrown, so the list also holds requests that broke on the way.
      requests.push(name);
      const fault = faults.get(name);
      // The shop does not see a broken request, so a fault here means that nothing was written.
      if (fault) throw fault;
      return shop.answer(address, request) as Reply;
    },
    ...options,
  });
  const send = (job: ProductSaveJob, retry = false) => {
    // The attempt works on its own copy: what it changes without a checkpoint is gone for the next
    // attempt.
    const progress = structuredClone(recorded.progress);
    const checkpoint = async (record: SaveProgress) => {
      // Going through JSON keeps only what survives being stored as text; members that are
      // undefined disappear.
      recorded.progress = JSON.parse(JSON.stringify(record));
    };
    return execute(job, { progress, checkpoint, retry });
  };
  return { shop, requests, context, recorded, faults, send };
}

/**
 * Twelve characters of image data and an id of ten, which is within the 8 to 128 that base64Of
 * accepts.
 */
const photo = { data_url: `data:image/jpeg;base64,${'/9j4'.repeat(3)}`, request_id: 'photo-of-a' };
const netContent = { net_quantity: '0.5', net_unit: 'kg', chinese_name: '马黛茶' };

test('an attempt goes on where the last one ended, and sends again what was written down', async () => {
  const { shop, requests, faults, send } = open();
  const job = creation({ followups: { netContent, image: photo } });
  // Only the upload breaks. By then the creation, the net content and the prepared photo request
  // are in the progress.
  faults.set(`POST ${path}/photo`, lost);
  await expect(send(job)).rejects.toThrow('Failed to fetch');
  faults.clear();
  requests.length = 0;
  await expect(send(job, true)).resolves.toMatchObject({ product: { barcode: '779', gid: 1 } });
  // The photo's state is not read again either, because image_photo_request was recorded before
  // the upload.
  expect(requests).toEqual([`POST ${path}/photo`]);
  expect(shop.products.get('779')).toMatchObject({
    net_quantity: '0.5',
    chinese_name: '马黛茶',
    image: '/9j4/9j4/9j4',
  });
});

test.each([
  ['net content', { net_quantity: '900' }, { netContent }, '净含量已被别人改过'],
  ['photo', { image: 'theirs' }, { image: photo }, '商品已存在其他设备的图片'],
])('the %s that another device gave the new product stays', async (_what, theirs, followups, message) => {
  const { shop, faults, send } = open();
  const job = creation({ followups });
  // Breaks the first read of either follow-up, so the product exists but no follow-up request has
  // been prepared when the other device writes.
  faults.set(`GET ${path}/photo`, lost).set(`GET ${path}/editor-details?scope=net`, lost);
  await expect(send(job)).rejects.toThrow();
  faults.clear();
  shop.changeElsewhere('779', theirs);
  // For the net content, 900 is neither the wanted 0.5 nor what the creation had returned, so it
  // counts as somebody else's and is not overwritten.
  await expect(send(job, true)).rejects.toThrow(message);
  expect(shop.products.get('779')).toMatchObject(theirs);
});

// The limit is inclusive: 3145728 characters pass and 3145729 do not.
test.each([
  ['of the greatest size', true, 3 * 1024 * 1024],
  ['one character longer', false, 3 * 1024 * 1024 + 1],
])('a photo %s is sent: %s', async (_what, isSent, length) => {
  const { shop, send } = open();
  const image = { ...photo, data_url: `data:image/jpeg;base64,${'A'.repeat(length)}` };
  // The longer photo is rejected only after the product was created, so the product is there with
  // an empty image and its length can be checked in both cases.
  await send(creation({ followups: { image } })).catch(() => {});
  expect(shop.products.get('779')?.image.length).toBe(isSent ? length : 0);
});

test('an edit that comes again is not written to the product that has taken over its barcode', async () => {
  const { shop, requests, send } = open();
  // The job's base names gid 1, but the barcode now belongs to gid 8. As a retry, the edit reads
  // the product first and stops before its PATCH.
  shop.add('779', { gid: 8 });
  await expect(send(edit(), true)).rejects.toThrow('原条码已属于另一件商品');
  expect(requests).toEqual([`GET ${path}`]);
});

test('nothing goes to another account or database', async () => {
  const { requests, context, send } = open();
  // The job still belongs to the account ending in 7. Not even a read may go out.
  context.identity = '["1","8"]';
  await expect(send(edit())).rejects.toThrow('账号、数据库或连接已切换');
  expect(requests).toEqual([]);
});

const staged = edit({ scope: `deferred:${identity}`, followups: { deferredEdit: {} as never } });
/**
 * Sets 130 where the job's own request says 120, so the result shows which of the two requests was
 * sent.
 */
const prepareDeferred: ProductSaveExecutorOptions['prepareDeferred'] = async ({ id }, read) => {
  const { updated_at } = await read<{ updated_at: string }>(path);
  return { url: path, method: 'PATCH', body: { request_id: id, expected_updated_at: updated_at, retail_price: 130 } };
};

test('a staged edit is compared once, and again only when the database has written nothing of it', async () => {
  const { shop, requests, recorded, faults, send } = open({ prepareDeferred });
  shop.add('779');
  faults.set(`PATCH ${path}`, lost);
  await expect(send(staged)).rejects.toThrow('Failed to fetch');
  const prepared = recorded.progress.prepared_request;
  // The second attempt sends the recorded request without another GET: one comparison serves both
  // attempts.
  await expect(send(staged)).rejects.toThrow('Failed to fetch');
  expect([recorded.progress.prepared_request, requests]).toEqual([
    prepared,
    [`GET ${path}`, `PATCH ${path}`, `PATCH ${path}`],
  ]);
  faults.clear();
  shop.changeElsewhere('779', { chinese_name: '茶' });
  // The new price and the other device's name must both be there after a single further attempt.
  await expect(send(staged)).resolves.toMatchObject({ product: { retail_price: 130, chinese_name: '茶' } });
});

test('an edit of a product that has changed since is refused for good, and not in doubt', async () => {
  const { shop, send } = open();
  // The edit expects v1 while the product stands at v2.
  shop.add('779', { updated_at: 'v2' });
  await expect(send(edit())).rejects.toMatchObject({ status: 409, saveState: rejected });
  // The same status from editor-save, with the code VERSION_CONFLICT, is not marked as rejected,
  // so 409 alone does not settle a save.
  const whole = { ...edit().request, url: `${path}/editor-save`, method: 'POST' };
  vi.spyOn(shop, 'answer').mockImplementation(() => {
    throw Object.assign(new Error('商品附加资料已变化'), { status: 409, code: 'VERSION_CONFLICT' });
  });
  await expect(send(edit({ request: whole }))).rejects.not.toHaveProperty('saveState');
});

test('a way to the database that changes under a request is taken by the next attempt', async () => {
  const { context, faults, send } = open({ prepareDeferred });
  const refused = new Error('商品数据库或账号已变化，请重新打开商品后再试。');
  faults.set(`GET ${path}`, refused);
  const sent = send(staged);
  // The scope moves after the attempt has begun and before it has ended. Only a read was under
  // way, so the error can say that nothing was written and that another attempt may follow.
  context.editorScope = 'remote';
  await expect(sent).rejects.toMatchObject({ beforeMutation: true, retryable: true });
});

test('a supplier link from a catalogue that the database has no longer is refused before anything is written', async () => {
  const { requests, send, shop } = open();
  // Gives this answer to any request, so the list of requests below is what proves that the PATCH
  // was never sent.
  vi.spyOn(shop, 'answer').mockReturnValue({ catalog_version: 1, resource: '7' });
  const job = edit();
  const upsert = [{ resource: '7', catalog_choice_expected: {} }];
  Object.assign(job.request.body, { supplier_changes: { upsert, remove: [] } });
  await expect(send(job)).rejects.toMatchObject({ status: 409, saveState: rejected, beforeMutation: true });
  expect(requests).toEqual(['GET /api/pos-suppliers?limit=1&offset=0']);
});

/**
 * Builds a decision that isAllowed accepts for the default creation: an id of its own with 32
 * characters after the prefix, a matching gid and address, and a guard time. The product argument
 * decides whether the changes match what was typed.
 */
const reviewOf = (product: object): ExistingReviewRecord => ({
  original_id: 'a',
  identity,
  scope: 'lan',
  barcode: '779',
  gid: 1,
  request: {
    url: `${path}/editor-save`,
    method: 'POST',
    body: {
      request_id: `single-${'0'.repeat(32)}`,
      gid: 1,
      resource: '7',
      version: 0,
      product: { expected_updated_at: 'v1', ...product },
    },
  },
});

test('a creation whose barcode is taken becomes the changes that the user chose', async () => {
  const { shop, recorded, send } = open();
  shop.add('779');
  await expect(send(creation())).rejects.toMatchObject({ message: '条码已存在', retryable: false });
  // Without a decision, the recorded mark alone stops the second attempt.
  await expect(send(creation())).rejects.toThrow('请先核对已有商品');
  recorded.progress.existing_review = reviewOf({ retail_price: 120 });
  // The photo of the creation is not sent along: the image stays empty, since the product belongs
  // to an earlier save.
  await expect(send(creation({ followups: { image: photo } }))).resolves.toMatchObject({ existing_review: true });
  expect(shop.products.get('779')).toMatchObject({ retail_price: 120, image: '' });
});

// A 409 discards the decision and a lost line keeps it. The price 999 differs from the typed 120,
// so that decision is dropped without being sent.
test.each([
  ['is refused as too late', false, Object.assign(new Error('已在别处修改'), { status: 409 }), { retail_price: 120 }],
  ['gets no answer', true, lost, { retail_price: 120 }],
  ['changes what was never typed', false, undefined, { retail_price: 999 }],
])('a decision about a taken barcode that %s is kept: %s', async (_what, isKept, fault, changes) => {
  const { shop, recorded, faults, send } = open();
  shop.add('779');
  if (fault) faults.set(`POST ${path}/editor-save`, fault);
  recorded.progress = { existing_product_review: true, existing_review: reviewOf(changes) };
  await expect(send(creation())).rejects.toThrow();
  // The mark of the taken barcode stays in all three cases, so a later attempt cannot fall back to
  // creating the product.
  expect([Boolean(recorded.progress.existing_review), recorded.progress.existing_product_review]).toEqual([
    isKept,
    true,
  ]);
  expect(shop.products.get('779')?.retail_price).toBe(100);
});

describe('without an answer', () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  test.each([
    ['a save', edit(), 30_000, undefined],
    ['the comparison of a staged edit', staged, 20_000, true],
  ])('%s is given up for now, so that the others go on', async (_what, job, limit, beforeMutation) => {
    const { send } = open({ prepareDeferred, api: () => new Promise(() => {}) });
    // The handler is attached before the clock moves, so the rejection that the time limit causes
    // is never unhandled.
    const ended = send(job).catch((error: unknown) => error);
    await vi.advanceTimersByTimeAsync(limit);
    const error = await ended;
    // A comparison only reads, so it can state that nothing was written. A save that got no answer
    // may have arrived, and leaves beforeMutation undefined.
    expect([transient(error), Reflect.get(Object(error), 'beforeMutation')]).toEqual([true, beforeMutation]);
  });
});
