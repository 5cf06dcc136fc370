import type { CashierList, CashierRecord } from '../../contract/cashier';
import type { CategoryShortcutConfig } from '../../contract/catalog';
import type { PaymentPolicy } from '../../contract/checkout';
import type { User } from '../../contract/core';
import type {
  DatabaseAccessData,
  DatabaseAccessSession,
  DatabaseResource,
  DeviceGrantPermissions,
  DeviceGrantRecord,
  PermissionCode,
  ShopRole,
} from '../../contract/database';
import type {
  DeviceMetadata,
  PersonProfileRecord,
  StaffWorkspaceReply,
  TeamPeopleList,
  TeamPersonRecord,
} from '../../contract/people';
import type { Id } from '../../contract/values';
import type { MappedSettingsBackupResult } from '../cashier/services';
import type { Markup } from '../core/dom';
import type { TeamTarget } from '../core/navigation/sub-targets';

/** The rights of one device: reading and changing products and seeing reports, in the shop and from outside. */
export type GrantRights = Omit<DeviceGrantPermissions, 'permission_policy'>;

export interface MatrixOptions {
  disabled?: boolean;
  /** One short line a network, without explanations. */
  compact?: boolean;
  remoteHint?: boolean;
}

export interface GrantCardOptions {
  status: string;
  statusLabel: string;
  canEdit?: boolean;
  canRevoke?: boolean;
  canChangeState?: boolean;
  canDelete?: boolean;
  /** Empty for a device that never came. */
  lastUsed?: string;
  /** Controls of the caller's own for a card that can't be edited. */
  compatibilityControls?: Markup | null;
}

/** What is sent to switch a device off or on; the same again until the outcome is known. */
export interface GrantStateIntent {
  readonly enabled: boolean;
  readonly expected_grant_version: number;
  readonly operation_id: string;
}

export interface GrantDeleteIntent {
  readonly resource_id: Id;
  readonly expected_grant_version: number;
  readonly operation_id: string;
}

export interface GrantEditToken {
  readonly key: string;
  readonly generation: number;
}

/** What a grant or a database says of rights. */
export type GrantedRecord = Pick<
  DeviceGrantRecord,
  'permissions' | 'network_permissions' | 'granted_access_scopes' | 'developer_remote_allowed'
>;

/** Cards are the elements marked `data-device-grant-edit`; what the user has begun on them outlives a new drawing. */
export interface DevicePermissionMatrix {
  choices(grant: GrantedRecord): GrantRights;
  markup(flags?: GrantRights, options?: MatrixOptions): Markup;
  /** What is ticked inside the container. */
  collect(container: ParentNode): DeviceGrantPermissions;
  editor(grant: DeviceGrantRecord, flags?: GrantRights, disabled?: boolean): Markup;
  summary(grant: GrantedRecord): string;
  grid(grant: GrantedRecord): Markup;
  /** Fills the places below the root that are marked for a matrix, or for what the account is in the shop. */
  init(root?: ParentNode): void;

  /** Beside the matrix: what the account is in the shop. */
  roleField(present?: ShopRole, chosen?: ShopRole, disabled?: boolean): Markup;
  chosenRole(container: ParentNode): ShopRole | undefined;
  /** Undefined while it is left as it was: another card of the account may have changed it since. */
  changedRole(container: ParentNode): ShopRole | undefined;

  grantCard(grant: DeviceGrantRecord, options: GrantCardOptions): Markup;
  /** Before the cards are drawn: another scope makes all earlier cards stale. */
  setGrantScope(scope: string, grants: readonly DeviceGrantRecord[]): void;
  isCurrentGrantEditor(card: HTMLElement): boolean;
  /** Marks the card as saving; fails while another save of it runs. */
  beginGrantEdit(card: HTMLElement): GrantEditToken;
  finishGrantEdit(token: GrantEditToken | null | undefined, forget?: boolean): void;
  getGrantStateIntent(card: HTMLElement): GrantStateIntent | null;
  prepareGrantState(card: HTMLElement, enabled: boolean, version: number): GrantStateIntent;
  clearGrantStateIntent(card: HTMLElement): void;
  getGrantDeleteIntent(card: HTMLElement): GrantDeleteIntent | null;
  prepareGrantDelete(card: HTMLElement, resourceId: Id, version: number): GrantDeleteIntent;
  clearGrantDeleteIntent(card: HTMLElement): void;

  /** The database with its permissions narrowed to the way in use. */
  project(resource: DatabaseResource, mode: string, session: DatabaseAccessSession | null): DatabaseResource;
  /** The permission that a request needs on this device, or null. */
  requestPermission(path: string): PermissionCode | null;
  /**
   * Hides below the root what the chosen database doesn't let this device see: `data-device-permission="owner"` from
   * everybody but its owner, `data-device-permission="sales"` from devices without the right to its sales.
   */
  applyVisibility(resource: DatabaseResource | null, root: ParentNode): void;
}

