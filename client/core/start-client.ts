import { corePaths, type User } from '../../contract/core';
import { type Dashboard, databasePaths } from '../../contract/database';
import { connectionErrorText, isTimeOut } from './connection-errors';
import { holdCurrent } from './current';
import { $ } from './dom';
import { isAndroidInquiryClient, isSunmiHandheldMode } from './host/mode';
import { withMarkup } from './later-markup';
import { showFailure } from './requests/show-failure';
import { hasDeveloperAccess } from './rights/capabilities';
import { services } from './services';
import { accountScope } from './sessions/connection-scope';
import { type DatabaseAccessPreload, preloadSunmiDatabaseAccess } from './sessions/database-preload';
import { takeInterruptedPairing } from './sign-in/interrupted-pairing';
import { state } from './state';

const versionCheckDelayMs = 1200;
const offlineSyncDelayMs = 750;
const retryDelayMs = 3000;
const retryLimitMs = 15_000;

/** Brings the page from its bare markup to work. Once a page; its failure goes to the function below. */
export async function initializeClient(): Promise<void> {
  const trace = startTrace();
  // Before any wait: the user may choose another one as soon as he sees the box.
  services.restoreInquirySearchMode();
  const overview = readOverview(trace);
  state.overviewRead = overview.then(
    () => {},
    () => {},
  );
  const preload = await overview;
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
  const reason = connectionErrorText(error);
  if (state.databaseDetectionPending !== false && !state.databaseConnection) {
    services.databaseDetection.dispose();
    state.databaseConnection = { mode: 'unavailable', label: '连接失败', reason };
    state.databaseDetectionPending = false;
    services.renderClientSurface(state.dashboard?.current_user ?? state.account ?? {});
    services.showOverviewFailure(reason);
    // On a phone the start tab is the inquiry, whose first search never comes.
    services.showOfflineProductSearchMessage('店里的资料没有读取成功，请检查网络后刷新页面。');
  }
  services.notice(reason, true);
  const isUnreached = window.LumatraOffline?.isOffline || isTimeOut(error);
  if (!state.dashboard && isUnreached) startAgainOnceReachable();
}

/** For the phone app, too, which has no key to load the page anew. Whoever is at a dialog finishes there first. */
function startAgainOnceReachable(): void {
  const read = (path: string): Promise<unknown> =>
    services.api(path, { cache: 'no-store', connectionDetection: true, signal: AbortSignal.timeout(retryLimitMs) });
  setTimeout(async () => {
    const isReachable = await Promise.all([read(corePaths.me), read(databasePaths.dashboard)]).then(
      () => true,
      () => false,
    );
    if (isReachable && !$('dialog[open]')) location.reload();
    else startAgainOnceReachable();
  }, retryDelayMs);
}

export function startClient(): Promise<void> {
  return initializeClient().catch(handleClientInitializationFailure);
}
