import { isAbortError, isConnectionFailure } from '../../core/connection-errors';
import { errorStatus } from '../../core/requests/error';

const connectionStatuses: ReadonlySet<number> = new Set([408, 502, 503, 504]);

export function isAccessDenial(error: unknown): boolean {
  return errorStatus(error) === 401 || errorStatus(error) === 403;
}

/** The database can't be reached, so that a copy of it helps. */
export function androidCatalogConnectionFailure(error: unknown): boolean {
  if (isAccessDenial(error) || isAbortError(error)) return false;
  return connectionStatuses.has(errorStatus(error)) || isConnectionFailure(error);
}
