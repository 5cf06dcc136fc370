import type { PosProductEditorContext } from '../../../contract/editor';
import type { CandidateGroup, SupplierChanges, SupplierListReply } from '../../../contract/suppliers';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { barcodeOf, editorField, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { productPlace } from '../../core/sessions/product-place';
import { blankGroup, type ProductSuppliers } from './groups';

/** The suppliers of the product in the editor: what has been read of them, and whether it still counts. */

export interface SupplierGroupState extends ProductSuppliers {
  readonly key: string;
  readonly scope: string;
  loading: boolean;
  error: string;
  /** What the database's host can do; 0 for what it can't. */
  version: number;
  namesVersion: number;
  catalogVersion: number;
  /** On the phone the suppliers came with the product. */
  core: PosProductEditorContext | null;
  /** Of a phone whose host doesn't give them with the product. */
  legacyEpoch: number | null;
  loadAbort: AbortController | null;
  refreshFailed: boolean;
  /** The groups as they were read; empty until then. */
  untouched: string;

  /** What the phone has found of the suppliers that can be chosen. */
  choiceQuery: string;
  choiceLoaded: boolean;
  choiceLoading: boolean;
  choiceError: string;
  choiceCursor: string;
  choiceHasMore: boolean;

  catalogLoading: boolean;
  catalogMessage: string;
  catalogCandidates: CandidateGroup[];
  catalogReview: CandidateGroup[];
  catalogBarcode: string;
}

interface Shown {
  state: SupplierGroupState | null;
  /** Of an earlier save; not among the groups yet. */
  resumed: SupplierChanges | null;
  /** Raised by every new product: what was begun before is dropped. */
  generation: number;
  contextKey: () => string;
  /** Shows what has changed. */
  draw: () => void;
}

export const shown: Shown = { state: null, resumed: null, generation: 0, contextKey: () => '', draw: () => {} };

/** A new product stays the same one while its barcode is being typed. */
function editingKey(): string {
  const form = editorForm();
  return modeOf(form) === 'create' ? 'create' : `edit:${barcodeOf(form)}`;
}

const presentScope = (): string => productPlace(shown.contextKey());

export function newState(): SupplierGroupState {
  return {
    ...{ key: editingKey(), scope: presentScope() },
    ...{ resource: '', assigned: [], choices: [], groups: [blankGroup()], removed: new Map() },
    ...{ loading: true, error: '', version: 0, namesVersion: 0, catalogVersion: 0, core: null, legacyEpoch: null },
    ...{ loadAbort: null, refreshFailed: false, untouched: '' },
    ...{ choiceQuery: '', choiceLoaded: false, choiceLoading: false, choiceError: '', choiceCursor: '' },
    ...{ choiceHasMore: false, catalogLoading: false, catalogMessage: '', catalogBarcode: '' },
    ...{ catalogCandidates: [], catalogReview: [] },
  };
}

/** The editor shows the product still. Every other one begins with a state of its own. */
export function isCurrentState(state: SupplierGroupState | null): state is SupplierGroupState {
  return (
    state !== null &&
    state === shown.state &&
    isEditorOpen() &&
    state.key === editingKey() &&
    state.scope === presentScope()
  );
}

/**
 * Its suppliers can be changed, also when the connection has gone meanwhile: whoever takes the change compares what the
 * user saw with what there is.
 */
export const isReady = (state: SupplierGroupState | null): state is SupplierGroupState =>
  isCurrentState(state) && !state.loading && state.resource !== '';

/** The editor has read the product anew, or dropped it: what came with it may be out of date. */
export const isCoreOutdated = ({ core }: SupplierGroupState): boolean =>
  core !== null && window.VarnoProductEditorContext?.peek(core.barcode) !== core;

/** Take it before a wait; it answers afterwards whether the product is still the same one. */
export function holdState(state: SupplierGroupState): CurrencyTest {
  const isSame = holdCurrent(() => shown.generation);
  return () => isSame() && isCurrentState(state);
}

/**
 * For what the phone asks beside the editor: the question itself may renew the session, and the editor may read its
 * product anew. What was asked before that is dropped; then it is asked once more.
 */
export async function despiteNewRead<Reply>(ask: () => Promise<Reply>, isWanted: CurrencyTest): Promise<Reply> {
  try {
    return await ask();
  } catch (error) {
    const isDropped = error instanceof Error && error.name === 'StaleScopeError';
    if (!isDropped || !isWanted()) throw error;
    return ask();
  }
}

/** A new product has the barcode that stands in its field. */
export function productBarcode(): string {
  const form = editorForm();
  const typed = modeOf(form) === 'create' ? editorField('barcode')?.value.trim() : '';
  return typed || form?.dataset.barcode || '';
}

export function takeVersions(
  state: SupplierGroupState,
  reply: Pick<SupplierListReply, 'supplier_changes_version' | 'supplier_item_names_version' | 'catalog_version'>,
): void {
  state.version = reply.supplier_changes_version ?? 0;
  state.namesVersion = reply.supplier_item_names_version ?? 0;
  state.catalogVersion = reply.catalog_version ?? 0;
}

/** Reads for the editor: a refusal concerns the suppliers, not the connection. */
export function readForEditor<Reply>(path: string, signal?: AbortSignal): Promise<Reply> {
  return services.api<Reply>(path, { preserveDatabaseSessionOnForbidden: true, ...(signal ? { signal } : {}) });
}
