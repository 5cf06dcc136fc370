/*
 * Turns a queued edit into one POST request, after comparing it with the product as it is read
 * now. The job is unpacked into the intent, which is what the user changed, and the base, which is
 * the product as it was seen then. The current record and its details are flattened under the same
 * names as the base, so that the three can be compared field by field. Each check throws a refusal
 * on the first thing that doesn't fit, and the request is built only when none did. Identity has
 * to be checked before the fields, since the later checks rely on `details` being there.
 */
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { EditorDetailFields, PosProductEditorSaveRequest, PosProductFields } from '../../../contract/saving';
import { isRecord } from '../../core/json-record';
import { linkedSuppliers, notTypedText } from '../../core/values/linked-suppliers';
import { readEditorForSync } from '../drafts/sync-one';
import { editorDetailsPath, editorSavePath, productPath } from '../editor-requests';
import { categoryBinding } from '../field-values';
import type { DeferredEditIntent, ProductSaveJob, SaveRequest } from '../queue/job';
import type { ReadForPreparation } from '../queue/services';
import { checkPurchase } from './current-purchase';
import { checkSupplierChanges } from './current-suppliers';
import { equal } from './equality';
import { refusal } from './refusal';
import { changedFieldsText, stockText } from './texts';

/**
 * A change made without the database becomes a save once the database answers: what the user changed goes on top of the
 * product as it is now, unless somebody else has changed the same meanwhile.
 */

const logistics = [
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
] as const;

/** Checked by themselves, or numbers of what is checked. */
const withoutBase = [
  'purchase',
  'supplier_selection',
  'supplier_changes',
  'expected_category_id',
  'expected_subcategory_id',
];

/**
 * A name outside this set refuses the whole edit; it isn't silently dropped. The names of
 * `withoutBase` are accepted here, yet `comparedChanges` leaves them out of the comparison.
 */
const changeable = new Set([
  'name',
  'short_name',
  'additional_info',
  'legacy_note',
  'category_code',
  'subcategory_code',
  'unit_code',
  'specification',
  'retail_price',
  'cost_price',
  'carton_price',
  'promotion_price',
  'promotion_start_quantity',
  'total_fee_percent',
  'profit_percent',
  'safe_stock',
  'carton_quantity',
  'product_form',
  'similar_code',
  ...logistics,
  ...withoutBase,
]);
/**
 * These go into the request body beside `product`, not inside it.
 */
const extendable = new Set(['chinese_name', 'note', 'supplier', 'net_quantity', 'net_unit']);

interface StagedEdit {
  intent: DeferredEditIntent;
  base: object;
}

/** The product as the database has it now. */
interface Current {
  product: PosProduct;
  details: PosProductEditorDetails;
  /** What the user's changes are compared with, by the names that the phone has for them. */
  values: object;
}

/**
 * Null counts as a known value and only undefined as missing. A field that was null can therefore
 * be compared, while one that was never read is refused.
 */
const has = (record: object, field: string): boolean => Reflect.get(record, field) !== undefined;

/** The account and the database that the job was made in. */
function resourceOfJob({ identity }: ProductSaveJob): unknown {
  // The resource is the second entry of a JSON array: '["a","b"]' gives 'b'. Broken JSON or
  // another shape gives undefined, which `stagedEditOf` refuses because it can't match the
  // resource of the intent.
  try {
    const parts: unknown = JSON.parse(identity);
    return Array.isArray(parts) ? parts[1] : undefined;
  } catch {
    return undefined;
  }
}

function stagedEditOf(job: ProductSaveJob): StagedEdit {
  const { base, mode, scope, identity } = job;
  const intent = job.followups.deferredEdit;
  const isStaged = mode === 'edit' && scope === `deferred:${identity}`;
  if (!intent || !base || !isStaged || resourceOfJob(job) !== intent.resourceId) {
    throw refusal('这项修改不属于现在的商品数据库');
  }
  return { intent, base };
}

