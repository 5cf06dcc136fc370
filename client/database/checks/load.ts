import { type DatabaseAccessData, databasePaths } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isPanelShown } from '../../core/navigation/shown-area';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { accountScope } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { databaseConnectionReadyForReuse, saveResourceId, selectedDatabaseResource } from '../chosen/resource';
import { showStores } from '../chosen/store-selector';
import { decideConnection, syncSelectedDatabaseConnection } from '../connecting/decision';
import {
  prepareDatabaseLanProbe,
  prepareWarmRemoteRecheck,
  type WarmRemoteRecheck,
} from '../connecting/early-lan-probe';
import { isOnline, untilGivenUp } from '../page-facts';
import type { ConnectionTrigger, DatabaseConnectionState, DetectionRun, LoadDatabaseAccessOptions } from '../services';
import { hasJustFailed } from './page-detection';

/** Words of moments at which the data at hand are good enough. None follows an invalidated check, which needs a new one. */
const withoutCheck: readonly ConnectionTrigger[] = ['unclassified', 'settings-navigation'];
/** Opening a settings panel spares a healthy connection on an unchanged network. */
const routineTriggers: readonly ConnectionTrigger[] = ['settings-system', 'settings-catalog', 'account-open'];

const notConnected = '商品数据库未连接，请检查网络后重试';

/** On a line that is merely slow the answer comes before. */
const silentStartMs = 8000;

class FinishedCheck {
  isShown = false;
  readonly access: DatabaseAccessData;
  readonly version = services.databaseDetection.version();
  constructor(access: DatabaseAccessData) {
    this.access = access;
  }
}

export async function readDatabaseAccess(
  options: Pick<ApiOptions, 'signal' | 'connectionDetection'> = { signal: untilGivenUp() },
): Promise<DatabaseAccessData> {
  const access = await services.api<DatabaseAccessData>(databasePaths.access, { cache: 'no-store', ...options });
  // A public Wi-Fi answers everything with its own sign-in page; that is no account without databases.
  if (!Array.isArray(access?.resources)) throw new Error('收到的不是柏砚的回复。如在公共 Wi-Fi 上，请先完成网页登录。');
  return access;
}

/** Whose page has met with nothing but silence so far needn't wait as long again before his copy is offered. */
function readAccessOfCheck(signal: AbortSignal, trigger: ConnectionTrigger): Promise<DatabaseAccessData> {
  const read = (own: AbortSignal) => readDatabaseAccess({ signal: own, connectionDetection: true });
  const isSilent = trigger === 'app-start' && window.LumatraOffline?.isOffline === true && isOnline();
  return isSilent ? withinAnswerLimit(read, silentStartMs, { signal }) : read(signal);
}

async function check(
  run: DetectionRun,
  options: LoadDatabaseAccessOptions,
  trigger: ConnectionTrigger,
  warmRemote: WarmRemoteRecheck | null,
): Promise<FinishedCheck | undefined> {
  const { signal } = run;
  const isSameSignIn = holdCurrent(accountScope);
  const isCurrent = () => run.isCurrent() && isSameSignIn() && (warmRemote?.scopeIsCurrent() ?? true);
  const trace = services.databaseConnectionTrace.start(trigger).bindSignal(signal);
  const step = trace.step('database-access', '读取访问配置');
  const lanPreparation = prepareDatabaseLanProbe({ signal, isCurrent, trace });
  const drop = () => {
    trace.finish('cancelled');
    return undefined;
  };
  try {
    const access = (await options.databasePreload?.read(signal)) ?? (await readAccessOfCheck(signal, trigger));
    step.finish('success');
    run.checkpoint();
    if (!isCurrent()) return drop();
    state.databaseAccess = access;
    if (state.dashboard) {
      state.dashboard.stores = services.mergeAuthorizedInquiryStores(state.dashboard.stores, access);
    }
    const force = options.force === true;
    const connection = await decideConnection(access, { force, isCurrent, signal, trace, lanPreparation, warmRemote });
    if (!isCurrent()) return drop();
    if (connection?.mode === 'unavailable') {
      // With its status the failure tells more than in words alone.
      trace.fail(state.databaseConnectionError ?? (connection.reason || notConnected));
    } else {
      services.databaseConnectionRepeatGuard.markSuccess();
      trace.finish('success');
    }
    return new FinishedCheck(access);
  } catch (error) {
    if (!isCurrent()) return drop();
    step.fail(error);
    trace.fail(error);
    throw error;
  } finally {
    lanPreparation?.cancel();
  }
}

function announceUsableConnection(): void {
  if (!state.databaseConnection || state.databaseConnection.mode === 'unavailable') return;
  window.dispatchEvent(new CustomEvent('varno:catalog-connected'));
  if (!$('#catalogCategoryList')) return;
  services.loadCatalogFoundation().catch(() => {
    // The category page says itself what went wrong.
  });
}

