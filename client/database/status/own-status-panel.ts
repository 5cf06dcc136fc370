/*
 * Keeps the displayed status of the store's database up to date. A timer turn reads the host's
 * status, stores it in the dashboard and draws it: `ownDatabaseView` reduces the stored data to
 * one view, and `draw` puts that into the page. `state.ownDatabaseClass` carries the last drawn
 * class over to the next pass, where it decides on the warning, the new connection check and the
 * delay, so it may be overwritten only after those comparisons. Each turn schedules the next one
 * when it ends, which keeps slow requests from piling up.
 */
import type { User } from '../../../contract/core';
import { type DatabaseHost, databasePaths, type PosSyncStatus } from '../../../contract/database';
import { connectionErrorText, databaseLostText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readDatabaseAccess } from '../checks/load';
import { followOwnersAnswer } from '../checks/owner-answer';
import { isOtherSignIn, isPageOutdated, renewPage } from '../checks/page-renewal';
import { isDatabaseMissing } from '../checks/realtime-check';
import { findDatabaseAgain } from '../checks/way-back';
import { localLegacyConnection } from '../chosen/legacy-connection';
import { databaseResourceWithKnownLan, selectedDatabaseResource } from '../chosen/resource';
import { readMissingDatabaseCapabilities } from '../connecting/connection';
import { currentCatalogFailure, isPageVisible, isPresentConnection, untilGivenUp } from '../page-facts';
import type { OwnDatabaseView, OwnDatabaseViewData } from '../services';
import {
  isHostHealthy,
  viewOfAuthorizedDatabase,
  viewOfLegacyConnection,
  viewOfMessage,
  viewOfOwnHost,
} from './own-status';

const onlineIntervalMs = 15_000;
const offlineIntervalMs = 3000;
const otherSignInDelayMs = 1000;
const connectionClasses = ['checking', 'online', 'offline'] as const;

const statusTexts: Record<OwnDatabaseView['connectionClass'], string> = {
  online: '商品数据库已连接',
  offline: '商品数据库未连接',
  checking: '正在检查商品数据库',
};
const chipTexts: Record<OwnDatabaseView['connectionClass'], string> = {
  online: '已连接',
  offline: '未连接',
  checking: '检查中',
};

function viewOfCatalogFailure(message: string): OwnDatabaseView {
  // 'Failed to fetch' is the message of a browser's `fetch` for a plain network failure. Comparing
  // with its translated text singles that case out, so that the alert can give advice instead of
  // repeating the title.
  const isPlainNetworkFailure = message === connectionErrorText('Failed to fetch');
  return viewOfMessage(message, isPlainNetworkFailure ? '商品数据库没有回应，请检查网络和数据库电脑后重试。' : message);
}

function ownDatabaseView(data: OwnDatabaseViewData): OwnDatabaseView {
  // The first matching case wins from here down. The phone's backup leads because its products
  // stay usable whatever the connection does; the empty alert text keeps the warning hidden.
  if (isAndroidOfflineProductLookup() && state.androidCatalogOffline && state.androidCatalogLoaded) {
    return viewOfMessage('正在使用手机里的商品备份', '');
  }
  const failure = currentCatalogFailure();
  if (failure) return viewOfCatalogFailure(failure.message);
  const legacy = localLegacyConnection();
  if (legacy) return viewOfLegacyConnection(legacy);
  // What is known of the host is of an earlier time; the page says above everything else what is wrong.
  const isCutOff = state.databaseConnection?.mode === 'unavailable' && window.LumatraOffline?.isOffline;
  if (isCutOff) return viewOfMessage('连不上柏砚服务器，商品数据库暂时不能用', '');
  // The account's own host goes before a database that another owner has shared with it.
  if (data.own_database_host) return viewOfOwnHost(data.own_database_host);
  const user = data.current_user;
  const authorized = user?.authorized_lan_database ?? data.authorized_lan_database;
  if (authorized) return viewOfAuthorizedDatabase(authorized, user?.client_surface?.lan_url);
  const title = user?.local_store_access ? '正在查找本机的商品数据库' : '还没有连接商品数据库';
  return { connectionClass: 'checking', title, alertText: '', hostOffline: false };
}

function mark(element: Element | null, connectionClass: OwnDatabaseView['connectionClass']): void {
  element?.classList.remove(...connectionClasses);
  element?.classList.add(connectionClass);
}

