import { editorPaths, productParts } from '../../../contract/editor';
import { isConnectionFailure } from '../../core/connection-errors';
import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import type { SaveFields } from './job';
import type { ProductSaveQueueCore } from './services';

/** What a failed send means for the job: refused for good, worth another try, and whether another try is harmless. */

/** The `saveState` of an error that no repetition will cure. */
export const rejected = 'rejected';

const refusedForGood: ReadonlySet<number> = new Set([400, 401, 403, 404, 422]);
const momentary: ReadonlySet<number> = new Set([408, 425, 429, 500, 502, 503, 504]);
const conflict = 409;

const markOf = (error: unknown, name: string): unknown => (isRecord(error) ? error[name] : undefined);

export const messageOf = (error: unknown): string => String(markOf(error, 'message') ?? error ?? '');

export function definite(error: unknown): boolean {
  return isRejected(error) || refusedForGood.has(errorStatus(error));
}

export function transient(error: unknown): boolean {
  const retryable = markOf(error, 'retryable');
  if (definite(error) || retryable === false || errorStatus(error) === conflict) return false;
  return retryable === true || momentary.has(errorStatus(error)) || isConnectionFailure(error);
}

export const isRejected = (error: unknown): boolean => markOf(error, 'saveState') === rejected;

/** Nothing reached the database yet. */
export const isBeforeMutation = (error: unknown): boolean => markOf(error, 'beforeMutation') === true;

/** What of one product a path names, such as "/editor-save"; empty for the product itself, null for any other path. */
function partOfProduct(path: string): string | null {
  if (!path.startsWith(editorPaths.product)) return null;
  const named = /^[^/]+(\/.+)?$/.exec(path.slice(editorPaths.product.length));
  return named ? (named[1] ?? '') : null;
}

/** A write that names the version it saw is refused when it comes too late; a creation's barcode can't be taken twice. */
export const replayable: ProductSaveQueueCore['replayable'] = ({ id, mode, barcode, request, progress }) => {
  const { url, method, body: sent } = progress.prepared_request ?? request;
  const body: SaveFields | undefined = sent;
  if (!id || body?.request_id !== id) return false;
  if (progress.base_confirmed) return true;
  const [path = ''] = url.split('?');
  const verb = method.toUpperCase();
  if (mode === 'create' && verb === 'POST' && path === editorPaths.products) {
    return String(body.barcode) === String(barcode);
  }
  if (verb === 'PATCH' && partOfProduct(path) === '') return Boolean(body.expected_updated_at);
  if (verb !== 'POST' || partOfProduct(path) !== productParts.editorSave) return false;
  const namesVersion = body.gid !== undefined && body.version !== undefined && Boolean(body.resource);
  return Boolean(body.product?.expected_updated_at || body.expected_updated_at) || namesVersion;
};
