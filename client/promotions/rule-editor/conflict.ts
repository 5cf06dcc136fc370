import { type PromotionConflict, promotionTypes } from '../../../contract/promotions';
import { isRecord } from '../../core/json-record';
import { PROMOTION_TYPE_NAMES } from '../kinds';

/** What a refused save names as its reason, if that is another activity. */
export function conflictOf(error: unknown): PromotionConflict | null {
  const conflict = isRecord(error) && isRecord(error.conflict) ? error.conflict : {};
  const type = promotionTypes.find((known) => known === conflict.type);
  const { name = '', code = '', product = '' } = conflict;
  return type ? { type, name: String(name), code: String(code), product: String(product) } : null;
}

/** A product takes part in one activity at a time: says in which it is. */
export function showPromotionConflict({ type, name, code, product }: PromotionConflict): void {
  void window.LumatraDialog?.alert({
    title: '商品已参加其他活动',
    message: `${product || code}\n已在${PROMOTION_TYPE_NAMES[type]}「${name}」中。`,
  });
}
