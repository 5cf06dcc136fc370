/*
 * Loads the categories and units for one backup resource and stores them in two steps.
 * readMetadata fetches them with retries and refuses an answer that belongs to another database.
 * stageMetadata then writes them under a key of their own, and keepMetadata clears that key before
 * it writes the lasting one.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import type { Id } from '../../../contract/values';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { keepJson } from '../../core/kept-texts';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { removeStored, writeJson } from '../../core/storage';
import { androidProductBackupResource } from '../phone-copy/resource';
import { readBackupWithRetry } from './retry';
import type { RetryOptions } from './services';

/** The categories and units that the phone needs with its products. */

const stagingPrefix = 'varno-offline-metadata-staging-v1:';

async function rememberOfflineProductMetadata(
  resourceId: Id,
  onBytes?: (bytes: number) => void,
): Promise<PosProductMetadata> {
  // The place is held before the request and compared after it, because the user can switch
  // databases while the answer is on its way.
  const isCurrent = holdCurrent(presentPlace);
  const metadata = await services.loadPosProductMetadata({ force: true, onBackupResponseBytes: onBytes });
  if (!isCurrent() || String(androidProductBackupResource()?.id ?? '') !== resourceId) {
    throw new Error('商品数据库已经切换');
  }
  const { categories, units, subcategories }: Partial<PosProductMetadata> = metadata;
  // A list that is absent fails here as well, while an empty one passes.
  if (![categories, units, subcategories].every(Array.isArray)) throw new Error('分类和单位不完整');
  return metadata;
}

export async function readMetadata(
  resourceId: Id,
  onBytes: (bytes: number) => void,
  onRetry: RetryOptions['onRetry'],
): Promise<PosProductMetadata> {
  try {
    return await readBackupWithRetry(() => rememberOfflineProductMetadata(resourceId, onBytes), { onRetry });
  } catch (cause) {
    // This error is a new one, so a status or name must be looked up on its cause.
    throw new Error(`商品分类和单位没有读取成功：${connectionErrorText(cause)}`, { cause });
  }
}

/** Keeps room for them on the phone while the products are copied; the earlier ones stay in use until then. */
export function stageMetadata(resourceId: Id, metadata: PosProductMetadata): void {
  writeJson(stagingPrefix + resourceId, metadata);
}

export function removeStagedMetadata(resourceId: Id): void {
  removeStored(stagingPrefix + resourceId);
}

export function keepMetadata(resourceId: Id, metadata: PosProductMetadata): void {
  // The staged text has to go first: its room is what the lasting text is meant to fill, and the
  // two together might not fit.
  removeStagedMetadata(resourceId);
  if (!keepJson(services.offlineProductMetadataKey(resourceId), metadata)) {
    throw new Error('手机空间不足，商品分类和单位没有保存。请清理手机空间后再备份。');
  }
}
