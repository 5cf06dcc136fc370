/*
 * Builds the list of product editor cells that can be hidden. An entry ties a stored key to a
 * group, a label, the selectors that find the cell in the page and, for some cells, the shortcut
 * keys that go with it. The code in visibility.ts checks stored keys against this list, looks
 * elements up by its selectors and matches shortcut keys through it. Nothing here touches the
 * page: a selector that matches nothing hides nothing and raises no error.
 */
import { productFieldNames as names } from '../../core/values/product-field-names';
import type { EditorCellDefinition } from '../services';

/** The cells that a user may take off the editor, as its settings list them. Stored lists hold the keys. */

const basics = '基本资料';
const prices = '价格与优惠';
const details = '详细信息';
const stock = '销量与库存';

/**
 * The name goes into the selector unescaped, so it must not hold quotes. field('name') gives
 * [data-pos-field="name"].
 */
const field = (name: string): string => `[data-pos-field="${name}"]`;
const part = (name: string): string => `[data-pos-cell-part="${name}"]`;

/**
 * Passing undefined for selectors takes the default, so the name entry gets
 * [data-pos-field="name"] and can still list shortcut keys after it. Without shortcutKeys the
 * property is left out, while an empty list, as for carton_inventory, is kept; in both cases no
 * shortcut is tied to the cell.
 */
function cell(
  group: string,
  key: string,
  label: string,
  selectors: string[] = [field(key)],
  shortcutKeys?: string[],
): EditorCellDefinition {
  return { key, group, label, selectors, ...(shortcutKeys && { shortcutKeys }) };
}

/**
 * Renaming a key makes normalizeHiddenCells drop the old one from stored lists, so that cell shows
 * again. Two entries must not match the same element: apply goes through them in order, and a
 * later cell that is shown would uncover what an earlier one hid. The :not([data-pos-cell-part])
 * under sales keeps figures marked as parts out of that entry.
 */
export const cellDefinitions: readonly EditorCellDefinition[] = [
  cell(basics, 'barcode', names.barcode, ['#posEditorBarcode']),
  cell(basics, 'name', names.name, undefined, ['name']),
  cell(basics, 'updated_at', names.updated_at, [part('updated_at')]),
  cell(basics, 'spec_unit', '规格与单位', undefined, ['specification', 'unit_code']),
  cell(basics, 'category_code', names.category_code, undefined, ['category_code']),
  cell(basics, 'subcategory_code', names.subcategory_code),
  cell(prices, 'carton_price', names.carton_price, undefined, ['carton_price']),
  cell(prices, 'carton_quantity', names.carton_quantity, undefined, ['carton_quantity']),
  cell(prices, 'cost_price', names.cost_price, undefined, ['cost_price']),
  cell(prices, 'total_fee_percent', names.total_fee_percent),
  cell(prices, 'after_tax_price', names.after_tax_price),
  cell(prices, 'profit_percent', names.profit_percent, undefined, ['profit_percent']),
  cell(prices, 'suggested_retail_price', names.suggested_retail_price),
  cell(prices, 'retail_price', names.retail_price, undefined, ['retail_price']),
  cell(prices, 'price_tools', '零售价校验与参考价'),
  cell(prices, 'promotion_start_quantity', names.promotion_start_quantity, undefined, ['promotion_start_quantity']),
  cell(prices, 'promotion_price', names.promotion_price, undefined, ['promotion_price']),
  cell(details, 'additional_info', names.additional_info, undefined, ['additional_info']),
  cell(details, 'short_name', names.short_name, undefined, ['short_name']),
  cell(details, 'is_disabled', names.product_form),
  cell(details, 'internal_code', names.internal_code, [part('internal_code')]),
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
  cell(stock, 'inventory_delta', names.inventory_delta, [part('inventory_delta'), part('inventory_reason')]),
  cell(stock, 'safe_stock', names.safe_stock),
  cell(stock, 'price_history', '以往售价', ['#posPriceHistory']),
  cell(stock, 'product_image', '商品图片', [part('product_image')]),
];
