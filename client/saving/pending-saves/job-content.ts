/*
 * Turns a job into readable lines. contentOf first brings a plain request and a staged edit into
 * the same two records: `product` for the labelled fields, the purchase and the suppliers, and
 * `record` for names, notes and net content. contentLines then joins the parts in a fixed order,
 * and each helper returns an empty array when its part is missing, so nothing has to be filtered
 * afterwards.
 */
import { isRecord } from '../../core/json-record';
import { productFieldNames as names } from '../../core/values/product-field-names';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { codeLabels } from '../field-labels';
import { requestedProduct } from '../pending-saves-review/compared-fields';
import type { ProductSaveJob } from '../queue/job';

/** What the user wanted to save, line by line: for looking at it where the editor can't show it. */

type Content = Record<string, unknown>;

/**
 * Serves as filter and as order: a field without an entry here gives no line, and the lines follow
 * this sequence, not that of the request.
 */
const labels: Readonly<Record<string, string>> = {
  name: names.name,
  retail_price: names.retail_price,
  cost_price: names.cost_price,
  category_code: codeLabels.category_code,
  subcategory_code: codeLabels.subcategory_code,
  specification: names.specification,
  unit_code: codeLabels.unit_code,
  additional_info: names.additional_info,
  short_name: '简称',
  safe_stock: names.safe_stock,
  total_fee_percent: `${names.total_fee_percent}%`,
  profit_percent: `${names.profit_percent}%`,
  carton_quantity: names.carton_quantity,
  carton_price: names.carton_price,
  promotion_start_quantity: names.promotion_start_quantity,
  promotion_price: names.promotion_price,
  inventory_delta: names.inventory_delta,
  inventory_expected_stock: '修改前库存',
  inventory_reason: '库存增减原因',
  carton_length_cm: `${names.carton_length_cm}cm`,
  carton_width_cm: `${names.carton_width_cm}cm`,
  carton_height_cm: `${names.carton_height_cm}cm`,
  pallet_carton_count: names.pallet_carton_count,
  package_weight_kg: '包装重量kg',
  similar_code: '同类码',
  print_label: '打印价签',
};

/**
 * Values of these fields are shown as they are; a field left out goes through storedDecimal and is
 * treated as a number.
 */
const texts = new Set([
  'name',
  'category_code',
  'subcategory_code',
  'unit_code',
  'additional_info',
  'short_name',
  'inventory_reason',
  'similar_code',
  'print_label',
]);

function valueText(name: string, value: unknown): string {
  // Comes before the look at the name, so a boolean reads 是 or 否 in any field.
  if (typeof value === 'boolean') return value ? '是' : '否';
  if (value === null || value === undefined) return '空';
  return texts.has(name) ? String(value) : storedDecimal(value);
}

/**
 * Stored data may have any shape; whatever is no record counts as empty, so the callers can take
 * it apart without checks.
 */
const recordOf = (value: unknown): Content => (isRecord(value) ? value : {});
const recordsOf = (value: unknown): Content[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** A staged edit becomes a request only when it is sent. */
function contentOf({ request, followups }: ProductSaveJob): { record: Content; product: Content } {
  const { deferredEdit: edit } = followups;
  if (!edit) return { record: recordOf(request.body), product: requestedProduct({ request }) };
  const { inventory, changes, extensions, printLabel } = edit;
  // Without an inventory change this is just the empty value, and spreading it below adds no
  // fields.
  const stock = inventory && {
    inventory_delta: inventory.delta,
    inventory_expected_stock: inventory.expected_stock,
    inventory_reason: inventory.reason,
  };
  // The order of the spreads matters: stock fields and print_label replace fields of the same name
  // in `changes`.
  return { record: { ...extensions }, product: { ...changes, ...stock, print_label: printLabel } };
}

function purchaseLine(purchase: unknown): string[] {
  const { currency, cost_usd, carton_usd, rate } = recordOf(purchase);
  if (currency !== 'USD') return [];
  // The empty name is in no set of texts, so the amounts are formatted as decimals and missing
  // ones read 空.
  const [cost, carton, ratio] = [cost_usd, carton_usd, rate].map((amount) => valueText('', amount));
  return [`美元成本：${cost}，美元整箱价：${carton}，汇率：${ratio}`];
}

/**
 * Takes the first name that isn't empty. A link with only `code: 'P3'` is told as P3.
 */
function supplierName(link: Content): string {
  const { display_name, supplier, name, code } = link;
  return String(display_name || recordOf(supplier).name || name || code || '已选择的供应商');
}

/**
 * A chosen supplier, links to be saved and links to be removed are independent of each other;
 * entries that are no records are passed over.
 */
function supplierLines({ supplier_selection: chosen, supplier_changes }: Content): string[] {
  const { upsert, remove } = recordOf(supplier_changes);
  return [
    ...(isRecord(chosen) ? [`所选供应商：${supplierName(chosen)}`, `供应商货号：${chosen.item_code || '空'}`] : []),
    ...recordsOf(upsert).flatMap((link) => [
      `保存供应商：${supplierName(link)}`,
      `供应商商品货号：${link.item_code || '空'}`,
      `供应商商品名称：${link.item_name || '空'}`,
    ]),
    ...recordsOf(remove).flatMap((link) => [
      `移除供应商：${supplierName(link)}`,
      `原供应商商品货号：${link.item_code_expected || '空'}`,
      `原供应商商品名称：${link.item_name_expected || '空'}`,
    ]),
  ];
}

function detailLines({ followups }: ProductSaveJob, record: Content): string[] {
  // The follow-up's net content replaces the record's as a whole, so quantity and unit never come
  // from different sources.
  const { net_quantity, net_unit } = followups.netContent ?? record;
  const { image } = followups;
  return [
    ...(net_quantity ? [`净含量：${valueText('net_quantity', net_quantity)} ${net_unit ?? ''}`.trim()] : []),
    ...(image ? [`照片：${image.name || '已保留'}`] : []),
  ];
}

function snapshotLines({ followups, snapshot }: ProductSaveJob): string[] {
  const known = snapshot.filter(({ name }) => Object.hasOwn(labels, name));
  // Only a staged edit shows the snapshot, and the heading is left out when no field of it has a
  // label.
  if (!followups.deferredEdit || known.length === 0) return [];
  return ['保存时编辑页上的内容', ...known.map(({ name, value }) => `${labels[name]}：${value}`)];
}

export function contentLines(job: ProductSaveJob): string[] {
  const { record, product } = contentOf(job);
  // Being present decides, not the value: a field given as null still gets its line with 空, one
  // that is absent gets none.
  const given = Object.entries(labels).filter(([name]) => Object.hasOwn(product, name));
  return [
    ...given.map(([name, label]) => `${label}：${valueText(name, product[name])}`),
    ...purchaseLine(product.purchase),
    ...('chinese_name' in record ? [`中文商品名：${record.chinese_name || '空'}`] : []),
    ...('supplier' in record ? [`供应商：${recordOf(record.supplier).name || '空'}`] : []),
    ...('note' in record ? [`备注：${record.note || '空'}`] : []),
    ...supplierLines(product),
    ...detailLines(job, record),
    ...snapshotLines(job),
  ];
}
