import type { DatabaseAccessData, DatabaseResource, PosSyncStatus } from '../../../contract/database';
import { holdCurrent } from '../../core/current';
import { services } from '../../core/services';
import { shareLanSession } from '../../core/sessions/access-session';
import { accountScope } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { chooseConnectionMode, isSessionReusable } from '../chosen/mode';
import { explainNoDatabase } from '../chosen/no-database';
import { isServedByOwnHost, rememberChosenResource, selectedDatabaseResource } from '../chosen/resource';
import { isOnline } from '../page-facts';
import type { ConnectionTrigger, DatabaseConnectionState } from '../services';
import { databaseConnectionComputerName } from '../trace/computer-name';
import type { ConnectionTraceRecord, ConnectionTraceStep } from '../trace/services';
import {
  forgetConnection,
  refreshDatabaseCapabilitiesInBackground,
  rememberConnectionMode,
  renderConnection,
} from './connection';
import { type ConnectionCheck, type HostSearch, obtainSession, searchHost } from './host-search';
import { lanOrigins } from './lan-probe';
import { scheduleAndroidLanRecovery } from './lan-recovery';

const draftPromptDelayMs = 300;

function useLegacyConnection(
  legacy: PosSyncStatus,
  trace: ConnectionTraceRecord,
  step: ConnectionTraceStep,
): DatabaseConnectionState {
  const isConnected = legacy.connection_online === true;
  const connection: DatabaseConnectionState = {
    mode: isConnected ? 'local' : 'unavailable',
    label: isConnected ? '本机收银数据库' : '本机收银数据库未连接',
    reason: isConnected
      ? '正在使用这台电脑上的收银软件数据库'
      : '这台电脑上的收银软件数据库没有连接，请确认收银软件已启动后重试',
    resource_id: '',
    local_only: true,
  };
  state.databaseAccessSession = null;
  state.databaseConnection = connection;
  state.databaseConnectionFailed = legacy.connection_online === false;
  trace.setRoute(connection);
  services.scopedCapabilityRuntime.clear({ tutorial: false });
  renderConnection();
  step.finish('success');
  return connection;
}

function reportNoDatabase(
  access: DatabaseAccessData | null,
  trace: ConnectionTraceRecord,
  step: ConnectionTraceStep,
): DatabaseConnectionState {
  const { label, reason } = explainNoDatabase(access?.resources);
  const connection: DatabaseConnectionState = { mode: 'unavailable', label, reason };
  forgetConnection();
  state.databaseConnection = connection;
  trace.setRoute(connection);
  step.fail(connection.reason);
  services.renderClientSurface();
  refreshDatabaseCapabilitiesInBackground(null);
  return connection;
}

function decide(resource: DatabaseResource, { host }: HostSearch): DatabaseConnectionState {
  const decision = chooseConnectionMode({
    resource,
    localResourceId: host?.resource_id,
    localStoreAccess: host !== null,
    lanBaseUrl: host?.base_url,
    online: isOnline(),
  });
  const [lanUrl = ''] = lanOrigins({ lan_urls: [resource.lan_url, ...(resource.lan_urls ?? [])] });
  const isAwayFromHost = decision.mode === 'remote' && lanUrl !== '' && !host;
  return {
    ...decision,
    ...(isAwayFromHost && { reason: '当前网络中没有找到数据库电脑，正通过互联网连接' }),
    resource_id: String(resource.id),
    resource_name: resource.name || resource.owner_username || '商品数据库',
    computer_name: databaseConnectionComputerName(resource),
    host_online: resource.online,
    host_connection_online: resource.connection_online,
    lan_url: lanUrl,
  };
}

/** Obtains the session for the decided way. Without one the connection is unavailable, and says why. */
async function authorise(
  resource: DatabaseResource,
  decided: DatabaseConnectionState,
  search: HostSearch,
  check: ConnectionCheck,
): Promise<void> {
  const { trace, signal, isCurrent } = check;
  const step = trace.step('access-session', '建立访问会话');
  const isRemote = decided.mode === 'remote';
  const resourceId = String(resource.id);
  try {
    const attempt = isRemote ? await search.remoteAttempt : null;
    if (attempt && 'error' in attempt) throw attempt.error;
    const request = () => obtainSession(resourceId, isRemote, signal);
    const session =
      attempt?.session ?? (await (isRemote ? request() : shareLanSession(resourceId, decided.base_url ?? '', request)));
    step.finish('success');
    if (isCurrent()) await services.rememberDatabaseAccessSession(session, isCurrent);
  } catch (error) {
    step.fail(error);
    if (!isCurrent()) return;
    const reason = error instanceof Error ? error.message : String(error);
    forgetConnection();
    state.databaseConnectionError = error;
    state.databaseConnection = { ...decided, mode: 'unavailable', label: '数据库连接失败', reason };
    trace.setRoute({
      ...state.databaseConnection,
      attempted_mode: decided.mode,
      database_name: resource.database_name,
    });
    services.renderClientSurface();
  }
}

