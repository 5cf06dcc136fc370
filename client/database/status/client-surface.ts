/*
 * Shows which role this device has for the shop and how its connection to the product database
 * stands. `renderClientSurface` merges what is known of the account, derives the role and then
 * takes one of two roads: a legacy connection is judged by its own online flag, anything else by
 * facts collected from the shared state. Both roads end in `showWire`, which paints the badges and
 * the health section. A press on the button collects the facts afresh to choose the fitting help.
 * `startClientSurface` has to run first, since it registers the renderer and binds the button.
 */
import type { User } from '../../../contract/core';
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { currentCatalogFailure, hasNoDatabaseYet, isOnline } from '../page-facts';
import { renderDatabaseHealth } from './health';
import { type ConnectionFacts, type Surface, surfaceOf, type WireState, wireState, wireText } from './surface-status';
import { showWhetherWithoutShop } from './without-shop';

const guides: Record<Surface, { status: string; icon: string; title: string }> = {
  host: { status: 'management', icon: '管理', title: '这台电脑是门店主机' },
  detecting: { status: 'checking', icon: '识别', title: '正在识别当前设备…' },
  client: { status: 'client', icon: '客户', title: '这台设备从门店主机读取商品' },
};

/** Says on the database page whether this device is the store's host or one of its clients. */
function renderCurrentSurfaceGuide(storeHost: boolean, detecting = false): void {
  const status = $('#currentSurfaceGuideStatus');
  const icon = $('#currentSurfaceGuideIcon');
  const title = $('#currentSurfaceGuideTitle');
  // The guide changes as a whole or not at all: if one of the three elements is missing, the cards
  // for clients below keep their visibility too.
  if (!status || !icon || !title) return;
  const guide = guides[storeHost ? 'host' : detecting ? 'detecting' : 'client'];
  // The element still carries the class of the previous call, so all three go before the new one
  // is added.
  status.classList.remove('checking', 'management', 'client');
  status.classList.add(guide.status);
  icon.textContent = guide.icon;
  title.textContent = guide.title;
  for (const clientOnly of document.querySelectorAll('#localNetworkPermissionReminder, #mobileInstallCard')) {
    clientOnly.classList.toggle('management-hidden', storeHost);
  }
}

/** Shows what this device is to the shop and how its connection stands. Called whenever either changes. */
function renderClientSurface(account: Partial<User> = {}): void {
  // Fields passed in win over stored ones. `state.account` replaces the dashboard's user as a
  // whole, so a field it lacks isn't filled in from the dashboard.
  const user: Partial<User> = { ...(state.account ?? state.dashboard?.current_user), ...account };
  const surface = surfaceOf(user.client_surface);
  const isHost = surface === 'host';
  renderCurrentSurfaceGuide(isHost, surface === 'detecting');
  // This is the raw mode, not the derived role: a store host with `enabled` false still reads
  // `store_host` here, while `isHost` is false.
  document.documentElement.dataset.clientSurface = user.client_surface?.mode ?? 'client';
  document.title = isHost ? '柏砚 · 门店主机' : '柏砚';
  $('#managementSurfaceBadge')?.classList.toggle('hidden', !isHost);
  $('#clientSurfaceBadge')?.classList.toggle('hidden', isHost);
  const card = $('#headerPosSyncCard');
  card?.classList.toggle('management-surface', isHost);
  card?.classList.toggle('client-surface', !isHost);

  const legacy = services.localLegacyConnection();
  if (legacy) {
    // A catalogue failure outweighs the flag. Otherwise the flag has three meanings: true, false,
    // and null or undefined for a check without a result yet, which shows as pending.
    const isConnected = currentCatalogFailure() ? false : legacy.connection_online;
    if (isConnected === true) showWire('connected', '收银数据库已连接', isHost);
    else if (isConnected === false) showWire('failed', '收银数据库未连接', isHost);
    else showWire('pending', '正在检查收银数据库', isHost);
  } else {
    const facts = connectionFacts();
    // State and text are derived separately. With the phone's backup in use and mode
    // `unavailable`, the state is `failed` while the text names the backup.
    showWire(wireState(facts), wireText(facts), isHost);
    refreshPhoneCatalog();
  }
  showWhetherWithoutShop();
  services.renderDatabaseConnectionFeedback();
  services.renderChosenDatabaseBackupStatus();
  if (!legacy && isAndroidFullCatalogMode()) services.renderOfflineProductDraftCard();
}

