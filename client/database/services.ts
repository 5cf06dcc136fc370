import type { User } from '../../contract/core';
import type {
  Dashboard,
  DatabaseAccessData,
  DatabaseAccessSession,
  DatabaseResource,
  DeviceGrantRecord,
  InquiryStore,
  PosSyncStatus,
} from '../../contract/database';
import type { Id, Instant } from '../../contract/values';
import type { Markup } from '../core/dom';
import type { DatabaseConnectionState } from '../core/initial-state';
import type { RepeatableOptions } from '../core/requests/call';

export type { DatabaseConnectionState } from '../core/initial-state';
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

// --- The trace of connection checks

export type NetworkTransport = 'wifi' | 'cellular' | 'ethernet' | 'offline' | 'unknown';
export type TraceResult = 'pending' | 'success' | 'failed' | 'cancelled';

export interface NetworkRecord {
  transport: NetworkTransport;
  internet_validated?: boolean;
  active_internet_validated?: boolean;
  active_transport?: NetworkTransport;
  ssid?: string;
  wifi_ip?: string;
  internet?: boolean;
  wifi_is_default?: boolean;
  client_public_ip?: string;
  computer_public_ip?: string;
  computer_network_name?: string;
  computer_adapter_name?: string;
  computer_name?: string;
}

export interface RouteRecord {
  mode: ConnectionMode;
  host_online?: boolean;
  host_connection_online?: boolean;
  /** What was tried when the way ended as "unavailable". */
  attempted_mode?: 'lan' | 'remote' | 'local';
  resource_id?: Id;
  label?: string;
  reason?: string;
  resource_name?: string;
  database_name?: string;
  computer_name?: string;
  database_ip?: string;
  database_port?: string;
}

export interface TraceError {
  message: string;
  name?: string;
  status?: number;
  code?: string;
}

export interface TraceStepRecord {
  id: string;
  label: string;
  elapsed_ms: number;
  result: TraceResult;
  detail?: string;
  error_details?: TraceError;
  error?: string;
}

export interface DatabaseConnectionRecord {
  id: string;
  created_at: Instant;
  trigger: string;
  network: NetworkRecord;
  /** Empty in an old record whose way can no longer be read. */
  route: Partial<RouteRecord>;
  elapsed_ms: number;
  result: TraceResult;
  steps: TraceStepRecord[];
  error_details?: TraceError;
  error?: string;
  /** The steps that did not finish. */
  failure_steps?: string[];
}

export interface ConnectionTraceStep {
  finish(result?: string, detail?: string): TraceStepRecord;
  fail(error: unknown): TraceStepRecord;
}

export interface ConnectionTraceRecord {
  bindSignal(signal: AbortSignal): ConnectionTraceRecord;
  setRoute(route: unknown): ConnectionTraceRecord;
  step(id: string, label: string): ConnectionTraceStep;
  finish(result?: string, error?: unknown): DatabaseConnectionRecord;
  fail(error: unknown): DatabaseConnectionRecord;
  snapshot(): DatabaseConnectionRecord;
}

export type TraceEvent = 'started' | 'updated' | 'finished' | 'cleared';
export type TraceListener = (event: TraceEvent, record?: DatabaseConnectionRecord) => void;

export interface ConnectionTrace {
  start(trigger?: string): ConnectionTraceRecord;
  /** Copies of the finished records, newest first. */
  history(): DatabaseConnectionRecord[];
  clear(): void;
  subscribe(listener: TraceListener): () => void;
}

export interface ConnectionTraceOptions {
  storage?: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> | null;
  clock?: () => number;
  now?: () => string;
  network?: () => unknown;
  networkDetails?: (route: Partial<RouteRecord>) => unknown;
}

export interface ConnectionTraceModule {
  create(options?: ConnectionTraceOptions): ConnectionTrace;
  MAX_HISTORY: number;
  normaliseNetwork(report: unknown): NetworkRecord;
  normaliseRoute(route: unknown): RouteRecord | undefined;
  describeError(error: unknown): string;
  describeFailure(record: DatabaseConnectionRecord): string;
  explainConnection(record: DatabaseConnectionRecord): string[];
  failureSummary(record: DatabaseConnectionRecord): { reason: string; action: string } | null;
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
}

declare global {
  interface Window {
    LumatraConnectionMode?: ConnectionModeRules;
    VarnoConnectionFastPath?: ConnectionFastPath;
    LumatraDatabaseConnectionTrace?: ConnectionTraceModule;
    VarnoDatabaseFeedback?: DatabaseFeedback;
    VarnoDatabaseReadGuard?: { create(page: ReadGuardPage): DatabaseReadGuard };
  }
}

