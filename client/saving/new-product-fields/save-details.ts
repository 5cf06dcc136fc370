/*
 * Fills in a created product's details in a way that can be taken up again after a failed attempt.
 * `saveDetails` reduces the details to a patch, reads the stored ones and stops early when they
 * already agree. Otherwise it notes the version, sends the patch and goes by a second read, not by
 * the reply. `detailsOf` holds the connection to one product and pins its database; its steps fail
 * once the work is no longer current. The noted progress carries the first version over to a later
 * attempt.
 */
import { productParts } from '../../../contract/editor';
import type { EditorDetailFields } from '../../../contract/saving';
import { errorStatus } from '../../core/requests/error';
import { productPath } from '../editor-requests';
import type {
  DetailsProgress,
  OfflineCreateDetails,
  SaveDetailsRequest,
  StoredNewProductDetails,
} from '../new-products/services';
import { normalizeDetails } from './details';

/** Writes a new product's details into the database: read, compare, write, read again. */

const messages = {
  invalidRequest: '商品附加资料不能保存：缺少商品身份，草稿仍保留',
  outdated: '账号、数据库或连接已变化，商品附加资料还没保存完，草稿仍保留',
  otherProgress: '保存进度属于另一件商品，未覆盖资料，草稿仍保留',
  otherProduct: '新商品详情身份或版本已变化，未覆盖资料',
  changedElsewhere: '商品详情版本已更新且内容不同，请核对后处理，未覆盖资料',
  unconfirmed: '详情保存回执未确认，请核对后继续',
};

const customSupplier = 'CUSTOM';

/**
 * Only filled fields enter the patch, so an empty one never clears a stored value. Quantity and
 * unit travel together. `supplierIntent` isn't written here.
 */
function patchOf(details: OfflineCreateDetails | null): EditorDetailFields {
  if (!details) return {};
  const { chinese_name, supplier_name, net_quantity, net_unit } = details;
  return {
    ...(chinese_name ? { chinese_name } : {}),
    ...(supplier_name ? { supplier: { source: customSupplier, name: supplier_name } } : {}),
    ...(net_quantity ? { net_quantity, net_unit } : {}),
  };
}

type Field = keyof EditorDetailFields;
/** The database may name a supplier of its own list. */
type Stored = Omit<EditorDetailFields, 'supplier'> & { supplier?: { source: string; name: string } | null };

const fieldsOf = (patch: EditorDetailFields): Field[] => Object.keys(patch) as Field[];

/** One text for each value, however it is written; empty for none. */
function comparedValue(field: Field, details: Stored): string {
  // Quantities compare as numbers: '500.0' and '500' both give '500'. A supplier is the pair of
  // source and name, so the same name from another source differs.
  const { supplier, net_quantity } = details;
  if (field === 'supplier') return supplier?.name ? JSON.stringify([supplier.source, supplier.name]) : '';
  if (field === 'net_quantity') return net_quantity ? String(Number(net_quantity)) : '';
  return String(details[field] ?? '');
}

const isSame = (field: Field, one: Stored, other: Stored): boolean =>
  comparedValue(field, one) === comparedValue(field, other);

/**
 * An empty patch holds at once, which ends a save that only fills gaps when there are none.
 */
const holds = (stored: EditorDetailFields, patch: EditorDetailFields): boolean =>
  fieldsOf(patch).every((field) => isSame(field, stored, patch));

function missingIn(stored: EditorDetailFields, patch: EditorDetailFields): EditorDetailFields {
  // The unit follows the quantity: with a quantity stored, both are left alone, and without one
  // both are written, so a new unit never lands beside an old quantity.
  const isMissing = (field: Field): boolean =>
    comparedValue(field === 'net_unit' ? 'net_quantity' : field, stored) === '';
  return Object.fromEntries(Object.entries(patch).filter(([field]) => isMissing(field as Field)));
}

