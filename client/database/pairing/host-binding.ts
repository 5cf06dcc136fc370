/*
 * Claims a store computer for the signed-in account with an eight-digit code, and releases it
 * again. The code comes from the form or from the address fragment, and both ways end in
 * claimPosNodePairingCode, which lets one claim run at a time. After a success the panel closes,
 * the fragment goes, and account, dashboard and connection are read anew. The panel's visibility
 * lives in its 'hidden' class, which the other functions read back instead of keeping a copy.
 */
import { type DatabaseAccessData, databasePaths } from '../../../contract/database';
import { connectionErrorText } from '../../core/connection-errors';
import { $, setOptionalTextContent } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { mayBindComputer } from '../../core/rights/capabilities';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { reconnectDatabase } from '../checks/reload';
import { leaveDatabase } from './leave-database';
import { changeAccess } from './request';
import { openDatabasePage } from './setup-guide';

/** Binds the computer that keeps a shop's database to the account that manages it. */

/** The computer reports to the server a moment after it was bound. */
const secondReloadMs = 5000;
const databasePage = '#database';
/**
 * Both anchors matter: seven or nine digits, or anything after them, make the fragment no binding
 * request at all.
 */
const bindingCode = /^#client-pair=(\d{8})$/;

/**
 * Shared by the form and the automatic claim, so a press during the automatic one sends no second
 * request.
 */
let posNodePairingInFlight = false;

const panel = (): HTMLElement | null => $('#posNodePairingPanel');
const form = (): HTMLFormElement | null => $<HTMLFormElement>('#posNodePairingForm');
const codeField = (): HTMLInputElement | null => form()?.querySelector('[name="pairing_code"]') ?? null;

function showPanel(isShown: boolean): void {
  panel()?.classList.toggle('hidden', !isShown);
  const key = $('#openPosNodePairing');
  // The opening button is hidden once a host is bound, whatever the panel does.
  key?.classList.toggle('hidden', state.databaseAccess?.host_bound === true);
  if (key) key.ariaExpanded = String(isShown);
}

export function showHostPairing({ resources, host_bound }: Partial<DatabaseAccessData>): void {
  $('#unpairPosNode')?.classList.toggle('hidden', host_bound !== true);
  const ownsDatabase = resources?.some(({ is_owner }) => is_owner) === true;
  // The computer itself tells how its database is doing instead.
  if (!state.account?.is_store_computer) {
    setOptionalTextContent('posNodeAccountStatus', ownsDatabase ? '已绑定' : '未绑定');
  }
  // Passes the panel's present state back in, so that the button follows host_bound while an open
  // panel stays open. A panel missing from the page counts as closed.
  showPanel(panel()?.classList.contains('hidden') === false);
}

/**
 * Replaces the history entry instead of adding one, so neither a reload nor the back button meets
 * the code again.
 */
const dropFragment = (): void => history.replaceState(history.state, '', location.pathname + location.search);

function reloadAccount(): Promise<unknown> {
  // With allSettled a failed reload does not reject, so a claim that went through isn't reported
  // as failed because the dashboard could not be read.
  return Promise.allSettled([services.loadAccount(), services.loadDashboard()]);
}

async function showNewHost(): Promise<void> {
  await reloadAccount();
  await reconnectDatabase('authorization-claimed');
  // Not awaited: the caller returns while this second reading is still to come.
  setTimeout(() => void reloadAccount(), secondReloadMs);
}

/** True when the computer belongs to this account now. A second press while a claim runs is the same claim. */
async function claimPosNodePairingCode(value: unknown, { automatic = false } = {}): Promise<boolean> {
  // The value may be undefined when the form has no code field; it then becomes an empty string
  // and fails the digit test.
  const pairing_code = String(value ?? '').trim();
  if (!/^\d{8}$/.test(pairing_code)) {
    services.notice('请输入门店主机显示的 8 位数字', true);
    return false;
  }
  if (posNodePairingInFlight) return false;
  posNodePairingInFlight = true;
  const button = form()?.querySelector<HTMLButtonElement>('[type="submit"]');
  setWorking(button, true);
  const field = codeField();
  if (field) field.value = pairing_code;
  try {
    const reply = await changeAccess<{ message?: string } | null>('POST', databasePaths.claimHost, { pairing_code });
    form()?.reset();
    showPanel(false);
    dropFragment();
    services.notice(reply?.message || (automatic ? '这台电脑已连接到您的账号' : '门店主机已连接到您的账号'));
    await showNewHost();
    return true;
  } catch (error) {
    showPanel(true);
    // Puts the code back for another try, since the form may have been reset or the field edited
    // while the request ran.
    if (field) field.value = pairing_code;
    const prefix = automatic ? '自动连接门店主机没有成功：' : '';
    services.notice(prefix + connectionErrorText(error), true);
    return false;
  } finally {
    posNodePairingInFlight = false;
    setWorking(button, false);
  }
}

/** True when the page was opened for the database page or for the binding of a computer. */
export async function openComputerBindingFromClient(): Promise<boolean> {
  if (location.hash === databasePage) {
    await openDatabasePage();
    dropFragment();
    return true;
  }
  const [, code] = bindingCode.exec(location.hash) ?? [];
  if (!code) return false;
  // Judged before the settings open, from the rights known when the page was entered.
  const mayBind = mayBindComputer(currentUser(), state.databaseAccess);
  await services.openManagement('system');
  // The fragment stays in the address here, unlike on the path below, and true is still returned
  // because the request was dealt with.
  if (!mayBind) {
    services.notice('只有店主账号可以连接门店主机，请使用店主账号登录', true);
    return true;
  }
  // Dropped before the claim starts, so reloading the page halfway does not send the code a second
  // time.
  dropFragment();
  services.notice('正在把这台电脑连接到您的账号…', false, { tone: 'info' });
  await claimPosNodePairingCode(code, { automatic: true });
  return true;
}

async function unpairHost(): Promise<void> {
  const isConfirmed = await services.showVarnoConfirm({
    icon: '断',
    title: '解除门店主机账号绑定？',
    message: '解除后，您的账号和已授权的设备都不能再使用这台电脑上的商品数据库。商品数据仍保存在这台电脑上。',
    confirmText: '解除绑定',
    focusCancel: true,
  });
  if (!isConfirmed) return;
  const button = $<HTMLButtonElement>('#unpairPosNode');
  setWorking(button, true);
  try {
    // leaveDatabase closes the event connection around the request if this is the database in use,
    // and reopens it if the request fails.
    const reply = await leaveDatabase(String(state.databaseAccess?.local_resource_id ?? ''), () =>
      changeAccess<{ message?: string } | null>('DELETE', databasePaths.hostBinding),
    );
    panel()?.classList.add('hidden');
    services.notice(reply?.message || '门店主机已解除账号绑定', false, { tone: 'cancel' });
    await Promise.all([reloadAccount(), reconnectDatabase('host-unpaired')]);
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}

export function startHostBinding(): void {
  form()?.addEventListener('submit', (event) => {
    event.preventDefault();
    void claimPosNodePairingCode(codeField()?.value);
  });
  $('#openPosNodePairing')?.addEventListener('click', () => {
    // Read before showPanel changes it; only opening moves the focus to the code field.
    const opens = panel()?.classList.contains('hidden') === true;
    showPanel(opens);
    if (opens) codeField()?.focus();
  });
  $('#unpairPosNode')?.addEventListener('click', () => void unpairHost());
}
