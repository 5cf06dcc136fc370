/*
 * Draws the phone's bar for the time when the product database is out of reach, and runs its two
 * keys: reconnect and use the backup. Each draw gathers the facts anew from `state`, the services
 * and the phone's bridge, has them turned into texts, and writes those into the page. What a key
 * could not do is left in `state` as a message, so it survives redraws until the next press or
 * until the database is back.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { type ProductBackupStatus, readBridgeRecord } from '../../core/host/bridges';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { currentCatalogFailure } from '../../core/requests/catalog-read-failure';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { setWorking } from '../../ui/working-button';
import { drawKeptChanges, startKeptChanges } from './kept-changes';
import { type OfflineFacts, offlineBarTexts } from './texts';

type Copy = Pick<OfflineFacts, 'backup' | 'failure'>;

const activateKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#androidOfflineActivate');
const reconnectKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#androidOfflineReconnect');
/**
 * Being disabled would not tell this, as the backup key is also disabled when there is nothing to
 * open.
 */
const isBusy = (key: HTMLButtonElement | null): boolean => key?.getAttribute('aria-busy') === 'true';

/** Null while nobody knows yet whether the database can be reached. */
function isDatabaseLost(): boolean | null {
  const { databaseDetectionPending, databaseConnection, databaseAccess } = state;
  if (databaseDetectionPending === true || !databaseConnection) return null;
  // Whoever has no database has lost none.
  if (databaseAccess && !services.selectedDatabaseResource()) return false;
  // A failed catalog read counts as a loss too, even while the connection itself still looks fine.
  const isCutOff = window.LumatraOffline?.isOffline === true || databaseConnection.mode === 'unavailable';
  return isCutOff || currentCatalogFailure() !== null;
}

function mayReadCopy(resource: ProjectedDatabaseResource | null): boolean {
  const lease = services.activeOfflineAuthorizationLease(currentUser(), resource);
  const isDenied = state.androidCatalogDeniedScope === services.androidCatalogScope();
  // With each connection comes a new lease, which the phone is just verifying.
  const isBeingRenewed = Boolean(state.pendingLeaseVerification);
  // A pending renewal stands in for the permission, so the backup doesn't vanish for that moment,
  // but a denial for this scope outweighs both.
  return (isBeingRenewed || lease?.permissions?.includes('view_products') === true) && !isDenied;
}

/**
 * The check reports a bad copy by throwing; here that becomes a plain no.
 */
function isVerified(resource: ProjectedDatabaseResource): boolean {
  try {
    services.verifiedAndroidBackupStatus(resource);
    return true;
  } catch {
    return false;
  }
}

/**
 * An incomplete or unverified copy gives no backup and no failure text; only a status that can't
 * be read gives a failure.
 */
function readCopy(resource: ProjectedDatabaseResource): Copy {
  try {
    const status = readBridgeRecord<ProductBackupStatus>(
      window.VarnoAndroid?.getProductBackupStatus?.(String(resource.id)),
    );
    const { complete, last_success: lastSuccess = '', item_count: products = 0 } = status;
    return { backup: complete && isVerified(resource) ? { lastSuccess, products } : null, failure: '' };
  } catch (error) {
    return { backup: null, failure: `手机备份不能读取：${connectionErrorText(error)}` };
  }
}

function offlineFacts(isUsingBackup: boolean): OfflineFacts {
  const resource = services.androidProductBackupResource();
  const mayRead = mayReadCopy(resource);
  const copy = resource && mayRead ? readCopy(resource) : { backup: null, failure: '' };
  const { databaseBackupMessage, offlineReconnectFailure: lost } = state;
  // The message belongs to the resource it was tried for: a failure noted for 7 is not shown once
  // 8 is selected.
  const reconnectFailure = lost && lost.resourceId === String(resource?.id ?? '') ? lost.message : '';
  // Of several failures the first that isn't empty is shown: opening the backup, then
  // reconnecting, then reading the copy.
  return {
    isUsingBackup,
    mayRead,
    backup: copy.backup,
    shop: resource?.shop_name || resource?.name || '本店',
    failure: databaseBackupMessage || reconnectFailure || copy.failure,
  };
}

