import type { SalesDetailLine, SalesDocument } from '../../../contract/sales';
import { cellComparison, ownField, type RowReader, weigh } from '../../ui/columns/row-order';
import type { SortedReport } from '../published';
import { salesDetailsFullProductName } from '../session/product-name';

export interface ReportOrder {
  readonly key: string;
  readonly direction: 'asc' | 'desc';
}

const numbers = new Set([
  'sale_amount',
  'discount_amount',
  'item_count',
  'original_price',
  'unit_price',
  'quantity',
  'line_amount',
]);

const typeOf = (key: string): string => (key === 'sold_at' ? 'date' : numbers.has(key) ? 'number' : 'text');

/** "Efectivo、Mercado Pago": receipts that were paid in the same ways stand together. */
function waysOfPaying(document: SalesDocument): string {
  const shares = window.VarnoSalesPayments?.breakdown(document) ?? [];
  return shares
    .filter(({ amount }) => amount !== 0)
    .map(({ label }) => label)
    .sort()
    .join('、');
}

/** The name that the line is shown with. */
function nameOf(line: SalesDetailLine): string {
  if (!window.VarnoSalesDetailCards) return salesDetailsFullProductName(line);
  return line.full_product_name || line.current_product?.name || line.product_name;
}

/** What a row is put in order by, where that isn't the field of the column's own name. */
const readers: Readonly<Record<SortedReport, RowReader>> = {
  documents(row, key) {
    if (key === 'payments') return waysOfPaying(row as SalesDocument);
    return (key === 'operator' && ownField(row, 'operator_name')) || ownField(row, key);
  },
  details: (row, key) => (key === 'name' ? nameOf(row as SalesDetailLine) : ownField(row, key)),
};

/** A new list: what has no value stands last in both directions, and equals stay as they came. */
export function inOrder<Item extends object>(kind: SortedReport, items: readonly Item[], order: ReportOrder): Item[] {
  const type = typeOf(order.key);
  const compare = cellComparison(type);
  return items
    .map((item) => weigh(item, { ...order, type }, readers[kind]))
    .sort((one, other) => {
      const isReversed = order.direction === 'desc' && one.value !== null && other.value !== null;
      return isReversed ? -compare(one, other) : compare(one, other);
    })
    .map(({ row }) => row);
}
