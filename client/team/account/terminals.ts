/*
 * Shows the devices on which the account has been used, and signs out the others on request.
 * loadAccountTerminals first reports this device; if the server refuses it as disabled, the
 * sign-in page opens and no list is read. Otherwise the reply fills the counter, the sign-out
 * button and one foldable entry per device. Signing out the others ends with the same loading, so
 * the list shows the new state.
 */
import { type AccountTerminal, type AccountTerminals, deviceDisabled, teamPaths } from '../../../contract/team';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml, setOptionalTextContent } from '../../core/dom';
import { isRefusedAs } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { preciseTime } from '../../ui/dates/time-format';
import { showUnreadLine } from '../../ui/look/unread';
import { setWorking } from '../../ui/working-button';
import { accountTerminalPublicIp, terminalFacts } from './terminal-facts';

const none = '—';
/**
 * Keyed by device_type; other types get the general 设备型号. A phone named 前台 with model Moto G54
 * reads "手机型号 Moto G54".
 */
const modelLabels: Readonly<Record<string, string>> = { 手机: '手机型号', 平板: '平板型号' };

/**
 * Counts the loads begun, so that a slower earlier reply can tell that a later load has overtaken
 * it.
 */
let reading = 0;

/** Tells the server which device this is, then shows all of them. */
export async function loadAccountTerminals(): Promise<void> {
  reading += 1;
  const isNewest = holdCurrent(() => reading);
  if (await isShutOut()) return;
  const reply = await services.api<AccountTerminals>(teamPaths.terminals).catch((error: unknown) => {
    // What was read before still helps.
    if (!$('.terminal-session')) {
      // The paragraph has to be there before showUnreadLine looks it up.
      setHtml($('#terminalSessionList'), html`<p class="note"></p>`);
      showUnreadLine($('#terminalSessionList > p'), '没有读到登录设备', error, loadAccountTerminals);
    }
    // Passed on, so that a caller such as signOutOtherTerminals also learns of the failure.
    throw error;
  });
  // Those that have been signed out since would come back.
  if (!isNewest()) return;
  // A limit of 0 or none counts as 10.
  const limit = reply.is_unlimited ? '不限' : String(reply.terminal_limit || 10);
  setOptionalTextContent('terminalCountBadge', `${reply.terminal_count} / ${limit}`);
  // With one active session or none there is nobody else to sign out.
  $('#logoutOtherTerminals')?.classList.toggle('hidden', reply.active_session_count <= 1);
  setHtml(
    $('#terminalSessionList'),
    reply.terminals.length
      ? html`${reply.terminals.map(renderAccountTerminal)}`
      : html`<p class="note">没有该账号登录过的设备</p>`,
  );
}

/** Whether the account may no longer be used at this device; then the page is left. */
async function isShutOut(): Promise<boolean> {
  try {
    await services.api(teamPaths.currentTerminal, {
      method: 'POST',
      json: services.currentLoginDeviceIdentity(),
      changesNothing: true,
    });
  } catch (error) {
    // Only the refusal for a disabled device shuts the user out. After any other failure, such as
    // a lost connection, the list is still read.
    if (!isRefusedAs(error, deviceDisabled)) return false;
    showFailure(error);
    services.openSignInPage({ signedOut: true });
    return true;
  }
  return false;
}

function renderAccountTerminal(terminal: AccountTerminal): Markup {
  const { model, system, version } = terminalFacts(terminal);
  // Only an identifier of exactly 64 hexadecimal digits is shown; anything else becomes a dash.
  const isHash = /^[\da-f]{64}$/i.test(terminal.device_id);
  const name = terminal.device_name || '未命名设备';
  const facts: [string, string][] = [
    ['操作系统', system],
    ['设备编号', isHash ? terminal.device_id : none],
    ['客户端', [terminal.client_name, version].filter(Boolean).join(' ') || none],
    ['最近登录', preciseTime(terminal.last_signed_in_at)],
    ['公网地址', accountTerminalPublicIp(terminal.ip_address) || none],
  ];
  // Computers don't tell their model, and phones are called after it.
  const kind = model && model !== name ? `${modelLabels[terminal.device_type] ?? '设备型号'} ${model}` : system;
  return html`<details class="terminal-session">
    <summary>
      <span><b>${name}</b><small>${kind}</small></span>
      ${terminal.is_new && html`<span class="state wait">新设备</span>`}
      ${terminal.is_disabled && html`<span class="state bad">已禁用</span>`}
      ${stateBadge(terminal)}
      <span class="fold-toggle" aria-hidden="true"><span>详情</span><span>收起</span></span>
    </summary>
    <dl>${facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
  </details>`;
}

/**
 * The first that applies wins: this device is marked 本机 even when it is also online, and 已退出
 * appears only for one that is neither. Without any of them there is no badge.
 */
function stateBadge({ is_current, is_online, is_signed_out }: AccountTerminal): Markup | false {
  if (is_current) return html`<span class="state ok">本机</span>`;
  if (is_online) return html`<span class="state ok">在线</span>`;
  return is_signed_out && html`<span class="state plain">已退出</span>`;
}

export async function signOutOtherTerminals(): Promise<void> {
  const isConfirmed = await services.showVarnoConfirm({
    icon: '退',
    title: '退出其他设备？',
    message: '除了这台设备，其他手机和电脑都要重新输入密码才能使用此账号。',
    confirmText: '全部退出',
  });
  if (!isConfirmed) return;
  const button = $<HTMLButtonElement>('#logoutOtherTerminals');
  setWorking(button, true);
  try {
    const reply = await services.api<{ signed_out_count?: number }>(teamPaths.signOutOthers, { method: 'POST' });
    services.notice(`已退出其他 ${reply.signed_out_count ?? 0} 台设备`);
    // Awaited inside the try, so the button stays busy until the list is fresh. If only this
    // reading fails, the failure is shown after the notice of success.
    await loadAccountTerminals();
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}
