import { vi } from 'vitest';
import { type DatabaseAccessSession, type DatabaseHost, databasePaths } from '../../contract/database';
import { signIn } from '../core/requests-under-test';
import { provide, services } from '../core/services';
import { startApi } from '../core/start-api';
import { beginState, state } from '../core/state';
import { disposeDatabaseDetection } from './checks/recheck-triggers';
import { accessData, storeOwner } from './records-under-test';
import { startDatabaseConnection } from './start-connection';

/** For tests: a store with its server and its database's computer, and the page that has to find the way there. */

/** A reply whose body is there at once: reading a real one takes time that the test's clock knows nothing of. */
function reply(body: unknown, status = 200): Response {
  const response = Response.json(body, { status });
  return Object.assign(response, { json: async () => structuredClone(body), text: async () => JSON.stringify(body) });
}

function waitFor(milliseconds: number, signal?: AbortSignal | null): Promise<void> {
  return new Promise((resolve, reject) => {
    if (milliseconds < Number.POSITIVE_INFINITY) setTimeout(resolve, milliseconds);
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
}

export class ScriptedStore {
  /** What the server lists for the account. */
  access = accessData();
  serverDelayMs = 20;
  /** For changes of products. */
  writeDelayMs = 20;
  isServerUp = true;
  /** What the server says of the account's own database host. */
  ownHost: DatabaseHost | null = null;
  /** A path at which the database's computer breaks the connection. */
  refusedByHost = '';
  /** Why the server refuses sessions; empty while it gives them. */
  sessionRefusal = '';
  /** The database's computer: where it answers, for which database, and after how long. */
  host = { origin: 'http://192.168.1.20:3001', resourceId: '7', isUp: true, isReady: true, delayMs: 10 };
  readonly sent: string[] = [];
  #tokens = 0;

  /** How many requests went out whose description begins so. */
  count(start: string): number {
    return this.sent.filter((request) => request.startsWith(start)).length;
  }

  #session(resourceId: string, remote: boolean): DatabaseAccessSession {
    this.#tokens += 1;
    return {
      access_token: `token-${this.#tokens}`,
      resource_id: resourceId,
      remote,
      expires_at: new Date(Date.now() + 3_600_000).toISOString(),
      permissions: ['view_products'],
      permission_version: '1',
      grant_version: 1,
    };
  }

  #answerHost(path: string): Response {
    const { resourceId, isReady } = this.host;
    if (path === databasePaths.lanProbe) return reply({ resource_id: resourceId, ready: isReady });
    return reply({ resource_id: resourceId, connected: isReady });
  }

  #answerServer(path: string, body: string): Response {
    if (path === databasePaths.access) return reply(this.access);
    if (path === databasePaths.sessions) {
      if (this.sessionRefusal) return reply({ detail: this.sessionRefusal }, 403);
      const { resource_id: resourceId, remote } = JSON.parse(body);
      const isAway = this.access.resources.some(({ id, online }) => id === resourceId && !online);
      if (remote && isAway) return reply({ detail: '数据库电脑没有响应' }, 503);
      return reply(this.#session(resourceId, remote));
    }
    if (path === databasePaths.ownHost) return reply({ host: this.ownHost });
    if (path.startsWith(databasePaths.connections)) {
      const connected = this.host.isUp && this.host.isReady;
      return reply({ resource_id: path.slice(databasePaths.connections.length), connected });
    }
    return reply({});
  }

  readonly fetch = async (input: RequestInfo | URL, { method = 'GET', body, signal }: RequestInit = {}) => {
    const url = new URL(String(input), location.origin);
    const isHost = url.origin !== location.origin;
    const words = [isHost ? url.origin : '', method, url.pathname, String(body ?? '')];
    this.sent.push(words.filter(Boolean).join(' '));
    signal?.throwIfAborted();
    const serverDelayMs = method === 'PUT' ? this.writeDelayMs : this.serverDelayMs;
    await waitFor(isHost ? this.host.delayMs : serverDelayMs, signal);
    const isHostThere = this.host.isUp && url.origin === this.host.origin && url.pathname !== this.refusedByHost;
    if (isHost && isHostThere) return this.#answerHost(url.pathname);
    if (!isHost && this.isServerUp) return this.#answerServer(url.pathname, String(body ?? ''));
    throw new TypeError('Failed to fetch');
  };
}

/** What the other areas do about the connection doesn't matter here. */
function provideNeighbours(): void {
  provide({
    notice: vi.fn(),
    renderClientSurface: vi.fn(),
    renderDesktopOverview: vi.fn(),
    renderDatabaseAccess: vi.fn(),
    renderMarketSearchRows: vi.fn(),
    scopedCapabilityRuntime: { merge: (same) => same, apply: () => null, clear: vi.fn(), refresh: async () => null },
    databaseReadGuard: { applies: () => false, beforeRead: async () => null, recover: async () => false },
    usingChosenDatabaseBackup: () => false,
    databaseBackupReadOnly: () => false,
    databaseBackupApiContext: () => ({ scope: { accountId: '', resourceId: '' }, generation: 0, storeId: '' }),
    databaseBackupApiContextCurrent: () => true,
    notifyDatabaseBackupDenial: vi.fn(),
    promptDatabaseBackup: vi.fn(async () => false),
    synchronizeDatabaseBackupScope: vi.fn(),
    renderChosenDatabaseBackupStatus: vi.fn(),
    resumeAndroidCatalogRead: vi.fn(async () => {}),
    maybeStartAndroidProductBackup: vi.fn(),
    maybePromptOfflineProductSync: vi.fn(async () => {}),
    loadCatalogFoundation: vi.fn(async () => {}),
    productSavesUnderWay: () => false,
    posProductMetadataCacheKey: () => '',
    productEditorContextScope: () => '',
    invalidateTeamPanelViews: vi.fn(),
  });
}

/** The main page at its start, on a device that reaches the scripted store. Time stands still until it is moved on. */
export function openPageAt(store: ScriptedStore, android = false): void {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', store.fetch);
  vi.stubGlobal('VarnoAndroid', android ? { getProductBackupStatus: () => '{}' } : undefined);
  signIn(String(Math.random()));
  localStorage.clear();
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  beginState({
    dashboard: null,
    account: storeOwner,
    databaseAccess: null,
    databaseConnection: null,
    databaseAccessSession: null,
    marketSearchRows: [],
  });
  provideNeighbours();
  startApi();
  startDatabaseConnection();
}

export function leavePage(): void {
  disposeDatabaseDetection();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  document.body.replaceChildren();
}

/** One check as start-up asks for it, with the time it needs. */
export async function startUp(): Promise<void> {
  const check = services.loadDatabaseAccess({ trigger: 'app-start', force: true }).catch(() => undefined);
  await vi.advanceTimersByTimeAsync(30_000);
  await check;
}