function bindingOf({ changes, category_binding = {} }: DeferredEditIntent): ReturnType<typeof categoryBinding> {
  // An error thrown here becomes a refusal, so that it carries the status and the save state of
  // one. As this runs before `readCurrent`, a wrong category costs no request.
  try {
    return categoryBinding(changes, category_binding);
  } catch (error) {
    throw refusal(error instanceof Error ? error.message : String(error));
  }
}

async function readCurrent(barcode: string, read: ReadForPreparation): Promise<Current> {
  // If either read fails, its error passes through as it is and doesn't become a refusal.
  const [product, { data: details }] = await Promise.all([
    read<PosProduct>(productPath(barcode)),
    readEditorForSync((scope) => read<PosProductEditorDetails>(editorDetailsPath(barcode, scope))),
  ]);
  // The types promise records, but an answer may be something else. The empty `values` only keeps
  // `currentValues` from failing on it; `checkIdentity` is where such an answer is refused.
  return { product, details, values: isRecord(product) && isRecord(details) ? currentValues(product, details) : {} };
}

function currentValues(product: PosProduct, details: PosProductEditorDetails): object {
  // Only packaging fields that the details have are laid over the product. A missing one would
  // otherwise replace the product's own value with undefined.
  const packaging = logistics.filter((field) => has(details, field)).map((field) => [field, details[field]]);
  return {
    ...product,
    ...Object.fromEntries(packaging),
    chinese_name: details.chinese_name ?? product.chinese_name ?? '',
    editor_note: details.note ?? details.legacy_note ?? '',
    editor_supplier_name: details.supplier?.name ?? '',
    net_quantity: details.net_quantity ?? null,
    net_unit: details.net_unit ?? null,
  };
}

function checkIdentity({ barcode }: ProductSaveJob, { intent, base }: StagedEdit, { product, details }: Current): void {
  const gid = String(Reflect.get(base, 'gid'));
  // The barcode alone isn't enough, as it may belong to another record by now: a base with gid 5
  // is refused when the reads give gid 8. The barcode comes first because a null product fails
  // there, before its other fields are read. Version 0 is valid.
  const isSame =
    String(product?.barcode) === barcode &&
    product.details_complete === true &&
    String(product.gid) === gid &&
    String(details?.gid) === gid &&
    Boolean(details.resource) &&
    String(details.database_resource_id || details.resource) === intent.resourceId &&
    Number.isInteger(details.version) &&
    details.version >= 0;
  if (!isSame) throw refusal('电脑上的这件商品已经换过，请打开商品重新修改');
}

function checkNames({ changes, extensions }: DeferredEditIntent): void {
  const isKnown =
    Object.keys(changes).every((field) => changeable.has(field)) &&
    Object.keys(extensions).every((field) => extendable.has(field));
  if (!isKnown) throw refusal('这项修改里有不能保存的内容，请打开商品重新修改');
}

/** Nobody else has changed the field, or only to what the user wants too. */
function isFree(field: string, wanted: unknown, base: object, current: object): boolean {
  const now = Reflect.get(current, field);
  // With 10 in the base and 12 now, a wish for 12 passes because it is already fulfilled, while a
  // wish for 11 counts as taken.
  return equal(field, now, Reflect.get(base, field)) || equal(field, now, wanted);
}

/** A subcategory means something only below its category. */
function comparedChanges({ intent: { changes }, base }: StagedEdit): [string, unknown][] {
  // When only the subcategory was changed, the category of the base is compared as well. If
  // somebody has moved the product to another category, the edit is refused although the user
  // never touched that field. The added category serves the comparison alone and isn't sent.
  const isBelowSeen = 'subcategory_code' in changes && !('category_code' in changes);
  const category = isBelowSeen ? { category_code: Reflect.get(base, 'category_code') } : {};
  return Object.entries({ ...category, ...changes }).filter(([field]) => !withoutBase.includes(field));
}

function checkChanges(edit: StagedEdit, { values }: Current): void {
  const { base } = edit;
  const changes = comparedChanges(edit);
  // This comes before `isFree`, which would otherwise compare undefined with undefined for a field
  // missing on both sides and could find it unchanged.
  const unknown = changes.filter(([field]) => !has(base, field) || !has(values, field)).map(([field]) => field);
  if (unknown.length > 0) throw refusal(`没有取得原来的${changedFieldsText(unknown)}`);
  const taken = changes.filter(([field, wanted]) => !isFree(field, wanted, base, values)).map(([field]) => field);
  if (taken.length > 0) throw refusal(`别人也改了${changedFieldsText(taken, values)}`);
}

