import type { OfflineAuthorizationLease } from '../../contract/core';
import type { DatabaseAccessSession } from '../../contract/database';
import type { DatabaseBackupApiContext } from '../backup/services';
import type { OnlineProductBase } from '../editor/services';
import type { InquiryEditorReturn } from '../inquiry/services';

/** The options of `fetch` that reach the network, and the client's own. */
export interface ApiOptions
  extends Pick<RequestInit, 'method' | 'body' | 'signal' | 'cache' | 'keepalive' | 'redirect'> {
  headers?: Record<string, string>;
  /** False where a gateway or network failure must reach the caller at once; a GET is otherwise sent up to three times. */
  transientRetry?: boolean;
  /** The request must reach the network: it doesn't wait for a connection check and has no offline answer. */
  connectionDetection?: boolean;
  /** A refusal of this request says nothing about the access session or the connection. */
  preserveDatabaseSessionOnForbidden?: boolean;
  /** The product scope key that the request belongs to; it isn't sent once the page works under another one. */
  productSaveScopeKey?: string;
  /** The posting key that the request was started under; the current one when absent. */
  postingScopeKey?: string;
  /** On the phone, reads that the user waits for overtake this one. */
  backgroundRead?: boolean;
  /** This editor read runs beside another one and needn't overtake others on the phone. */
  editorSalesMetadataOverlap?: boolean;
  /** A failure of this catalogue read counts only when access was refused. */
  quietCatalogRead?: boolean;
  /** Called with the byte length of a JSON reply, also of a refusal. */
  onBackupResponseBytes?: (bytes: number) => void;
}

export interface NoticeOptions {
  /** What the message is about: colour and sign follow it. "error" for errors, "success" otherwise. */
  tone?: 'success' | 'info' | 'warning' | 'error' | 'cancel';
  /** On the phone the remaining seconds are shown only when asked for. */
  showCountdown?: boolean;
}

/** Whose data the page shows right now, and under what rights. A text is empty when unknown. */
export interface ScopedIdentity {
  account_key: string;
  store_id: string;
  resource_id: string;
  device_id: string;
  permission_version: string;
  lease_id: string;
  lease_valid: boolean;
  permissions: string[];
  offline_lease: OfflineAuthorizationLease | null;
}

/** Which phone copy of the catalogue may be read for the present account and database. */
export interface CatalogBackupContext {
  /** Empty when no copy belongs to them. */
  key: string;
  resource: string;
  canReadBackup: boolean;
  offline: boolean;
}

/** What the product editor goes back to when a draft is opened again. */
export interface ProductDraftContext {
  inquiryEditorReturn: InquiryEditorReturn | null | undefined;
  onlineProductDraftBase: OnlineProductBase | null | undefined;
  offlineProductBase: unknown;
}

/** Where a request goes. */
export interface DatabaseRequestRoute {
  isDirectDatabaseRequest: boolean;
  /** Straight to the store's database host, over the store's network. */
  isLanDirect: boolean;
  /** This page is served by that host, to the database's owner. */
  isLocalOwnerDirect: boolean;
  /** The host's origin, or empty. */
  base: string;
  resourceId: string;
  requestUrl: string;
}

/** What checkout and cashier requests are authorised for. */
export interface PostingAuthorizationContext {
  resourceId: string;
  remote: boolean;
  key: string;
}

/** A check that answers false once the work it belongs to is out of date. */
export type CurrencyTest = () => boolean;

/**
 * What the areas of the main page offer one another. Each area adds its members in its own services.ts.
 * Always call through `services`: some members are replaced by later layers.
 */
export interface Services {
  /** The one way to ask the server or the store's database host. Answers null for a reply without a body. */
  api<T = unknown>(path: string, options?: ApiOptions): Promise<T>;
  /**
   * Leaves this page; the sign-in comes back to it, but the back key doesn't once the user has signed out. With `reauth`
   * the user signs in anew, though the session still holds.
   */
  openSignInPage(options?: { signedOut?: boolean; reauth?: boolean }): void;
  /** Whether a product change event tells of this page's own write. */
  isOwnProductMutation(detail: unknown): boolean;
  /** The toast. */
  notice(message: string, isError?: boolean, options?: NoticeOptions): void;

  databaseRequestRoute(path: string, method?: string): DatabaseRequestRoute;
  /** Throws when no database is chosen or no account is known. */
  mobilePostingAuthorizationContext(): PostingAuthorizationContext;
  mobilePostingAuthorization(force?: boolean): Promise<DatabaseAccessSession>;
  /** Forgets what belongs to the chosen database; with `clearResource` the choice itself too. */
  clearResourceScopedAccessState(options?: { clearResource?: boolean; reason?: string }): void;
  /** Keeps the last failed catalogue read for the database's status; no error means that the read succeeded. */
  recordCatalogReadFailure(path: string, error: unknown, read: CatalogRead): void;

  currentScopedIdentity(): ScopedIdentity;
  catalogBackupContext(): CatalogBackupContext;
  captureProductDraftContext(): ProductDraftContext;
  restoreProductDraftContext(context: ProductDraftContext): void;

  /** The lease that lets this user work offline on this database, if it is valid now. */
  activeOfflineAuthorizationLease(
    user: { id?: unknown } | null | undefined,
    resource: { id?: unknown } | null | undefined,
  ): OfflineAuthorizationLease | null;
  /** Makes the session the page's own; its lease counts only once it has been verified. */
  rememberDatabaseAccessSession(
    session: DatabaseAccessSession | null,
    isCurrent?: CurrencyTest,
  ): Promise<DatabaseAccessSession | null>;
  /** Verifies and keeps the session's lease; answers the session to use. */
  rememberOfflineAuthorizationLease(
    session: DatabaseAccessSession,
    isCurrent?: CurrencyTest,
  ): Promise<DatabaseAccessSession>;
}

/** What a catalogue read depended on when it began. */
export interface CatalogRead {
  resourceId: string;
  sequence: number;
  generation?: number;
  backupContext?: DatabaseBackupApiContext;
  quiet?: boolean;
}

export const services = {} as Services;

export function provide(members: Partial<Services>): void {
  Object.assign(services, members);
}
