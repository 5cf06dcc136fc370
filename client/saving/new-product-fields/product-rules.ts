/*
 * Checks a product made on this device and brings its barcode, photo and category binding into the
 * form to be kept or sent. `checkNewProduct` covers the required fields, the first stock and the
 * form of the binding, while the size, the barcode and the photo have checks of their own that a
 * caller must run. A missing binding is let through there; `requiredBindingOf` insists on one, and
 * `withBinding` puts it into the product. A failed check throws a message for the user.
 */
import { mostPhotoCharacters } from '../../../contract/editor';
import { isSaleReason } from '../../core/values/sale-reason';
import type { OfflineProductImage } from '../../editor-layout/services';
import { type CategoryBinding, isCategorySnapshot } from '../field-values';
import type { NewProductFields } from '../new-products/services';

/** What a product must be like to be kept here, so that the database takes it later. */

const messages = {
  barcode: '条码要是 6 到 32 位数字',
  shortBarcode: '去掉开头的零后，条码至少需要6位',
  image: '照片不能保存，请重新选一张；商品资料仍保留',
  incomplete: '请填写名称、简称、分类、规格、单位和零售价',
  supplier: '新商品的供应商要等建到电脑时才能关联，请重新选择供应商；输入仍保留',
  hasGid: '本机新商品不能填写正式编号',
  stock: '初始库存请填写数字，最多 4 位小数，例如 12 或 -3',
  negativeStock: '初始库存小于 0，请先确认；输入仍保留',
  stockReason: '库存原因最多 200 个字',
  saleReason: '销售记录由收银台自动生成，请填写实际库存调整原因。',
  confirmation: '负库存确认格式无效',
  binding: '离线新商品分类凭据无效，请重新核对分类；原草稿仍保留',
  noBinding: '还没有核对过分类，请打开商品重新选择分类；商品仍保留',
  tooLarge: '商品资料太长，请缩短备注等文字；输入仍保留',
};

const jpegType = 'image/jpeg';
const jpegAddress = /^data:image\/jpeg;base64,\/9j\/[A-Za-z0-9+/]*={0,2}$/;
const mostProductCharacters = 16_000;
const largestStock = 999_999_999;

/**
 * Leading zeros don't count towards the least length: '00123456' becomes '123456', while '0012345'
 * has seven digits and is refused because five remain.
 */
export function canonicalBarcode(text: unknown): string {
  const code = String(text ?? '').trim();
  if (!/^\d{6,32}$/.test(code)) throw new Error(messages.barcode);
  const canonical = code.replace(/^0+/, '');
  if (canonical.length < 6) throw new Error(messages.shortBarcode);
  return canonical;
}

export function checkedImage(image: OfflineProductImage | null): OfflineProductImage | null {
  if (!image) return null;
  const { name, type, data_url, request_id } = image;
  // The length is tested before the pattern, so an oversized text never reaches the expression.
  const isPhoto = type === jpegType && isText(data_url, mostPhotoCharacters) && jpegAddress.test(data_url);
  if (!isPhoto || !/^[\w-]{8,80}$/.test(String(request_id))) throw new Error(messages.image);
  return { name: String(name || 'product.jpg').slice(0, 128), type, data_url, request_id };
}

const isText = (value: unknown, mostCharacters: number): value is string =>
  typeof value === 'string' && value.length <= mostCharacters;

/**
 * Amounts must be real numbers: the text '5' is refused, and so are zero, `NaN` and infinity.
 */
const isAmount = (value: unknown): boolean => typeof value === 'number' && Number.isFinite(value) && value > 0;

/** The database gives out its own numbers, and only it knows who its suppliers are. */
export function checkNewProduct(product: NewProductFields): void {
  const { name, short_name, category_code, unit_code, specification, retail_price } = product;
  const isNamed = String(name ?? '').trim() && short_name && category_code && unit_code;
  if (!isNamed || !isAmount(specification) || !isAmount(retail_price)) throw new Error(messages.incomplete);
  // `in` looks at the key alone, so even an undefined value is refused.
  if ('supplier_selection' in product || 'supplier_changes' in product) throw new Error(messages.supplier);
  if ('gid' in product) throw new Error(messages.hasGid);
  checkFirstStock(product);
  // Called for its error only; null, a binding not known yet, is accepted here.
  categoryBindingOf(product);
}

export function checkSize(product: NewProductFields): void {
  if (JSON.stringify(product).length > mostProductCharacters) throw new Error(messages.tooLarge);
}

export function checkFirstStock(product: NewProductFields): void {
  const { inventory_delta, inventory_reason, confirm_negative_stock } = product;
  const stock = inventory_delta === undefined ? 0 : firstStock(inventory_delta);
  // A stock below zero needs an explicit `true`: -3 without it is refused.
  if (stock < 0 && confirm_negative_stock !== true) throw new Error(messages.negativeStock);
  if (inventory_reason !== undefined && !isText(inventory_reason, 200)) throw new Error(messages.stockReason);
  // A sale reason matters only when stock moves; with a stock of 0 it passes.
  if (stock !== 0 && isSaleReason(inventory_reason ?? '')) throw new Error(messages.saleReason);
  if (confirm_negative_stock !== undefined && typeof confirm_negative_stock !== 'boolean') {
    throw new Error(messages.confirmation);
  }
}

function firstStock(value: unknown): number {
  // Tested on the text, so that '1e3', an empty text and more than four decimals fail even where
  // `Number` would read them.
  const isWritten = /^[+-]?(?:\d+(?:\.\d{1,4})?|\.\d{1,4})$/.test(String(value));
  const stock = Number(value);
  if (!isWritten || Math.abs(stock) > largestStock) throw new Error(messages.stock);
  return stock;
}

/** The list that the product's category was chosen from; null when that isn't known. */
export function categoryBindingOf(product: NewProductFields): CategoryBinding | null {
  // At most one of the two may be given: a valid snapshot, or `false` for no list. Both together,
  // or `true`, throw.
  const { expected_category_snapshot: snapshot, category_snapshot_required: isRequired } = product;
  if (snapshot === undefined && isRequired === undefined) return null;
  if (snapshot === undefined && isRequired === false) return { category_snapshot_required: false };
  if (isRequired === undefined && isCategorySnapshot(snapshot)) return { expected_category_snapshot: snapshot };
  throw new Error(messages.binding);
}

/** The same for a product that is about to be sent. */
export function requiredBindingOf(product: NewProductFields): CategoryBinding {
  const binding = categoryBindingOf(product);
  if (!binding) throw new Error(messages.noBinding);
  return binding;
}

/** The database is told of a list only where it wants one. */
export function withBinding(product: NewProductFields, binding: CategoryBinding): NewProductFields {
  // Both members are taken out first, so a binding of `category_snapshot_required: false` leaves
  // no trace in the result.
  const { expected_category_snapshot: _snapshot, category_snapshot_required: _isRequired, ...unbound } = product;
  const { expected_category_snapshot } = binding;
  return { ...unbound, ...(expected_category_snapshot ? { expected_category_snapshot } : {}) };
}
