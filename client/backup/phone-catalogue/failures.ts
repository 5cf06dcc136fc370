import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { errorStatus } from '../../core/requests/error';

const connectionStatuses: ReadonlySet<number> = new Set([408, 502, 503, 504]);
/** Of the browser, of the server, and what `api` makes of the browser's. */
const connectionTexts =
  /Failed to fetch|NetworkError|Load failed|数据库主机当前离线|数据库主机已离线|无法连接|连接超时|连接请求超时|连接请求失败|网络连接暂时中断/i;

export function isAccessDenial(error: unknown): boolean {
  return errorStatus(error) === 401 || errorStatus(error) === 403;
}

/** The database can't be reached, so that a copy of it helps. */
export function androidCatalogConnectionFailure(error: unknown): boolean {
  if (isAccessDenial(error) || isAbortError(error)) return false;
  const isLate = error instanceof Error && error.name === 'TimeoutError';
  return isLate || connectionStatuses.has(errorStatus(error)) || connectionTexts.test(connectionErrorText(error));
}
