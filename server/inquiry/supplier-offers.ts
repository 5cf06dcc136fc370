/*
 * Makes up supplier prices for products by arithmetic on their number and cost, so the same
 * product, place and time give the same offers. `supplierOffers` picks the wholesalers for each
 * product, and `offer` works out one result row.
 */
import type { InquiryRow } from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import { profitClass } from '../purchase/runs/result-row';

/** The wholesalers whose prices the demonstration knows, with how dear each one is. */
const wholesalers = [
  { supplier: 'vital', name: 'Vital', level: 0.94 },
  { supplier: 'maxiconsumo', name: 'Maxiconsumo', level: 0.99 },
  { supplier: 'nini', name: 'Nini', level: 1.05 },
] as const;

/** Invented offers for the products found, cheapest first. */
export function supplierOffers(products: readonly InquiryRow[], now: number): PurchaseResultRow[] {
  // Of three numbers in a row exactly one divides by 3, so each product gets two offers: number 4
  // loses the third wholesaler. The ids leave room for three, 0 and 1, then 3 and 4, and stay
  // unique.
  return products.flatMap((product, place) =>
    wholesalers
      .filter((_, index) => ((product.gid ?? 0) + index) % 3 !== 0)
      .map((wholesaler, index) => offer(product, wholesaler, place * wholesalers.length + index, now)),
  );
}

function offer(
  product: InquiryRow,
  { supplier, name, level }: (typeof wholesalers)[number],
  id: number,
  now: number,
): PurchaseResultRow {
  const { barcode, gid = 0, retail_price = 0, profit_percent } = product;
  const cost = product.cost_price ?? 0;
  // A cost of 1000 and number 4 give 0.94 + 0.04 at the first wholesaler, so 980; fees of 21% make
  // it 1185.80.
  const unitPrice = Math.round(cost * (level + (gid % 9) / 100) * 100) / 100;
  const landed = unitPrice * (1 + (product.total_fee_percent ?? 0) / 100);
  // Without a cost `landed` is 0 and can't be divided by.
  const markup = landed > 0 ? retail_price / landed - 1 : 0;
  const inStock = gid % 13 !== 0;
  // The time of capture lies 1 to 20 hours before `now`.
  return {
    id,
    result_status: inStock ? profitClass(markup) : '缺货',
    match_barcode: barcode,
    display_code: `${supplier.slice(0, 2).toUpperCase()}${String(gid * 3).padStart(6, '0')}`,
    ean: barcode,
    supplier_key: supplier,
    database_name: product.name ?? '',
    specification: product.specification ?? '',
    unit: product.unit ?? '',
    supplier_name: (product.name ?? '').replace(/^\S+ /, ''),
    retail_price,
    unit_price: unitPrice,
    min_quantity: 6,
    price_tiers: [{ unit_price: unitPrice, minimum_quantity: 6, label: '6 u' }],
    product_profit_percent: profit_percent ?? 0,
    cost_change_percent: cost > 0 ? Math.round((unitPrice / cost - 1) * 1000) / 10 : 0,
    reference_cost: cost,
    profit: Math.round((retail_price - landed) * 100) / 100,
    markup: Math.round(markup * 10_000) / 10_000,
    in_stock: inStock,
    stock_unknown: false,
    product_url: '',
    source_page: '',
    identifiers: [barcode],
    database_barcode: barcode,
    supplier,
    branches: [{ name, account: 'Avellaneda' }],
    captured_at: new Date(now - ((gid % 20) + 1) * 3_600_000).toISOString(),
  };
}
