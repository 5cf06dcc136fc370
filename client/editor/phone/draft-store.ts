import type { PosProduct } from '../../../contract/editor';
import type { Id } from '../../../contract/values';
import { type OfflineProductDraft, readBridgeRecord } from '../../core/host/bridges';
import { services } from '../../core/services';
import type { OfflineProductDraftScope } from '../../saving/services';

/** The phone app's own store of changes. It answers at once, and fails with a text for the user. */

type Changes = Readonly<Record<string, unknown>>;

const ownerOf = ({ resource, lease }: OfflineProductDraftScope): [string, string, string] => [
  String(resource.id),
  String(lease.user_id),
  String(lease.device_id),
];

export function keptDraft(scope: OfflineProductDraftScope, barcode: string): OfflineProductDraft | null {
  return services.offlineProductDrafts(scope).find((draft) => String(draft.barcode) === barcode) ?? null;
}

/** Takes the place of what was kept of this product before. */
export function keepDraft(scope: OfflineProductDraftScope, barcode: string, changes: Changes): void {
  readBridgeRecord(window.VarnoAndroid?.saveProductDraft?.(...ownerOf(scope), barcode, JSON.stringify(changes)));
}

/** Keeps what a save changes whose outcome isn't known, under the save's own id. */
export function keepFailedSave(
  scope: OfflineProductDraftScope,
  {
    barcode,
    changes,
    requestId,
    base,
  }: { barcode: string; changes: Changes; requestId: Id; base: Partial<PosProduct> },
): void {
  const phone = window.VarnoAndroid;
  if (!phone?.saveFailedProductDraft) throw new Error('这个版本的手机程序不能保留未完成的保存');
  const texts = [JSON.stringify(changes), requestId, JSON.stringify(base)] as const;
  const answer = phone.saveFailedProductDraft(...ownerOf(scope), barcode, ...texts);
  const kept = readBridgeRecord<OfflineProductDraft>(answer);
  if (kept.status !== 'unknown' || kept.request_id !== requestId) throw new Error('手机没有留下这次保存的内容');
}
