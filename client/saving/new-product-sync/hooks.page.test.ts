/*
 * Runs the hooks through the real journal and the real photo executor against a shop kept in
 * memory. send saves a draft and submits it at once; requests then pass through the provided api,
 * which notes each creation before the shop answers. The tests look at three places: the draft's
 * status, the bodies that were sent and what the shop holds in the end. The services and the
 * window's globals are set up anew before each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PosProductMetadata } from '../../../contract/editor';
import type { SupplierListReply } from '../../../contract/suppliers';
import type { CatalogReferenceCache } from '../../backup/services';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, type Services } from '../../core/services';
import type { StagedPrint, StagedPrintOutbox } from '../../label-print/services';
import { createExecutor } from '../executor/executor';
import { Shop } from '../executor/shop-under-test';
import { createJournal } from '../new-product-journal/journal';
import { storeOf } from '../new-product-journal/store-under-test';
import type { NewProductFields, NewProductOptions, OfflineNewProductDraft } from '../new-products/services';
import { localNewProductHooks } from './hooks';

const supplier = { resource: '7', source: 'LUMATRA', id: '12', code: 'P12' };
/**
 * No supplier is chosen, only a name typed, so the hooks must find the supplier in the shop's
 * list, where beforeEach enters the same name.
 */
const intent = { query: 'DON ZENÓN', selection: null, item_code: 'A1' };
const image = {
  name: 'te.jpg',
  type: 'image/jpeg',
  data_url: 'data:image/jpeg;base64,/9j/4AAQ',
  request_id: 'photo-of-te',
};
const product = {
  ...{ barcode: '7790001', name: 'TÉ', short_name: 'TÉ', category_code: '01', unit_code: 'u', specification: 1 },
  ...{ retail_price: 900, additional_info: '', print_label: false, category_snapshot_required: false },
} as NewProductFields;

let shop: Shop;
let created: { headers: ApiOptions['headers']; body: Record<string, unknown> }[];
let labels: StagedPrint[];

beforeEach(() => {
  shop = new Shop();
  created = [];
  labels = [];
  const api = async (path: string, options: ApiOptions = {}): Promise<unknown> => {
    // Creations are noted before the shop answers, so an attempt counts even if the answer fails.
    if (path === '/api/pos-products') {
      created.push({ headers: options.headers, body: received(options.json) });
    }
    return shop.answer(path, options);
  };
  provide({
    api: api as Services['api'],
    posProductMetadataCacheKey: () => 'lan',
    productSaveQueueContext: () => ({ identity: 'ana', scope: 'lan', editorScope: 'lan', online: true }),
    // This database takes no legacy notes, on which the last test relies.
    loadPosProductMetadata: async () => ({ legacy_note_supported: false }) as PosProductMetadata,
  });
  // With the executor already in place, afterCreate needn't wait for the area that brings it.
  window.VarnoProductSaveQueueRuntime = { createExecutor };
  const items = [{ ...supplier, name: 'DON ZENÓN', stopped: false }];
  const suppliers = async () => ({ protocol: 1, resource: '7', items, total: 1 }) as unknown as SupplierListReply;
  window.VarnoCatalogReference = { suppliers } as CatalogReferenceCache;
});
afterEach(() => {
  // Globals on the window would outlive the test. The label test in particular starts from a
  // window without an outbox.
  delete window.VarnoProductSaveQueueRuntime;
  delete window.VarnoCatalogReference;
  delete window.VarnoStagedPrintOutbox;
});

async function send(fields: object, options: NewProductOptions): Promise<OfflineNewProductDraft> {
  // Each call gets a journal with an empty store, so drafts of an earlier call play no part, while
  // the shop keeps its products for the whole test.
  const journal = createJournal(storeOf(new Map(), () => 'ana'));
  const draft = await journal.save({ ...product, ...fields }, options);
  // The list stays current and ready throughout, so no refusal in these tests comes from there.
  return journal.submit(draft, localNewProductHooks(draft, { isCurrent: () => true, isReady: () => true }));
}

