/*
 * Runs prepareStagedEdit against a simulated database and checks the request it builds or the
 * refusal it throws. A job carries the product as the phone saw it and the wanted changes, while a
 * Shop says how the database differs by now. Each case therefore sets three states against each
 * other: the base, the wish and the current value. The tables of passing and refused edits share
 * these helpers, so a row names just what deviates from the defaults.
 */
import { expect, test } from 'vitest';
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { Purchase } from '../../../contract/purchase';
import type { PosProductFields } from '../../../contract/saving';
import type { SupplierLink, SupplierListReply, SupplierUpsert } from '../../../contract/suppliers';
import type { DeferredEditIntent, ProductSaveJob } from '../queue/job';
import type { ReadForPreparation } from '../queue/services';
import { prepareStagedEdit } from './prepare';

const snapshot = 'a'.repeat(64);
/**
 * Its second part equals the resourceId of the jobs below; the last test changes it to 8 to get a
 * refusal.
 */
const identity = '["1","7"]';

const product = {
  barcode: '779',
  gid: 5,
  name: 'YERBA',
  chinese_name: '马黛茶',
  category_code: '01',
  subcategory_code: '02',
  retail_price: 100,
  cost_price: 60,
  stock: 8,
  updated_at: '2026-03-12T12:00:00.000Z',
  details_complete: true,
} as PosProduct;

/**
 * The carton length and net content come from this reply and not from the product, so a row that
 * changes them in the database has to do it under details.
 */
const details = {
  gid: 5,
  resource: '7',
  database_resource_id: '7',
  version: 3,
  stock: 8,
  inventory_only: false,
  note: '',
  chinese_name: '马黛茶',
  supplier: { source: 'CUSTOM', name: 'MAYORISTA' },
  net_quantity: '500',
  net_unit: 'g',
  carton_length_cm: 30,
} as PosProductEditorDetails;

/**
 * Here 500.00 stands against 500 in the details, so that every test also relies on amounts being
 * compared as numbers.
 */
const base = {
  ...product,
  editor_supplier_name: 'MAYORISTA',
  net_quantity: '500.00',
  net_unit: 'g',
  carton_length_cm: 30,
};

const link = { resource: '7', source: 'LUMATRA', id: '3', code: 'P3', item_code: 'X1', item_name: 'Yerba' } as const;
/**
 * Shares resource, source, id and code with the link, by which it is found, and expects the item
 * code X1 that the link still has while asking for X2.
 */
const upsert: SupplierUpsert = {
  ...link,
  item_code: 'X2',
  item_code_expected: 'X1',
  item_name_expected: 'Yerba',
  linked_expected: true,
};
/**
 * The amount in dollars is the one part that varies, so two purchases from here are the same
 * exactly when their cost_usd is.
 */
const dollars = (cost_usd: string): Purchase => ({
  currency: 'USD',
  cost_usd,
  carton_usd: null,
  rate: '1400',
  use_shared: false,
  rate_version: '',
  cost_source: 'unit',
});

/** What the database answers; by default the product is as the phone saw it. */
interface Shop {
  product?: Partial<PosProduct>;
  details?: Partial<PosProductEditorDetails>;
  /**
   * Null and a left-out purchase both answer null, which the purchase check reads as a product
   * bought in pesos.
   */
  purchase?: Purchase | null;
  suppliers?: Partial<SupplierListReply>;
}

/**
 * Builds a read function that answers by path and a list of the paths asked for. The list fills
 * while the test runs, so it is to be looked at after the call.
 */