function showText(element: Element | null, text: string): void {
  if (element) element.textContent = text;
  element?.classList.toggle('hidden', text === '');
}

function isPhoneBackupCardShown(): boolean {
  // The card can be hidden by its attribute or by a class, so both are tested.
  const card = $('#androidProductBackupCard');
  return isAndroidFullCatalogMode() && Boolean(card && !card.hidden && !card.classList.contains('hidden'));
}

function draw({ connectionClass, title, alertText }: OwnDatabaseView): void {
  const badge = $('#managementSurfaceBadge');
  const line = badge?.querySelector('small');
  // An account without a database has nothing that could still be checked.
  const isSettled = state.databaseDetectionPending === false && state.databaseConnection?.mode === 'unavailable';
  if (line) line.textContent = statusTexts[connectionClass === 'checking' && isSettled ? 'offline' : connectionClass];
  badge?.classList.toggle('connection-pending', connectionClass === 'checking');
  badge?.classList.toggle('connection-online', connectionClass === 'online');
  badge?.classList.toggle('connection-offline', connectionClass === 'offline');
  mark($('#headerPosSyncCard'), connectionClass);
  const button = $('#posSyncButton');
  if (button) button.title = title;
  // The title's final full stop is cut because the label continues after it with a comma.
  button?.setAttribute('aria-label', `${title.replace(/。$/, '')}，查看本店商品数据库连接`);
  showText($('#priceSearchDbAlert'), isPhoneBackupCardShown() ? '' : alertText);
  // The chip is for store computers only; on other devices drawing ends here.
  const chip = state.account?.is_store_computer ? $('#posNodeAccountStatus') : null;
  if (!chip) return;
  chip.textContent = chipTexts[connectionClass];
  // `checking` has no class of its own, and `trim` removes the space its empty entry leaves
  // behind.
  chip.className = ['pos-node-state', { online: 'online', offline: 'error', checking: '' }[connectionClass]]
    .join(' ')
    .trim();
}

function warnOfLostHost(view: OwnDatabaseView): void {
  // Compares the last drawn class with the new view, so it warns on the step from online to
  // offline and not on later drawings. `hostOffline` is set only by `viewOfOwnHost`, which keeps a
  // lost server or a catalogue failure from being reported as a lost database computer.
  const isLost = state.ownDatabaseClass === 'online' && view.connectionClass === 'offline' && view.hostOffline;
  if (!isLost || isPhoneBackupCardShown() || services.usingChosenDatabaseBackup()) return;
  services.notice(selectedDatabaseResource()?.replaced || databaseLostText, true);
}

export function renderOwnDatabaseStatus(data?: OwnDatabaseViewData | null): void {
  services.synchronizeDatabaseBackupScope();
  const connected = state.databaseAccess?.resources?.find(({ id }) => isPresentConnection(id)) ?? null;
  const resource = databaseResourceWithKnownLan(connected);
  // Later sources win: the dashboard's user, the account, the user passed in, and at the end the
  // database this page is connected to. If there is no such database, the last spread adds
  // nothing.
  const account: Partial<User> = {
    ...state.dashboard?.current_user,
    ...state.account,
    ...data?.current_user,
    ...(resource && { authorized_lan_database: resource }),
  };
  // Runs before `draw`, because both write the small line of the management badge and the view's
  // text has to stay.
  services.renderClientSurface(account);
  const view = ownDatabaseView({
    ...data,
    current_user: account,
    ...(resource && { authorized_lan_database: resource }),
  });
  draw(view);
  // Needs the class of the previous drawing and so must stay above the assignment to
  // `state.ownDatabaseClass`.
  warnOfLostHost(view);
  const hasLeftOnline = state.ownDatabaseClass === 'online' && view.connectionClass !== 'online';
  state.ownDatabaseClass = view.connectionClass;
  // The waiting timer may have been set for 15 seconds. Scheduling again after the class has
  // changed brings the next turn forward to 3 seconds or less.
  if (hasLeftOnline) schedulePosStatusRefresh();
  services.renderChosenDatabaseBackupStatus();
}

function drawFromDashboard(): void {
  renderOwnDatabaseStatus(state.dashboard);
  if (state.dashboard) services.renderDesktopOverview(state.dashboard);
}

