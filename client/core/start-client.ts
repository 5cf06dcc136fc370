import { corePaths, type User } from '../../contract/core';
import { type Dashboard, databasePaths } from '../../contract/database';
import { connectionErrorText, isTimeOut } from './connection-errors';
import { holdCurrent } from './current';
import { $ } from './dom';
import { isAndroidInquiryClient, isSunmiHandheldMode } from './host/mode';
import { withMarkup } from './later-markup';
import { acceptReturnedKey } from './offline/accepted-key';
import { showFailure } from './requests/show-failure';
import { hasDeveloperAccess } from './rights/capabilities';
import { services } from './services';
import { accountScope } from './sessions/connection-scope';
import { type DatabaseAccessPreload, preloadSunmiDatabaseAccess } from './sessions/database-preload';
import { takeInterruptedPairing } from './sign-in/interrupted-pairing';
import { state } from './state';
import { readText, removeStored, writeText } from './storage';

const versionCheckDelayMs = 1200;
const offlineSyncDelayMs = 750;
const retryDelayMs = 3000;
const retryLimitMs = 15_000;
/** By how often the page has started anew in vain: something else than the line hinders it. */
const vainRetryDelaysMs = [retryDelayMs, 30_000, 120_000];
const longestRetryDelayMs = 600_000;
const vainStartsKey = 'varno-starts-in-vain';
/** After this it isn't the way to the database that the page waits for. */
const silenceMs = 7000;
const unreachedText = '连不上柏砚服务器，恢复后会自动重新连接';

/** Brings the page from its bare markup to work. Once a page; its failure goes to the function below. */
export async function initializeClient(): Promise<void> {
  const trace = startTrace();
  // Before any wait: the user may choose another one as soon as he sees the box.
  services.restoreInquirySearchMode();
  const overview = readOverview(trace);
  tellOfSilence(overview);
  state.overviewRead = overview.then(
    () => {},
    () => {},
  );
  const preload = await overview;
  removeStored(vainStartsKey, 'session');
  setTimeout(() => void services.loadClientVersionInfo().catch(() => {}), versionCheckDelayMs);
  services.applyPosShortcutSettings();
  await connectDatabase(preload);
  trace('database-access');
  await resumeInterruptedPairing();
  await restoreViews();
  if ($('#priceSearch')) await services.showProductsAtStart();
  trace('finished');
  // Before there is a database nothing can be compared, and nothing has failed.
  const hasNoDatabase = state.databaseAccess?.resources?.length === 0;
  if (!hasNoDatabase && hasDeveloperAccess(state.dashboard?.current_user)) await loadPurchaseAnalysis();
}

/** What stands there at first promises the shop any moment. */
function tellOfSilence(answering: Promise<unknown>): void {
  const timer = setTimeout(() => {
    if (state.dashboard) return;
    services.showOverviewSilence();
    services.showInquiryMessage('reading', '柏砚服务器还没有回答，一有回答就会继续…');
  }, silenceMs);
  const end = (): void => clearTimeout(timer);
  answering.then(end, end);
}

/** The phone keeps how long each step took: nobody can look over a shopkeeper's shoulder. */
function startTrace(): (milestone: string) => void {
  const start = performance.now();
  const isTraced = isAndroidInquiryClient();
  const trace = (milestone: string): void => {
    if (!isTraced) return;
    try {
      window.VarnoAndroid?.log?.(`start-up ${milestone} ${Math.round(performance.now() - start)}ms`);
    } catch {
      // A log that can't be written must not hold up the start.
    }
  };
  trace('start');
  return trace;
}

/** Answers the list of databases that a handheld asks for at the same time. */
async function readOverview(trace: (milestone: string) => void): Promise<DatabaseAccessPreload | null> {
  await acceptReturnedKey().catch(() => {});
  await prepareOfflineWork();
  const preload = preloadSunmiDatabaseAccess();
  try {
    await readSignedInUser(trace);
    return preload;
  } catch (error) {
    preload?.cancel();
    throw error;
  }
}

async function prepareOfflineWork(): Promise<void> {
  if (!window.LumatraOffline) {
    withMarkup('settings', initializeMobileInstallFallback);
    return;
  }
  const prepared = window.LumatraOffline.initialize();
  if (isAndroidInquiryClient() && navigator.onLine !== false) prepared.catch(() => {});
  else await prepared;
}

/** Without the offline module the install card only explains how it is done. */
function initializeMobileInstallFallback(): void {
  if (window.LumatraInstall) return;
  const status = $('#mobileInstallStatus');
  if (status) status.textContent = '可以用浏览器菜单把柏砚放到桌面';
  $('#mobileInstallButton')?.addEventListener('click', () => {
    const help = $<HTMLDialogElement>('#mobileInstallHelpDialog');
    if (help && !help.open) help.showModal();
  });
}

