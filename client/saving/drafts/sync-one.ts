/*
 * Reads the product and its details afresh, compares them with the draft's base and changes, lets
 * the user settle conflicts and writes what remains. The reading made at the start is carried
 * through to the write, so the versions sent are those of the state that was compared. A draft
 * that is blocked or cancelled is not marked; once nothing is left to send or a write was tried,
 * the outcome is marked through the hooks. The smaller exported functions hold the checks that
 * come before the comparison.
 */
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import { type EditorDetailFields, type EditorDetailsRequest, savingCodes } from '../../../contract/saving';
import { connectionErrorText } from '../../core/connection-errors';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { isRecord } from '../../core/json-record';
import { errorCode, errorStatus } from '../../core/requests/error';
import { linkedSuppliers, notTypedText } from '../../core/values/linked-suppliers';
import { type CategoryBinding, categoryBinding } from '../field-values';
import { compareFields } from './comparing';
import type {
  ChangedValues,
  ConflictAnswers,
  DetailsScope,
  DraftComparison,
  DraftConflict,
  DraftSyncHooks,
  DraftSyncResult,
} from './services';

/** Sends one product's kept changes, on top of whatever the database has by now. */

/** Kept beside the product, in its details. */
const detailFields = [
  'chinese_name',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
  'editor_note',
  'editor_supplier_name',
];

/**
 * Null and undefined become '', so a missing value equals an empty one, while 0 stays '0'.
 */
const text = (value: unknown): string => String(value ?? '');
const supplierName = (supplier: unknown): string => (isRecord(supplier) ? text(supplier.name) : '');

/**
 * Falls back to the smaller reading only on a 409 with the code for unavailable extras; any other
 * error goes on to the caller. The scope is returned with the data because the save has to take
 * the same way.
 */
export async function readEditorForSync<Details>(
  read: (scope: DetailsScope) => Promise<Details>,
): Promise<{ data: Details; scope: DetailsScope }> {
  try {
    return { data: await read('full'), scope: 'full' };
  } catch (error) {
    const isLimited = errorStatus(error) === 409 && errorCode(error) === savingCodes.extrasUnavailable;
    if (!isLimited) throw error;
    return { data: await read('inventory'), scope: 'inventory' };
  }
}

/**
 * Numbers may come as text, so gid is converted first; null gives 0 and nonsense gives NaN, and
 * both fail the test for more than 0. Details without a gid are taken to belong to the product.
 * Version 0 is valid, but the text '3' is not, since isInteger doesn't convert.
 */
export function sameProductIdentity(
  draft: OfflineProductDraft,
  product: Partial<PosProduct> | null,
  details: Partial<PosProductEditorDetails> | null,
): boolean {
  if (!product || !details?.resource) return false;
  const gid = Number(product.gid);
  return (
    gid > 0 &&
    gid === Number(draft.base.gid) &&
    text(product.barcode) === text(draft.barcode) &&
    (details.gid ?? gid) === gid &&
    text(details.database_resource_id ?? details.resource) === text(draft.resource_id) &&
    Number.isInteger(details.version) &&
    Number(details.version) >= 0
  );
}

/**
 * An empty string means that nothing stands in the way. A field counts as changed even when its
 * new value is empty, and a missing product_save_supported counts as no.
 */
export function basicSyncBlockReason(draft: OfflineProductDraft, details: Partial<PosProductEditorDetails>): string {
  if (!details.inventory_only) return '';
  if (detailFields.some((field) => Object.hasOwn(draft.changes, field))) {
    return '现在的连接不能保存备注、供应商和包装资料，请连接门店网络后再同步';
  }
  return details.product_save_supported === true ? '' : '现在的连接不能保存商品，请连接门店网络后再同步';
}

/** What stands in the database now, beside what the phone kept. */
export function compareDraft(
  draft: OfflineProductDraft,
  product: PosProduct,
  details: PosProductEditorDetails,
): DraftComparison {
  // The base holds the supplier as an object, the changes only as a name. All three sides need the
  // same flat field to be comparable.
  const base = { ...draft.base, editor_supplier_name: supplierName(draft.base.editor_supplier) };
  // An empty note still wins over legacy_note; only null or undefined falls through to it.
  const computer = {
    ...product,
    chinese_name: text(details.chinese_name),
    editor_note: text(details.note ?? details.legacy_note),
    editor_supplier_name: supplierName(details.supplier),
  };
  return compareFields(base, draft.changes, computer);
}

interface Reading {
  product: PosProduct;
  details: PosProductEditorDetails;
  scope: DetailsScope;
}

/** Fails with the reason why the draft has to wait. */
async function readProduct(draft: OfflineProductDraft, hooks: DraftSyncHooks): Promise<Reading> {
  const product = await hooks.readProduct(draft.barcode);
  const { data, scope } = await readEditorForSync((scope) => hooks.readDetails(draft.barcode, scope));
  // Identity comes first: the checks below would otherwise judge the draft by another product.
  if (!sameProductIdentity(draft, product, data)) throw new Error('商品身份或数据库已变化，草稿已保留');
  const reason = basicSyncBlockReason(draft, data);
  if (reason) throw new Error(reason);
  const typed = text(draft.changes.editor_supplier_name);
  // Only a name that was typed is stopped here; an empty one, which takes the supplier away,
  // passes.
  if (typed && linkedSuppliers(product)) throw new Error(`${notTypedText(typed)}。请打开商品核对后再保存`);
  // Without it the database couldn't tell whether somebody else was quicker.
  if (!product.updated_at) throw new Error('商品资料不完整，请稍后再试');
  return { product, details: data, scope };
}

