import type { EditorCellDefinition } from '../services';

/** The cells that a user may take off the editor, as its settings list them. Stored lists hold the keys. */

const basics = '基本资料';
const prices = '价格与优惠';
const details = '详细信息';
const stock = '销量与库存';

const field = (name: string): string => `[data-pos-field="${name}"]`;
const part = (name: string): string => `[data-pos-cell-part="${name}"]`;

function cell(
  group: string,
  key: string,
  label: string,
  selectors: string[] = [field(key)],
  shortcutKeys?: string[],
): EditorCellDefinition {
  return { key, group, label, selectors, ...(shortcutKeys && { shortcutKeys }) };
}

export const cellDefinitions: readonly EditorCellDefinition[] = [
  cell(basics, 'barcode', '条码', ['#posEditorBarcode']),
  cell(basics, 'name', '商品名称', undefined, ['name']),
  cell(basics, 'updated_at', '更新时间', [part('updated_at')]),
  cell(basics, 'spec_unit', '规格与单位', undefined, ['specification', 'unit_code']),
  cell(basics, 'category_code', '一级分类', undefined, ['category_code']),
  cell(basics, 'subcategory_code', '二级分类'),
  cell(prices, 'carton_price', '整箱价', undefined, ['carton_price']),
  cell(prices, 'carton_quantity', '箱规', undefined, ['carton_quantity']),
  cell(prices, 'cost_price', '成本价', undefined, ['cost_price']),
  cell(prices, 'total_fee_percent', '总费用'),
  cell(prices, 'after_tax_price', '税后价'),
  cell(prices, 'profit_percent', '利润', undefined, ['profit_percent']),
  cell(prices, 'suggested_retail_price', '建议售价'),
  cell(prices, 'retail_price', '零售价', undefined, ['retail_price']),
  cell(prices, 'price_tools', '零售价校验与参考价'),
  cell(prices, 'promotion_start_quantity', '促销起量', undefined, ['promotion_start_quantity']),
  cell(prices, 'promotion_price', '优惠单价', undefined, ['promotion_price']),
  cell(details, 'additional_info', '附加信息', undefined, ['additional_info']),
  cell(details, 'short_name', '商品简称', undefined, ['short_name']),
  cell(details, 'is_disabled', '商品状态'),
  cell(details, 'internal_code', '内部码', [part('internal_code')]),
  cell(details, 'supplier', '供应商', [part('supplier')]),
  cell(details, 'packaging', '包装与托盘', [part('packaging')]),
  cell(stock, 'sales', '销量', [
    '#posSalesPanel .pos-sales-figure:not([data-pos-cell-part])',
    '#posRecentSalesPanel',
    '#posSalesCustom',
    '#togglePosRecentSales',
    '#posSalesPanel .pos-recent-sales-help',
    '.pos-recent-sales',
  ]),
  cell(stock, 'current_stock', '当前库存', [part('current_stock'), '.pos-current-stock']),
  cell(stock, 'carton_inventory', '整箱库存换算', [part('carton_inventory')], []),
  cell(stock, 'inventory_delta', '库存增减', [part('inventory_delta'), part('inventory_reason')]),
  cell(stock, 'safe_stock', '安全库存'),
  cell(stock, 'price_history', '以往售价', ['#posPriceHistory']),
  cell(stock, 'product_image', '商品图片', [part('product_image')]),
];
