import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { PosProductEditorSaveRequest, ProductSaveRecord } from '../../../contract/saving';
import type { CurrencyTest } from '../../core/current';
import type { UnverifiedDetails } from '../services';

/** What the editor holds beside the product record, while it shows one product. */

export interface ShownDetails extends PosProductEditorDetails {
  /** What the user was shown as the note. */
  displayed_note: string;
}

/** A save whose outcome isn't known: the same input goes out again under the same id, another one must wait. */
export interface PendingSave {
  /** The request without its id. */
  signature: string;
  /** Empty until the save gives it. */
  requestId: string;
  /** Nothing was written. */
  baseFailed: boolean;
}

interface DetailsState {
  detail: ShownDetails | null;
  barcode: string;
  isCurrent: CurrencyTest;
  /** Raised by every reset and restore: what was begun before is out of date. */
  generation: number;
  busy: boolean;
  pendingSave: PendingSave | null;
  /** A save of an earlier session that the database has only half done. */
  recovery: ProductSaveRecord | null;
  /** Only the product record can be saved. */
  baseOnly: boolean;
  unverifiedDisplay: UnverifiedDetails | null;
  newProductControls: boolean;
  loadedProduct: PosProduct | null;
}

export const emptyDetails = {
  detail: null,
  barcode: '',
  isCurrent: () => false,
  busy: false,
  pendingSave: null,
  recovery: null,
  baseOnly: false,
  unverifiedDisplay: null,
  newProductControls: false,
  loadedProduct: null,
} satisfies Omit<DetailsState, 'generation'>;

export const shown: DetailsState = { ...emptyDetails, generation: 0 };

/** Answers whether the product of this moment is still the one in the editor. */
export function holdProduct(): CurrencyTest {
  const { generation, isCurrent } = shown;
  return () => shown.generation === generation && isCurrent();
}

export type CombinedBody = Omit<PosProductEditorSaveRequest, 'request_id'>;

export function hasEditableStock({ detail }: DetailsState): boolean {
  return detail?.inventory_supported === true && detail.stock !== null && Number.isFinite(Number(detail.stock));
}