function reading(shop: Shop): { read: ReadForPreparation; paths: string[] } {
  const paths: string[] = [];
  const answer = (path: string): unknown => {
    // Must come before the general product answer, since this path contains no editor-details and
    // would otherwise receive the product.
    if (path.startsWith('/api/pos-products/purchase')) return { purchase: shop.purchase ?? null };
    if (path.startsWith('/api/pos-suppliers')) {
      const versions = { supplier_changes_version: 1, supplier_item_names_version: 1 };
      // The shop's values are spread last, so a row can even replace the assigned list with
      // undefined to play a computer that doesn't send it.
      return { ...versions, resource: '7', assigned: [link as unknown as SupplierLink], ...shop.suppliers };
    }
    if (!path.includes('/editor-details')) return { ...product, ...shop.product };
    // Only the full details fail; a request with the inventory scope still gets its answer, which
    // is what lets the product be saved alone.
    if (shop.details?.inventory_only && path.endsWith('=full')) {
      throw Object.assign(new Error('远程只能读库存'), { status: 409, code: 'REMOTE_EDITOR_EXTRAS_UNAVAILABLE' });
    }
    return { ...details, ...shop.details };
  };
  const read: ReadForPreparation = async <T>(path: string) => {
    // Noted before the answer is worked out, so that reads that fail are listed as well.
    paths.push(path);
    return answer(path) as T;
  };
  return { read, paths };
}

/**
 * The first argument is merged into the deferred edit, the second over the whole job. A followups
 * entry in the second would therefore replace the intent altogether.
 */
function job(intent: Partial<DeferredEditIntent>, changes: Partial<ProductSaveJob> = {}): ProductSaveJob {
  const deferredEdit = {
    resourceId: '7',
    changes: {},
    extensions: {},
    inventory: null,
    printLabel: false,
    unverified: [],
  };
  return {
    id: 'single-1',
    identity,
    scope: `deferred:${identity}`,
    barcode: '779',
    name: 'YERBA',
    mode: 'edit',
    request: { url: '', method: 'PATCH', body: { request_id: 'single-1', expected_updated_at: null } },
    followups: { deferredEdit: { ...deferredEdit, ...intent } },
    snapshot: [],
    base,
    state: 'sending',
    error: '',
    progress: {},
    ...changes,
  };
}

const prepare = (intent: Partial<DeferredEditIntent>, shop: Shop = {}) =>
  prepareStagedEdit(job(intent), reading(shop).read);
const supplier = { source: 'CUSTOM', name: 'NUEVO' } as const;
/**
 * Repeats one and the same upsert, which is enough where the number counts: 100 pass and 101 are
 * refused, and repetition itself is no reason for refusal.
 */
const many = (count: number) => ({ upsert: Array.from({ length: count }, () => upsert), remove: [] });
/**
 * The expected stock is text, as in the intent, and null says that the phone didn't know it.
 */
const stock = (expected_stock: string | null) => ({
  delta: '-3',
  expected_stock,
  reason: '破损',
  confirm_negative: false,
});

test('the change goes on top of the product as it is now, under the id of its job', async () => {
  const changes = { retail_price: 120, category_code: '03', subcategory_code: '02', expected_category_id: 9 };
  const intent = {
    changes,
    extensions: { chinese_name: '新名', supplier: null, net_quantity: '1', net_unit: 'kg' } as const,
    inventory: stock('8.0'),
    printLabel: true,
    category_binding: { expected_category_snapshot: snapshot },
  };
  // The cost price moved from 60 to 70, but this edit doesn't touch it, so it must neither be
  // refused nor turn up in the request. The new version and time must be the ones sent.
  const shop = { product: { cost_price: 70, updated_at: 'later' }, details: { version: 9, note: '别人的备注' } };
  // Compares the whole request, so a stray cost price or somebody else's note in the body would
  // fail. The expected stock stays '8.0' as written, although it was matched with the number 8.
  expect(await prepare(intent, shop)).toEqual({
    url: '/api/pos-products/779/editor-save',
    method: 'POST',
    body: {
      request_id: 'single-1',
      gid: 5,
      resource: '7',
      version: 9,
      ...intent.extensions,
      product: {
        ...changes,
        inventory_delta: '-3',
        inventory_expected_stock: '8.0',
        inventory_reason: '破损',
        confirm_negative_stock: false,
        expected_category_snapshot: snapshot,
        expected_updated_at: 'later',
        print_label: true,
      },
    },
  });
});

