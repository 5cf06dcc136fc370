import type { InquiryRow } from '../../../contract/inquiry';

/**
 * The list with these products in their places, and at its end those that it lacks. `combine` answers the product as it
 * is to stand in the list; the list stays the same where it answers what stands there already.
 */
export function withRows(
  list: InquiryRow[],
  products: ReadonlyMap<string, InquiryRow>,
  combine: (listed: InquiryRow, product: InquiryRow) => InquiryRow,
): InquiryRow[] {
  const places = new Map<string, number>();
  for (let place = 0; place < list.length; place += 1) {
    const barcode = String(list[place]?.barcode);
    if (products.has(barcode)) places.set(barcode, place);
  }
  const changed = new Map<number, InquiryRow>();
  const added: InquiryRow[] = [];
  for (const [barcode, product] of [...products]) {
    const place = places.get(barcode);
    const listed = place === undefined ? undefined : list[place];
    if (place === undefined || listed === undefined) added.push(product);
    else {
      const row = combine(listed, product);
      if (row !== listed) changed.set(place, row);
    }
  }
  if (changed.size + added.length === 0) return list;
  const copy = [...list, ...added];
  for (const [place, row] of changed) copy[place] = row;
  return copy;
}
