import type { InquiryRow } from '../../../contract/inquiry';
import { quantity } from '../../ui/numbers/amounts';
import type { SoldRow } from '../services';

/** How the table shows what was sold: best sellers first, each with its place. */

type MaybeSold = InquiryRow & Partial<SoldRow>;

let ranks = new WeakMap<InquiryRow, number>();

/** 1 for the best seller; absent as long as no sales are known. */
export const inquirySalesRank = (row: InquiryRow): number | undefined => ranks.get(row);

const soldQuantity = ({ sales_30_days: sold }: MaybeSold): number | null =>
  typeof sold === 'number' && Number.isFinite(sold) ? sold : null;

/** A new list; products without a figure follow in their own order. */
export function salesInquiryRows<Row extends MaybeSold>(rows: readonly Row[]): Row[] {
  const known = rows.filter((row) => soldQuantity(row) !== null);
  const ordered = [
    ...known.sort((one, other) => Number(soldQuantity(other)) - Number(soldQuantity(one))),
    ...rows.filter((row) => soldQuantity(row) === null),
  ];
  ranks = new WeakMap(known.length > 0 ? ordered.map((row, index) => [row, index + 1]) : []);
  return ordered;
}

const withoutFigure = { pending: '待读取', failed: '读取失败', complete: '未读取', skipped: '未读取' } as const;

export function inquirySalesValue(row: MaybeSold): string {
  const sold = soldQuantity(row);
  return sold === null ? withoutFigure[row.sales_30_days_state ?? 'skipped'] : `售出 ${quantity(sold, { atMost: 6 })}`;
}
