/*
 * Names the groups into which the product editor is divided and finds their elements in a form.
 * Layouts write their order, hidden groups and widths in these keys, so normalize drops a renamed
 * key from layouts already stored. The selectors are the only tie to the page.
 */
import type { EditorLayoutGroup } from '../services';

/** The parts of the product editor that a phone's user arranges, in the order in which they stand without his doing. */

function group(
  key: string,
  label: string,
  selectors: string[],
  options: Pick<EditorLayoutGroup, 'locked'> & { canBeThird?: boolean } = {},
): EditorLayoutGroup {
  // Widths count in sixths of a row: 6 is the whole, 3 a half and 2 a third. The first is also
  // what an unlisted width falls back to.
  const { locked, canBeThird } = options;
  return { key, label, selectors, ...(locked && { locked }), widths: canBeThird ? [6, 3, 2] : [6, 3] };
}

const field = (name: string): string => `[data-pos-field="${name}"]`;
const part = (name: string): string => `[data-pos-cell-part="${name}"]`;

/**
 * A locked group can't be hidden, but it can still be moved and made narrower.
 */
export const groups: readonly EditorLayoutGroup[] = [
  group('sales', '销量与库存', ['#posSalesPanel', '.pos-recent-sales']),
  group('name', '商品名称', ['#posEditorBarcodeField', field('name')], { locked: true }),
  group('chinese_name', '中文商品名', [field('chinese_name')]),
  group('spec_unit', '规格与单位', [field('spec_unit')], { locked: true }),
  group('carton', '整箱价格与箱规', ['#posEditorCartonRow']),
  group(
    'prices',
    '成本、利润与零售价',
    ['#posEditorTaxRow', '#posUsdCalculationRow', '#posEditorSaleRow', '#posUsdPurchasePanel'],
    { locked: true },
  ),
  group('price_tools', '价格校验与参考', ['#posEditorPriceTools']),
  group('promotion', '促销起量与优惠单价', ['#posEditorPromotionRow', '#posEditorPromotionSummary']),
  group('inventory', '库存增减与安全库存', ['.pos-editor-inventory-panel']),
  group('category', '商品分类', ['#posEditorAdvancedTitle', '#posEditorCategoryRow']),
  group('supplier', '供应商', [part('supplier')]),
  group('code_status', '内部码与商品状态', ['#posEditorCodeStatusRow']),
  group('price_link', '价格联动', [field('similar_code')]),
  group('additional_info', '附加信息', [field('additional_info')], { canBeThird: true }),
  group('short_name', '商品简称', [field('short_name')], { canBeThird: true }),
  group('inventory_history', '库存变动记录', ['#openPosInventoryHistory']),
  group('price_history', '以往售价与改价时间', ['#posPriceHistory']),
  group('image', '商品图片', [part('product_image')]),
  group('packaging', '包装与托盘', [part('packaging')]),
  group('net_comparison', '净含量与比价', ['#posNetComparison']),
];

/** Each once, by the order of the selectors. */
export function elementsOf({ selectors }: EditorLayoutGroup, form: ParentNode): HTMLElement[] {
  // markGroups numbers the elements as they come from here, so the order of a group's selectors
  // decides how its rows stand. A selector that finds nothing takes no number.
  return [...new Set(selectors.flatMap((selector) => [...form.querySelectorAll<HTMLElement>(selector)]))];
}
