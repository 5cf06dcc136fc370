/*
 * Turns purchase results into table lines, with one line for each wanted quantity offer. `groups`
 * collects a product's offers, keeps those within the limit and makes the first the product's own
 * line, with the others attached as `_tierRows`. `flatten` then lays the groups out as one list.
 * The rows handed in are not changed; new objects carry the figures.
 */
import type { PurchaseResultRow } from '../../../contract/purchase';
import type { PurchaseOffer, PurchasePriceTiers, PurchaseProductGroup, PurchaseTableRow } from '../services';
import { metrics, qualifies } from './reference-cost';
import { usableNumber } from './usable-number';

/** Wholesalers ask less for each piece of a larger quantity: a product has a row for every such offer that is wanted. */

const price = (value: unknown): number | null => {
  const amount = usableNumber(value);
  // A price of 0 counts, a negative one does not.
  return amount !== null && amount >= 0 ? amount : null;
};

/** The offer of the row itself comes first, the larger quantities follow. */
export function offers(row: PurchaseResultRow): PurchaseOffer[] {
  // Keeps the row's values unconverted, even where they are no usable numbers, so that a row
  // without a price still has an offer.
  const base: PurchaseOffer = { unit_price: row.unit_price, minimum_quantity: row.min_quantity, label: '' };
  const further: { unit_price: number; minimum_quantity: number; label: string }[] = [];
  const known = new Map<string, PurchaseOffer>();
  const keyOf = (quantity: number | null, unitPrice: number | null): string => `${quantity}:${unitPrice}`;
  // Entered first, so a tier that repeats the row's own offer merges into it. Keys use converted
  // numbers: "24" and 24 are the same quantity.
  known.set(keyOf(usableNumber(row.min_quantity), usableNumber(row.unit_price)), base);

  for (const tier of Array.isArray(row.price_tiers) ? row.price_tiers : []) {
    const unitPrice = price(tier?.unit_price);
    const quantity = usableNumber(tier?.minimum_quantity);
    if (unitPrice === null || quantity === null || quantity <= 0) continue;
    const label = String(tier.label ?? '');
    const key = keyOf(quantity, unitPrice);
    const same = known.get(key);
    if (same) {
      // The map and the result share this object, so the label shows up in both. The first label
      // that isn't empty stays.
      same.label ||= label;
      continue;
    }
    const offer = { unit_price: unitPrice, minimum_quantity: quantity, label };
    known.set(key, offer);
    further.push(offer);
  }

  further.sort((a, b) => a.minimum_quantity - b.minimum_quantity || a.unit_price - b.unit_price);
  // The row's own offer gives way only if it has no price and a tier can replace it; otherwise the
  // result would be empty.
  return further.length > 0 && price(row.unit_price) === null ? further : [base, ...further];
}

/** The row's figures for one of its offers. */
function rowOf(row: PurchaseResultRow, { unit_price, minimum_quantity, label }: PurchaseOffer): PurchaseTableRow {
  const retail = usableNumber(row.retail_price) ?? 0;
  const unit = usableNumber(unit_price) ?? 0;
  // Null unless both prices are above 0, which also keeps the markup from dividing by 0. Sold at
  // 13 and bought at 9, the profit is 4 and the markup 4/9.
  const profit = retail > 0 && unit > 0 ? retail - unit : null;
  return {
    ...row,
    ...metrics(row.retail_price, row.product_profit_percent, unit_price),
    unit_price,
    min_quantity: minimum_quantity,
    profit,
    markup: profit === null ? null : profit / unit,
    _tierCondition: { quantity: minimum_quantity, label },
  };
}

export const groups: PurchasePriceTiers['groups'] = (rows, limit = null) =>
  rows.flatMap((row): PurchaseProductGroup[] => {
    const all = offers(row);
    const wanted =
      limit === null
        ? all
        : all.filter(({ unit_price }) => qualifies(row.retail_price, row.product_profit_percent, unit_price, limit));
    // If the limit leaves no offer, `first` is undefined and the product yields no group.
    const [first, ...others] = wanted.map((offer) => rowOf(row, offer));
    // Counts the offers before the limit, so a product with one line left still tells that it has
    // tiers.
    return first ? [{ ...first, _tierRows: others, _hasPriceTiers: all.length > 1 }] : [];
  });

export const flatten: PurchasePriceTiers['flatten'] = (productGroups) =>
  productGroups.flatMap((group, index) => {
    // Counted by product, not by line, so the larger quantities share their product's mark. Their
    // ids, such as "41:tier:1", keep them apart from it.
    const _groupEven = index % 2 === 1;
    return [
      { ...group, _groupEven },
      ...group._tierRows.map((row, place) => ({
        ...row,
        id: `${group.id}:tier:${place + 1}`,
        _tierChild: true,
        _groupEven,
      })),
    ];
  });
