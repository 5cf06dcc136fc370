/*
 * Turns one line of the sales details and a field's key into the label, text and note of origin
 * that a card shows. The list of fields drives this: an entry's source decides which record is
 * read, how the value is formatted and which note goes with it. A reader steps in before the plain
 * lookup where the value stands under another name or depends on a condition. The list is also
 * what stored choices are checked against and completed from, so a key that is renamed here drops
 * out of them.
 */
import type { DetailedProduct } from '../../../contract/editor';
import type { SalesDetailLine } from '../../../contract/sales';
import { percentage, quantity } from '../../ui/numbers/amounts';
import type { SalesDetailExtraField } from '../services';
import { salesDetailsMoney } from '../session/amounts';

/** What the cards can show below their fixed part, in the order in which it is offered at first. */
export const salesDetailFields: readonly SalesDetailExtraField[] = [
  { key: 'receipt_no', label: '单号', source: 'sale' },
  { key: 'unit', label: '单位', source: 'current' },
  { key: 'chinese_name', label: '中文商品名', source: 'current' },
  { key: 'model', label: '型号', source: 'current' },
  { key: 'origin', label: '产地', source: 'current' },
  { key: 'additional_info', label: '附加信息', source: 'current' },
  { key: 'category', label: '分类', source: 'sale' },
  { key: 'subcategory', label: '子分类', source: 'current' },
  { key: 'supplier', label: '供应商', source: 'current' },
  { key: 'supplier_item_code', label: '供方货号', source: 'current' },
  { key: 'internal_code', label: '内部码', source: 'current' },
  { key: 'retail_price', label: '零售价', source: 'current-money' },
  { key: 'original_price', label: '原售价', source: 'sale-money' },
  { key: 'price_before_offer', label: '优惠前单价', source: 'sale-money' },
  { key: 'cost_price', label: '成本', source: 'current-money' },
  { key: 'profit_percent', label: '利润率', source: 'current-percent' },
  { key: 'after_tax_price', label: '税后价', source: 'current-money' },
  { key: 'profit', label: '利润', source: 'sale-money' },
  { key: 'tax_rate', label: '税率', source: 'current-percent' },
  { key: 'carton_quantity', label: '箱规', source: 'current' },
  { key: 'carton_price', label: '整箱价', source: 'current-money' },
  { key: 'promotion_info', label: '优惠内容', source: 'sale' },
  { key: 'discount_amount', label: '优惠金额', source: 'sale-money' },
  { key: 'surcharge_amount', label: '增值金额', source: 'sale-money' },
  { key: 'promotion', label: '是否优惠', source: 'sale' },
  { key: 'stock', label: '最新库存', source: 'current' },
  { key: 'note', label: '备注', source: 'current' },
  { key: 'expiration_date', label: '过期日期', source: 'batch' },
];

/**
 * Goes by the prefix, so 'current', 'current-money' and 'current-percent' all count. This one test
 * picks the record, the label's suffix and the note, which keeps the three in agreement.
 */
export const isOfToday = ({ source }: SalesDetailExtraField): boolean => source.startsWith('current');

/**
 * The product is partial because a line without one is read as an empty object; a reader may
 * therefore meet undefined in any of its fields.
 */
type Reader = (line: SalesDetailLine, product: Partial<DetailedProduct>) => unknown;

/** Where a value isn't simply the line's or the product's own field of that name. */
const readers: Partial<Record<string, Reader>> = {
  // With || an empty name falls back to the code as well, which ?? would not do.
  category: (line) => line.category_name || line.category_code,
  subcategory: (_, product) => product.subcategory || product.subcategory_code,
  supplier: (_, product) => product.supplier_name,
  // The names are shifted by one: this field reads original_retail_price, while the line's own
  // original_price belongs to price_before_offer below. Without these two readers the plain lookup
  // would show the wrong price or none.
  original_price: (line) => line.original_retail_price,
  price_before_offer: (line) => line.original_price,
  profit: (line) => line.profit_amount,
  promotion_info: (line) => line.promotion_snapshot?.description,
  // A missing flag stays false and ends as a dash. A known false has to become text here, because
  // shown() would make a dash of it too.
  promotion: ({ has_promotion }) => has_promotion !== undefined && (has_promotion ? '有优惠' : '无优惠'),
  // A date that isn't verified gives false, hence a dash instead of the date.
  expiration_date: (line) => line.batch_expiry_verified === true && line.expiration_date,
};

const notes = {
  today: '现在的商品资料，可能和销售时不同',
  batch: '已核对的批次资料',
  sale: '销售时记录的资料',
};

function noteOf(field: SalesDetailExtraField): string {
  if (isOfToday(field)) return notes.today;
  return field.source === 'batch' ? notes.batch : notes.sale;
}

function shown(value: unknown, source: SalesDetailExtraField['source']): string {
  // Zero isn't among the empty values: a stock of 0 goes on to quantity(), whereas false and ''
  // end as a dash.
  if (value === null || value === undefined || value === '' || value === false) return '—';
  if (source.includes('money')) return salesDetailsMoney(value);
  // Text that holds a number is accepted, so '21' is formatted as 21; 'abc' becomes NaN and gives
  // a dash.
  if (source.endsWith('percent')) return Number.isFinite(Number(value)) ? percentage(Number(value)) : '—';
  return typeof value === 'number' ? quantity(value) : String(value);
}

export function salesDetailValue(line: SalesDetailLine, key: string): { label: string; text: string; source: string } {
  const field = salesDetailFields.find((known) => known.key === key);
  // An unknown key gives a dash without label or note instead of throwing.
  if (!field) return { label: '', text: '—', source: '' };
  const product: Partial<DetailedProduct> = line.current_product ?? {};
  const record = isOfToday(field) ? product : line;
  // For profit_percent there is no reader, so the value is the product's profit_percent; its
  // source then adds （当前） to the label and picks the note for today.
  const value = readers[key] ? readers[key](line, product) : Reflect.get(record, key);
  return {
    label: isOfToday(field) ? `${field.label}（当前）` : field.label,
    text: shown(value, field.source),
    source: noteOf(field),
  };
}