test('over a way that knows only the stock the product alone is saved', async () => {
  const { read, paths } = reading({ details: { inventory_only: true } });
  const request = await prepareStagedEdit(job({ changes: { retail_price: 120 } }), read);
  // The scope has to be on the saving address too, not just on the read.
  expect(request.url).toBe('/api/pos-products/779/editor-save?scope=inventory');
  expect(paths).toContain('/api/pos-products/779/editor-details?scope=inventory&include_price_history=false');
});

test('everything that the editor can change is sent', async () => {
  const texts =
    'name short_name additional_info legacy_note category_code subcategory_code unit_code product_form similar_code';
  const numbers = `specification retail_price cost_price carton_price promotion_price promotion_start_quantity
    total_fee_percent profit_percent safe_stock carton_quantity carton_length_cm carton_width_cm carton_height_cm
    pallet_carton_count package_weight_kg expected_category_id expected_subcategory_id`;
  // Splits at any run of whitespace, because the list of numbers spans several lines.
  const named = (names: string, value: unknown) => Object.fromEntries(names.split(/\s+/).map((name) => [name, value]));
  // Gives every listed field a known old value that differs from the wanted one; a field without
  // an old value would be refused, as the safe_stock row further down shows.
  const before = { ...product, ...named(texts, 'antes'), ...named(numbers, 1) };
  const changes = {
    ...named(texts, 'después'),
    ...named(numbers, 2),
    purchase: { currency: 'ARS' },
    supplier_selection: { resource: '7', source: 'LUMATRA', id: '3', code: 'P3' },
    supplier_changes: many(1),
  } as Partial<PosProductFields>;
  // 9 texts, 17 numbers and the 3 fields written out make 29, so a name lost from the lists is
  // noticed.
  expect(Object.keys(changes)).toHaveLength(29);
  const staged = job({ changes, category_binding: { expected_category_snapshot: snapshot } }, { base: before });
  // The details must say 1 for the carton length as well: their default of 30 is neither the old 1
  // nor the wanted 2 and would look like somebody else's change.
  const { body } = await prepareStagedEdit(staged, reading({ product: before, details: { carton_length_cm: 1 } }).read);
  expect(body).toMatchObject({ product: changes });
});

// Either match is enough. The price row goes from 100 to 120 and finds 120 already there; the last
// dollar row has no baseline, yet the database holds the very purchase it wants.
test.each<[string, Partial<DeferredEditIntent>, Shop]>([
  ['wants what the database has by now', { changes: { retail_price: 120 } }, { product: { retail_price: 120 } }],
  [
    'gives a name that somebody else gave too',
    { extensions: { chinese_name: '茶' } },
    { details: { chinese_name: '茶' } },
  ],
  ['takes away what was there', { changes: { cost_price: null } }, {}],
  [
    'changes the dollars that it saw',
    { changes: { cost_price: 9 }, purchase_baseline: dollars('2') },
    { purchase: dollars('2') },
  ],
  ['wants the dollars that are there', { changes: { purchase: dollars('3') } }, { purchase: dollars('3') }],
  ['changes a hundred suppliers', { changes: { supplier_changes: many(100) } }, {}],
])('a change passes that %s', async (_, intent, shop) => {
  await expect(prepare(intent, shop)).resolves.toMatchObject({ method: 'POST' });
});