async function refreshLegacyStatus(): Promise<void> {
  const access = await readDatabaseAccess();
  state.databaseAccess = access;
  // The dashboard's copy follows the fresh reply before drawing, since `drawFromDashboard` passes
  // the dashboard on.
  if (state.dashboard) state.dashboard.local_legacy_connection = access.local_legacy_connection ?? null;
  drawFromDashboard();
}

/**
 * Rebuilds the sync status from the host's reply. Time and row count of the last run fall back to
 * the previous status when the host names none, while a count of 0 is kept. `last_error` has no
 * such fallback, so an error disappears once the host stops reporting it.
 */
function syncStatusOf(host: DatabaseHost | null, previous: PosSyncStatus | null): PosSyncStatus {
  return {
    store_id: previous?.store_id ?? '',
    processed: previous?.processed ?? 0,
    total: previous?.total ?? 0,
    message: previous?.message ?? '',
    error: previous?.error ?? '',
    configured: host !== null,
    enabled: host !== null,
    connection_online: isHostHealthy(host),
    connection_checked_at: host?.checked_at ?? null,
    last_completed_at: host?.completed_at ?? previous?.last_completed_at ?? null,
    last_row_count: host?.product_count ?? previous?.last_row_count ?? 0,
    last_error: host?.error ?? null,
    status: host?.online ? 'completed' : 'failed',
  };
}

export async function refreshOwnDatabaseStatus(): Promise<void> {
  if (localLegacyConnection()) return refreshLegacyStatus();
  if (!state.dashboard?.current_user) return;
  // Noted before the request, to tell afterwards whether a new detection has begun meanwhile.
  const version = services.databaseDetection.version();
  const reply = await services.api<{ host: DatabaseHost | null }>(databasePaths.ownHost, {
    cache: 'no-store',
    connectionDetection: true,
    signal: untilGivenUp(),
  });
  const dashboard = state.dashboard;
  // The dashboard is read again because it may have been replaced or cleared during the request. A
  // reply that belongs to an earlier detection, or arrives while the page is hidden, is dropped
  // without touching the state.
  if (!dashboard || services.databaseDetection.version() !== version || !isPageVisible()) return;
  const host = reply.host ?? null;
  // Whoever only works with another owner's database has no host of their own that could fail.
  const hadHost = Boolean(host ?? dashboard.own_database_host);
  // Has to come before the drawing below, which replaces the class of the last turn. Afterwards
  // the loss could no longer be recognised and no new connection check would start.
  if (hadHost && state.ownDatabaseClass === 'online' && !isHostHealthy(host)) {
    services.refreshDatabaseConnectionAfterNetworkChange({ type: 'pos-node-health' });
  }
  dashboard.own_database_host = host;
  dashboard.pos_sync = syncStatusOf(host, dashboard.pos_sync);
  drawFromDashboard();
}

let refreshTimer: ReturnType<typeof setTimeout> | undefined;

function refreshDelay(): number {
  if (isOtherSignIn()) return otherSignInDelayMs;
  // Being online isn't enough for the long interval: a missing database or a lost server also asks
  // for the short one.
  const isWell = state.ownDatabaseClass === 'online' && !isDatabaseMissing() && !window.LumatraOffline?.isOffline;
  return isWell ? onlineIntervalMs : offlineIntervalMs;
}

/** Keeps the status fresh while the page can be seen: now and then when all is well, often when it isn't. */
export function schedulePosStatusRefresh(enabled = true): void {
  // Clearing first leaves at most one timer waiting, however often this is called, and lets a call
  // with false stop the refresh. A hidden page gets no new timer either, so another call has to
  // start it again once the page is visible.
  clearTimeout(refreshTimer);
  if (!enabled || !isPageVisible()) return;
  refreshTimer = setTimeout(async () => {
    try {
      // An outdated page is renewed instead of reading the status. The steps run one after
      // another, and a failure in one skips the rest of this turn.
      await (isPageOutdated() ? renewPage() : refreshOwnDatabaseStatus());
      await followOwnersAnswer();
      readMissingDatabaseCapabilities();
      await findDatabaseAgain();
    } catch {
      // The next turn asks again.
    }
    // Stands outside the `try`, so a failed turn still leads to the next. Without a signed-in user
    // on the dashboard the chain ends here.
    schedulePosStatusRefresh(Boolean(state.dashboard?.current_user));
  }, refreshDelay());
}
