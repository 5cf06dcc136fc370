import type { User } from '../../contract/core';
import type {
  DatabaseAccessSession,
  DatabaseResource,
  DeviceGrantPermissions,
  DeviceGrantRecord,
  PermissionCode,
} from '../../contract/database';
import type { Id } from '../../contract/values';
import type { ProductBackupResult } from '../backup/services';
import type { Markup } from '../core/dom';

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
  /** Fills the places below the root that are marked for a matrix. */
  init(root?: ParentNode): void;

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

declare global {
  interface Window {
    VarnoDevicePermissionMatrix?: DevicePermissionMatrix;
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
    loadStaffWorkspace(options?: { force?: boolean }): Promise<void>;
    /**
     * Copies the team's and the till's records to the phone after the products, and notes on the result how that went.
     * Fails with `requireCurrent` when they are of another account or database by now.
     */
    refreshAndroidCashierBackups(products: ProductBackupResult, requireCurrent: () => void): Promise<void>;
    /** A JSON list: resource at 2, database fingerprint at 3, grant version at 5, permission version at 6. */
    teamPanelScope(): string;
    /** A read when there is no body. */
    teamPeopleApi(path: string, body?: unknown, signal?: AbortSignal): Promise<unknown>;
  }
}

export type TeamTarget = 'staff' | 'cashiers' | 'adjustment' | 'payroll';

declare module '../core/state' {
  interface AppState {
    /** The signed-in account as last read; the dashboard's user goes before it. */
    account: User | null;
    teamTarget: TeamTarget | null;

    // The developers' list of users
    userOffset: number;
    userPageSize: number;
    userTotal: number;
    userQuery: string;
    userUsageRange: string;
    userUsageStart: string;
    userUsageEnd: string;
    userUsage: Map<Id, unknown>;

    deviceGrantActivityRead?: Promise<unknown> | null;
    staffWorkspaceRead?: Promise<unknown> | null;
    staffWorkspaceResource?: Id;
    /** Counts only while `scopeKey` is the present team panel scope. */
    staffWorkspaceVerifiedStore?: { scopeKey: string } | null;
  }
}
