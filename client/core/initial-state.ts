import type { OfflineAuthorizationLease, ScopedCapabilities, User } from '../../contract/core';
import type { DatabaseAccessSession, DatabaseResource } from '../../contract/database';
import type { Id } from '../../contract/values';
import type { AppState } from './state';

/** How the page reaches the chosen store database. Replaced as a whole, so a holder can tell by identity that it changed. */
export interface DatabaseConnectionState {
  readonly mode: 'lan' | 'remote' | 'local' | 'unavailable';
  /** A short Chinese name of the situation. */
  readonly label: string;
  /** What is wrong and what to do, in Chinese; empty when all is well. */
  readonly reason: string;
  readonly resource_id?: Id;
  readonly resource_name?: string;
  /** The database host's address on the store's network, in LAN mode. */
  readonly base_url?: string;
  readonly computer_name?: string;
  readonly host_online?: boolean;
  readonly host_connection_online?: boolean;
  readonly lan_url?: string;
  /** Only in the states of the store computer's older point-of-sale connection. */
  readonly local_only?: boolean;
}

/** The newest catalogue read that failed, and what it was reading. */
export interface CatalogReadFailure {
  connectionGeneration: number;
  resourceId: Id;
  message: string;
}

export type ManagementTarget = 'profile' | 'system' | 'catalog' | 'referenceSources' | 'tutorial';
export type PurchaseTarget = 'results' | 'pdfCatalogs' | 'crawler' | 'history';

declare module './state' {
  interface AppState {
    noticeTimer: number | null;
    /** The older point-of-sale software was looked for in this page's life. */
    autoPosConfigurationStarted: boolean;
    ownDatabaseHealth: unknown;
    clientNetworkProfile: unknown;
    clientNetworkProfilePromise: Promise<unknown> | null;
    databaseAccessSession: DatabaseAccessSession | null;
    databaseConnection: DatabaseConnectionState | null;
    authorizedLanDatabase: DatabaseResource | null;

    /** Raised by each decision about the connection. */
    connectionGeneration?: number;
    /** True while a connection check runs; absent until the first one began. */
    databaseDetectionPending?: boolean;
    /** The last check found no way to the database. */
    databaseConnectionFailed?: boolean;
    databaseConnectionError?: unknown;
    /** In this generation the host was lost on the store's network and found again in its place. */
    hostFoundAgainIn?: number;
    catalogReadSequence?: number;
    catalogReadFailure?: CatalogReadFailure | null;

    /** Who signed in, read once; the dashboard must name the same person. */
    signedInIdentity?: User | null;
    /** What the user may do in the chosen database; counts only once it is resolved. */
    scopedCapabilities?: ScopedCapabilities | null;
    scopedCapabilitiesResolved?: boolean;

    /** Which page of the settings and of the purchase area is open; null while another area is. */
    managementTarget?: ManagementTarget | null;
    purchaseTarget?: PurchaseTarget | null;
    /** The start tab opens once a page. */
    startTabOpened?: boolean;

    /** Writes of this phone on their way: the connection isn't switched under them. */
    androidLanRecoveryWrites?: number;
    /** The last session for checkout and cashier requests, and what it was asked for. */
    postingSession?: { key: string; session: DatabaseAccessSession } | null;

    /** The verified lease of the present access session. */
    offlineAuthorizationLease?: OfflineAuthorizationLease | null;
    /** Raised by each new or withdrawn lease: the check of an older one is dropped. */
    offlineLeaseGeneration?: number;
    /** Why the last lease was refused. */
    offlineLeaseError?: string;
    /** The phone works on while it verifies a lease; checkout waits for it. */
    pendingLeaseVerification?: { isCurrent: () => boolean; promise: Promise<unknown> } | null;
  }
}

export const coreState = {
  noticeTimer: null,
  autoPosConfigurationStarted: false,
  ownDatabaseHealth: null,
  clientNetworkProfile: null,
  clientNetworkProfilePromise: null,
  databaseAccessSession: null,
  databaseConnection: null,
  authorizedLanDatabase: null,
} satisfies Partial<AppState>;