/** Brings up to date what the page could not read without the connection; what somebody typed waits for him. */
function catchUp(): void {
  if (!databaseConnectionReadyForReuse()) return;
  if (state.ownDatabaseClass === 'offline') {
    services.refreshOwnDatabaseStatus().catch(() => {
      // The page asks again by itself.
    });
  }
  if (!isPanelShown('priceSearch') || state.marketSearchRows.length > 0) return;
  services.loadVisiblePanel('priceSearch').catch(() => {
    // The list says itself what went wrong.
  });
}

function followDatabaseChanges(access: DatabaseAccessData): void {
  window.LumatraPlatform?.connectDatabaseEvents(String(selectedDatabaseResource(access)?.id ?? ''));
}

/** Everything on the page that shows the databases follows the new data. */
function show(access: DatabaseAccessData, isFirstCheck: boolean): void {
  services.renderDatabaseAccess(access);
  services.scopedCapabilityRuntime.apply({ tutorial: false });
  followDatabaseChanges(access);
  if (state.dashboard) {
    // Start-up lists products by itself.
    if (isFirstCheck) services.renderStoreCatalogs(state.dashboard.stores);
    else showStores(state.dashboard);
    services.renderDesktopOverview(state.dashboard);
  }
  setTimeout(() => services.maybeStartAndroidProductBackup(), 0);
  if (state.marketSearchRows.length) services.renderMarketSearchRows();
  announceUsableConnection();
}

export async function loadDatabaseAccess(
  options: LoadDatabaseAccessOptions = {},
): Promise<DatabaseAccessData | null | undefined> {
  const { trigger } = options;
  if (!trigger || withoutCheck.includes(trigger)) return state.databaseAccess;
  const healthy = databaseConnectionReadyForReuse();
  const isSpared = routineTriggers.includes(trigger) && services.databaseConnectionRepeatGuard.canReuse({ healthy });
  if (isSpared) return state.databaseAccess;

  const isFirstCheck = state.databaseConnection === null;
  const warmRemote = prepareWarmRemoteRecheck(healthy, trigger);
  const answer = await services.databaseDetection.run((run) => check(run, options, trigger, warmRemote));
  if (!(answer instanceof FinishedCheck) || answer.version !== services.databaseDetection.version()) return undefined;
  // Everyone who asked meanwhile gets the data, but the page is drawn once.
  if (!answer.isShown) {
    answer.isShown = true;
    show(answer.access, isFirstCheck);
    // Start-up and a search go on by themselves.
    if (!isFirstCheck && trigger !== 'inquiry-search') catchUp();
  }
  return answer.access;
}

function reportSwitch(connection: DatabaseConnectionState): void {
  const name = connection.resource_name || '商品数据库';
  if (connection.mode === 'unavailable') services.notice(`${name}：${connection.reason || notConnected}`, true);
  else services.notice(`已连接“${name}”：${connection.label}`);
}

export async function selectDatabaseResource(resourceId: Id): Promise<DatabaseConnectionState | null> {
  services.databaseDetection.invalidate();
  saveResourceId(resourceId);
  services.synchronizeDatabaseBackupScope();
  state.databaseAccessSession = null;
  const access = state.databaseAccess;
  // A choice made before the first check has ended took that check's place, so the list of databases is still missing.
  const connection = access
    ? await syncSelectedDatabaseConnection(access, { force: true, trigger: 'resource-selected' })
    : (await loadDatabaseAccess({ force: true, trigger: 'resource-selected' })) && state.databaseConnection;
  if (!connection) return null;
  reportSwitch(connection);
  if (access) {
    services.renderDatabaseAccess(access);
    services.scopedCapabilityRuntime.apply({ tutorial: false });
    followDatabaseChanges(access);
    if (state.dashboard) showStores(state.dashboard);
    announceUsableConnection();
  }
  return connection;
}

/** Before the inquiry reads: a connection that can't be relied on is checked first. */
export async function ensureInquiryDatabaseAccess(): Promise<void> {
  if (services.usingChosenDatabaseBackup()) return;
  const { dashboard, databaseConnection: connection } = state;
  // The page couldn't start: that it knows no store is not the account's fault.
  if (!dashboard && connection?.mode === 'unavailable') throw new Error(connection.reason || notConnected);
  if (!services.isAuthorizedInquiryStore()) return;
  if (databaseConnectionReadyForReuse()) return;
  // Within two seconds of a failure another try would only hear the same again, and every key pressed would wait for it.
  if (!hasJustFailed()) await loadDatabaseAccess({ force: true, trigger: 'inquiry-search' });
  if (!databaseConnectionReadyForReuse()) throw new Error(state.databaseConnection?.reason || notConnected);
}
