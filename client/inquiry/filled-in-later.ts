import type { InquiryRow } from '../../contract/inquiry';

/** What the lists may lack and the phone reads afterwards; all else of a product changes only with its record. */
export const filledInLater = [
  'cost_price',
  'total_fee_percent',
  'after_tax_price',
  'profit_percent',
  'similar_code',
  'supplier_name',
  'supplier_item_code',
] as const satisfies (keyof InquiryRow)[];
