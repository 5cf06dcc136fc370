import type { ProductOfCopy } from './editor';
import type { InquiryRow } from './inquiry';
import type { PromotionRule } from './promotions';
import type { Id, Instant, KnownRefusal, Percent } from './values';

export interface ProductFeedProbe {
  ready: boolean;
  changed: boolean;
}

export interface ProductFeedEvent {
  operation: 'upsert' | 'delete';
  barcode: string;
  /** Goes to the phone's store as it is. */
  product?: ProductOfCopy;
  /** The product's own offers, as tills get them; absent where it has none. */
  promotion_rules?: PromotionRule[];
}

export interface ProductFeedPage {
  events: ProductFeedEvent[];
  /** What comes without offers has none. Shops whose program is older send no offers at all. */
  offers_included?: boolean;
  next_cursor: number;
  has_more: boolean;
  remaining: number;
  item_count: number;
}

/** The phone then starts from 0. */
export const staleCursor: KnownRefusal = { code: 'CURSOR_EXPIRED', texts: ['游标已失效'] };

export interface CompatibleBackupStatus {
  enabled: boolean;
  resource_id: Id;
  state: 'pending' | 'running' | 'failed' | 'completed';
  complete: boolean;
  mode?: 'products_only';
  progress: Percent;
  processed: number;
  total?: number;
  phase_total?: number;
  phase: 'products' | 'metadata' | 'transactions';
  counts: { products: number };
  source_warning?: string;
  products_ready: boolean;
  products_completed: boolean;
  completed_at?: Instant;
}

/** The desktop's own copy of a store's products. */
export interface DatabaseBackupSnapshot {
  accountId: Id;
  resourceId: Id;
  complete: boolean;
  lastSuccess: Instant;
  itemCount: number;
  snapshotId: Id;
}

export interface DatabaseBackupPage {
  snapshotId: Id;
  item_count: number;
  items: InquiryRow[];
  has_more: boolean;
  next_offset: number;
}

export const backupPaths = {
  feed: '/api/android/product-backup/feed',
  compatibleStatus: '/api/compatible-backup/status',
  compatibleRetry: '/api/compatible-backup/retry',
  /** Followed by the resource id. */
  snapshots: '/api/local-product-backup/snapshots/',
  products: '/api/local-product-backup/products',
} as const;