/** Printing labels on the staff's own page, where requests take another way. */
export interface EmployeeLabels {
  /** Each sign-in has an epoch of its own. */
  context(): { logged_in: boolean; epoch: number; operator: Id; device: Id; store: Id };
  api(operation: string, payload: Readonly<Record<string, unknown>>, resourceId: Id): Promise<unknown>;
}

/** Asks the team's routes: a read when there is no body. Failures carry `status` and, where the server named it, `field`. */
export type TeamRequest = <Reply>(path: string, body?: object) => Promise<Reply>;

export interface PeopleListOptions {
  storeId: Id;
  scopeKey: string;
  api: TeamRequest;
  /** Adds the caller's own controls to the card of a person who may be edited. */
  renderActions?: (body: HTMLElement, person: TeamPersonRecord, request: TeamRequest) => void;
  isCurrent?: () => boolean;
  /** Without a store: people can be prepared, not saved. */
  draftOnly?: boolean;
  initialData?: TeamPeopleList | null;
  getConnectionMode?: () => string;
}

/** People and devices of a store, in any element that is given to it, and the forms that add new ones. */
export interface TeamPeople {
  /** Done when the first list is shown; fails as its request does. */
  mount(container: HTMLElement, options: PeopleListOptions): Promise<void>;
  mountDraft(container: HTMLElement, options: Pick<PeopleListOptions, 'scopeKey' | 'isCurrent'>): Promise<void>;
  /** A creation of unknown outcome is kept for the next list of the same store. */
  dispose(container: HTMLElement): void;
  /** While somebody asks whether it still holds, the list is there to read only. */
  setChecking(container: HTMLElement, isChecking: boolean): void;
  openCreator(container: HTMLElement): void;
}

export interface EmployeeCard {
  /** Fills the summary of one person's card. */
  render(
    container: HTMLElement,
    person: TeamPersonRecord,
    list?: Partial<TeamPeopleList>,
    connectionMode?: string,
    options?: { readOnly?: boolean },
  ): void;
  /** Taken over from the shop's older program. */
  isOriginalDevice(person: TeamPersonRecord): boolean;
}

/** Call it to take the editor away. */
export interface ProfileEditor {
  (): void;
  ensureLoaded(): Promise<void>;
  reload(): Promise<void>;
}

export interface PersonProfiles {
  mount(
    container: HTMLElement,
    person: TeamPersonRecord & { sharedEnable?: boolean },
    request: TeamRequest,
    afterChange?: () => unknown,
    onProfile?: (profile: PersonProfileRecord) => void,
  ): ProfileEditor;
}

export interface TerminalLinkOptions {
  storeId: Id;
  api: TeamRequest;
  isCurrent?: () => boolean;
  canInteract?: () => boolean;
  canManage?: boolean;
  /** The list of devices has been held against that of the shop's older program. */
  sourceVerified?: boolean;
  afterSave?: () => unknown;
}

/** Which card reader stands beside a till. */
export interface PaymentTerminalLinks {
  /** Answers how to take it away. */
  mount(host: HTMLElement, person: TeamPersonRecord, options: TerminalLinkOptions): () => void;
}

export type RosterKind = 'people' | 'cashiers' | 'shortcuts' | 'payment' | 'summaries';

/** A person as the device remembers her: enough to find her and see what is open to her. */
export type SavedPerson = Pick<
  TeamPersonRecord,
  | 'id'
  | 'publicid'
  | 'display_name'
  | 'device_name'
  | 'job_key'
  | 'status'
  | 'login_account'
  | 'read_only_device'
  | 'username'
  | 'staff_number'
  | 'user_number'
> &
  Partial<Pick<TeamPersonRecord, 'object_type' | 'source_device_id' | 'feature_permissions'>> & {
    device_metadata?: Pick<
      DeviceMetadata,
      'binding_state' | 'device_label' | 'device_type' | 'device_model' | 'client_name'
    >;
  };

/** What the device keeps of each kind: never a right to change anything. */
export interface RosterCopies {
  people: Pick<
    TeamPeopleList,
    | 'enabled'
    | 'legacy_pending'
    | 'job_options'
    | 'job_details'
    | 'feature_permission_catalog'
    | 'cashier_registers'
    | 'cashier_devices'
  > & { store_id: Id; items: SavedPerson[] };
  cashiers: Pick<CashierList, 'supported' | 'resource_id' | 'version' | 'total'> & {
    items: Pick<CashierRecord, 'id' | 'number' | 'name' | 'note' | 'disabled'>[];
    capabilities: Record<string, never>;
  };
  shortcuts: CategoryShortcutConfig;
  payment: Omit<PaymentPolicy, 'store_id' | 'scope'>;
  summaries: { period: string; items: Record<string, string> };
}

/** What the server answers about each of the tills' settings. */
export interface SettingReplies {
  shortcuts: CategoryShortcutConfig;
  payment: PaymentPolicy;
}

export type Fetch<Reply> = (signal?: AbortSignal) => Promise<Reply> | Reply;
export interface CopyOptions {
  /** Fails when the reply couldn't be kept. */
  requireBackup?: boolean;
}

