import type { PurchaseColumnKey } from '../../../contract/purchase';

/** The columns of the analysis, and how each looks until the user changes it. */

export type TableHost = 'phone' | 'desktop';

export interface PurchaseTableColumn {
  readonly key: PurchaseColumnKey;
  /** What its head says. */
  readonly label: string;
  readonly width: number;
  /** Of the text in its cells, in pixels. */
  readonly fontSize: number;
  readonly bold: boolean;
  readonly color: string;
  readonly visible: boolean;
}

/** Stands for the colour that the table gives such a cell by itself. */
export const usualColor = '#000000';
/** What the wholesaler asks, and how much of it the shop sells. */
const highlight = '#1f6361';

export const isSalesColumn = (key: string): boolean => key.startsWith('sales_');

const shown = { visible: true };
const hidden = { visible: false };
const bold = { visible: true, bold: true };

const column = (
  key: PurchaseColumnKey,
  label: string,
  [width, fontSize]: readonly [number, number],
  look: { visible: boolean; bold?: boolean },
): PurchaseTableColumn => {
  const color = key === 'unit_price' || isSalesColumn(key) ? highlight : usualColor;
  return { key, label, width, fontSize, bold: false, color, ...look };
};

/** In the order of the cells in the table's markup. */
export const PURCHASE_TABLE_COLUMNS: readonly PurchaseTableColumn[] = [
  column('ean', '条码/货号', [160, 15], hidden),
  column('database_name', '本店商品名', [430, 18], bold),
  column('specification', '规格', [55, 18], shown),
  column('unit', '单位', [50, 18], shown),
  column('supplier_name', '供方商品名', [513, 18], bold),
  column('retail_price', '本店售价', [120, 18], bold),
  column('reference_cost', '参考进价', [120, 18], bold),
  column('unit_price', '供货单价', [120, 18], bold),
  column('cost_change_percent', '进价差异', [80, 15], shown),
  column('profit', '每件差价', [80, 15], shown),
  column('markup', '利润', [80, 15], shown),
  column('stock', '供货情况', [130, 15], hidden),
  column('min_quantity', '最少订购量', [80, 15], hidden),
  column('store_stock', '本店库存', [80, 15], hidden),
  column('sales_30_days', '近30天卖出', [80, 15], hidden),
  column('sales_60_days', '近60天卖出', [55, 14], shown),
  column('sales_180_days', '近180天卖出', [80, 15], hidden),
  column('source', '商品链接', [100, 15], shown),
  column('cost_price', '成本价', [90, 15], hidden),
  column('total_fee_percent', '费用', [90, 15], hidden),
  column('store_profit_percent', '商品利润', [90, 15], hidden),
  column('after_tax_price', '税后价', [90, 15], hidden),
];

/** The shop's own figures, which the server works out only for columns that are shown. */
export const PURCHASE_METRIC_FIELDS: readonly PurchaseColumnKey[] = [
  'store_stock',
  'sales_30_days',
  'sales_60_days',
  'sales_180_days',
  'cost_price',
  'total_fee_percent',
  'store_profit_percent',
  'after_tax_price',
];

const desktopOrder: readonly PurchaseColumnKey[] = [
  'ean',
  'database_name',
  'specification',
  'unit',
  'store_profit_percent',
  'cost_price',
  'total_fee_percent',
  'after_tax_price',
  'reference_cost',
  'unit_price',
  'cost_change_percent',
  'retail_price',
  'markup',
  'profit',
  'supplier_name',
  'store_stock',
  'sales_30_days',
  'sales_60_days',
  'sales_180_days',
  'source',
  'stock',
  'min_quantity',
];

/** What the phone shows first, with widths and font sizes of its own. */
const phoneSizes: readonly (readonly [key: PurchaseColumnKey, width: number, fontSize: number])[] = [
  ['database_name', 160, 15],
  ['reference_cost', 92, 16],
  ['unit_price', 92, 16],
  ['cost_change_percent', 80, 14],
  ['retail_price', 92, 16],
  ['markup', 68, 14],
  ['profit', 84, 14],
  ['specification', 64, 14],
  ['unit', 52, 14],
  ['sales_60_days', 68, 14],
  ['source', 100, 14],
];

const inOrder = (keys: readonly PurchaseColumnKey[]): PurchaseTableColumn[] =>
  keys.flatMap((key) => PURCHASE_TABLE_COLUMNS.filter((each) => each.key === key));

function phoneColumns(): PurchaseTableColumn[] {
  const sizes = new Map(phoneSizes.map(([key, width, fontSize]) => [key, { width, fontSize }]));
  const order = new Set([...sizes.keys(), ...desktopOrder]);
  return inOrder([...order]).map((each) => ({ ...each, width: 80, fontSize: 14, ...sizes.get(each.key) }));
}

/** In the order in which they are shown. */
export const usualColumns: Readonly<Record<TableHost, readonly PurchaseTableColumn[]>> = {
  phone: phoneColumns(),
  desktop: inOrder(desktopOrder),
};

export function leastWidth(key: string, host: TableHost): number {
  if (key !== 'database_name') return 48;
  return host === 'phone' ? 120 : 300;
}
