import type { User } from '../../contract/core';
import type {
  Dashboard,
  DatabaseAccessData,
  DatabaseAccessSession,
  DatabaseResource,
  InquiryStore,
  PosSyncStatus,
} from '../../contract/database';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from '../core/current';
import type { RepeatableOptions } from '../core/requests/options';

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

export type ConnectionMode = DatabaseConnectionState['mode'];

/** Why a connection check runs; each word has its own label in the connection records. */
export type ConnectionTrigger =
  | 'app-start'
  | 'unclassified'
  | 'settings-system'
  | 'settings-navigation'
  | 'settings-catalog'
  | 'account-open'
  | 'inquiry-search'
  | 'checkout-open'
  | 'manual-diagnostic'
  | 'manual-retry'
  | 'visibility-resume'
  | 'read-authorization-resume'
  | 'database-realtime'
  | 'product-read-denied'
  | 'pos-node-health'
  | 'network-change'
  | 'online'
  | 'offline'
  | 'change'
  | 'varno-network-change'
  | 'resource-selected'
  | 'staff-initialization'
  | 'access-revoked'
  | 'staff-updated'
  | 'host-unpaired'
  | 'authorization-claimed'
  | 'database-unpaired'
  | 'grant-updated'
  | 'device-management';

// --- Choosing the way to the database

export interface ConnectionModeDecision {
  mode: 'lan' | 'remote' | 'unavailable';
  label: string;
  reason: string;
  /** Only with "lan": the database host's address as it was given. */
  base_url?: string;
}

export interface ConnectionModeInputs {
  resource?: DatabaseResource | null;
  /** The database that this device found on its own network, and where. */
  localResourceId?: Id | number | null;
  localStoreAccess?: boolean;
  lanBaseUrl?: string;
  online?: boolean;
}

export interface PreferredResourceInputs {
  resources?: readonly (DatabaseResource | null | undefined)[] | null;
  savedResourceId?: Id | number | null;
  localResourceId?: Id | number | null;
  localStoreAccess?: boolean;
}

export interface ConnectionModeRules {
  chooseConnectionMode(inputs?: ConnectionModeInputs): ConnectionModeDecision;
  /** Whether the session still opens this database on this way for more than a minute. */
  isSessionReusable(
    session: Partial<DatabaseAccessSession> | null | undefined,
    resourceId: unknown,
    mode: string,
    now?: number,
  ): boolean;
  selectPreferredResource(inputs?: PreferredResourceInputs): DatabaseResource | null;
}

export interface ConnectionFastPath {
  /** True on a phone that has mobile data only, where a search of the store's network can't succeed. */
  readonly skipLanProbe: () => boolean;
}

// --- One check at a time

export interface DetectionRun {
  /** False once the check was ended or replaced: its results must be dropped. */
  isCurrent(): boolean;
  readonly signal: AbortSignal;
  /** Gives the next step its own time limit. */
  checkpoint(): void;
}

export interface DatabaseDetection {
  /**
   * Runs the task, or joins the check that is already running: test what you receive, it may be another task's answer.
   * Answers nothing when the check was ended from outside.
   */
  run(task: (run: DetectionRun) => Promise<unknown>): Promise<unknown>;
  /** The target or the network changed: ends the running check; a new one is to follow. */
  invalidate(): void;
  /** The page went to the background. */
  suspend(): void;
  /** The page is being left. */
  dispose(): void;
  /** The running check, if there is one. */
  whenSettled(): Promise<unknown> | undefined;
  /** Changes with every check that starts or is ended from outside. */
  version(): number;
}

export interface ConnectionRepeatGuard {
  /** What tells one network from another; empty when unknown. */
  networkIdentity(): string;
  markSuccess(): void;
  /** A healthy connection needs no new check on the network on which the last one succeeded. */
  canReuse(connection: { healthy: boolean }): boolean;
}

// --- Product reads of the phone that wait for the connection

/** What a protected read depends on, at one moment. */
export interface DatabaseReadContext {
  /** The phone app with the whole catalogue: only there reads are held back. */
  android: boolean;
  accountId: string;
  /** Changes with each sign-in. */
  accountScope: string;
  resourceId: Id;
  hidden: boolean;
  /** A connection check runs. */
  pending: boolean;
  ready: boolean;
  session: DatabaseAccessSession | null;
  generation: number;
}

