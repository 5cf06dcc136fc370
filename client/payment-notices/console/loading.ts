import { type MPRecordsSnapshot, paymentNoticePaths } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showUnread } from '../../ui/look/unread';
import { setBanner } from '../console-state/banner';
import { chosenValue, consolePanel, currentScope, isAccessRefused } from '../console-state/place';
import { recordsQuery } from '../console-state/query';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { showInterruption, showStatus } from '../console-state/status';
import {
  endAccess,
  recheckScope,
  resumeChangeFeedLater,
  scheduleChangeFeed,
  stopChangeFeed,
} from '../feed/change-feed';
import { announceNewPayments } from '../feed/new-payments';
import { followCalendar } from '../query-bar/presets';
import { fillFilters } from '../query-bar/selects';
import { adoptScope } from './scope';

/** Reads the payments that the filters choose. In the background the status line keeps its words until the answer is there. */
export async function loadRecords(background = false): Promise<void> {
  if (!consolePanel()) return;
  stopChangeFeed();
  adoptScope();
  if (!currentScope()) return waitForShop();
  followCalendar();
  mpConsole.generation += 1;
  const load = mpConsole.generation;
  const isCurrent = holdCurrent(currentScope, () => mpConsole.generation);
  window.VarnoMPHistoryLoading?.begin(load);
  if (!background) {
    setBanner('正在读取收款资料…', 'loading');
    // Other filters may be chosen by now: until the answer is there, sums and list are those of the old ones.
    consolePanel()?.classList.add('mp-outdated');
  }
  try {
    const path = `${paymentNoticePaths.records}?${recordsQuery()}`;
    // In the background the next attempt comes by itself; more at once would only burden a server in trouble. Silence
    // says nothing of the server, and somebody at the till waits to hear that he has paid.
    const reply = await askPayments<MPRecordsSnapshot>(path, { transientRetry: !background, askedAgain: true });
    if (!isCurrent()) return dropReply(load);
    accept(reply);
    show(reply);
    window.VarnoMPHistoryLoading?.end(load);
    scheduleChangeFeed();
    if (needsSync(reply)) void services.syncOfficialRecords(false);
  } catch (error) {
    if (isCurrent()) showFailure(error, load);
    else dropReply(load);
  }
}

/** The page may still be looking for its database. Who has none is told so; once there is one, `checkConsoleScope` begins. */
function waitForShop(): void {
  if (state.databaseAccess && !mpConsole.snapshot) {
    endAccess(new Error('当前账号还没有可用的商品数据库。'));
    return;
  }
  setBanner('正在等待门店数据库…', 'loading');
  resumeChangeFeedLater();
}

/** A newer load goes on by itself. Where only the shop is another one, it may turn out to be the same after all. */
function dropReply(load: number): void {
  if (load === mpConsole.generation) recheckScope();
}

/** A reply that isn't what was asked for is refused here, and what was known stays. */
function accept(reply: MPRecordsSnapshot): void {
  if (!Array.isArray(reply?.items) || !Array.isArray(reply.accounts)) {
    throw new Error('收款资料不完整，请重新查询');
  }
  window.VarnoMPMethodMulti?.accepted(reply);
  window.VarnoMPFiltersMulti?.accepted(reply);
  mpConsole.snapshot = reply;
  window.VarnoMPHistory?.accepted(reply);
}

function show(reply: MPRecordsSnapshot): void {
  consolePanel()?.classList.remove('mp-outdated', 'mp-closed');
  window.VarnoMPSyncAnimation?.set(reply.syncing);
  fillFilters(reply);
  announceNewPayments(reply);
  showStatus(reply);
  services.renderConsoleView();
  services.updateMiniWindow();
}

/** The provider is asked once for dates that haven't been read to the end. */
function needsSync({ configured, complete, syncing, stale }: MPRecordsSnapshot): boolean {
  const range = `${chosenValue('mpStart')}:${chosenValue('mpEnd')}`;
  if (!configured || complete || syncing || stale || range === mpConsole.autoSyncedRange) return false;
  mpConsole.autoSyncedRange = range;
  return true;
}

function showFailure(error: unknown, load: number): void {
  window.VarnoMPHistoryLoading?.fail(load, errorStatus(error));
  if (isAccessRefused(error)) {
    endAccess(error);
    return;
  }
  showInterruption(errorMessage(error) || '收款资料没有读取成功，请稍后再试。', 'error');
  if (!mpConsole.snapshot) showNothingRead(error);
  resumeChangeFeedLater();
}

/** In place of what still promised to come. */
function showNothingRead(error: unknown): void {
  const content = $('#mpViewContent');
  consolePanel()?.classList.remove('mp-outdated');
  $('#mpAccountName')?.replaceChildren('收款账户');
  // The next attempts come by themselves: their failures leave the key where it is.
  if (!content?.firstChild) showUnread(content, '没有读到收款资料', error, () => loadRecords());
}