function announce(previous: DatabaseConnectionState | null, connection: DatabaseConnectionState): void {
  const isOtherWay = previous?.resource_id === connection.resource_id && previous?.mode !== connection.mode;
  if (isOtherWay) services.notice(`已切换为${connection.label}`);
  setTimeout(() => {
    services.maybePromptOfflineProductSync().catch(() => {
      // The changes stay on the phone, and its card lists them.
    });
  }, draftPromptDelayMs);
}

/** Decides how the chosen database is reached, and obtains what requests on that way need. */
export async function decideConnection(
  access: DatabaseAccessData | null,
  check: ConnectionCheck,
): Promise<DatabaseConnectionState | null> {
  const { trace, isCurrent } = check;
  trace.bindSignal(check.signal);
  if (!isCurrent()) return state.databaseConnection;
  state.databaseConnectionFailed = false;
  const step = trace.step('connection-mode', '选择连接方式');
  const resource = selectedDatabaseResource(access);
  if (access) rememberChosenResource(resource);
  const legacy = services.localLegacyConnection();
  if (legacy) return useLegacyConnection(legacy, trace, step);

  services.scopedCapabilityRuntime.clear({ tutorial: false });
  if (!resource) return reportNoDatabase(access, trace, step);
  const search = await searchHost(resource, access, check);
  if (!isCurrent()) return state.databaseConnection;

  const previous = state.databaseConnection;
  const connection = decide(resource, search);
  state.databaseConnectionFailed = false;
  state.databaseConnection = connection;
  state.authorizedLanDatabase = connection.mode === 'lan' ? resource : null;
  trace.setRoute({ ...connection, database_name: resource.database_name });
  step.finish('success');
  rememberConnectionMode(connection.mode);
  renderConnection();

  const needsNoSession = connection.mode === 'unavailable' || isServedByOwnHost(connection, resource, access);
  if (connection.mode === 'unavailable') forgetConnection();
  if (needsNoSession) state.databaseAccessSession = null;
  const canReuse = !check.force && isSessionReusable(state.databaseAccessSession, resource.id, connection.mode);
  if (!needsNoSession && !canReuse) {
    await authorise(resource, connection, search, check);
    if (!isCurrent()) return state.databaseConnection;
  }
  refreshDatabaseCapabilitiesInBackground(resource);
  if (needsNoSession) return connection;

  const settled = state.databaseConnection;
  if (!canReuse && settled && settled.mode !== 'unavailable') announce(previous, settled);
  scheduleAndroidLanRecovery(resource, { continueDetection: search.wasCutShort });
  return settled;
}

/** Decides anew in a check of its own. Null when another check took its place. */
export async function syncSelectedDatabaseConnection(
  access: DatabaseAccessData | null,
  options: { force?: boolean; isCurrent?: () => boolean; trigger?: ConnectionTrigger } = {},
): Promise<DatabaseConnectionState | null> {
  const { force = false, isCurrent: isWanted = () => true, trigger = 'unclassified' } = options;
  const answer = await services.databaseDetection.run(async (run) => {
    const trace = services.databaseConnectionTrace.start(trigger);
    const isSameSignIn = holdCurrent(accountScope);
    const isCurrent = () => run.isCurrent() && isSameSignIn() && isWanted();
    try {
      const connection = await decideConnection(access, { force, isCurrent, signal: run.signal, trace });
      if (!isCurrent()) trace.finish('cancelled');
      else if (connection?.mode === 'unavailable') trace.fail(connection.reason);
      else trace.finish('success');
      return connection;
    } catch (error) {
      trace.fail(error);
      throw error;
    }
  });
  return answer ? state.databaseConnection : null;
}