export interface ReadGuardPage {
  context(): DatabaseReadContext;
  /** Whether the address reads products of the store's database. */
  protectedRead(url: string): boolean;
  /** Settles when the running check ends. */
  waitForConnection(): Promise<unknown>;
  reconnect(): Promise<unknown>;
  lastError(): unknown;
}

export interface ReadRefusal {
  status?: number;
  code?: string;
  message: string;
}

export interface DatabaseReadGuard {
  applies(url: string, options?: RepeatableOptions): boolean;
  /** Waits until the read can go; answers the connection it goes under, or null when it needn't wait. */
  beforeRead(url: string, options?: RepeatableOptions): Promise<DatabaseReadContext | null>;
  /** Whether a refused read should be sent once more, because the connection was renewed under it. */
  recover(
    sent: DatabaseReadContext | null,
    url: string,
    options: RepeatableOptions,
    refusal: ReadRefusal,
  ): Promise<boolean>;
}

// --- The connecting dialog

export interface ConnectionFeedback {
  enabled: boolean;
  pending: boolean;
  failed: boolean;
  needsSetup: boolean;
  resourceId?: string;
  backupInUse?: boolean;
  retry?: () => unknown;
}

export interface DatabaseFeedback {
  render(feedback: ConnectionFeedback): void;
  open(): void;
  /** The Android app's network report, or what the browser knows. */
  networkState(page: Window): unknown;
}

// --- Access

export interface LoadDatabaseAccessOptions {
  /** Without one the data at hand are answered and nothing is sent. */
  trigger?: ConnectionTrigger;
  /** Never keep the present access session. */
  force?: boolean;
  /** A request that start-up sent ahead; null sends a new one. */
  databasePreload?: { read(signal: AbortSignal): Promise<DatabaseAccessData | null> } | null;
}

/** A database as it stands under the present connection: its permissions narrowed to the way in use. */
export type ProjectedDatabaseResource = DatabaseResource & { effective_permissions?: DatabaseResource['permissions'] };

export interface OwnDatabaseView {
  connectionClass: 'online' | 'offline' | 'checking';
  title: string;
  /** Empty when there is nothing to warn of. */
  alertText: string;
  /** The own host or its database is down. */
  hostOffline: boolean;
}

export interface LoadDashboardOptions {
  deferInitialInquiry?: boolean;
  /** A dashboard reply that was read in advance. */
  prefetchedData?: Dashboard | null;
  /** Whether the sign-in is still the one under which that was asked for. */
  isSameSignIn?: CurrencyTest;
}

declare global {
  interface Window {
    LumatraConnectionMode?: ConnectionModeRules;
    VarnoConnectionFastPath?: ConnectionFastPath;
    VarnoDatabaseFeedback?: DatabaseFeedback;
    VarnoDatabaseReadGuard?: { create(page: ReadGuardPage): DatabaseReadGuard };
  }
}

declare module '../core/services' {
  interface Services {
    /** The database in use, or null. */
    selectedDatabaseResource(access?: Partial<DatabaseAccessData> | null): ProjectedDatabaseResource | null;
    /** Whether requests may go out now, without a new check. */
    databaseConnectionReadyForReuse(): boolean;
    /** Settles when the inquiry may read the chosen store; fails with the reason why not. */
    ensureInquiryDatabaseAccess(): Promise<void>;
    /** The one way to ask for a connection check. Answers nothing when another check took its place. */
    loadDatabaseAccess(options?: LoadDatabaseAccessOptions): Promise<DatabaseAccessData | null | undefined>;
    /** Brings the numbers of products and categories up to date where somebody looks at them. */
    readChangedCounts(): Promise<void>;
    /** Switches to another database and says so. */
    selectDatabaseResource(resourceId: Id): Promise<DatabaseConnectionState | null>;
    /** Leads somebody without a database to where he gets one. */
    openWayToDatabase(): Promise<void>;
    /** Leads a page that has lost its database back to it, unless it has just tried in vain. */
    findDatabaseAgain(): Promise<void>;
    /** Decides anew how the chosen database is reached. */
    syncSelectedDatabaseConnection(
      access: DatabaseAccessData | null,
      options?: { force?: boolean; isCurrent?: () => boolean },
    ): Promise<DatabaseConnectionState | null>;

