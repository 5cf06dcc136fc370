/*
 * Asks the server to start fetching official records for the chosen dates and shows whether that
 * began. Success means only that the work has started, so the page then relies on the change feed.
 * Two guards taken before the request decide what may still be shown afterwards.
 */
import { type MPSyncRequest, paymentNoticePaths } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { isInDoubt } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { setBanner } from '../console-state/banner';
import { chosenValue, currentScope, isAccessRefused, isSummaryMode } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { endAccess } from '../feed/change-feed';

const unanswered = '没有收到答复，不知道是否已经开始同步。可以再按一次，不会重复。';

/** Asks the provider for the official records of the chosen dates. Their arrival is told by the change feed. */
export async function syncOfficialRecords(byHand = true): Promise<void> {
  const key = $<HTMLButtonElement>('#mpRefresh');
  const isSameShop = holdCurrent(currentScope);
  // If only the generation has moved on, the banner is left alone, but a press by hand still gets
  // its notice. If the scope has changed, neither appears.
  const isNewest = holdCurrent(() => mpConsole.generation);
  // `finally` frees the button but leaves this running, since the records are still to come;
  // `setBanner` stops it on the 'error' tone.
  window.VarnoMPSyncAnimation?.set(true);
  setWorking(key, true);
  try {
    await requestSync();
    if (!isSameShop()) return services.checkConsoleScope();
    if (isNewest()) showStarted();
    if (byHand) services.notice('已开始同步官方记录');
  } catch (error) {
    if (!isSameShop()) return services.checkConsoleScope();
    const message = isInDoubt(error) ? unanswered : errorMessage(error) || '没能开始同步官方记录，请稍后再试。';
    if (isNewest()) showFailure(error, message);
    // Also when the payments were read anew meanwhile: whoever pressed the key is waiting for it.
    if (byHand) services.notice(message, true);
  } finally {
    setWorking(key, false);
  }
}

async function requestSync(): Promise<void> {
  const days: MPSyncRequest = { start: chosenValue('mpStart'), end: chosenValue('mpEnd') };
  // The dates go out as chosen unless `VarnoMPTimeRange` is present and returns something in their
  // place.
  await askPayments(paymentNoticePaths.sync, { method: 'POST', json: window.VarnoMPTimeRange?.apply(days) ?? days });
}

function showStarted(): void {
  window.VarnoMPHistory?.syncStarted();
  if (isSummaryMode()) setBanner('电脑已开始同步，完成后会自动更新汇总。');
  else setBanner('已开始同步官方记录，完成后会自动更新…', 'loading');
  services.scheduleChangeFeed();
}

function showFailure(error: unknown, message: string): void {
  // A refusal of access goes to `endAccess` instead of the banner.
  if (isAccessRefused(error)) endAccess(error);
  else setBanner(message, 'error');
}
