import type { PosProduct } from '../../../contract/editor';
import { isRecord } from '../../core/json-record';
import { barcodeOf, editorForm, modeOf } from '../../core/navigation/product-editor';
import { currentUser } from '../../core/rights/scoped-identity';
import { type Services, services } from '../../core/services';
import { state } from '../../core/state';
import type { StagedProductEdit } from '../queue/job';
import { identityOf, isPresentIdentity } from './context';

/** What a change starts from that the phone keeps now and sends later. */

type Base = StagedProductEdit['base'];

/** The copy that the editor was opened from, else the product as the database gave it. */
function baseOf(resourceId: string, accountId: string): Base | null {
  const { offlineProductBase: copy, onlineProductDraftBase: read } = state;
  if (isRecord(copy)) return copy;
  const isOurs = String(read?.resourceId) === resourceId && String(read?.accountId) === accountId;
  return read && isOurs ? read.product : null;
}

/** Compared with what the database has when the change is sent: without these there is nothing to compare. */
function isComparable(base: Base, barcode: string): boolean {
  return String(base.barcode) === barcode && Number(base.gid) > 0 && Boolean(base.updated_at);
}

function supplierNameOf(base: Base): string {
  const { editor_supplier, supplier }: Partial<PosProduct> = base;
  return base.editor_supplier_name ?? editor_supplier?.name ?? supplier?.name ?? '';
}

/** The editor already shows a change that the phone keeps, and that one goes on being changed. */
function showsKeptDraft(form: HTMLFormElement, barcode: string): boolean {
  if (form.dataset.offlineDraft !== 'true') return false;
  return services
    .offlineProductDrafts()
    .some((draft) => String(draft.barcode) === barcode && draft.status === 'pending');
}

export const deferredProductEditContext: Services['deferredProductEditContext'] = () => {
  // The form holds the lists that it was filled with: a phone that has no copy of them yet keeps changes too.
  const owner = services.offlineProductDraftScope();
  const form = editorForm();
  if (!owner || !form || modeOf(form) !== 'edit') return null;
  const [barcode, accountId, resourceId] = [barcodeOf(form), String(currentUser()?.id ?? ''), owner.resource.id];
  const isOurs = isPresentIdentity(identityOf(accountId, resourceId)) && String(owner.lease.user_id) === accountId;
  if (!isOurs || showsKeptDraft(form, barcode)) return null;
  const base = baseOf(String(resourceId), accountId);
  if (!base || !isComparable(base, barcode)) return null;
  return {
    base: { ...base, editor_supplier_name: supplierNameOf(base) },
    resourceId: String(resourceId),
    scope: services.posProductMetadataCacheKey(),
    epoch: state.posEditorOpenGeneration ?? 0,
  };
};
