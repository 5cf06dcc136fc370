/*
 * Lists the columns that the product table can have, with their heads, widths, kinds and usual
 * looks. The catalogue holds what differs from column to column; the last step puts the status
 * column in front and adds size, colour and weight by key. The result is what the settings fall
 * back on and what the phone's list compares the user's changes with.
 */
import type { LabelProductRow } from '../../../contract/label-print';

/** The columns of the table in which products are chosen, and how each looks until the user changes it. */

export type LabelColumnKey = keyof LabelProductRow;
type ColumnType = 'text' | 'number' | 'spec' | 'date' | 'barcode' | 'status';

/**
 * The same shape serves the usual columns here and those that the user has changed.
 */
export interface LabelColumn {
  readonly key: LabelColumnKey;
  /** Its full name. */
  readonly original: string;
  /** What its head says, as the user has worded it. */
  readonly label: string;
  readonly width: number;
  readonly visible: boolean;
  /**
   * Decides how the rows are compared when the list is sorted by this column.
   */
  readonly type: ColumnType;
  /** Of the text in its cells, in pixels. */
  readonly size: number;
  /**
   * As it is written in a style, such as #000000.
   */
  readonly color: string;
  readonly bold: boolean;
}

const shown = true;
const hidden = false;

type CatalogueColumn = Pick<LabelColumn, 'key' | 'original' | 'label' | 'width' | 'visible' | 'type'>;

/**
 * A single text serves as both head and full name, as with 规格; a second one is the full name, so
 * 名称 on the head stands for 商品名称.
 */
const column = (
  key: LabelColumnKey,
  [label, original = label]: readonly [label: string, original?: string],
  width: number,
  type: ColumnType,
  visible: boolean,
): CatalogueColumn => ({ key, original, label, width, visible, type });

/**
 * The order here is the order of the columns when the settings are restored.
 */
const labelTableColumnCatalogue: readonly CatalogueColumn[] = [
  column('name', ['名称', '商品名称'], 500, 'text', shown),
  column('specification', ['规格'], 70, 'spec', shown),
  column('unit', ['单位'], 55, 'text', shown),
  column('cost_price', ['成本价'], 100, 'number', hidden),
  column('total_fee_percent', ['费用'], 90, 'number', shown),
  column('profit_percent', ['利润'], 90, 'number', hidden),
  column('after_tax_price', ['税后价'], 100, 'number', hidden),
  column('retail_price', ['零售价'], 130, 'number', shown),
  column('original_price', ['原售价'], 100, 'number', hidden),
  column('barcode', ['条码', '商品条码'], 150, 'barcode', shown),
  column('category', ['分类'], 150, 'text', shown),
  column('subcategory', ['二级分类'], 120, 'text', hidden),
  column('source_updated_at', ['更新时间'], 150, 'date', shown),
  column('stock', ['库存', '最新库存'], 90, 'number', shown),
  column('supplier_name', ['供应商'], 170, 'text', hidden),
  column('supplier_item_code', ['供方货号'], 140, 'text', hidden),
  column('additional_info', ['附加信息', '商品附加信息'], 130, 'text', hidden),
  column('promotion_start_quantity', ['优惠起量', '优惠起始量'], 110, 'number', hidden),
  column('promotion_price', ['优惠单价'], 100, 'number', hidden),
  column('similar_code', ['价格联动'], 140, 'text', hidden),
  column('promotion_info', ['促销信息'], 180, 'text', hidden),
  column('short_name', ['简称'], 150, 'text', hidden),
  column('tax_rate', ['税率'], 80, 'number', hidden),
  column('model', ['型号'], 80, 'text', hidden),
  column('origin', ['产地'], 80, 'text', hidden),
  column('expiration_date', ['过期日期'], 120, 'date', hidden),
];

export const waitingWord = '待打印';
/** A column in this colour keeps the colours of the page. */
export const usualColor = '#000000';

/**
 * These are set at 18 pixels, the others at 15.
 */
const large = new Set<LabelColumnKey>(['name', 'specification', 'unit', 'retail_price']);
const bold = new Set<LabelColumnKey>(['name', 'retail_price']);

/**
 * For example, retail_price becomes large and bold, specification large but not bold, and stock
 * neither.
 */
export const labelPrintColumns: readonly LabelColumn[] = [
  column('label_pending', [waitingWord], 100, 'status', shown),
  ...labelTableColumnCatalogue,
].map((each) => ({ ...each, size: large.has(each.key) ? 18 : 15, color: usualColor, bold: bold.has(each.key) }));
