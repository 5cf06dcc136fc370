import type { OfflineProductDraft } from '../../core/host/bridges';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { draftScopeKey } from '../drafts/store';
import type { OfflineProductDraftScope } from '../services';

/** The way to the database for one run: it ends when the user, the database or the connection changes. */
export interface OfflineProductSyncAccess {
  request<Reply>(path: string, options?: ApiOptions): Promise<Reply>;
  mark(draft: OfflineProductDraft, status: OfflineProductDraft['status']): Promise<void>;
}

/** With each connection comes a new lease; until the phone has verified it, nobody's changes can be told from others'. */
export async function leaseVerified(): Promise<void> {
  while (state.pendingLeaseVerification) await state.pendingLeaseVerification.promise.catch(() => {});
}

export function offlineProductSyncAccess(scope: OfflineProductDraftScope): OfflineProductSyncAccess {
  const productScope = services.posProductMetadataCacheKey();
  const requireCurrent = async (): Promise<void> => {
    await leaseVerified();
    const isSameUser = draftScopeKey() === draftScopeKey(scope);
    if (!isSameUser || services.posProductMetadataCacheKey() !== productScope || !services.androidCatalogOnline()) {
      throw new Error('账号、商品数据库或连接刚刚变了，修改还在手机上，请再试一次。');
    }
  };
  return {
    request: async <Reply>(path: string, options: ApiOptions = {}): Promise<Reply> => {
      await requireCurrent();
      const reply = await services.api<Reply>(path, {
        ...options,
        productSaveScopeKey: productScope,
        preserveDatabaseSessionOnForbidden: true,
      });
      await requireCurrent();
      return reply;
    },
    mark: async (draft, status) => {
      await requireCurrent();
      services.markOfflineProductDraft(scope, draft, status);
    },
  };
}
