import { type MPSyncRequest, paymentNoticePaths } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { setBanner } from '../console-state/banner';
import { chosenValue, currentScope, isAccessRefused, isSummaryMode } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { endAccess } from '../feed/change-feed';

/** Asks the provider for the official records of the chosen dates. Their arrival is told by the change feed. */
export async function syncOfficialRecords(byHand = true): Promise<void> {
  const key = $<HTMLButtonElement>('#mpRefresh');
  const isCurrent = holdCurrent(currentScope, () => mpConsole.generation);
  window.VarnoMPSyncAnimation?.set(true);
  setWorking(key, true);
  try {
    await requestSync();
    if (isCurrent()) showStarted(byHand);
    else services.checkConsoleScope();
  } catch (error) {
    if (isCurrent()) showFailure(error, byHand);
    else services.checkConsoleScope();
  } finally {
    setWorking(key, false);
  }
}

async function requestSync(): Promise<void> {
  const days: MPSyncRequest = { start: chosenValue('mpStart'), end: chosenValue('mpEnd') };
  await askPayments(paymentNoticePaths.sync, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(window.VarnoMPTimeRange?.apply(days) ?? days),
  });
}

function showStarted(byHand: boolean): void {
  window.VarnoMPHistory?.syncStarted();
  if (isSummaryMode()) setBanner('电脑已开始同步，完成后会自动更新汇总。');
  else setBanner('已开始同步官方记录，完成后会自动更新…', 'loading');
  if (byHand) services.notice('已开始同步官方记录');
  services.scheduleChangeFeed();
}

function showFailure(error: unknown, byHand: boolean): void {
  const message = errorMessage(error) || '没能开始同步官方记录，请稍后再试。';
  if (isAccessRefused(error)) endAccess(error);
  else setBanner(message, 'error');
  if (byHand) services.notice(message, true);
}
