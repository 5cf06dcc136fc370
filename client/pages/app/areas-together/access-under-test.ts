/*
 * Builds a page with the database cards for tests and records what they do. Constructing an
 * AccessPage clears storage, document and shared state, provides scripted services, starts the
 * team and database areas, and draws. From then on requests go to answer and questions to confirm,
 * both of which a test may replace, while sent, said and asked keep what went out. State and
 * services are shared, so a new page takes over from the one before.
 */
import { vi } from 'vitest';
import type { DatabaseAccessData, DatabaseResource, DeviceGrantRecord } from '../../../../contract/database';
import type { ApiOptions } from '../../../core/requests/options';
import { received } from '../../../core/requests/received-under-test';
import { signIn } from '../../../core/requests-under-test';
import { provide, services } from '../../../core/services';
import { beginState, state } from '../../../core/state';
import { startDatabaseAccess } from '../../../database/access/access';
import ownerCards from '../../../database/access/owner.html?raw';
import databaseCards from '../../../database/access/panel.html?raw';
import hostCard from '../../../database/pairing/host-binding.html?raw';
import { accessData, storeDatabase, storeOwner } from '../../../database/records-under-test';
import { start as startTeam } from '../../../team/start';
import type { DialogOptions } from '../../../ui/services';

/** For tests: the cards of database access, as the owner of database 7 sees them, with a server that answers as told. */

export interface SentRequest {
  path: string;
  method: string;
  body: Record<string, unknown>;
}

/**
 * The changes replace whole members: a test that changes permissions has to change
 * network_permissions too if both should agree.
 */
export function grantRecord(changes: Partial<DeviceGrantRecord> = {}): DeviceGrantRecord {
  const scopes = { lan_read: true, lan_write: false, remote_read: false, remote_write: false };
  return {
    id: 'g1',
    resource_id: '7',
    staff_role: 'external',
    status: 'active',
    is_owner: false,
    permissions: ['view_products'],
    network_permissions: { lan: ['view_products'], remote: [] },
    granted_access_scopes: scopes,
    developer_remote_allowed: true,
    user_id: '2',
    username: 'ana',
    display_name: 'Ana',
    user_number: '100002',
    avatar_url: '',
    device_name: 'Celular',
    device_model: 'Moto G54',
    device_id: 'a'.repeat(64),
    grant_version: 1,
    last_used_at: null,
    can_edit: true,
    can_change_state: true,
    can_delete: true,
    ...changes,
  };
}

/**
 * An owner who may do everything with one grant; grants passed in replace that list instead of
 * adding to it.
 */
export function ownerAccess(changes: Partial<DatabaseAccessData> = {}): DatabaseAccessData {
  return accessData({
    grants: [grantRecord()],
    authorization_available: true,
    authorization_resources: [{ id: '7', name: '好运超市' }],
    authorization_allowed: true,
    can_revoke_grants: true,
    grants_per_resource: true,
    grant_cards: true,
    can_change_grant_state: true,
    grant_state_supported: true,
    can_delete_grants: true,
    ...changes,
  });
}

export class AccessPage {
  /** What the server lists; drawn anew with every reading. */
  access: DatabaseAccessData;
  /**
   * Read whenever the service is asked, so a test can change it after the page is built.
   */
  chosen: DatabaseResource | null = storeDatabase();
  readonly sent: SentRequest[] = [];
  readonly said: string[] = [];
  readonly asked: DialogOptions[] = [];
  /** What the server says to a change; what it throws arrives as it is. */
  answer: (request: SentRequest) => unknown = () => null;
  /** What the user says to a question. */
  confirm: () => boolean = () => true;

  constructor(access = ownerAccess()) {
    this.access = access;
    // What was begun on the cards is kept for as long as a sign-in lasts.
    signIn(String(Math.random()));
    localStorage.clear();
    sessionStorage.clear();
    document.body.innerHTML = `<button class="tab" data-tab="outage"></button>${databaseCards}${hostCard}${ownerCards}`;
    // Other modules hold this same object, so it is emptied member by member instead of being
    // replaced.
    for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
    // The account is a copy, so replacing one of its members leaves the shared record as it was.
    beginState({ account: { ...storeOwner }, dashboard: null, databaseAccess: null, databaseConnection: null });
    this.#provide();
    startTeam();
    startDatabaseAccess();
    // Comes last, because renderDatabaseAccess isn't among the services provided above and has to
    // come from the areas just started.
    this.draw();
  }

  draw(): void {
    // The cards get a copy and can't change what the server lists.
    services.renderDatabaseAccess(structuredClone(this.access));
  }

  #provide(): void {
    provide({
      api: async <T>(path: string, { method = 'GET', json }: ApiOptions = {}): Promise<T> => {
        // Recorded before the answer is worked out, so a request that fails is in the list as
        // well.
        const request = { path, method, body: received(json ?? {}) };
        this.sent.push(request);
        // The answer passes through JSON as it would on the wire: members that are undefined
        // disappear, and no answer at all becomes null. If answer throws, the call rejects with
        // that same error.
        return JSON.parse(JSON.stringify((await this.answer(request)) ?? null));
      },
      notice: (message) => this.said.push(message),
      showVarnoConfirm: async (options = {}) => {
        this.asked.push(options);
        return this.confirm();
      },
      selectedDatabaseResource: () => this.chosen,
      selectDatabaseResource: vi.fn(async () => null),
      loadDatabaseAccess: vi.fn(async () => {
        // Reading again draws whatever access holds by now, so an answer that changes it shows up
        // on the cards.
        this.draw();
        return this.access;
      }),
      databaseDetection: Object.assign(JSON.parse('{}'), {
        // The parsed empty object has the type any, which lets these three members pass for the
        // whole service.
        invalidate: () => {},
        version: () => 1,
        whenSettled: () => undefined,
      }),
      renderOfflineProductDraftCard: () => [],
      openManagement: vi.fn(async () => {}),
      openSignInPage: vi.fn(),
      loadAccount: vi.fn(async () => {}),
      loadDashboard: vi.fn(async () => {}),
      // What a database that is given up takes with it
      invalidateTeamPanelViews: () => {},
      synchronizeDatabaseBackupScope: () => {},
      scopedCapabilityRuntime: Object.assign(JSON.parse('{}'), { clear: () => {} }),
      closePosProductEditor: () => {},
      stopBarcodeScanner: () => {},
    });
  }
}

/** The work that a press began, up to its end. */
export async function settled(): Promise<void> {
  // Goes through twenty turns of promise callbacks without any timer, so it also works under fake
  // timers; work that waits for a timeout or a frame isn't finished by it.
  for (let turn = 0; turn < 20; turn += 1) await Promise.resolve();
}
