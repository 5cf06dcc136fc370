/*
 * Keeps a save with an unknown outcome in the phone's store and marks it as synced once its
 * arrival is confirmed. preserveFailedOnlineProductDraft checks that the base belongs to this
 * database, account and product, works out what the save changes and stores that under the
 * request's id. confirmFailedOnlineProductDraft finds the draft again by barcode and the same id.
 * Both work only in the full catalogue mode on Android and draw the draft card anew afterwards.
 */
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { editorForm } from '../../core/navigation/product-editor';
import { currentUser } from '../../core/rights/scoped-identity';
import { type Services, services } from '../../core/services';
import type { OfflineProductDraftScope } from '../../saving/services';
import { formMetadata } from '../choices/fill-selects';
import { asStored } from '../save/as-stored';
import type { OnlineProductBase } from '../services';
import { keepFailedSave } from './draft-store';

/** A save whose outcome isn't known is kept on the phone as well, and forgotten once it has arrived. */

function requireScope(): OfflineProductDraftScope {
  const scope = services.offlineProductDraftScope();
  if (!scope) throw new Error('这部手机现在不能保留离线修改');
  return scope;
}

/**
 * Ids are compared as text, so 7 and '7' are the same. A base from before a change of account or
 * database throws here, before anything is stored.
 */
function requireOwnBase(base: OnlineProductBase | null, scope: OfflineProductDraftScope, barcode: string) {
  if (!base) throw new Error('没有这件商品的原资料');
  const isOurs =
    String(base.resourceId) === String(scope.resource.id) &&
    String(base.accountId) === String(currentUser()?.id ?? '') &&
    base.barcode === barcode;
  if (!isOurs) throw new Error('账号、商品数据库或商品已经换了');
  return base.product;
}

/** A category that the save bound to its list stays bound to it. */
function changesOf(body: object, product: object): Record<string, unknown> {
  const drafts = window.VarnoOfflineProductDrafts;
  if (!drafts) throw new Error('页面还没有准备好');
  // The body is first brought into stored form, so that both sides are compared alike; copies are
  // handed over, not the caller's objects.
  const changes = drafts.changedFields({ ...product }, asStored({ ...product }, { ...body }));
  const form = editorForm();
  const list = 'expected_category_snapshot' in body ? body : form && formMetadata(form);
  return drafts.bindCategoryChanges(changes, list ?? {});
}

/**
 * Answers false if there is nothing to keep, and throws if something should be kept but can't be.
 */
export const preserveFailedOnlineProductDraft: Services['preserveFailedOnlineProductDraft'] = (barcode, body, base) => {
  if (!isAndroidFullCatalogMode()) return false;
  const scope = requireScope();
  const product = requireOwnBase(base, scope, barcode);
  const changes = changesOf(body, product);
  if (Object.keys(changes).length === 0) return false;
  const requestId = String(Reflect.get(body, 'request_id') ?? '');
  keepFailedSave(scope, { barcode, changes, requestId, base: product });
  services.renderOfflineProductDraftCard();
  return true;
};

/**
 * True also if no such draft is found, since then nothing is left to settle; false means that it
 * couldn't be looked up or marked.
 */
export const confirmFailedOnlineProductDraft: Services['confirmFailedOnlineProductDraft'] = (barcode, requestId) => {
  const scope = isAndroidFullCatalogMode() ? services.offlineProductDraftReadScope() : null;
  if (!scope) return false;
  try {
    const kept = services
      .offlineProductDrafts(scope)
      .find((draft) => String(draft.barcode) === barcode && draft.request_id === requestId);
    // A draft in another state is left as it is, so confirming twice does no harm.
    if (kept?.status === 'unknown') services.markOfflineProductDraft(scope, kept, 'synced');
  } catch {
    // Whoever waits for the confirmation asks again.
    return false;
  }
  services.renderOfflineProductDraftCard();
  return true;
};