export interface RosterBackupResult {
  complete: boolean;
  people: boolean;
  cashiers: boolean;
  settings?: boolean;
  error?: string;
  people_count?: number;
  cashier_count?: number;
  /** What isn't up to date, in words. */
  pending?: string[];
}

/** How the lists of people and cashiers went, which a phone copies after the products. */
export interface CopiesAfterProducts {
  team_backup?: RosterBackupResult;
  cashier_settings_backup?: MappedSettingsBackupResult;
}

/** Keeps the team's and the tills' lists on the device, for when the store can't be reached. */
export interface TeamBackup {
  cached<Kind extends RosterKind>(kind: Kind): RosterCopies[Kind] | null;
  /** The line above a copy: of when it is, and that it can only be read. */
  copyNote(kind: RosterKind): string;
  rememberPeople(list: TeamPeopleList, storeId: Id): RosterCopies['people'];
  rememberCashiers(list: CashierList): RosterCopies['cashiers'];
  rememberSetting<Kind extends keyof SettingReplies>(kind: Kind, reply: SettingReplies[Kind]): RosterCopies[Kind];
  settingRequest<Kind extends keyof SettingReplies>(
    kind: Kind,
    fetch: Fetch<SettingReplies[Kind]>,
    options?: CopyOptions,
  ): Promise<SettingReplies[Kind]>;
  summaryRequest(
    cashierId: number | string,
    period: string,
    kind: string,
    fetch: Fetch<string>,
    options?: CopyOptions,
  ): Promise<string>;
  cachedSummary(cashierId: number | string, period: string, kind: string): string | null;
  contextRequest(fetch?: Fetch<StaffWorkspaceReply>): Promise<StaffWorkspaceReply>;
  cashiersRequest(fetch?: Fetch<CashierList>, options?: CopyOptions): Promise<CashierList>;
  peopleApi(api: TeamRequest, resourceId: Id, storeId: Id): TeamRequest;
  /** Of the present account and store, after a refusal. */
  forget(): void;
  /** Answers that are still on their way aren't kept. */
  invalidate(): void;
  backup(): Promise<RosterBackupResult>;
  /** Shows the people that the device remembers; false when it remembers none. */
  showPeople(container: HTMLElement): boolean;
  matchesPerson(
    person: Partial<TeamPersonRecord>,
    search: string,
    job: string,
    status: string,
    isStrict?: boolean,
  ): boolean;
}

/** The store whose people are shown. Counts only while `scopeKey` is the present team panel scope. */
export interface StaffWorkspaceStore {
  scopeKey: string;
  resourceId: Id;
  storeId: Id;
  /** Milliseconds. */
  checkedAt: number;
  /** The store's computer was away: nobody could tell which devices its older program has. */
  lacksDevices: boolean;
}

/** What each cashier's card says of the day, for the device to keep. */
export interface CashierCardSummary {
  backup(list: RosterCopies['cashiers'], isCurrent: () => boolean): Promise<boolean>;
}

declare global {
  interface Window {
    VarnoDevicePermissionMatrix?: DevicePermissionMatrix;
    VarnoTeamPeople?: TeamPeople;
    VarnoEmployeeCard?: EmployeeCard;
    VarnoPersonProfiles?: PersonProfiles;
    VarnoPaymentTerminalLinks?: PaymentTerminalLinks;
    VarnoTeamBackup?: TeamBackup;
    VarnoCashierCardSummary?: CashierCardSummary;
    /** Only on the staff's own page. */
    VarnoEmployeeLabels?: EmployeeLabels;
  }
}

declare module '../core/services' {
  interface Services {
    /** The team's lists belong to another store now. */
    invalidateTeamPanelViews(): void;
    loadAccount(): Promise<void>;
    loadAccountTerminals(): Promise<void>;
    /** Shows who works in the shop. Answers nothing when there is no store to show, or a newer call took its place. */
    loadStaffWorkspace(options?: { force?: boolean; useStoreHint?: boolean }): Promise<StaffWorkspaceStore | undefined>;
    /**
     * Copies the team's and the till's records to the phone after the products, and notes on the result how that went.
     * Fails with `requireCurrent` when they are of another account or database by now.
     */
    refreshAndroidCashierBackups(products: CopiesAfterProducts, requireCurrent: () => void): Promise<void>;
    /** A JSON list: resource at 2, database fingerprint at 3, grant version at 5, permission version at 6. */
    teamPanelScope(): string;
    /** A read when there is no body. */
    teamPeopleApi<Reply = unknown>(path: string, body?: unknown, signal?: AbortSignal): Promise<Reply>;
  }
}

declare module '../core/state' {
  interface AppState {
    /** The signed-in account as last read; the dashboard's user goes before it. */
    account: User | null;
    teamTarget: TeamTarget | null;

    deviceGrantActivityRead?: { data: DatabaseAccessData; scope: string; promise: Promise<void> } | null;
    staffWorkspaceRead?: { scope: string; promise: Promise<StaffWorkspaceStore | undefined> } | null;
    staffWorkspaceVerifiedStore?: StaffWorkspaceStore | null;
  }
}