// In the first row 130 is neither the old 100 nor the wanted 120. The two dollar rows differ by
// baseline: without one the message says the dollars hadn't been read, with one it says they
// changed. In the stock row the product still answers 8, so the 7 from the details must be what
// counts.
test.each<[string, Partial<DeferredEditIntent>, Shop, string]>([
  [
    'a price that somebody else changed',
    { changes: { retail_price: 120 } },
    { product: { retail_price: 130 } },
    '零售价（现在 $ 130）',
  ],
  [
    'a subcategory of another category',
    { changes: { subcategory_code: '04' }, category_binding: { expected_category_snapshot: snapshot } },
    { product: { category_code: '09' } },
    '一级分类',
  ],
  [
    'packaging that somebody else changed',
    { changes: { carton_length_cm: 31 } },
    { details: { carton_length_cm: 32 } },
    '箱长',
  ],
  [
    'a field that the copy lacked',
    { unverified: ['safe_stock'] },
    {},
    '部分输入尚未取得原资料，请在待同步列表核对原输入',
  ],
  ['a field that the phone never saw', { changes: { safe_stock: 2 } }, {}, '安全库存'],
  ['an unknown field', { changes: { is_disabled: true } as Partial<PosProductFields> }, {}, '不能保存的内容'],
  ['a category without its list', { changes: { category_code: '03' } }, {}, '重新选择分类'],
  ['another product with this barcode', { changes: {} }, { product: { gid: 6 } }, '已经换过'],
  ['another database', { changes: {} }, { details: { database_resource_id: '8' } }, '已经换过'],
  [
    'a supplier that was replaced',
    { extensions: { supplier } },
    { details: { supplier: null } },
    '商品附加资料已变化，请在待同步列表核对',
  ],
  [
    'a typed supplier where the product has suppliers of the list',
    { extensions: { supplier } },
    { product: { supplier: null, supplier_name: 'MAYORISTA' }, details: { supplier: null } },
    '供应商要从名单里选，没有改成“NUEVO”',
  ],
  [
    'a Chinese name that was replaced',
    { extensions: { chinese_name: '茶' } },
    { details: { chinese_name: '巴西茶' } },
    '商品附加资料已变化，请在待同步列表核对',
  ],
  [
    'details that can’t be read',
    { extensions: { supplier } },
    { details: { inventory_only: true } },
    '附加资料尚未核对，原备注、供应商和净含量输入仍保留',
  ],
  ['a cost in pesos for dollars', { changes: { cost_price: 70 } }, { purchase: dollars('2') }, '还没读到'],
  [
    'dollars that were changed',
    { changes: { purchase: dollars('3') }, purchase_baseline: dollars('2') },
    { purchase: dollars('4') },
    '美元进价已经变了',
  ],
  ['a stock that was sold from', { inventory: stock('8') }, { details: { stock: 7 } }, '从 8 变成 7'],
  ['a stock that nobody knew', { inventory: stock(null) }, {}, '原来的库存'],
  ['too many suppliers', { changes: { supplier_changes: many(101) } }, {}, '最多修改 100'],
  [
    'a supplier that is gone',
    { changes: { supplier_changes: many(1) } },
    { suppliers: { assigned: [] } },
    '供应商已经变了',
  ],
  [
    'a supplier’s other item code',
    { changes: { supplier_changes: { upsert: [{ ...upsert, item_code_expected: 'X0' }], remove: [] } } },
    {},
    '货号',
  ],
  [
    'suppliers of another database',
    { changes: { supplier_changes: many(1) } },
    { suppliers: { resource: '8' } },
    '另一个商品数据库',
  ],
  [
    'a computer that is too old for suppliers',
    { changes: { supplier_changes: many(1) } },
    { suppliers: { assigned: undefined as never } },
    '更新',
  ],
])('somebody must look at %s', async (_, intent, shop, message) => {
  // The rejection is turned into a value so that status, state and message can be checked
  // together. Had prepare succeeded, its request would land here and fail for want of a status.
  const error: unknown = await prepare(intent, shop).catch((reason: unknown) => reason);
  expect(error).toMatchObject({ status: 409, saveState: 'rejected', message: expect.stringContaining(message) });
});

test('a job of another database is never sent, and a broken line is nobody’s refusal', async () => {
  const { read, paths } = reading({});
  await expect(prepareStagedEdit(job({}, { identity: '["1","8"]' }), read)).rejects.toMatchObject({ status: 409 });
  // No path at all may have been asked for: the mismatch must be found from the job itself, before
  // the first read.
  expect(paths).toEqual([]);
  const lost = new TypeError('Failed to fetch');
  // toBe demands the very same error object. Wrapped in a refusal, a lost connection would look
  // like an edit that somebody has to decide on.
  await expect(prepareStagedEdit(job({}), () => Promise.reject(lost))).rejects.toBe(lost);
});
