/*
 * Holds the fixed facts about the product table's columns and builds the usual preferences from
 * them. The table of definitions gives words, width, visibility and sort type for each key, and
 * the order of its entries is also the desktop's column order. defaultTablePreferences turns each
 * definition into a full column, with the phone's own words, weights and order where the host is a
 * phone. The version numbers, sizes and colours here are also used when preferences are made from
 * the settings form.
 */
import type { ColumnSortType, InquiryColumn, InquiryColumnKey, InquiryTablePreferences } from '../services';

/** The columns of the product table, and how each looks until the user changes it. */

interface ColumnDefinition {
  readonly original: string;
  readonly label: string;
  readonly mobile: string;
  readonly width: number;
  readonly visible: boolean;
  readonly type: ColumnSortType;
}

const shown = true;
const hidden = false;

/**
 * Words that are left out repeat the label: ['成本价', '成本'] gives 成本价 as label and original, and 成本
 * as mobile.
 */
function column(
  [label, mobile = label, original = label]: readonly [label: string, mobile?: string, original?: string],
  width: number,
  visible: boolean,
  type: ColumnSortType,
): ColumnDefinition {
  return { original, label, mobile, width, visible, type };
}

/**
 * Moving an entry changes the usual order on the desktop, and on the phone the order of the
 * columns behind the primary ones.
 */
export const inquiryTableColumnDefaults: Readonly<Record<InquiryColumnKey, ColumnDefinition>> = {
  name: column(['名称', '名称', '商品名称'], 500, shown, 'text'),
  specification: column(['规格'], 70, shown, 'spec'),
  unit: column(['单位'], 55, shown, 'text'),
  retail_price: column(['零售价'], 130, shown, 'number'),
  cost_price: column(['成本价', '成本'], 100, hidden, 'number'),
  original_price: column(['原价'], 100, hidden, 'number'),
  barcode: column(['条码', '条码', '商品条码'], 150, shown, 'barcode'),
  additional_info: column(['附加信息', '附加'], 130, hidden, 'text'),
  supplier_name: column(['供应商'], 170, hidden, 'text'),
  supplier_item_code: column(['供方货号', '货号'], 140, hidden, 'text'),
  category: column(['分类'], 140, hidden, 'text'),
  subcategory: column(['二级分类'], 120, hidden, 'text'),
  source_updated_at: column(['更新时间', '更新'], 120, shown, 'date'),
  stock: column(['库存'], 90, hidden, 'number'),
  promotion_start_quantity: column(['促销起量', '起量'], 110, hidden, 'number'),
  promotion_price: column(['优惠单价', '优惠'], 100, hidden, 'number'),
  promotion_info: column(['促销信息', '促销'], 180, hidden, 'text'),
  short_name: column(['简称'], 150, hidden, 'text'),
  tax_rate: column(['税率'], 80, hidden, 'number'),
  model: column(['型号'], 80, hidden, 'text'),
  origin: column(['产地'], 80, hidden, 'text'),
  expiration_date: column(['过期日期', '过期'], 120, hidden, 'date'),
  total_fee_percent: column(['总费用'], 90, hidden, 'number'),
  after_tax_price: column(['税后价'], 100, hidden, 'number'),
  profit_percent: column(['利润'], 90, hidden, 'number'),
  similar_code: column(['价格联动码'], 140, hidden, 'text'),
};

/** The phone's cards show the prices in the order in which they are worked out. */
export const androidInquiryPrimaryColumnOrder: readonly InquiryColumnKey[] = [
  'name',
  'specification',
  'unit',
  'cost_price',
  'total_fee_percent',
  'after_tax_price',
  'profit_percent',
  'retail_price',
  'similar_code',
];

/**
 * These replace the label, the mobile word and the original alike, so on the phone the name column
 * is 品名 in all three.
 */
const phoneLabels: Partial<Record<InquiryColumnKey, string>> = {
  name: '品名',
  total_fee_percent: '费用',
  cost_price: '成本',
  similar_code: inquiryTableColumnDefaults.similar_code.original,
};

/** What earlier versions called some columns: whoever has one of these stored never worded it. */
export const inquiryTableLegacyDefaultLabels: Partial<Record<InquiryColumnKey, readonly string[]>> = {
  name: ['品名', '商品'],
  retail_price: ['零售', '销售价', '售价'],
  similar_code: ['相似码', '联动码'],
};

/**
 * Also stands in for a colour from the settings form that isn't valid.
 */
export const defaultColumnColor = '#55493e';
const priceColor = '#211a15';
export const commonBodyFontSize = 15;
/** Raised when the order of stored columns got another meaning. */
export const orderVersions = { desktop: 2, phone: 3 } as const;

/**
 * Looks at the record's own keys, so inherited names such as toString are not taken for columns.
 */
const isKnownKey = (key: string): key is InquiryColumnKey => Object.hasOwn(inquiryTableColumnDefaults, key);
export const columnKeys = Object.keys(inquiryTableColumnDefaults).filter(isKnownKey);

/**
 * The name and the retail price are bold on both hosts, the specification and the unit on the
 * phone alone.
 */
export function defaultInquiryColumnBold(key: InquiryColumnKey, isPhone: boolean): boolean {
  return key === 'name' || key === 'retail_price' || (isPhone && (key === 'specification' || key === 'unit'));
}

const narrowSizes: Partial<Record<InquiryColumnKey, number>> = { name: 14, barcode: 10, source_updated_at: 12 };
const wideSizes: Partial<Record<InquiryColumnKey, number>> = { name: 18, specification: 18, unit: 18 };

/** The style sheet's size of a column. */
export function defaultInquiryColumnFontSize(key: InquiryColumnKey, isNarrow: boolean): number {
  // The retail price has one size on narrow and wide screens, so it is settled before the lists
  // are asked. A column in neither list gets 15: barcode is 10 when narrow and 15 when wide.
  if (key === 'retail_price') return 19;
  return (isNarrow ? narrowSizes : wideSizes)[key] ?? commonBodyFontSize;
}

function defaultColumn(key: InquiryColumnKey, isPhone: boolean): InquiryColumn {
  const definition = inquiryTableColumnDefaults[key];
  const phoneLabel = isPhone ? phoneLabels[key] : undefined;
  return {
    key,
    ...definition,
    ...(phoneLabel ? { original: phoneLabel, label: phoneLabel, mobile: phoneLabel } : {}),
    fontSize: key === 'retail_price' ? 19 : null,
    color: key === 'retail_price' ? priceColor : defaultColumnColor,
    bold: defaultInquiryColumnBold(key, isPhone),
  };
}

/** A record of its own each time: it may be changed. */
export function defaultTablePreferences(isPhone: boolean): InquiryTablePreferences {
  // Definition order without the nine primary keys, so on the phone original_price comes tenth,
  // right behind similar_code.
  const secondary = columnKeys.filter((key) => !androidInquiryPrimaryColumnOrder.includes(key));
  const order = isPhone ? [...androidInquiryPrimaryColumnOrder, ...secondary] : columnKeys;
  return {
    orderVersion: isPhone ? orderVersions.phone : orderVersions.desktop,
    headerFontSize: isPhone ? 10 : 16,
    bodyFontSize: commonBodyFontSize,
    showPreviewDecimals: !isPhone,
    columns: order.map((key) => defaultColumn(key, isPhone)),
  };
}