async function readSignedInUser(trace: (milestone: string) => void): Promise<void> {
  const isSameSignIn = holdCurrent(accountScope);
  const identityRead = services.api<User>(corePaths.me).then((user) => {
    trace('identity');
    return user;
  });
  const isHandheld = isSunmiHandheldMode() && navigator.onLine !== false;
  const dashboardRead = isHandheld ? services.api<Dashboard>(databasePaths.dashboard) : null;
  const [identity, prefetchedData] = await Promise.all([identityRead, dashboardRead]);
  state.signedInIdentity = identity;
  await services.loadDashboard({ deferInitialInquiry: true, prefetchedData, isSameSignIn });
  trace('dashboard');
}

/** A page without its database still works; the top bar shows how the connection stands. */
async function connectDatabase(databasePreload: DatabaseAccessPreload | null): Promise<void> {
  try {
    await services.loadDatabaseAccess({ trigger: 'app-start', force: true, databasePreload });
    services.renderStoreCatalogs(state.dashboard?.stores ?? []);
    services.renderOwnDatabaseStatus(state.dashboard);
  } catch {
    // The connection state that the check left behind stands.
  } finally {
    databasePreload?.cancel();
  }
}

async function resumeInterruptedPairing(): Promise<void> {
  try {
    const request = takeInterruptedPairing(String(state.signedInIdentity?.id ?? ''));
    if (!request) return;
    await services.openManagement('staff');
    const button = $<HTMLButtonElement>('#databaseAccessPairingForm [type="submit"]');
    await services.generateDatabasePairing(request, button, { reauthAttempted: true });
  } catch (error) {
    services.notice(`没有继续生成授权码：${connectionErrorText(error)}`, true);
  }
}

async function restoreViews(): Promise<void> {
  state.inquiryTablePreferences = services.readInquiryTablePreferences();
  services.applyInquiryTablePreferences();
  state.salesDocumentsTablePreferences = services.readSalesDocumentsTablePreferences();
  services.renderSalesDocumentsTable();
  state.salesDetailsTablePreferences = services.readSalesDetailsTablePreferences();
  services.renderSalesDetailsTable();
  services.renderSelectedSalesDocument();
  services.schedulePosStatusRefresh(true);
  await services.openComputerBindingFromClient();
}

async function loadPurchaseAnalysis(): Promise<void> {
  await services.loadResultRuns();
  await services.loadResults();
  const offline = window.LumatraOffline;
  if (!offline || offline.isOffline) return;
  setTimeout(() => {
    offline.sync().catch(showFailure);
  }, offlineSyncDelayMs);
}

/** Says why the page didn't start. Its tabs work, and the connection can be tried again from the top bar. */
export function handleClientInitializationFailure(error: unknown): void {
  const isUnreached = !state.dashboard && (window.LumatraOffline?.isOffline || isTimeOut(error));
  const reason = isUnreached ? unreachedText : connectionErrorText(error);
  if (state.databaseDetectionPending !== false && !state.databaseConnection) {
    services.databaseDetection.dispose();
    state.databaseConnection = { mode: 'unavailable', label: '连接失败', reason };
    state.databaseDetectionPending = false;
    services.renderClientSurface(state.dashboard?.current_user ?? state.account ?? {});
    services.showOverviewFailure(isUnreached ? '' : reason);
    // On a phone the start tab is the inquiry, whose first search never comes.
    services.showOfflineProductSearchMessage(
      isUnreached ? `${unreachedText}。` : '店里的资料没有读取成功，请检查网络后刷新页面。',
    );
  }
  services.notice(reason, true);
  if (isUnreached) startAgainOnceReachable();
}

/** For the phone app, too, which has no key to load the page anew. Whoever is at a dialog finishes there first. */
function startAgainOnceReachable(): void {
  const vainStarts = Number(readText(vainStartsKey, 'session'));
  const read = (path: string): Promise<unknown> =>
    services.api(path, { cache: 'no-store', connectionDetection: true, signal: AbortSignal.timeout(retryLimitMs) });
  const look = async (): Promise<void> => {
    const isReachable = await Promise.all([read(corePaths.me), read(databasePaths.dashboard)]).then(
      () => true,
      () => false,
    );
    if (!isReachable || $('dialog[open]')) {
      setTimeout(look, retryDelayMs);
      return;
    }
    writeText(vainStartsKey, String(vainStarts + 1), 'session');
    location.reload();
  };
  setTimeout(look, vainRetryDelaysMs[vainStarts] ?? longestRetryDelayMs);
}

export function startClient(): Promise<void> {
  return initializeClient().catch(handleClientInitializationFailure);
}