/**
 * Without a connection object the wire counts as pending even if no detection is marked as
 * running. A missing resource id becomes an empty string, which `wireText` takes as having no
 * database. The phone's backup counts only when the catalogue is both offline and loaded.
 */
function connectionFacts(): ConnectionFacts {
  const connection = state.databaseConnection;
  return {
    pending: state.databaseDetectionPending === true || !connection,
    mode: connection?.mode,
    resourceId: String(connection?.resource_id ?? ''),
    localFailure: state.databaseConnectionFailed === true,
    catalogFailure: currentCatalogFailure() !== null,
    androidCatalog: isAndroidFullCatalogMode(),
    phoneBackup:
      isAndroidOfflineProductLookup() && state.androidCatalogOffline === true && state.androidCatalogLoaded === true,
  };
}

function showWire(wire: WireState, text: string, isHost: boolean): void {
  renderDatabaseHealth(wire);
  const badge = $('#clientSurfaceBadge');
  for (const element of [$('#headerPosSyncCard'), badge]) {
    element?.classList.toggle('connection-failed', wire === 'failed');
    element?.classList.toggle('connection-pending', wire === 'pending');
  }
  $('#headerPosSyncCard')?.classList.toggle('without-database', wire === 'failed' && hasNoDatabaseYet());
  const status = $('#clientSurfaceBadgeConnection');
  if (status) status.textContent = text;
  badge?.setAttribute('aria-label', `商品数据库：${text}`);
  $('#managementSurfaceBadge')?.classList.toggle('connection-pending', !isHost && wire === 'pending');
  const hostLine = $('#managementSurfaceBadge small');
  // Only the pending text is written here. `draw` in the status panel writes this line for each
  // state, and it runs after this function within `renderOwnDatabaseStatus`.
  if (hostLine && wire === 'pending') hostLine.textContent = '正在检查商品数据库';
}

/** The connection for which the list was last refreshed. */
let refreshedFor = '';

/** The phone's list of products follows the connection while the user looks at it, once for each change. */
function refreshPhoneCatalog(): void {
  // Leaving before the key is compared keeps a change that happens out of sight unrecorded, so the
  // next call with the panel shown still catches up on it.
  if (!isAndroidFullCatalogMode() || !isPanelShown('priceSearch')) return;
  const connection = state.databaseConnection;
  // Resource 4 going from `lan` to `remote` gives a new key and one refresh; drawing the same
  // connection again gives the same key and none.
  const key = [connection?.resource_id ?? '', connection?.mode ?? 'checking', isOnline()].join('|');
  if (key === refreshedFor) return;
  // Recorded before the refresh has succeeded, so a failed one isn't repeated on each drawing but
  // waits for the next change of the key.
  refreshedFor = key;
  // Runs as a later task, so the current drawing is finished before the list is read.
  setTimeout(() => {
    services.refreshAndroidCatalog().catch((error: unknown) => {
      services.showCatalogueFailure(`商品目录刷新失败：${connectionErrorText(error)}`);
    });
  });
}

/** A press on the wire helps with what it shows. */
async function helpWithConnection(): Promise<void> {
  const facts = connectionFacts();
  // The order matters: a chosen backup comes first whatever the wire shows, and only a connected
  // wire leads to the system page.
  if (services.usingChosenDatabaseBackup()) await services.databaseBackupChoice()?.remind();
  else if (wireState(facts) === 'pending') window.VarnoDatabaseFeedback?.open();
  else if (wireState(facts) === 'failed') await reconnect();
  else await services.openManagement('system');
}

/** Whoever has no database can't be helped by another try, only by the page where one is won. */
async function reconnect(): Promise<void> {
  await services.retryCurrentDatabaseBackup();
  // Checked after the retry has ended, so that a database it found counts. While `databaseAccess`
  // is null, nothing is known about the account's databases, and the page isn't opened.
  if (state.databaseAccess && !services.selectedDatabaseResource()) await services.openWayToDatabase();
}

export function startClientSurface(): void {
  provide({ renderClientSurface });
  $('#posSyncButton')?.addEventListener('click', () => {
    helpWithConnection().catch(showFailure);
  });
}
