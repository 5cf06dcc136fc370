import { scaleLabelPath } from '../../../contract/scale-labels';
import { isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { refusals } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { scalePage, scaleScope } from './state';

const longestMs = 15_000;
/** A photo needs its time on a poor mobile line. */
const longestForPhotoMs = 60_000;
const scopeChanged = '账号或商品数据库已切换，请重新打开标签核销后再试';
const notReached = '连接请求失败，请检查网络后重试';
/** They only ask, or are sent again by the scan until they are confirmed. */
const leavesNoDoubt = /^\/(preview|photo|sessions|registrations)(\/|$)/;

/** No answer came: too late, given up, or no network. What the server itself says is shown as it is. */
const isUnanswered = (error: unknown): boolean =>
  isAbortError(error) || error instanceof TypeError || (error instanceof Error && error.name === 'TimeoutError');

/**
 * Asks the server about the shop's labels; the path stands below `/api/scale-labels`. Fails, also after the answer, once
 * another account or shop has been chosen.
 */
export async function scaleApiRequest<Reply>(
  path: string,
  method = 'GET',
  body?: object | FormData | null,
  signal?: AbortSignal,
): Promise<Reply> {
  if (scalePage.config && scalePage.scope !== scaleScope()) throw new Error(scopeChanged);
  const isSameScope = holdCurrent(scaleScope);
  const limit = AbortSignal.timeout(body instanceof FormData ? longestForPhotoMs : longestMs);
  const ended = signal ? AbortSignal.any([signal, limit]) : limit;
  const isForm = body instanceof FormData;
  const changesNothing = method === 'GET' || leavesNoDoubt.test(path);
  try {
    ended.throwIfAborted();
    const reply = await services.api<Reply>(path.startsWith('/api/') ? path : `${scaleLabelPath}${path}`, {
      method,
      signal: ended,
      cache: 'no-store',
      connectionDetection: true,
      preserveDatabaseSessionOnForbidden: true,
      changesNothing,
      ...(isForm ? {} : { headers: { 'Content-Type': 'application/json' } }),
      ...(body ? { body: isForm ? body : JSON.stringify(body) } : {}),
    });
    signal?.throwIfAborted();
    if (isSameScope()) return reply;
  } catch (error) {
    const unanswered = changesNothing ? notReached : refusals.inDoubt;
    if (isSameScope()) throw isUnanswered(error) ? new Error(unanswered, { cause: error }) : error;
  }
  throw new Error(scopeChanged);
}
