import type {
  LeaseSigningKey,
  OfflineAuthorizationLease,
  PlatformStatus,
  ScopedCapabilities,
  User,
} from '../../contract/core';
import type { DatabaseAccessSession, DatabaseResource } from '../../contract/database';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from './current';
import type { CatalogBackupContext, DatabaseBackupApiContext, ScopedIdentity } from './identity';
import type {
  PurchaseTarget,
  RateTarget,
  SalaryTarget,
  SalesTarget,
  TeamTarget,
  ToolsTarget,
} from './navigation/sub-targets';
import type { ApiOptions } from './requests/options';
import type { ScopedCapabilityRuntime } from './rights/capabilities';

export interface NoticeOptions {
  /** What the message is about: colour and sign follow it. "error" for errors, "success" otherwise. */
  tone?: 'success' | 'info' | 'warning' | 'error' | 'cancel';
  /** On the phone the remaining seconds are shown only when asked for. */
  showCountdown?: boolean;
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

/** What a catalogue read depended on when it began. */
export interface CatalogRead {
  resourceId: string;
  sequence: number;
  generation?: number;
  backupContext?: DatabaseBackupApiContext;
  quiet?: boolean;
}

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

  /** Shows the tab, and loads it unless told not to. */
  switchTab(tab: string, options?: { load?: boolean }): Promise<void>;
  loadVisiblePanel(panel: string, target?: string | null): Promise<void>;
  /** Reports why a tab could not be loaded. */
  handleTabLoadFailure(tab: string, error: unknown): void;
  /** True when the checkout may open; says why not, unless the caller has lost interest. */
  ensureDatabaseConnectionBeforeCheckout(isWanted?: () => boolean): Promise<boolean>;
  /** Whether the view on screen belongs to an area with pages of its own. */
  setSubpageDetailShell(active: boolean): void;
  consumeNativeBackNavigation(): boolean;

  /** The openers of areas take any text, correct it to a page that the account may see, and fail as its load does. */
  openTeam(target?: TeamTarget | (string & {})): Promise<void>;
  openSalary(target?: SalaryTarget | (string & {})): Promise<void>;
  openPurchase(target?: PurchaseTarget | (string & {})): Promise<void>;
  openTools(target?: ToolsTarget | (string & {})): Promise<void>;
  openRate(target?: RateTarget | (string & {})): Promise<void>;
  /** `preserveDocuments` keeps the phone's list of documents as the user left it. */
  openSales(target?: SalesTarget | (string & {}), options?: { preserveDocuments?: boolean }): Promise<void>;
  activateSettingsPanel(pane: string): void;

  scopedCapabilityRuntime: ScopedCapabilityRuntime;
  /** The account has a store of its own to search in. */
  hasOwnPosBinding(): boolean;
  logoutCurrentUser(): Promise<void>;
}

export const services = {} as Services;

export function provide(members: Partial<Services>): void {
  Object.assign(services, members);
}

/** The newest catalogue read that failed, and what it was reading. */
export interface CatalogReadFailure {
  connectionGeneration: number;
  resourceId: Id;
  message: string;
}

declare module './state' {
  interface AppState {
    noticeTimer: number | null;
    databaseAccessSession: DatabaseAccessSession | null;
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

    /** Which page of the purchase area is open; null while another area is. */
    purchaseTarget?: PurchaseTarget | null;
    /** Settles once the start has read the account's stores, or has failed: nobody can search in them before. */
    overviewRead?: Promise<void>;
    /** The start tab opens once a page. */
    startTabOpened?: boolean;

    /** Writes of this phone on their way: the connection isn't switched under them. */
    androidLanRecoveryWrites?: number;
    /** The last session for checkout and cashier requests, and what it was asked for. */
    postingSession?: { key: string; session: DatabaseAccessSession } | null;

    /** For whose shop the page has worked last; absent once they are known to have lost it. */
    lastKnownIdentity?: ScopedIdentity | null;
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
    labelAccountContext?: () => { account_key: string; resource_id: string; former_resource_id?: string };
    /** The lease that offline work may rely on right now. */
    lumatraOfflineAuthorizationLease?: OfflineAuthorizationLease | null;
    /** The device clock counts only when it is past this moment, in milliseconds. */
    lumatraOfflineTrustedTimeFloorMs?: number;
  }
}