/** Null when a conflict is left open. */
function settleConflicts(conflicts: DraftConflict[], answers: ConflictAnswers | null): ChangedValues | null {
  // Collects only what the phone wins. For a price of 110 on the phone and 120 in the database,
  // 'phone' gives { retail_price: 110 }, 'computer' gives {} and a missing answer gives null.
  // Without conflicts the result is {}, which is not null and lets the sync go on.
  const chosen: ChangedValues = {};
  for (const { field, phone } of conflicts) {
    const answer = answers?.[field];
    if (answer !== 'phone' && answer !== 'computer') return null;
    if (answer === 'phone') chosen[field] = phone;
  }
  return chosen;
}

/**
 * A field that is present but empty is sent and clears the value; an absent one stays out of the
 * request.
 */
function extraFields(changes: ChangedValues): EditorDetailFields {
  const extra: EditorDetailFields = {};
  if ('chinese_name' in changes) extra.chinese_name = text(changes.chinese_name);
  if ('editor_note' in changes) extra.note = text(changes.editor_note);
  if ('editor_supplier_name' in changes) {
    const name = text(changes.editor_supplier_name);
    extra.supplier = name ? { source: 'CUSTOM', name } : null;
  }
  return extra;
}

async function send(
  draft: OfflineProductDraft,
  changes: ChangedValues,
  { expected_category_snapshot: list }: CategoryBinding,
  { product, details, scope }: Reading,
  hooks: DraftSyncHooks,
): Promise<void> {
  // These three travel in the body through extraFields and must not appear among the product's
  // fields a second time.
  const { chinese_name: _name, editor_note: _note, editor_supplier_name: _supplier, ...productChanges } = changes;
  const body: EditorDetailsRequest = {
    gid: Number(product.gid),
    resource: details.resource,
    version: Number(details.version),
    ...extraFields(changes),
  };
  if (Object.keys(productChanges).length === 0) {
    await hooks.saveDetails(body);
    return;
  }
  const changesCategory = 'category_code' in productChanges || 'subcategory_code' in productChanges;
  // The snapshot belongs to a category choice, so it stays out when the user kept the database's
  // category.
  const binding = changesCategory && list ? { expected_category_snapshot: list } : {};
  // The last two come after the spread, so no change of the same name can replace them. Syncing
  // asks for no label.
  const saved = { ...productChanges, ...binding, expected_updated_at: product.updated_at, print_label: false };
  await hooks.saveCombined({ ...body, request_id: draft.request_id, product: saved }, { scope });
}

/** The database said no, and why: nothing was written. */
function isRefused(error: unknown): boolean {
  // The two codes count whatever else the error says. A 401 or 403 counts only without a
  // saveState; otherwise the save may have got further.
  if (!isRecord(error)) return false;
  const { code, status, saveState } = error;
  return (
    code === savingCodes.baseFailed ||
    code === savingCodes.versionConflict ||
    (!saveState && (status === 401 || status === 403))
  );
}

export async function syncOne(draft: OfflineProductDraft, hooks: DraftSyncHooks): Promise<DraftSyncResult> {
  let binding: CategoryBinding;
  let reading: Reading;
  try {
    // Checked before any reading, so a draft with an unusable category costs no request.
    binding = categoryBinding(draft.changes, draft.changes);
    reading = await readProduct(draft, hooks);
  } catch (error) {
    return { status: 'blocked', reason: connectionErrorText(error) };
  }
  const { conflicts, safe_changes } = compareDraft(draft, reading.product, reading.details);
  // Without conflicts nobody is asked and {} stands for the answers. A missing hook or a null
  // answer becomes null, which settleConflicts takes as undecided.
  const answers = conflicts.length > 0 ? ((await hooks.chooseConflicts?.(conflicts)) ?? null) : {};
  const chosen = settleConflicts(conflicts, answers);
  if (!chosen) return { status: 'cancelled', conflicts };
  const changes = { ...safe_changes, ...chosen };
  // Below the database's own category the phone's subcategory has no place.
  if (answers?.category_code === 'computer') delete changes.subcategory_code;

  if (Object.keys(changes).length === 0) {
    await hooks.markStatus('synced');
    return { status: 'synced', already_current: true };
  }
  try {
    await send(draft, changes, binding, reading, hooks);
  } catch (error) {
    // Unknown means that the write may have arrived all the same, as after a 503 or a lost
    // connection.
    const status = isRefused(error) ? 'conflict' : 'unknown';
    await hooks.markStatus(status);
    return { status, reason: connectionErrorText(error) };
  }
  // Stands outside the try, so a failure to mark isn't mistaken for a failed save.
  await hooks.markStatus('synced');
  return { status: 'synced' };
}
