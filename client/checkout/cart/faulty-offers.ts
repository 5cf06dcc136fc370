import type { PromotionRule } from '../../../contract/promotions';
import { setMessage } from '../session/message';

/** Offers that can't be reckoned are left out, so that the customer can pay. The cashier hears of each of them once. */

const told = new Set<string>();
const untold = new Map<string, string>();

export function noteFaultyOffer({ id, name }: PromotionRule): void {
  if (!told.has(String(id))) untold.set(String(id), name);
}

export function tellFaultyOffers(): void {
  if (untold.size === 0) return;
  const names = [...untold.values()].map((name) => `“${name}”`).join('、');
  for (const id of untold.keys()) told.add(id);
  untold.clear();
  setMessage(`促销${names}的设置不完整，没有计入这张订单。请告诉店主检查。`, 'error');
}