function forgetFailures(): void {
  state.databaseBackupMessage = '';
  state.offlineReconnectFailure = null;
}

function drawBar(bar: HTMLElement, facts: OfflineFacts): void {
  const { line, time, isFailed } = offlineBarTexts(facts);
  bar.classList.toggle('is-failed', isFailed);
  const summary = $('#androidOfflineDataSummary');
  summary?.setAttribute('role', isFailed ? 'alert' : 'status');
  // Read out again only when it says something new.
  if (summary?.textContent !== line) summary?.replaceChildren(line);
  $('#androidOfflineBackupSummary')?.replaceChildren(time);
  const activate = activateKey();
  // A working key is left alone, or a redraw in the middle of its run could enable it for a second
  // press.
  if (activate && !isBusy(activate)) activate.disabled = facts.isUsingBackup || !facts.mayRead || !facts.backup;
  const error = $('#androidOfflineError');
  error?.replaceChildren();
  error?.classList.add('hidden');
}

/** On the phone: where its products come from while the database is out of reach, and the ways on. */
export function renderOfflineBar(): void {
  const bar = $('#androidOfflineDraftShortcut');
  if (!bar) return;
  const isPhone = isAndroidFullCatalogMode();
  if (isPhone) drawKeptChanges();
  services.renderLocalNewProducts();
  services.showWaitingEdits();
  const isUsingBackup = isPhone && isAndroidOfflineProductLookup();
  const isLost = isPhone ? isDatabaseLost() : false;
  // Compared with false on purpose: null means not known yet, and then the messages must stay.
  if (isLost === false && !isUsingBackup) forgetFailures();
  // While its keys work it stays under the finger.
  const isShown = isUsingBackup || isLost === true || isBusy(activateKey()) || isBusy(reconnectKey());
  // The unknown state alone doesn't show the bar; a backup in use or a running key still does.
  bar.classList.toggle('hidden', !isShown);
  if (isShown) drawBar(bar, offlineFacts(isUsingBackup));
}

/** One press at a time; what it could not do stands in the bar until the next one. */
async function press(key: HTMLButtonElement | null, busyText: string, run: () => Promise<void>): Promise<void> {
  if (!key || key.disabled) return;
  // Taken before the busy text replaces it, to be put back after the run.
  const caption = key.textContent;
  forgetFailures();
  setWorking(key, true);
  key.textContent = busyText;
  await run();
  key.textContent = caption;
  // Must come before the redraw, which skips busy keys and so would not work out again whether the
  // backup key may be pressed.
  setWorking(key, false);
  services.renderOfflineProductDraftCard();
}

function reconnectAndroidOfflineDatabase(): Promise<void> {
  // Read before waiting, so the failure is tied to the database that was selected at the press.
  const resourceId = String(services.androidProductBackupResource()?.id ?? '');
  return press(reconnectKey(), '正在连接…', async () => {
    // A rejected attempt counts the same as one that answers false.
    const isBack = await services.retryCurrentDatabaseBackup().catch(() => false);
    if (!isBack)
      state.offlineReconnectFailure = { resourceId, message: '还是连不上商品数据库，请检查网络和门店电脑。' };
  });
}

function useBackup(): Promise<void> {
  return press(activateKey(), '正在打开…', async () => {
    // Where there is no backup choice the result is undefined, which is reported as not opened.
    const isInUse = await services.databaseBackupChoice()?.chooseAvailableBackup();
    if (!isInUse) state.databaseBackupMessage = '手机备份没有打开，请再试一次。';
  });
}

export function startOfflineBar(): void {
  // The card in the settings, which comes later, is drawn with it.
  provide({ renderOfflineProductDraftCard: renderOfflineBar });
  startKeptChanges();
  activateKey()?.addEventListener('click', () => void useBackup());
  reconnectKey()?.addEventListener('click', () => void reconnectAndroidOfflineDatabase());
}
