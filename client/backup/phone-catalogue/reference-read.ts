/*
 * Runs a reader for the account and database that are chosen at the start. `readReference` notes
 * that context, refuses at once if nothing can be read, and leaves each try to `readOnce`, which
 * checks before the request and after a failure that the read is still wanted. A 401 or 403 has
 * the stored lists removed through `denyReferences`.
 */
import { isConnectionFailure } from '../../core/connection-errors';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { ApiError, errorStatus } from '../../core/requests/error';
import { transientRetryWait } from '../../core/requests/transient-retry';
import type { CatalogReferenceContext, CatalogReferenceReadOptions } from '../services';
import { denyReferences, isContextCurrent, isDenied, referenceContext } from './reference-scope';

type Reader<T> = (signal: AbortSignal) => Promise<T>;

const passingStatuses: ReadonlySet<number> = new Set([408, 429, 502, 503, 504]);

const refusal = (): Error => new ApiError(403, { message: '这台设备没有查看商品资料的权限，请联系店主' });
const tooLate = '读取基础资料超时，请稍后重试';

function isPassing(error: unknown): boolean {
  const status = errorStatus(error);
  return status === 0 ? isConnectionFailure(error) : passingStatuses.has(status);
}

function refuseUnreadable({ key, resource, denied, offline }: CatalogReferenceContext): void {
  if (!key || !resource) throw new Error('请先选择商品数据库');
  if (denied) throw refusal();
  if (offline) throw new Error('当前离线，显示本机备份');
}

function requireWanted(signal: AbortSignal, context: CatalogReferenceContext): void {
  signal.throwIfAborted();
  if (isContextCurrent(context)) return;
  throw isDenied(context.key) ? refusal() : new Error('账号或商品数据库已切换');
}

async function readOnce<T>(reader: Reader<T>, signal: AbortSignal, context: CatalogReferenceContext): Promise<T> {
  requireWanted(signal, context);
  try {
    return await reader(signal);
  } catch (error) {
    // Comes before the look at the status: a 403 that arrives after a new connection belongs to
    // the old one and must not wipe the stored lists.
    requireWanted(signal, context);
    if (errorStatus(error) === 401 || errorStatus(error) === 403) denyReferences(context.key);
    throw error;
  }
}

/** Reads for the present account and database, a second time after a short break; fails once they have changed. */
export async function readReference<T>(
  reader: Reader<T>,
  { timeout = 10_000, retryDelay = 350, signal }: CatalogReferenceReadOptions = {},
): Promise<T> {
  const context = referenceContext();
  refuseUnreadable(context);
  try {
    const read = async (own: AbortSignal): Promise<T> => {
      const first = readOnce(reader, own, context);
      const result = await first.catch(async (error: unknown) => {
        if (!isPassing(error)) throw error;
        await transientRetryWait(retryDelay);
        return readOnce(reader, own, context);
      });
      // An answer can succeed and still come too late, after the account has changed.
      requireWanted(own, context);
      return result;
    };
    // The limit spans both tries and the break between them, by default 10 seconds for all of it.
    return await withinAnswerLimit(read, timeout, { signal, tooLate });
  } catch (error) {
    throw signal?.aborted ? new DOMException('基础资料刷新暂停', 'AbortError') : error;
  }
}
