import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { setBanner } from '../console-state/banner';
import { consolePanel, currentScope, isConsoleVisible } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { showDisconnected } from '../console-state/status';
import { stopChangeFeed } from '../feed/change-feed';
import { forgetAnnounced } from '../feed/new-payments';
import { emptyFilterSelects } from '../query-bar/selects';
import { renderAccountHeader } from '../views/account-header';
import { closeDetailDialog } from '../views/dialog';

const scopeChangedText = '账号或门店已切换，正在重新读取收款资料。';

/** What runs for the payments ends, and what is on its way is dropped. */
function stopConsole(): void {
  stopChangeFeed();
  window.VarnoMPHistoryLoading?.clear();
  window.VarnoMPSyncAnimation?.set(false);
  mpConsole.generation += 1;
  mpConsole.announcedUpTo = null;
  services.stopAnnouncements();
}

/** What is on the screen stays. */
export function closeConsole(): void {
  stopConsole();
  services.closeMiniWindow();
}

export function resetConsole(reason = ''): void {
  stopConsole();
  window.VarnoMPMethodMulti?.reset();
  window.VarnoMPFiltersMulti?.reset();
  mpConsole.snapshot = null;
  forgetAnnounced();
  services.forgetReconcileResults();
  for (const id of ['mpViewContent', 'mpStats', 'mpCurrencies']) $(`#${id}`)?.replaceChildren();
  consolePanel()?.classList.remove('mp-outdated');
  closeDetailDialog();
  window.VarnoMPDetail?.close();
  emptyFilterSelects();
  renderAccountHeader();
  services.closeMiniWindow(reason);
  showDisconnected();
  if (reason) setBanner(reason, 'warning');
}

/** Takes over the present account and shop. */
export function adoptScope(): void {
  const scope = currentScope();
  // While the page finds its database again, nobody has chosen another one.
  if (!scope || scope === mpConsole.scope) return;
  // What was chosen on a page that was still finding its shop is meant for this one.
  if (mpConsole.scope) resetConsole(scopeChangedText);
  mpConsole.scope = scope;
  mpConsole.page = 1;
  mpConsole.autoSyncedRange = '';
  services.loadNoticeSettings();
}

/** The scope that was asked whether its payments are announced. */
let askedScope = '';

/**
 * Nobody may have opened the payments since the page was loaded: then it is silent, unless somebody has switched the
 * announcements on before.
 */
const isWanted = (scope: string): boolean => {
  if (mpConsole.scope || isConsoleVisible()) return true;
  if (scope === askedScope) return false;
  askedScope = scope;
  return services.hasSavedAnnouncements();
};

export function checkConsoleScope(): void {
  const scope = currentScope();
  if (!scope || scope === mpConsole.scope || document.hidden || !isWanted(scope)) return;
  adoptScope();
  void window.VarnoMPBroadcast?.load(!isConsoleVisible());
}
