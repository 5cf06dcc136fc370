import type { Id, Instant } from './values';

/**
 * How much room the product takes on the device that answers: the store's computer, or a phone through its app. Every
 * size is the length of the files, each counted once however many names it has.
 */
export interface StorageReport {
  device: string;
  total_bytes: number;
  /** A deletion names the scan that its items are from. */
  scan_id: Id;
  /** False when something could not be read. */
  complete: boolean;
  categories: StorageCategory[];
  last_cleanup: { deleted_bytes: number };
}

export interface StorageCategory {
  title: string;
  file_count: number;
  bytes: number;
  items: StorageItem[];
}

/** One thing to keep or delete as a whole; or, with parts, a group that can only be looked at. */
export interface StorageItem {
  id: Id;
  name: string;
  bytes: number;
  deletable: boolean;
  /** Why it is kept, or what a deletion means. */
  reason: string;
  modified_at?: Instant;
  kind_label?: string;
  location_label?: string;
  file_count?: number;
  breakdown_basis?: string;
  parts?: StoragePart[];
}

export interface StoragePart {
  kind: string;
  name: string;
  file_count: number;
  bytes: number;
  reason: string;
  largest_files: { path: string; bytes: number }[];
}

export interface StorageDeletion {
  scan_id: Id;
  ids: Id[];
  confirmed: true;
}

export interface StorageDeletionReply {
  deleted_count: number;
  deleted_bytes: number;
  errors: string[];
}

export const localStoragePaths = {
  report: '/api/local-storage',
  deletion: '/api/local-storage/delete',
} as const;
