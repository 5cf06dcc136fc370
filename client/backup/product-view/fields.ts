import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import type { BackupProduct } from '../services';

interface ProductField {
  /** Names the field for the style sheet. */
  name: string;
  label: string;
  text: string;
}

type Reader = (product: BackupProduct) => unknown;

const number = (value: unknown): string => (isGiven(value) ? storedDecimal(value) : '');
const price = (value: unknown): string => (isGiven(value) ? money(value) : '');

const fields: readonly [name: string, label: string, read: Reader][] = [
  ['name', '名称', ({ name }) => name],
  ['chinese_name', '中文名', ({ chinese_name }) => chinese_name],
  ['retail_price', '零售价', ({ retail_price }) => price(retail_price)],
  ['barcode', '条码', ({ barcode }) => barcode],
  ['category', '一级分类', ({ category, category_code }) => category || category_code],
  ['subcategory', '二级分类', ({ subcategory, subcategory_code }) => subcategory || subcategory_code],
  ['specification', '规格', ({ specification }) => number(specification)],
  ['unit', '单位', ({ unit, unit_code }) => unit || unit_code],
  [
    'net_quantity',
    '净含量',
    ({ net_quantity, net_unit }) => net_quantity && net_unit && `${storedDecimal(net_quantity)} ${net_unit}`,
  ],
  // 0 stands for no promotion
  ['promotion_price', '促销价', ({ promotion_price }) => price(promotion_price || null)],
  [
    'promotion_start_quantity',
    '促销起始数量',
    ({ promotion_start_quantity }) => number(promotion_start_quantity || null),
  ],
  ['carton_price', '整箱价', ({ carton_price }) => price(carton_price)],
  ['cost_price', '成本价', ({ cost_price }) => price(cost_price)],
  ['after_tax_price', '税后价', ({ after_tax_price }) => price(after_tax_price)],
  ['last_price', '上次售价', ({ last_price, original_price }) => price(last_price ?? original_price)],
  ['total_fee_percent', '总费用 %', ({ total_fee_percent }) => number(total_fee_percent)],
  ['profit_percent', '利润 %', ({ profit_percent }) => number(profit_percent)],
  ['stock', '库存', ({ stock }) => number(stock)],
  ['safe_stock', '安全库存', ({ safe_stock }) => number(safe_stock)],
  ['carton_quantity', '每箱数量', ({ carton_quantity }) => number(carton_quantity)],
  ['additional_info', '附加信息', ({ additional_info }) => additional_info],
  ['note', '备注', ({ note, legacy_note }) => note || legacy_note],
  ['supplier', '供应商', ({ supplier_name, supplier }) => supplier_name || supplier?.name],
  ['carton_length', '箱长 cm', ({ carton_length_cm }) => number(carton_length_cm)],
  ['carton_width', '箱宽 cm', ({ carton_width_cm }) => number(carton_width_cm)],
  ['carton_height', '箱高 cm', ({ carton_height_cm }) => number(carton_height_cm)],
  ['package_weight', '包装重量 kg', ({ package_weight_kg }) => number(package_weight_kg)],
  ['pallet_carton_count', '每托箱数', ({ pallet_carton_count }) => pallet_carton_count],
  ['internal_code', '内部码', ({ internal_code }) => internal_code],
  [
    'updated_at',
    '更新时间',
    ({ updated_at, source_updated_at }) =>
      isGiven(updated_at || source_updated_at) && displayInquiryUpdateDate(updated_at || source_updated_at),
  ],
];

function isGiven(value: unknown): boolean {
  return value !== null && value !== undefined && value !== false && String(value).trim() !== '';
}

/** What the backup knows of the product, in the order in which people look for it. */
export function productFields(product: BackupProduct): ProductField[] {
  return fields.flatMap(([name, label, read]) => {
    const value = read(product);
    return isGiven(value) ? [{ name, label, text: String(value) }] : [];
  });
}
