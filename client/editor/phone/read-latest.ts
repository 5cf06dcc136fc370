/*
 * Fetches the product, its details and the choice lists, and accepts them only when they still fit
 * the barcode, the database and the session they were asked for. Product and details come from one
 * combined answer where that is available, otherwise from two requests. The sales figures are
 * started beside or after these reads through the preview. What passes the checks is merged into a
 * snapshot that leaves out certain fields the phone's copy lacks.
 */
import {
  editorPaths,
  type PosProduct,
  type PosProductEditorDetails,
  type PosProductMetadata,
  productParts,
} from '../../../contract/editor';
import { isRecord } from '../../core/json-record';
import { ApiError, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { lacksChoiceOf, readContext } from '../opening/reads';
import { belongTogether, isWholeProduct, type LatestProduct, snapshotOf } from './latest-rules';
import { readBehindProduct, readSalesBesideProduct } from './preview';

/** Reads what the database has of the product that the phone's copy shows. */

type Read = Pick<LatestProduct, 'product' | 'details'>;

const scopeChanged = '账号或商品数据库已经切换，请重新打开商品';

async function readDetails(path: string, signal: AbortSignal): Promise<PosProductEditorDetails> {
  const read = (scope: string): Promise<PosProductEditorDetails> =>
    services.api(`${path}${productParts.editorDetails}?${scope}`, { signal, preserveDatabaseSessionOnForbidden: true });
  try {
    return await read('scope=full');
  } catch (error) {
    // Status and code must both match. Another 409 is a real conflict and is thrown on, not
    // answered with the smaller read.
    const isUnsupported = isRecord(error) && error.code === 'REMOTE_EDITOR_EXTRAS_UNAVAILABLE';
    if (errorStatus(error) !== 409 || !isUnsupported) throw error;
    return read('scope=inventory&include_price_history=false');
  }
}

async function readProductWithDetails(barcode: string, resourceId: string, signal: AbortSignal): Promise<Read> {
  const context = await readContext(barcode, { signal, resourceId, isCurrent: () => !signal.aborted });
  if (context) {
    const { product, details, permissions, save_ready } = context;
    // The combined answer brings the rights with it, so a device that may not edit stops here with
    // a 403, before anything is merged.
    const mayChange = save_ready && permissions.includes('edit_product');
    if (!mayChange) throw new ApiError(403, { message: '这台设备现在不能修改商品，请联系店主' });
    return { product, details };
  }
  // Without a combined answer the two parts are read separately and could describe different
  // states, which is one reason why belongTogether compares them later.
  const path = editorPaths.product + encodeURIComponent(barcode);
  const [product, details] = await Promise.all([
    services.api<PosProduct>(path, { signal, preserveDatabaseSessionOnForbidden: true }),
    readDetails(path, signal),
  ]);
  return { product, details };
}

/** A category or unit that the store got after the list was read. */
async function metadataFor(product: PosProduct, metadata: PosProductMetadata): Promise<PosProductMetadata> {
  return lacksChoiceOf(metadata, product) ? services.loadPosProductMetadata({ force: true }) : metadata;
}

export async function readBackupFirstLatest(signal: AbortSignal, barcode: string): Promise<LatestProduct> {
  // What is being saved belongs to what is shown: the next save must know its version.
  await window.VarnoProductBackgroundSave?.whenSaved(barcode);
  // Waiting for the save can take a while; a caller who gave up meanwhile causes no requests.
  signal.throwIfAborted();
  const resourceId = String(services.androidProductBackupResource()?.id ?? '');
  // Taken before the reads and compared after them, so an answer that arrives after a change of
  // account or database is thrown away.
  const [scope, generation] = [services.posProductMetadataCacheKey(), state.posProductMetadataGeneration];
  // Must be asked before the lists are loaded below, because afterwards it no longer tells whether
  // they had to be fetched.
  const hasMetadata = services.cachedPosProductMetadata() !== null;
  const reads = Promise.all([readProductWithDetails(barcode, resourceId, signal), services.loadPosProductMetadata()]);
  // The reads are started but not yet awaited, so on a local connection the sales figures travel
  // at the same time.
  readSalesBesideProduct(barcode, !hasMetadata);
  const [{ product, details }, metadata] = await reads;
  const isSameScope = isPresentPlace(scope) && state.posProductMetadataGeneration === generation;
  if (!isSameScope) throw new Error(scopeChanged);
  if (!isWholeProduct(product, barcode)) throw new Error('电脑里的商品资料不完整，请重新打开商品');
  if (!belongTogether(product, details, resourceId)) {
    throw new ApiError(409, { message: '商品身份已变化，请重新查询' });
  }
  const lists = await metadataFor(product, metadata);
  // Comes after the checks and ends the preview, so a refused answer sets off none of the later
  // reads.
  readBehindProduct(barcode);
  // Without a base the empty object has none of the names, so snapshotOf drops stock, cost_price
  // and the others in its list.
  const copied = state.offlineProductBase ?? {};
  return { product, details, metadata: lists, snapshot: snapshotOf(product, details, copied) };
}
