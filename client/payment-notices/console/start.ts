import { databaseChangeEvent } from '../../core/host/change-stream';
import { provide, services } from '../../core/services';
import { everyMidnight, shopCalendar } from '../../ui/dates/midnight';
import { consolePanel, isConsoleVisible } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { interruptChangeFeed, mayListen, scheduleChangeFeed } from '../feed/change-feed';
import { drawFold } from '../feed/summary-mode';
import { applyPreset } from '../query-bar/presets';
import { startFilters } from '../query-bar/start';
import type { MPBroadcast } from '../services';
import { openPaymentDetail } from '../views/detail';
import { startDetailDialog } from '../views/dialog';
import { renderView } from '../views/view';
import { startListActions } from './list-actions';
import { drawListLoading, startListLoading } from './list-loading';
import { loadRecords } from './loading';
import { checkConsoleScope, closeConsole, resetConsole } from './scope';
import { startSyncSign } from './sync-sign';

const scopeLookMs = 400;

/** Another page of the shop is in front, or this one again. */
function followPanel(): void {
  const panel = consolePanel();
  if (!panel) return;
  let wasVisible = isConsoleVisible();
  const look = (): void => {
    const isVisible = isConsoleVisible();
    if (isVisible === wasVisible) return;
    wasVisible = isVisible;
    if (!isVisible) services.stopAnnouncements();
    // Without anything read, the next attempt is on its way, or nobody may see the payments.
    if (mpConsole.snapshot) scheduleChangeFeed();
  };
  new MutationObserver(look).observe(panel, { attributeFilter: ['class'] });
}

/** A window that nobody sees is silent, and what comes meanwhile is no news when it is looked at again. */
function followWindow(): void {
  const resume = (): void => {
    if (mpConsole.scope && mayListen()) void loadRecords(true);
  };
  document.addEventListener('visibilitychange', () => (document.hidden ? closeConsole() : resume()));
  window.addEventListener('pagehide', closeConsole);
  // Until the first payment of the day, yesterday's would stand there as today's.
  everyMidnight(resume, shopCalendar);
  // The line is back: whoever waits at the till needn't wait for the next attempt.
  window.addEventListener('online', resume);
  window.addEventListener('offline', () => mpConsole.snapshot && interruptChangeFeed());
}

function renderConsoleView(): void {
  renderView();
  drawFold();
  drawListLoading();
}

/** The page that shows the payments; binds what its markup holds, once. */
export function startConsole(): void {
  provide({ resetConsole, checkConsoleScope, renderConsoleView, openPaymentDetail });
  window.VarnoMPBroadcast = Object.freeze({ load: loadRecords, close: closeConsole } satisfies MPBroadcast);
  applyPreset('today');
  startDetailDialog();
  startListLoading();
  startSyncSign();
  startFilters();
  startListActions();
  followPanel();
  followWindow();
  setInterval(checkConsoleScope, scopeLookMs);
  document.addEventListener(databaseChangeEvent, checkConsoleScope);
}
