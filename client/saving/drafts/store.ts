import type { Id } from '../../../contract/values';
import { type OfflineProductDraft, readBridgeRecord } from '../../core/host/bridges';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { readJson } from '../../core/storage';
import { isProductMetadata } from '../../core/values/product-metadata';
import type { OfflineProductDraftContext, OfflineProductDraftScope } from '../services';

/** What the phone app keeps of changes to products, for one database, user and device. */

const editingRights = ['view_products', 'edit_product', 'write'];

/** What this device may do without the database, as long as its lease lasts. */
function grantedScope(...rights: string[]): OfflineProductDraftScope | null {
  const resource = services.androidProductBackupResource();
  const lease = services.activeOfflineAuthorizationLease(currentUser(), resource);
  if (!resource || !Array.isArray(lease?.permissions)) return null;
  return rights.every((right) => lease.permissions.includes(right)) ? { resource, lease } : null;
}

export function offlineProductDraftScope(): OfflineProductDraftScope | null {
  return window.VarnoAndroid?.saveProductDraft ? grantedScope(...editingRights) : null;
}

export function offlineProductDraftReadScope(): OfflineProductDraftScope | null {
  return window.VarnoAndroid?.listProductDrafts ? grantedScope('view_products') : null;
}

function offlineProductDraftContext({ preview = false } = {}): OfflineProductDraftContext | null {
  const scope = offlineProductDraftScope();
  if (!scope) return null;
  const read = preview ? services.cachedPosProductMetadata() : null;
  const metadata = read ?? readJson(services.offlineProductMetadataKey(scope.resource.id));
  return isProductMetadata(metadata) ? { ...scope, metadata } : null;
}

type Owner = [resourceId: Id, userId: Id, deviceId: Id];

const ownerOf = ({ resource, lease }: OfflineProductDraftScope): Owner => [
  String(resource.id),
  String(lease.user_id),
  String(lease.device_id),
];

/** Tells whether the kept changes are still those of the same database, user and device; empty without a scope. */
export function draftScopeKey(scope = offlineProductDraftScope()): string {
  return scope ? JSON.stringify(ownerOf(scope)) : '';
}

export function offlineProductDrafts(scope = offlineProductDraftScope()): OfflineProductDraft[] {
  if (!scope) return [];
  const answer = window.VarnoAndroid?.listProductDrafts?.(...ownerOf(scope));
  const { drafts } = readBridgeRecord<{ drafts: OfflineProductDraft[] }>(answer);
  return Array.isArray(drafts) ? drafts : [];
}

/** The copy of a save that the phone's queue looks after, and lists with the others. */
const isQueued = ({ barcode, request_id }: OfflineProductDraft): boolean =>
  window.VarnoProductSaveQueueUI?.engine.rows().some((job) => job.id === request_id && job.barcode === barcode) ===
  true;

/** It still needs the database, or the user. */
export const isWaitingDraft = (draft: OfflineProductDraft): boolean => draft.status !== 'synced' && !isQueued(draft);

export function markOfflineProductDraft(
  scope: OfflineProductDraftScope,
  { barcode, request_id }: OfflineProductDraft,
  status: OfflineProductDraft['status'],
): void {
  readBridgeRecord(window.VarnoAndroid?.markProductDraft?.(...ownerOf(scope), barcode, request_id, status));
}

export function removeOfflineProductDraft(
  scope: OfflineProductDraftScope,
  { barcode, request_id }: OfflineProductDraft,
): void {
  readBridgeRecord(window.VarnoAndroid?.deleteProductDraft?.(...ownerOf(scope), barcode, request_id));
}

export function provideProductDrafts(): void {
  provide({
    offlineProductDraftScope,
    offlineProductDraftReadScope,
    offlineProductDraftContext,
    offlineProductDrafts,
    markOfflineProductDraft,
    removeOfflineProductDraft,
    offlineProductMetadataKey: (resourceId) => `varno-offline-product-metadata-v1:${resourceId}`,
  });
}