/** What stands beside the product record, by the names that the phone has for it. */
function extrasOf({ supplier, note, ...others }: EditorDetailFields): object {
  // Undefined means untouched and is left out, whereas a supplier of null means removed and is
  // compared as an empty name.
  return {
    ...others,
    ...(note === undefined ? {} : { editor_note: note }),
    ...(supplier === undefined ? {} : { editor_supplier_name: supplier?.name ?? '' }),
  };
}

function checkExtras({ intent, base }: StagedEdit, { product, details, values }: Current): void {
  const typed = intent.extensions.supplier?.name;
  // A typed supplier name is refused once the product has linked suppliers. Clearing the name
  // isn't stopped here.
  if (typed && linkedSuppliers(product)) throw refusal(notTypedText(typed));
  const extras = Object.entries(extrasOf(intent.extensions));
  if (extras.length > 0 && details.inventory_only) {
    throw refusal('附加资料尚未核对，原备注、供应商和净含量输入仍保留');
  }
  if (!extras.every(([field, wanted]) => has(base, field) && isFree(field, wanted, base, values))) {
    throw refusal('商品附加资料已变化，请在待同步列表核对');
  }
}

type StockFields = Partial<PosProductEditorSaveRequest['product']>;

function stockFields({ inventory }: DeferredEditIntent, { stock }: PosProductEditorDetails): StockFields {
  if (!inventory) return {};
  const { delta, expected_stock: expected, reason, confirm_negative } = inventory;
  // Null needs its own test, since Number(null) is 0 and would pass as a finite stock.
  if (expected === null || !Number.isFinite(Number(expected)) || stock === null || stock === undefined) {
    throw refusal('没有取得原来的库存，库存还没有调整');
  }
  // The change is sent as a difference, so it holds only for the stock the user saw. With 12
  // expected and -3 as the difference, a stock of 10 refuses the edit and doesn't become 7.
  if (!equal('stock', expected, stock)) {
    throw refusal(`库存已经从 ${stockText(expected)} 变成 ${stockText(stock)}，还没有调整`);
  }
  return {
    inventory_delta: delta,
    inventory_expected_stock: expected,
    inventory_reason: reason,
    confirm_negative_stock: confirm_negative,
  };
}

/** The request that applies a staged change; rejects when somebody must look at it first. */
export async function prepareStagedEdit(job: ProductSaveJob, read: ReadForPreparation): Promise<SaveRequest> {
  const edit = stagedEditOf(job);
  const { changes, extensions, printLabel, unverified } = edit.intent;
  const { expected_category_snapshot } = bindingOf(edit.intent);
  if (unverified.length > 0) throw refusal('部分输入尚未取得原资料，请在待同步列表核对原输入');
  const current = await readCurrent(job.barcode, read);
  checkIdentity(job, edit, current);
  checkNames(edit.intent);
  checkChanges(edit, current);
  checkExtras(edit, current);
  await checkPurchase(job.barcode, edit.intent, read);
  await checkSupplierChanges(job.barcode, changes.supplier_changes, read);
  const { product, details } = current;
  const fields: Partial<PosProductFields> & StockFields = { ...changes, ...stockFields(edit.intent, details) };
  // The version and the update time come from the fresh reads, not from the base, so they name the
  // state that was just compared. The job's id is the request id, which stays the same when the
  // job is prepared again.
  return {
    url: editorSavePath(job.barcode, details.inventory_only ? 'inventory' : 'full'),
    method: 'POST',
    body: {
      ...extensions,
      request_id: job.id,
      gid: product.gid,
      resource: details.resource,
      version: details.version,
      product: {
        ...fields,
        ...(expected_category_snapshot ? { expected_category_snapshot } : {}),
        expected_updated_at: product.updated_at,
        print_label: Boolean(printLabel),
      },
    },
  };
}
