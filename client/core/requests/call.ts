import type { DatabaseAccessSession } from '../../../contract/database';
import type { DatabaseReadContext } from '../../database/services';
import type { ReadTimingRequest } from '../../editor-layout/services';
import type { CurrencyTest } from '../current';
import type { DatabaseBackupApiContext } from '../identity';
import { type CatalogRead, type DatabaseRequestRoute, services } from '../services';
import type { RequestKind } from '../sessions/request-paths';
import type { RepeatableOptions } from './options';

/** One request with all that its later steps compare against. */
export interface ApiCall {
  path: string;
  options: RepeatableOptions;
  method: string;
  kind: RequestKind;
  headers: Headers;
  trace: ReadTimingRequest | undefined;
  /** The connection under which the read guard let the read go; null when it didn't have to wait. */
  guard: DatabaseReadContext | null;
  /** Under which account and database a checkout request was begun; empty for all others. */
  postingKey: string;
  backupContext: DatabaseBackupApiContext;
  /** Only for the inquiry's lists. */
  catalogRead: CatalogRead | null;
  /** The same request once more, with new headers and a new id. */
  repeat(marks: RepeatableOptions): Promise<unknown>;
}

/** The request once it is known where it goes and under what session. */
export interface AuthorizedCall extends ApiCall {
  route: DatabaseRequestRoute;
  session: DatabaseAccessSession | null;
  /** How the page stood when the request was sent: how often the server had answered it, and whether it had a line. */
  sentWith?: { answers: number; line: boolean };
  /** No new connection, database or sign-in since the session was taken. */
  isSameConnection: CurrencyTest;
  /** The same database and sign-in, on whatever way. */
  isSameDatabase: CurrencyTest;
  /** The page still works under the session it had when the request was sent. */
  isSameAccess: CurrencyTest;
}

/** Tells the database's status how a list of the inquiry went; no error means that it was read. */
export function recordCatalogRead(call: ApiCall, error: unknown): void {
  if (call.catalogRead) services.recordCatalogReadFailure(call.path, error, call.catalogRead);
}

/** Straight over the store's network, where the server's cookies don't reach. */
export function goesToLanHost(route: DatabaseRequestRoute): boolean {
  return route.isLanDirect && !route.isLocalOwnerDirect;
}
