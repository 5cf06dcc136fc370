import type { LeaseSigningKey, OfflineAuthorizationLease, PlatformStatus } from '../../contract/core';
import type { ApiOptions, CurrencyTest, Services } from './services';

/** Which client the page runs in. */
export interface ClientIdentity {
  platform: 'ANDROID' | 'WINDOWS' | 'WEB';
  version: string;
  /** Empty when unknown. */
  releasedAt: string;
  apiVersion: string;
}

export interface ClientPlatform {
  readonly API_VERSION: string;
  /** Made anew by each call. */
  clientIdentity(): ClientIdentity;
  /** The three client headers that requests to the server carry. */
  requestHeaders(): Record<string, string>;
  /** Reads what this page's computer is to the shop and shows it. */
  loadStatus(): Promise<PlatformStatus>;
  /** Follows the changes of a store database; an empty id stops following. */
  connectDatabaseEvents(resourceId: string | null | undefined): void;
  closeDatabaseEvents(keepResource?: boolean): void;
}

/** The sign-out by hand in the desktop shell, which would otherwise sign the user straight back in. */
export interface ManualLogout {
  isWindows(): boolean;
  /** The login page waits for the user instead of going on with a session. */
  shouldStay(): boolean;
  release(): void;
  logout(request: Services['api'], followUp?: () => unknown): Promise<void>;
}

export interface LeaseOptions {
  isCurrent?: CurrencyTest;
  /** False when the caller itself puts the lease on the window. */
  publish?: boolean;
}

export interface AcceptedLease {
  lease: OfflineAuthorizationLease;
  trustedFloorMs: number;
  isCurrent: CurrencyTest;
}

/** What keeps the main page working without a network. Absent on other pages and in a page opened from a file. */
export interface OfflineClient {
  readonly isOffline: boolean;
  initialize(): Promise<void>;
  setOfflineMode(offline: boolean): void;
  /** Keeps what a successful reply says of the signed-in user; answers whether it said anything. */
  rememberAuthenticatedData(path: string, reply: unknown, options?: { isCurrent?: CurrencyTest }): Promise<boolean>;
  /** The answer of the copy on this device. */
  cachedApi(path: string, options?: Pick<ApiOptions, 'method'>): Promise<unknown>;
  /** Downloads the result runs; false when there was no point in it. */
  sync(): Promise<boolean>;
  /** Removes everything kept for working offline. */
  clear(): Promise<void>;

  leaseTimeIsValid(lease: Partial<OfflineAuthorizationLease>, now?: number, floor?: number): boolean;
  verifyOfflineLeaseSignature(lease: OfflineAuthorizationLease | null, publicKey: string): Promise<boolean>;
  /** Verifies and keeps a lease; fails when it is refused or out of date. */
  rememberOfflineLease(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options: LeaseOptions & { publish: false },
  ): Promise<AcceptedLease>;
  rememberOfflineLease(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options?: LeaseOptions & { publish?: true },
  ): Promise<OfflineAuthorizationLease>;
  /** The kept lease when it is valid now, for this user if one is named. */
  currentOfflineLease(userId?: string): Promise<OfflineAuthorizationLease | null>;
  /** Withdraws the lease at once; `done` settles when it is gone from the device too. */
  invalidateOfflineLease(options?: LeaseOptions & { reconcileStatus?: string }): {
    isCurrent: CurrencyTest;
    done: Promise<void>;
  };
  lockOfflineLease(status?: string): Promise<void>;
  /** Asks the server whether the lease still holds; null when it wasn't asked. */
  reconcileOfflineLease(): Promise<{ status: string } | null>;
}

export interface InstallPrompt {
  request(): Promise<void>;
  isInstalled(): boolean;
}

/** Times of products, databases and releases, whatever form they come in. */
export interface UpdateTime {
  format(value: unknown): string;
  /** Also reads release dates written with the month first. */
  release(value: unknown): string;
}

declare global {
  interface Window {
    LumatraPlatform?: ClientPlatform;
    LumatraManualLogout?: ManualLogout;
    LumatraOffline?: OfflineClient;
    LumatraInstall?: InstallPrompt;
    VarnoUpdateTime?: UpdateTime;
    /** `api` of the main page. */
    lumatraApi?: Services['api'];
    currentScopedIdentity?: Services['currentScopedIdentity'];
    /** Under which account and database the checkout and the labels keep their data on this device. */
    lumatraOutageAccountContext?: () => { account_key: string; resource_id: string };
    labelAccountContext?: () => { account_key: string; resource_id: string };
    /** The lease that offline work may rely on right now. */
    lumatraOfflineAuthorizationLease?: OfflineAuthorizationLease | null;
    /** The device clock counts only when it is past this moment, in milliseconds. */
    lumatraOfflineTrustedTimeFloorMs?: number;
  }
}
