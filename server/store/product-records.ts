import type { Database } from 'better-sqlite3';
import type { DetailedProduct, PosProduct } from '../../contract/editor';
import type { InquiryRow } from '../../contract/inquiry';
import { notFound } from '../requests/errors';

/** Each field of a record and the SQL that gives it. SQLite writes the JSON: five times as fast for a whole catalogue. */
type Expressions<Row> = { [Field in keyof Required<Row>]: string };

const jsonFlag = (condition: string): string => `json(iif(${condition}, 'true', 'false'))`;

function jsonObject(fields: Readonly<Record<string, string>>): string {
  return `json_object(${Object.entries(fields)
    .map(([name, expression]) => `'${name}', ${expression}`)
    .join(', ')})`;
}

const suppliersOfProduct = 'FROM product_suppliers ps JOIN suppliers su ON su.id = ps.supplier_id WHERE ps.gid = p.gid';
const supplierName = `coalesce((SELECT group_concat(su.name, ' / ') ${suppliersOfProduct}), p.custom_supplier, '')`;
const supplierItemCode = `coalesce((SELECT group_concat(nullif(ps.item_code, ''), ' / ') ${suppliersOfProduct}), '')`;
/** A name that was typed by hand; one of the shop's suppliers takes its place. */
export const typedSupplier = `iif(EXISTS (SELECT 1 FROM product_suppliers ps WHERE ps.gid = p.gid), NULL, p.custom_supplier)`;
const customSupplier = `iif(${typedSupplier} IS NULL, NULL, json_object('name', p.custom_supplier))`;

/** What the product costs the shop with its taxes and charges. Whole numbers divided by a whole one would lose the cents. */
export const afterTaxPrice = 'round(p.cost_price * (100 + coalesce(p.total_fee_percent, 0)) / 100.0, 2)';
const suggestedPrice = `${afterTaxPrice} * (100 + coalesce(p.profit_percent, 0)) / 100`;

const labelWaits = jsonFlag('EXISTS (SELECT 1 FROM waiting_labels w WHERE w.gid = p.gid)');

const sharedFields = {
  barcode: 'p.barcode',
  gid: 'p.gid',
  name: 'p.name',
  chinese_name: 'p.chinese_name',
  short_name: 'p.short_name',
  additional_info: 'p.additional_info',
  unit: `coalesce(u.name, p.unit_code)`,
  category: `coalesce(c.name, '')`,
  category_code: `coalesce(c.code, '')`,
  subcategory: `coalesce(s.name, '')`,
  subcategory_code: `coalesce(s.code, '')`,
  internal_code: 'CAST(p.gid AS TEXT)',
  retail_price: 'p.retail_price',
  cost_price: 'p.cost_price',
  after_tax_price: afterTaxPrice,
  promotion_price: 'p.promotion_price',
  promotion_start_quantity: 'p.promotion_start_quantity',
  stock: 'p.stock',
  tax_rate: 'coalesce(s.tax_rate_bp, c.tax_rate_bp, 2100) / 100.0',
  total_fee_percent: 'p.total_fee_percent',
  profit_percent: 'p.profit_percent',
  model: 'p.model',
  origin: 'p.origin',
  expiration_date: 'p.expiration_date',
  similar_code: 'p.similar_code',
  supplier_name: supplierName,
  supplier_item_code: supplierItemCode,
  source_updated_at: 'p.updated_at',
  updated_at: 'p.updated_at',
};

/** Without `supplier_codes`, which would double the time: who searches by them reads the suppliers' own list. */
const inquiryFields = {
  ...sharedFields,
  product_name: 'p.name',
  specification: 'CAST(p.specification AS TEXT)',
  source_row: 'p.gid',
  original_price: 'p.last_price',
  promotion_info: `''`,
} satisfies Expressions<Omit<InquiryRow, 'supplier_codes'>>;

/** All but `legacy_note`, whose presence would say that this is a legacy database. */
const productFields = {
  ...sharedFields,
  specification_text: 'CAST(p.specification AS TEXT)',
  unit_code: 'p.unit_code',
  specification: 'p.specification',
  carton_quantity: 'p.carton_quantity',
  safe_stock: 'p.safe_stock',
  carton_price: 'p.carton_price',
  suggested_retail_price: `iif(${suggestedPrice} < 10, round(${suggestedPrice}, 2), round(${suggestedPrice} / 10) * 10)`,
  last_price: 'p.last_price',
  product_form: 'p.product_form',
  pallet_carton_count: 'p.pallet_carton_count',
  package_weight_kg: 'p.package_weight_kg',
  carton_length_cm: 'p.carton_length_cm',
  carton_width_cm: 'p.carton_width_cm',
  carton_height_cm: 'p.carton_height_cm',
  is_disabled: jsonFlag('p.is_disabled'),
  label_pending: labelWaits,
  supplier: customSupplier,
  editor_supplier: customSupplier,
  details_complete: jsonFlag('1'),
} satisfies Expressions<Omit<PosProduct, 'legacy_note'>>;

/** The tables behind both records; conditions name them p (product), c and s (its two categories) and u (unit). */
export const fromProducts = `
  FROM products p
  LEFT JOIN categories c ON c.id = p.category_id
  LEFT JOIN categories s ON s.id = p.subcategory_id
  LEFT JOIN units u ON u.code = p.unit_code`;

export const inquiryRowJson = jsonObject(inquiryFields);
/** The same for those who print labels. */
export const labelRowJson = jsonObject({ ...inquiryFields, label_pending: labelWaits });

/** What a row is worth when rows are put in order; quantities by weight or volume, so that 50 g stand before 1 kg. */
export const inquiryRowValues = {
  ...inquiryFields,
  specification: `p.specification * iif(lower(coalesce(u.name, p.unit_code)) IN ('kg', 'l'), 1000, 1)`,
};
const productJson = jsonObject(productFields);

const detailedFields = {
  ...productFields,
  note: 'p.note',
  net_quantity: 'p.net_quantity',
  net_unit: 'p.net_unit',
} satisfies Expressions<Omit<DetailedProduct, 'legacy_note'>>;

const detailedProductJson = jsonObject(detailedFields);

/** In the order asked for; unknown ones are left out. */
export const readProducts = (db: Database, barcodes: readonly string[]): PosProduct[] =>
  readRecords(db, productJson, barcodes);

export const readDetailedProducts = (db: Database, barcodes: readonly string[]): DetailedProduct[] =>
  readRecords(db, detailedProductJson, barcodes);

function readRecords<Row>(db: Database, record: string, barcodes: readonly string[]): Row[] {
  const find = db.prepare<[string], string>(`SELECT ${record} ${fromProducts} WHERE p.barcode = ?`).pluck();
  return barcodes.flatMap((barcode) => {
    const json = find.get(barcode);
    return json === undefined ? [] : [JSON.parse(json) as Row];
  });
}

export function findProduct(db: Database, barcode: string): PosProduct | undefined {
  return readProducts(db, [barcode])[0];
}

export function requireProduct(db: Database, barcode: string): PosProduct {
  const product = findProduct(db, barcode);
  if (!product) throw notFound('没有找到该商品');
  return product;
}
