import type { Day, Id, Instant } from './values';

/** Shops warn each other of faulty goods, by the number on the package and without names. */

export interface ProductRiskConfig {
  /** The server's clock: a date typed in the form is held against it. */
  filing_now: Instant;
  warning: string;
  country_options: { value: string; label: string }[];
  issue_options: string[];
}

export interface ProductRiskFiling {
  /** EAN-8. */
  barcode: string;
  product_name: string;
  color: 'pink' | 'blue';
  country: string | null;
  issue_tags: string[];
  transaction_start_date: Day | null;
  transaction_end_date: Day | null;
  note: string | null;
}

export interface ProductRiskReport extends ProductRiskFiling {
  id: Id;
  status: 'published' | 'pending_review' | 'author_deleted' | 'moderator_deleted';
  created_at: Instant;
}

export const noProductRisk = '没有该商品的记录';

export const productRiskPaths = {
  config: '/api/product-risk/config',
  /** Followed by the number. */
  products: '/api/product-risk/products/',
  /** GET: one's own; POST; DELETE followed by "/" and an id. */
  reports: '/api/product-risk/reports',
} as const;
