import { quantity } from '../../ui/numbers/amounts';

/** How stock is shown, and what a change of it may be. */

const largestChange = 999_999_999;
const decimalText = /^-?\d+(?:\.\d+)?$/;

/** "—" for anything but a number or a plain decimal text. */
export function formatStock(value: unknown): string {
  const isNumber = typeof value === 'number' || (typeof value === 'string' && decimalText.test(value.trim()));
  const number = isNumber ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? quantity(number, { atMost: 4 }) : '—';
}

/** The number of a change's text, 0 for none; null when the stock can't change by that. */
export function readStockChange(text: string): number | null {
  const change = text === '' ? 0 : Number(text);
  const tenThousandths = change * 10_000;
  const hasFewDecimals = Math.abs(tenThousandths - Math.round(tenThousandths)) <= 0.001;
  return Number.isFinite(change) && Math.abs(change) <= largestChange && hasFewDecimals ? change : null;
}

/** The same for whoever needs a number; throws with what is wrong. */
export function stockChangeOf(text: string): number {
  const change = readStockChange(text);
  if (change === null) throw new Error('库存增减请填写数字，最多 4 位小数，例如 12 或 -3');
  return change;
}

const increaseReasons = [
  '进货',
  '顾客退货',
  '别的店调过来',
  '盘点多出来',
  '拆大包装',
  '以前少录了',
  '供应商赔货',
  '供应商送的赠品',
  '打包组装成品',
  '录错入库单',
] as const;

const decreaseReasons = [
  '调到别的店',
  '退给供应商',
  '过期',
  '破损',
  '丢失或被偷',
  '盘点少了',
  '店里自己用',
  '试吃或样品',
  '活动免费送人',
  '打包组装用掉',
  '拆包损耗',
  '以前多录了',
  '录错出库单',
] as const;

export function reasonsFor(change: number): readonly string[] {
  if (change > 0) return increaseReasons;
  return change < 0 ? decreaseReasons : [];
}
