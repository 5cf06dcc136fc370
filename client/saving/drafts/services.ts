import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { EditorDetailsRequest, PosProductEditorSaveRequest } from '../../../contract/saving';
import type { OfflineProductDraft } from '../../core/host/bridges';
import type { CategoryList } from '../field-values';

/** Values by the names of a product's fields, whoever they come from. */
export type ProductValues = Readonly<Record<string, unknown>>;
export type ChangedValues = Record<string, unknown>;

/** A field that was changed on the phone and in the database, to different values. */
export interface DraftConflict {
  field: string;
  original: string | number | null;
  phone: string | number | null;
  computer: string | number | null;
}

export interface DraftComparison {
  /** In the order of the fields. */
  conflicts: DraftConflict[];
  /** What only the phone changed. */
  safe_changes: ChangedValues;
}

/** By the names of the fields: whose value stays. */
export type ConflictAnswers = Record<string, 'phone' | 'computer'>;

/** Some ways to the database know a product's stock and nothing else of its details. */
export type DetailsScope = 'full' | 'inventory';

export interface DraftSyncHooks {
  readProduct(barcode: string): Promise<PosProduct>;
  readDetails(barcode: string, scope: DetailsScope): Promise<PosProductEditorDetails>;
  /** Null when the user puts it off. */
  chooseConflicts?(conflicts: DraftConflict[]): Promise<ConflictAnswers | null>;
  saveCombined(body: PosProductEditorSaveRequest, options: { scope: DetailsScope }): Promise<unknown>;
  saveDetails(body: EditorDetailsRequest): Promise<unknown>;
  markStatus(status: OfflineProductDraft['status']): Promise<void>;
}

export type DraftSyncResult =
  | { status: 'synced'; already_current?: true }
  | { status: 'blocked' | 'conflict' | 'unknown'; reason: string }
  | { status: 'cancelled'; conflicts: DraftConflict[] };

/** How changes that the phone kept are compared with what the database has now, and sent. */
export interface OfflineProductDrafts {
  /** The fields that may be changed without the database. */
  readonly editable: readonly string[];
  /** Fails, as everything that compares, when a number isn't one. */
  same(field: string, one: unknown, other: unknown): boolean;
  /** With `list`, a changed category is bound to the list that it was chosen from. */
  changedFields(base: ProductValues, values: ProductValues, ...list: [CategoryList?]): ChangedValues;
  /** Fails when the category must be chosen again. */
  bindCategoryChanges(changes: ProductValues, list: CategoryList): ChangedValues;
  compareFields(base: ProductValues, phone: ProductValues, computer: ProductValues): DraftComparison;
  readEditorForSync<Details>(
    read: (scope: DetailsScope) => Promise<Details>,
  ): Promise<{ data: Details; scope: DetailsScope }>;
  sameProductIdentity(
    draft: OfflineProductDraft,
    product: Partial<PosProduct> | null,
    details: Partial<PosProductEditorDetails> | null,
  ): boolean;
  /** Why these changes can't take this way to the database; empty when they can. */
  basicSyncBlockReason(draft: OfflineProductDraft, details: Partial<PosProductEditorDetails>): string;
  /** Fails when a choice, a comparison or the phone's store does; all other failures are results. */
  syncOne(draft: OfflineProductDraft, hooks: DraftSyncHooks): Promise<DraftSyncResult>;
}

declare global {
  interface Window {
    VarnoOfflineProductDrafts?: OfflineProductDrafts;
  }
}
