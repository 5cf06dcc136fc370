/*
 * Replaces the global fetch with queues of prepared replies, one queue for each path, and records
 * what was sent. openScriptedPage creates the ScriptedServer, signs in through a cookie, refills
 * the shared state object and provides plain answers for the services that requests consult. A
 * test then queues replies, makes its requests and reads the record. State, cookie and services
 * belong to the whole window, so a test opens the page afresh, and its global fetch has to be
 * unstubbed afterwards.
 */
import { vi } from 'vitest';
import type { DatabaseAccessSession, DatabaseResource } from '../../contract/database';
import { provide } from './services';
import { startApi } from './start-api';
import { type AppState, state } from './state';

/** For tests: the main page's requests without a server behind them. */

export interface SentRequest {
  /** With the host, when it isn't this page's own. */
  address: string;
  method: string;
  headers: Headers;
  body: string;
}

/**
 * An Error is thrown as a failed fetch would be. A function runs only when the request arrives, so
 * it can change the state while the request is on its way, or stay pending.
 */
type Reply = Response | Error | ((request: SentRequest) => Response | Promise<Response>);

export const json = (body: unknown, status = 200): Response => Response.json(body, { status });
export const refusal = (status: number, code = '', message = ''): Response => json({ detail: message, code }, status);
export const offline = (): Error => new TypeError('Failed to fetch');
/** The line is open, and nothing ever comes. */
export const silence = (): Promise<Response> => new Promise(() => {});

export class ScriptedServer {
  readonly sent: SentRequest[] = [];
  readonly #replies = new Map<string, Reply[]>();

  /** What the path answers, one after the other; a path without an answer left can't be reached. */
  answer(path: string, ...replies: Reply[]): void {
    // Whatever was still queued for the path is replaced, not added to.
    this.#replies.set(path, replies);
  }

  /** The requests to a path, in order. */
  to(path: string): SentRequest[] {
    // Host and query are left out of the comparison, so a path counts at the store's computer and
    // at this page alike.
    return this.sent.filter(({ address }) => new URL(address, location.origin).pathname === path);
  }

  /**
   * An arrow function in a field keeps its `this` when it is handed to stubGlobal on its own.
   */
  readonly fetch = async (address: string, { method = 'GET', headers, body, signal }: RequestInit = {}) => {
    signal?.throwIfAborted();
    const request = { address, method, headers: new Headers(headers), body: String(body ?? '') };
    // Recorded before a reply is chosen, so requests that fail count as sent too; one aborted
    // beforehand doesn't.
    this.sent.push(request);
    const reply = this.#replies.get(new URL(address, location.origin).pathname)?.shift() ?? offline();
    if (reply instanceof Error) throw reply;
    if (typeof reply !== 'function') return reply;
    return new Promise<Response>((resolve, reject) => {
      // Without this, silence would outlast an abort. Whichever settles the promise first wins,
      // and a reply that comes later is ignored.
      signal?.addEventListener('abort', () => reject(signal.reason));
      Promise.resolve(reply(request)).then(resolve, reject);
    });
  };
}

export const lanHost = 'http://192.168.1.20:3001';

/**
 * Changes are spread last and win. The session ends 3,600,000 ms, one hour, after Date.now(), so a
 * faked clock has to be in place before this is called.
 */
export function accessSession(changes: Partial<DatabaseAccessSession> = {}): DatabaseAccessSession {
  return {
    access_token: 'token-1',
    resource_id: '7',
    remote: false,
    expires_at: new Date(Date.now() + 3_600_000).toISOString(),
    permissions: [],
    permission_version: '1',
    grant_version: 1,
    ...changes,
  };
}

const allScopes = { lan_read: true, lan_write: true, remote_read: true, remote_write: true };

const database: DatabaseResource = {
  id: '7',
  name: '中心店',
  shop_name: '中心店',
  database_name: 'shop',
  database_fingerprint: 'f7',
  owner_user_id: '1',
  owner_username: 'demo',
  is_owner: true,
  access_status: 'owner',
  effective_access_scopes: allScopes,
  granted_access_scopes: allScopes,
  permissions: [],
  developer_remote_allowed: true,
  permission_version: '1',
  registered: true,
  online: true,
  connection_online: true,
  computer_name: 'CAJA-1',
  lan_url: '',
  lan_urls: [],
  lan_ready: true,
  product_count: 0,
};

/** Signed in, and connected to database 7 as the changes say. */
export function openScriptedPage(changes: Partial<AppState> = {}): ScriptedServer {
  const server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  signIn('first');
  // The state is emptied field by field because other modules hold this same object; fields that
  // an earlier test added go as well.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  Object.assign(state, {
    dashboard: null,
    account: { id: '1' },
    databaseAccess: null,
    databaseConnection: { mode: 'remote', label: '', reason: '', resource_id: '7' },
    databaseAccessSession: accessSession({ remote: true }),
    ...changes,
  });
  provide({
    applyPendingAndroidLanRecovery: async () => {},
    databaseReadGuard: { applies: () => false, beforeRead: async () => null, recover: async () => false },
    databaseBackupApiContext: () => ({ scope: { accountId: '', resourceId: '7' }, generation: 0, storeId: '' }),
    databaseBackupApiContextCurrent: () => true,
    databaseBackupReadOnly: () => false,
    notifyDatabaseBackupDenial: vi.fn(),
    promptDatabaseBackup: vi.fn(async () => false),
    synchronizeDatabaseBackupScope: () => {},
    resumeAndroidCatalogRead: vi.fn(async () => {}),
    selectedDatabaseResource: () => database,
    inquiryStoreDatabaseResource: () => null,
    renderOwnDatabaseStatus: () => {},
    findDatabaseAgain: vi.fn(async () => {}),
    loadDatabaseAccess: async () => null,
    databaseConnectionReadyForReuse: () => false,
    posProductMetadataCacheKey: () => 'scope',
    productEditorContextScope: () => '',
    invalidateTeamPanelViews: () => {},
    closePosProductEditor: () => {},
    stopBarcodeScanner: () => {},
    scopedCapabilityRuntime: { merge: (user) => user, apply: () => null, clear: vi.fn(), refresh: async () => null },
  });
  // Started once for the window; later pages keep using the same api with newly provided services.
  if (!window.lumatraApi) startApi();
  provide({ openSignInPage: vi.fn() });
  return server;
}

/**
 * A second call overwrites the same cookie, which is how a test has somebody else sign in while a
 * request is under way.
 */
export function signIn(scope: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the page reads it back at once
  document.cookie = `tarvel_csrf=${scope}`;
}
