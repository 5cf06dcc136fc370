/*
 * Finds, removes, confirms and lists the copies that the phone keeps beside queued edits.
 * Discarding and confirming both start from the job: its identity must be the present one, then it
 * is decided whether a copy can exist at all, and only then is the phone asked. A failure is
 * thrown, so the caller learns that the copy still stands. Listing throws nothing for a foreign
 * account and answers with an empty list instead.
 */
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { type Services, services } from '../../core/services';
import type { ProductSaveJob } from '../queue/job';
import { identityOf, isPresentIdentity } from './context';

/** Of an edit that failed the phone may keep a second copy among the changes made without the database. */

const open: readonly string[] = ['pending', 'unknown', 'conflict'];

function requirePresentIdentity({ identity }: ProductSaveJob): void {
  if (!isPresentIdentity(identity)) throw new Error('账号或数据库已切换，原保存仍保留');
}

/** Who may keep no copies has none that could stand in the way. */
function mayHaveCopy({ mode, progress }: ProductSaveJob): boolean {
  if (mode === 'create') return false;
  const keepsCopies = isAndroidFullCatalogMode() && services.offlineProductDraftReadScope() !== null;
  // A job marked as having a copy counts even while no scope can be read, so its copy isn't taken
  // for absent.
  return keepsCopies || progress.legacy_mirror_expected === true;
}

export const discardQueuedProductDraftMirror: Services['discardQueuedProductDraftMirror'] = (job) => {
  requirePresentIdentity(job);
  if (!mayHaveCopy(job)) return;
  const scope = services.offlineProductDraftReadScope();
  if (!scope) throw new Error('手机里的草稿现在读不到，请连接商品数据库后再试');
  const copy = services.offlineProductDrafts(scope).find(({ barcode, request_id, status }) => {
    // Barcode and request id must both match, and the copy must still be open: a synced one is
    // left alone.
    return String(barcode) === job.barcode && request_id === job.id && open.includes(status);
  });
  if (copy) services.removeOfflineProductDraft(scope, copy);
};

export const confirmQueuedProductDraft: Services['confirmQueuedProductDraft'] = (job) => {
  requirePresentIdentity(job);
  if (mayHaveCopy(job) && !services.confirmFailedOnlineProductDraft(job.barcode, job.id)) {
    throw new Error('手机里的草稿还没有更新');
  }
};

export const pendingProductDrafts: Services['pendingProductDrafts'] = () => {
  const scope = services.offlineProductDraftReadScope();
  const identity = scope && identityOf(scope.lease.user_id, scope.resource.id);
  // Without a scope, or with a lease of another account or database, nothing of the copies is
  // handed out.
  if (!identity || !isPresentIdentity(identity)) return { identity: null, items: [] };
  const items = services
    .offlineProductDrafts(scope)
    .filter(({ status }) => open.includes(status))
    .map(({ request_id, barcode, base, status }) => ({
      request_id: String(request_id),
      barcode: String(barcode),
      name: base.name ?? '',
      status,
    }));
  return { identity, items };
};
