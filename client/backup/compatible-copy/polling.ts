import { backupPaths, type CompatibleBackupStatus } from '../../../contract/backup';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { enableRetry, hideCompatibleCopy, showCompatibleCopy } from './card';

/** Asks from time to time how the copy is doing, for as long as somebody looks at the page. */

const usualMs = 30_000;
const soonMs = 2000;

let timer: ReturnType<typeof setTimeout> | undefined;
let request: AbortController | null = null;
let lastScope = '';

/** Whose copy it is; empty while nobody could ask for one. */
function copyScope(): string {
  const accountId = state.dashboard && currentUser()?.id;
  const { resource_id: connected, mode } = state.databaseConnection ?? {};
  // The older program's database has no name of its own on the computer that keeps it.
  const resourceId = services.androidProductBackupResource()?.id || connected || (mode === 'local' && mode);
  return accountId && resourceId && mode !== 'unavailable' ? `${accountId}|${resourceId}|${mode}` : '';
}

function dropRequest(): void {
  request?.abort();
  request = null;
  enableRetry(true);
}

function askAgainIn(milliseconds: number): void {
  clearTimeout(timer);
  timer = setTimeout(askForCopy, milliseconds);
}

export function askForCopy({ retry = false } = {}): void {
  clearTimeout(timer);
  if (document.hidden) {
    dropRequest();
    return;
  }
  const scope = copyScope();
  if (scope !== lastScope) {
    lastScope = scope;
    dropRequest();
    hideCompatibleCopy();
  }
  if (scope && !request) void ask(scope, retry);
  else askAgainIn(soonMs);
}

async function ask(scope: string, retry: boolean): Promise<void> {
  const own = new AbortController();
  request = own;
  enableRetry(false);
  const isCurrent = (): boolean => request === own;
  let nextMs = usualMs;
  try {
    const status = await services.api<CompatibleBackupStatus>(
      retry ? backupPaths.compatibleRetry : backupPaths.compatibleStatus,
      {
        method: retry ? 'POST' : 'GET',
        signal: own.signal,
        preserveDatabaseSessionOnForbidden: true,
        // A question that nobody has asked must not take the page offline, nor keep the products waiting.
        connectionDetection: true,
        backgroundRead: true,
      },
    );
    if (!isCurrent() || copyScope() !== scope) return;
    showCompatibleCopy(status, () => askForCopy({ retry: true }));
    if (status.enabled && status.state === 'running') nextMs = soonMs;
    takeOverProducts(status);
  } catch {
    // Whoever can't be told how it is doing isn't shown an old answer.
    if (isCurrent()) hideCompatibleCopy();
  } finally {
    if (isCurrent()) {
      request = null;
      enableRetry(true);
      askAgainIn(nextMs);
    }
  }
}

/** The phone can copy the products as soon as the server has them. */
function takeOverProducts({ mode, products_completed, completed_at, resource_id }: CompatibleBackupStatus): void {
  if (mode !== 'products_only' || !products_completed || !completed_at) return;
  state.compatibleProductsOnlyBackup = { resourceId: String(resource_id ?? ''), completedAt: completed_at };
  services.maybeStartAndroidProductBackup();
}
