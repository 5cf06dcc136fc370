/*
 * Words the notices and questions about staged edits, from the fields, stock and print target
 * handed in.
 */
import { quantity } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { keptOnPhone } from '../../ui/save-results/kept-on-phone';
import type { DialogOptions } from '../../ui/services';
import { offlineProductFieldLabel } from '../field-labels';
import type { DeferredEditIntent, ProductSaveJob, StagedProductEdit } from '../queue/job';

const prices = ['retail_price', 'cost_price', 'carton_price', 'promotion_price'];

/** "零售价（现在 $ 1.250）、规格": the user sees what he has to decide about. */
export function changedFieldsText(fields: readonly string[], now: object = {}): string {
  return fields
    .map((field) => {
      // Only prices show their present value. Without `now`, or with a price of null, the label
      // stands alone.
      const price: unknown = prices.includes(field) ? Reflect.get(now, field) : null;
      return (
        offlineProductFieldLabel(field) +
        (price === null || price === undefined ? '' : `（现在 $ ${storedDecimal(price)}）`)
      );
    })
    .join('、');
}

/**
 * Number(null) is 0, so a caller has to catch an unknown stock first, as `stockQuestion` does.
 */
export const stockText = (stock: unknown): string => quantity(Number(stock), { atMost: 4 });

export function stockQuestion({
  delta,
  expected_stock: stock,
  confirm_negative: isNegative,
}: NonNullable<DeferredEditIntent['inventory']>): DialogOptions {
  const before = stock === null ? '未取得' : stockText(stock);
  const warning = isNegative ? '，调整后库存会小于 0' : '';
  return {
    icon: '库',
    title: '调整库存',
    message: `库存增减 ${stockText(delta)}，原库存 ${before}，同步后才生效${warning}。`,
    confirmText: '保存',
  };
}

export function keptText({ editorAction }: Pick<StagedProductEdit, 'editorAction'>): string {
  // An edit without an action is told like one that prints nothing; a target that is neither
  // 'none' nor 'bluetooth' is worded as the computer.
  const target = editorAction?.target ?? 'none';
  if (target === 'none') return keptOnPhone.saved;
  return `${keptOnPhone.saved}同步后由${target === 'bluetooth' ? '蓝牙' : '电脑'}打印价签。`;
}

export const refusedText = ({ name, error }: Pick<ProductSaveJob, 'name' | 'error'>): string =>
  `${name} 没有保存：${error}。请点“待处理”查看`;