declare module '../core/services' {
  interface Services {
    /** The database in use, or null. Remembers the choice. */
    selectedDatabaseResource(access?: Partial<DatabaseAccessData> | null): ProjectedDatabaseResource | null;
    activeDatabaseResources(access?: Partial<DatabaseAccessData> | null): DatabaseResource[];
    /** The same database with the network addresses that the account knows of it. */
    databaseResourceWithKnownLan<T extends DatabaseResource | null>(resource: T): T;
    /** Whether requests may go out now, without a new check. */
    databaseConnectionReadyForReuse(): boolean;
    /** Settles when the inquiry may read the chosen store; fails with the reason why not. */
    ensureInquiryDatabaseAccess(): Promise<void>;
    /** The one way to ask for a connection check. Answers nothing when another check took its place. */
    loadDatabaseAccess(options?: LoadDatabaseAccessOptions): Promise<DatabaseAccessData | null | undefined>;
    /** Switches to another database and says so. */
    selectDatabaseResource(resourceId: Id): Promise<DatabaseConnectionState | null>;
    /** Decides anew how the chosen database is reached. */
    syncSelectedDatabaseConnection(
      access: DatabaseAccessData | null,
      options?: { force?: boolean; isCurrent?: () => boolean },
    ): Promise<DatabaseConnectionState | null>;
    refreshDatabaseCapabilitiesInBackground(resource: DatabaseResource | null): void;

    databaseReadGuard: DatabaseReadGuard;
    databaseDetection: DatabaseDetection;
    databaseConnectionTrace: ConnectionTrace;
    databaseConnectionRepeatGuard: ConnectionRepeatGuard;
    renderDatabaseConnectionFeedback(): void;
    databaseConnectionComputerName(resource: unknown): string;
    /** Forgets a connection check that waits for the network to settle. */
    cancelDatabaseNetworkRefresh(): void;
    refreshDatabaseConnectionAfterNetworkChange(event?: { type: string } | null): void;

    /** Returns a phone on the server's relay to the store's network, once nothing is being edited or written. */
    applyPendingAndroidLanRecovery(): Promise<void>;
    cancelAndroidLanRecovery(): void;

    /** The older point-of-sale connection of this computer, when the page runs on the store's own computer. */
    localLegacyConnection(storeId?: string): PosSyncStatus | null;
    ownDatabaseView(data: OwnDatabaseViewData): OwnDatabaseView;
    renderOwnDatabaseStatus(data?: OwnDatabaseViewData | null): void;
    refreshOwnDatabaseStatus(): Promise<void>;
    schedulePosStatusRefresh(enabled?: boolean): void;
    renderPosSync(status: PosSyncStatus): void;

    // A store id that isn't given is the one chosen in the inquiry.
    inquiryResourceForStore(store: InquiryStore | null | undefined): DatabaseResource | null;
    inquiryStoreDatabaseResource(storeId?: string): ProjectedDatabaseResource | null;
    isOwnInquiryStore(storeId?: string): boolean;
    isAuthorizedInquiryStore(storeId?: string): boolean;
    mergeAuthorizedInquiryStores(stores: InquiryStore[], access: DatabaseAccessData | null): InquiryStore[];
    availableInquiryStores(stores: InquiryStore[]): InquiryStore[];
    renderStoreCatalogs(stores: InquiryStore[]): void;
    updatePriceStoreSourceNote(): void;
    inquiryStoreOptionLabel(store: InquiryStore): string;

    /** The chosen database forbids this device to see products on the present way. */
    matrixProductReadDenied(): boolean;
    /** Empties the product lists and says why; always answers false. */
    showMatrixProductRestriction(): false;
    canUseSelectedDatabaseRead(storeId?: string): boolean;
    canUseSelectedDatabaseWrite(storeId?: string): boolean;
    canCreateProductInSelectedDatabase(storeId?: string): boolean;
    canManagePosSuppliers(): boolean;
    /** The looser question, asked before the editor opens: might this store be written on some way? */
    selectedDatabaseMayWrite(storeId?: string): boolean;

    /** Draws the database access panel and keeps the data. */
    renderDatabaseAccess(access: DatabaseAccessData): void;
    databaseAccessStatusLabel(status: string): string;
    /** What a device may do in a database, as a table to read. */
    databasePermissionGrid(record: DatabaseResource | DeviceGrantRecord): Markup;
    /** Makes a device code; after a refusal for an old sign-in, once more when the owner has signed in again. */
    generateDatabasePairing(
      request: unknown,
      button: HTMLButtonElement | null,
      options?: { resourceId?: Id; reauthAttempted?: boolean },
    ): Promise<unknown>;
    /** Binds the computer that opened this page for it; false when the page was opened for something else. */
    openComputerBindingFromClient(): Promise<boolean>;
    renderClientSurface(account?: Partial<User>): void;
    renderCurrentSurfaceGuide(storeHost: boolean, detecting?: boolean): void;
    loadDashboard(options?: LoadDashboardOptions): Promise<void>;
    /** Leaves the page when this is not the person who signed in. */
    assertCanonicalIdentity(user: User): Promise<void>;
    renderDesktopOverview(dashboard: Dashboard): void;
    /** The page didn't start: there is nothing to show but why. */
    showOverviewFailure(reason: string): void;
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
    /** How the database's status was last drawn; absent before the first time. */
    ownDatabaseClass?: OwnDatabaseView['connectionClass'];
  }
}