/** Somebody else wrote something else there after the product was created, or after the first attempt. */
function isChangedElsewhere(
  stored: StoredNewProductDetails,
  patch: EditorDetailFields,
  { created, progress }: SaveDetailsRequest,
): boolean {
  // After an earlier attempt, any other version counts as foreign. `saveDetails` has by then ruled
  // out that the stored values already agree: noted 2, stored 3 and different values means a
  // refusal.
  if (progress.version !== undefined) return progress.version !== stored.version;
  const atFirst = created.editor_details;
  if (!atFirst) return false;
  // A field is foreign when it matches neither its value at creation nor the wanted one.
  return fieldsOf(patch).some((field) => !isSame(field, stored, atFirst) && !isSame(field, stored, patch));
}

/** Reads and writes the details of this one product, as long as the work is wanted. */
function detailsOf(request: SaveDetailsRequest, path: string) {
  const { created, progress, api, isCurrent, scope } = request;
  const { gid } = created.product;
  // When not known beforehand, the first read fixes it, so the second read can't accept another
  // database.
  let resource = progress.resource ?? created.editor_details?.resource;
  const inTime = async <Result>(step: Promise<Result>): Promise<Result> => {
    const result = await step;
    // Looked at after the step, so a write that got through stays written even when this throws.
    if (!isCurrent()) throw new Error(messages.outdated);
    return result;
  };
  const options = { productSaveScopeKey: scope, preserveDatabaseSessionOnForbidden: true };
  return {
    async read(): Promise<StoredNewProductDetails> {
      const stored = await inTime(api<StoredNewProductDetails | null>(path, options));
      const isExpected =
        stored?.gid === gid && Boolean(stored.resource) && stored.resource === (resource ?? stored.resource);
      if (!isExpected || !Number.isInteger(stored.version) || stored.version < 0)
        throw new Error(messages.otherProduct);
      resource = stored.resource;
      return stored;
    },
    write: (body: object): Promise<unknown> =>
      inTime(
        api(path, {
          method: 'PATCH',
          json: body,
          ...options,
        }),
      ),
    record: (step: DetailsProgress): Promise<void> => inTime(request.checkpoint(step)),
  };
}

export async function saveDetails(request: SaveDetailsRequest): Promise<StoredNewProductDetails | null> {
  const whole = patchOf(normalizeDetails(request.details));
  if (fieldsOf(whole).length === 0) return null;
  checkRequest(request);
  const { progress } = request;
  const { gid, barcode } = request.created.product;
  const details = detailsOf(
    request,
    `${productPath(barcode)}${productParts.editorDetails}?scope=${whole.supplier ? 'full' : 'net'}`,
  );
  const stored = await details.read();
  const { resource, version } = stored;
  // The first noted version is kept here over later attempts, while the write below sends the
  // version just read.
  const base = { ...progress, gid, resource, version: progress.version ?? version };
  const patch = progress.only_missing ? missingIn(stored, whole) : whole;
  if (holds(stored, patch)) {
    await details.record({ ...base, done: true });
    return stored;
  }
  // Filling gaps skips this test, since it leaves filled fields out of the patch.
  if (!progress.only_missing && isChangedElsewhere(stored, patch, request)) throw new Error(messages.changedElsewhere);
  await details.record({ ...base, done: false });
  // A 409 is held back as a value until the second read; another error ends the save here.
  const refusal = await details.write({ gid, resource, version, ...patch }).then(() => null, sentTwice);
  const saved = await details.read();
  if (!holds(saved, patch)) throw refusal ?? new Error(messages.unconfirmed);
  await details.record({ ...base, done: true });
  return saved;
}

/** Browsers send a write again by themselves when its line breaks: the second one is refused when the first got through. */
function sentTwice(error: unknown): unknown {
  if (errorStatus(error) !== 409) throw error;
  return error;
}

function checkRequest({ created, progress, scope, isCurrent }: SaveDetailsRequest): void {
  const { gid, barcode } = created.product ?? {};
  const isNamed = Number.isSafeInteger(gid) && gid > 0 && /^\d{6,32}$/.test(String(barcode));
  if (!isNamed || !scope) throw new Error(messages.invalidRequest);
  // Progress noted for another product would bring a wrong version into the comparison.
  if (progress.gid !== undefined && progress.gid !== gid) throw new Error(messages.otherProgress);
  if (!isCurrent()) throw new Error(messages.outdated);
}
