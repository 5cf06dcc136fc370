import type { InquiryRow } from './inquiry';
import type { Hash, Id } from './values';

/** LOCKED marks links that the client may not change. */
export type SupplierSource = 'LUMATRA' | 'MS_GYSLIST' | 'ES_GYSLIST' | 'LOCKED';

export interface SupplierRecord {
  resource: Id;
  source: SupplierSource;
  /** Digits. */
  id: string;
  revision: string;
  code: string;
  name: string;
  address: string;
  contact: string;
  phone: string;
  mobile: string;
  email: string;
  website: string;
  note: string;
  stopped: boolean;
}

/** A supplier of one product, with the product's number and name there. */
export interface SupplierLink extends SupplierRecord {
  item_code: string;
  item_name: string;
  unresolved: boolean;
}

export interface SupplierSelection {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code?: string;
  item_code_expected?: string;
}

export interface CatalogChoice {
  provider_id: Id;
  catalog_sha256: string;
  ean: string;
  candidate_id: string;
}

export interface SupplierUpsert {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code: string;
  item_code_expected: string;
  item_name: string;
  item_name_expected: string;
  linked_expected: boolean;
  catalog_choice_expected?: CatalogChoice;
}

export interface SupplierRemoval {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code_expected: string;
  item_name_expected: string;
}

/** Refused as a whole when a link isn't as expected. */
export interface SupplierChanges {
  upsert: SupplierUpsert[];
  remove: SupplierRemoval[];
}

/** Sent to `suppliers`; without `id` and `revision` it is a new supplier. Answered with the `SupplierRecord`. */
export interface SupplierWrite extends SupplierRecord {
  /** One for each form that is sent off: sent again after a lost answer, it is written once. */
  request_id: Id;
}

/** Sent to `supplierDeletePreview`. */
export type SupplierIdentity = Pick<SupplierRecord, 'resource' | 'source' | 'id' | 'revision' | 'code'>;

export interface SupplierDeletePreview {
  /** Stands for the supplier and its products as they are now. */
  delete_version: Hash;
  affected_products: number;
}

/** Sent to `supplierDelete`. */
export interface SupplierDeletion extends SupplierIdentity {
  delete_version: Hash;
  confirmed_first: true;
  confirmed_final: true;
}

export interface SupplierListReply {
  protocol: 1;
  resource: Id;
  items: SupplierRecord[];
  total: number;
  assigned: SupplierLink[];
  next_code: string;
  database_kind: 'own' | 'legacy';
  catalog_version: number;
  supplier_changes_version: 1;
  supplier_item_names_version: 1;
}

/** A package that a supplier's own table offers under the product's barcode. */
export interface CatalogCandidate {
  id: string;
  item_code: string;
  item_name: string;
  brand: string;
  packaging: { name: string };
  container: { name: string; returnable?: boolean };
}

/** Several packages under one barcode: only the user can tell which one he buys. */
export interface CandidateGroup {
  supplier: SupplierRecord;
  provider_id: Id;
  catalog_sha256: Hash;
  /** False for one that can only be looked at. */
  selectable: boolean;
  default_candidate_id: null;
  candidates: CatalogCandidate[];
}

/** What the suppliers' tables say of one product; asked for at `supplierCatalogs` with the action `match`. */
export interface CatalogMatches {
  /** Where the tables tell packages apart. */
  protocol?: 2;
  resource: Id;
  matches: SupplierLink[];
  ambiguous: unknown[];
  unavailable: unknown[];
  candidate_groups?: CandidateGroup[];
  review_required_groups?: CandidateGroup[];
}

/** A supplier's own table of item codes, and what this shop has made of it. */
export interface CatalogProvider {
  id: Id;
  name: string;
  published_version: string;
  /** Empty while the shop hasn't downloaded it. */
  downloaded_version: string;
  downloaded: boolean;
  /** It can be downloaded. */
  available: boolean;
  catalog_updated_at: string;
  catalog_schema_version: number;
  /** Barcodes with one package, with several, and with some that nobody has checked yet. */
  matchable_count: number;
  packaging_count: number;
  pending_review_count: number;
  /** Of tables that don't tell packages apart. */
  unmatched_count?: number;
  supplier: SupplierRecord | null;
  job: CatalogJob | null;
}

/** Answers the action `sources`. */
export interface CatalogSources {
  resource: Id;
  /** From 1 on products keep their save time when codes are filled in. */
  preserve_product_time: number;
  providers: CatalogProvider[];
}

/** Answers the action `refresh`. */
export interface CatalogRefresh {
  resource: Id;
  /** There is a newer one of a table that the shop has. */
  has_updates: boolean;
}

/** Goes on only when it is asked to, a few products at a time. */
export interface CatalogJob {
  id: Id;
  /** Paused ones wait for what `message` says. */
  state: 'running' | 'paused' | 'completed';
  processed: number;
  total: number;
  changed: number;
  unchanged: number;
  /** Products that have another code already, which stays. */
  skipped: number;
  /** Products with several packages: the user picks one in the editor. */
  packaging_count: number;
  pending_review_count: number;
  catalog_schema_version: number;
  message: string;
  /** What was left as it was, and why; empty while it is running. */
  details: { ean: string; message: string }[];
  supplier: SupplierRecord;
}

export type CatalogJobReply = CatalogJob & { resource: Id };

type CatalogTarget = Pick<SupplierRecord, 'resource' | 'source' | 'id' | 'code'>;

/** Sent to `supplierCatalogs`. */
export type CatalogWrite = { resource: Id; catalog_schema_version?: 2 } & (
  | { catalog_action: 'refresh' }
  | { catalog_action: 'download' | 'start'; provider_id: Id }
  | { catalog_action: 'bind'; provider_id: Id; target: CatalogTarget | null }
  | { catalog_action: 'continue'; job_id: Id; limit: number }
);

/** The tables that can be downloaded, as the program publishes them. */
export interface PublishedCatalogs {
  schema_version: 1;
  status: 'published';
  providers: { id: Id; name: string; version: string; sha256: Hash; row_count: number; url: string }[];
}

export interface SupplierChoicesReply {
  protocol: 1;
  resource: Id;
  items: SupplierRecord[];
  has_more: boolean;
  next_cursor: string;
  physical_binding_generation: string;
}

export interface SupplierItems {
  resource: Id;
  supplier_code: string;
  item_code: string;
  items: InquiryRow[];
  total: number;
}