test('a new product goes up with its supplier, its details, its photo and the label that the computer prints', async () => {
  const details = { supplierIntent: intent, supplier_name: 'TÉ NEGRO', net_quantity: '50', net_unit: 'g' };
  const { status, request_id } = await send({}, { details, image, editorAction: { target: 'computer' } });
  expect(status).toBe('synced');
  // The name typed beside the supplier travels as the supplier's name for the item. The expected
  // values are empty because a new product has no link yet.
  const link = { ...supplier, item_code: 'A1', item_code_expected: '', item_name: 'TÉ NEGRO', item_name_expected: '' };
  expect(created).toEqual([
    {
      headers: expect.objectContaining({ 'Idempotency-Key': request_id }),
      body: expect.objectContaining({
        ...{ request_id, barcode: '7790001', print_label: true },
        supplier_changes: { upsert: [{ ...link, linked_expected: false }], remove: [] },
      }),
    },
  ]);
  expect(created[0]?.body).not.toHaveProperty('category_snapshot_required');
  // The shop keeps the part of the data URL after the comma, which shows that the photo arrived as
  // well.
  expect(shop.products.get('7790001')).toMatchObject({ net_quantity: '50', net_unit: 'g', image: '/9j/4AAQ' });
});

test('a product isn’t done before the phone has noted its label, in the version that was created', async () => {
  const action: NewProductOptions = { editorAction: { target: 'bluetooth' } };
  // Without an outbox the finishing hook throws after the product was created, so the draft stays
  // unknown with its label still pending.
  expect(await send({}, action)).toMatchObject({ status: 'unknown', finish_pending: true });
  window.VarnoStagedPrintOutbox = {
    register: async (label: StagedPrint) => {
      labels.push(label);
      return null;
    },
  } as StagedPrintOutbox;
  const second = await send({ barcode: '7790002' }, action);
  // The label has to carry the version that the shop gave the product on creation, so it is read
  // from the shop and not from the draft.
  const { gid, updated_at: savedProductVersion } = shop.products.get('7790002') ?? {};
  const id = `new-product-${second.request_id}`;
  // Just one label is expected: the first send failed before it could register any.
  expect(labels).toEqual([{ id, identity: 'ana', barcode: '7790002', gid, savedProductVersion, target: 'bluetooth' }]);
  // Both bodies say false because the phone prints; with true the computer would be asked for a
  // label as well.
  expect([second.status, created.map(({ body }) => body.print_label)]).toEqual(['synced', [false, false]]);
});

test('a phone that comes back into the shop’s network while it sends goes on there, but never as another user', async () => {
  // The first two keys differ in the way to the same database, the third in its last part, which
  // stands for the user.
  const ways = ['7|remote|https://shop|1', '7|lan|http://10.0.0.2|1', '7|lan|http://10.0.0.2|2'];
  let way = 0;
  provide({
    posProductMetadataCacheKey: () => ways[way] ?? '',
    api: (async (path: string, options: ApiOptions = {}) => {
      // The way changes just as the creation arrives. The request still carries the old key and is
      // refused by the next line, and the hooks send it again with the new one.
      if (path === '/api/pos-products' && way < 1) way += 1;
      if (options.productSaveScopeKey !== ways[way]) throw new Error('商品数据库或账号已变化');
      return shop.answer(path, options);
    }) as Services['api'],
  });
  expect((await send({}, {})).status).toBe('synced');
  way = 0;
  // Without the middle key, the change of way now leads straight to the other user.
  ways.splice(1, 1);
  // The creation got no answer that settles it, so the draft is unknown; the shop below shows that
  // nothing was sent on as the other user.
  expect(await send({ barcode: '7790002' }, {})).toMatchObject({ status: 'unknown' });
  expect([...shop.products.keys()]).toEqual(['7790001']);
});

test('a note that this database has no place for keeps the product here', async () => {
  // The note is checked while the product is being prepared, so the refusal comes before any
  // creation is sent.
  await expect(send({ legacy_note: 'frágil' }, {})).rejects.toThrow('备注');
  expect(created).toEqual([]);
  // An empty note is dropped from the product and needs no support from the database.
  expect((await send({ legacy_note: '' }, {})).status).toBe('synced');
});
