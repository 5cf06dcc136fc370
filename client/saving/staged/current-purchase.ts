import { type Purchase, purchasePaths } from '../../../contract/purchase';
import type { DeferredEditIntent } from '../queue/job';
import type { ReadForPreparation } from '../queue/services';
import { refusal } from './refusal';

/** Costs in pesos mean nothing for a product that is bought in dollars by now, and the other way round. */

const touching = ['purchase', 'cost_price', 'carton_price'] as const;

/** Two purchases with the same key are the same. */
function keyOf(purchase: Purchase | null | undefined): string {
  if (purchase?.currency !== 'USD') return 'ARS';
  const { currency, cost_usd, carton_usd, rate, cost_source } = purchase;
  const amounts = [cost_usd, carton_usd, rate].map((amount) => String(amount ?? ''));
  return JSON.stringify([currency, ...amounts, cost_source || 'unit']);
}

export async function checkPurchase(
  barcode: string,
  { changes, purchase_baseline: baseline }: DeferredEditIntent,
  read: ReadForPreparation,
): Promise<void> {
  if (!touching.some((field) => Object.hasOwn(changes, field))) return;
  const path = `${purchasePaths.productPurchase}?${new URLSearchParams({ barcode })}`;
  const { purchase } = await read<{ purchase: Purchase | null }>(path);
  // Without a baseline the change was made for a product that is bought in pesos.
  const expected = [keyOf(baseline), keyOf(changes.purchase)];
  if (expected.includes(keyOf(purchase))) return;
  // Nobody need have changed anything since: the phone may not have known that it is bought in dollars.
  const wasUnread = baseline === undefined;
  throw refusal(`${wasUnread ? '保存时还没读到这件商品的美元进价' : '这件商品的美元进价已经变了'}，请核对成本价`);
}