    databaseReadGuard: DatabaseReadGuard;
    databaseDetection: DatabaseDetection;
    databaseConnectionRepeatGuard: ConnectionRepeatGuard;
    renderDatabaseConnectionFeedback(): void;
    /** Forgets a connection check that waits for the network to settle. */
    cancelDatabaseNetworkRefresh(): void;
    refreshDatabaseConnectionAfterNetworkChange(event?: { type: string } | null): void;

    /** Returns a phone on the server's relay to the store's network, once nothing is being edited or written. */
    applyPendingAndroidLanRecovery(): Promise<void>;

    /** The older point-of-sale connection of this computer, when the page runs on the store's own computer. */
    localLegacyConnection(storeId?: string): PosSyncStatus | null;
    renderOwnDatabaseStatus(data?: OwnDatabaseViewData | null): void;
    refreshOwnDatabaseStatus(): Promise<void>;
    schedulePosStatusRefresh(enabled?: boolean): void;

    // A store id that isn't given is the one chosen in the inquiry.
    inquiryStoreDatabaseResource(storeId?: string): ProjectedDatabaseResource | null;
    isOwnInquiryStore(storeId?: string): boolean;
    isAuthorizedInquiryStore(storeId?: string): boolean;
    mergeAuthorizedInquiryStores(stores: InquiryStore[], access: DatabaseAccessData | null): InquiryStore[];
    renderStoreCatalogs(stores: InquiryStore[]): void;
    updatePriceStoreSourceNote(): void;

    /** The chosen database forbids this device to see products on the present way. */
    matrixProductReadDenied(): boolean;
    /** Empties the product lists and says why; always answers false. */
    showMatrixProductRestriction(): false;
    canUseSelectedDatabaseRead(storeId?: string): boolean;
    canUseSelectedDatabaseWrite(storeId?: string): boolean;
    canCreateProductInSelectedDatabase(storeId?: string): boolean;
    canManagePosSuppliers(): boolean;
    /** The account's own right to manage suppliers, whether or not the database answers. */
    hasSupplierRight(): boolean;
    /** The looser question, asked before the editor opens: might this store be written on some way? */
    selectedDatabaseMayWrite(storeId?: string): boolean;

    /** Draws the database access panel and keeps the data. */
    renderDatabaseAccess(access: DatabaseAccessData): void;
    /** Makes a device code; after a refusal for an old sign-in, once more when the owner has signed in again. */
    generateDatabasePairing(
      request: unknown,
      button: HTMLButtonElement | null,
      options?: { resourceId?: Id; reauthAttempted?: boolean },
    ): Promise<unknown>;
    /** Binds the computer that opened this page for it; false when the page was opened for something else. */
    openComputerBindingFromClient(): Promise<boolean>;
    renderClientSurface(account?: Partial<User>): void;
    /** Fails, and leaves the page, when the record is of somebody else than who signed in. */
    assertCanonicalIdentity(user: User): Promise<void>;
    loadDashboard(options?: LoadDashboardOptions): Promise<void>;
    renderDesktopOverview(dashboard: Dashboard): void;
    /** The page didn't start: there is nothing to show but why. */
    showOverviewFailure(reason: string): void;
    showOverviewSilence(): void;
  }
}

/** What the database's status is drawn from: the dashboard, or just the signed-in user. */
export type OwnDatabaseViewData = Partial<Omit<Dashboard, 'current_user'>> & {
  current_user?: Partial<User> | null;
  authorized_lan_database?: DatabaseResource;
};

declare module '../core/state' {
  interface AppState {
    /** The overview as last loaded; its `current_user` goes before `account`. */
    dashboard: Dashboard | null;
    databaseAccess: DatabaseAccessData | null;
    databaseConnection: DatabaseConnectionState | null;
    /** How the database's status was last drawn; absent before the first time. */
    ownDatabaseClass?: OwnDatabaseView['connectionClass'];
  }
}
