import { type DatabaseAccessData, databasePaths } from '../../../contract/database';
import { isSunmiHandheldMode } from '../host/mode';
import { services } from '../services';
import { accountScope } from './connection-scope';

export interface DatabaseAccessPreload {
  /** Null when the request failed, was given up, or belongs to an earlier sign-in. */
  read(signal?: AbortSignal): Promise<DatabaseAccessData | null>;
  cancel(): void;
}

/** A terminal asks for its databases before it knows who is signed in: its user is standing in front of a shelf. */
export function preloadSunmiDatabaseAccess(): DatabaseAccessPreload | null {
  const scope = accountScope();
  if (!isSunmiHandheldMode() || navigator.onLine === false || !scope) return null;
  const request = new AbortController();
  const reply = services
    .api<DatabaseAccessData>(databasePaths.access, {
      connectionDetection: true,
      cache: 'no-store',
      signal: request.signal,
    })
    .catch(() => null);
  const cancel = (): void => request.abort();

  const read = async (signal?: AbortSignal): Promise<DatabaseAccessData | null> => {
    const isWanted = (): boolean => !signal?.aborted && accountScope() === scope;
    if (!isWanted()) {
      cancel();
      return null;
    }
    signal?.addEventListener('abort', cancel, { once: true });
    try {
      const access = await reply;
      return isWanted() ? access : null;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  };
  return { read, cancel };
}
