/*
 * Reloads the scale records every five seconds, and also when the window gets the focus or its
 * visibility changes, as long as nobody is busy on the page. All these triggers run one check,
 * which first gives up a page whose scope has changed and only then asks whether a reload is due.
 * `isRefreshing` keeps a slow reload from overlapping with the next tick.
 */
import { setOptionalTextContent } from '../../core/dom';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isScaleScan, scalePage, scaleScope } from '../scale-labels-page/state';
import { closeDetail } from './detail';
import { isListRead, showListFailure } from './records';

const everyMs = 5000;
let isRefreshing = false;

const isShown = (): boolean => isPanelShown('scaleTracking');

/** What was typed isn't what the page has worked with last. */
function isTyping(): boolean {
  // The focus alone holds nothing back: a field counts only while its value differs from its
  // `defaultValue`.
  const field = document.activeElement;
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return isText && field.closest('#scaleTracking') !== null && field.value !== field.defaultValue;
}

/** Another account or shop: nothing that is open here belongs to it. */
function leaveScope(): void {
  if (isScaleScan()) services.stopBatchScan();
  services.closeScaleSetup();
  closeDetail();
  scalePage.config = null;
  // Said once: whoever opens the page next begins anew
  scalePage.scope = '';
  if (isShown()) void services.activateScalePage();
}

async function refreshIfDue(): Promise<void> {
  // Comes before the idle test, so a change of scope is acted on even during a scan or under an
  // open dialog. An empty scope has nothing to leave.
  if (scalePage.scope && scalePage.scope !== scaleScope()) return leaveScope();
  const isIdle = !isRefreshing && !document.hidden && !isScaleScan() && isShown() && !lastOpenDialog() && !isTyping();
  if (!isIdle || !scalePage.config?.configured) return;
  // Set before the first `await`, so two events in a row can't both get past the idle test.
  isRefreshing = true;
  try {
    await services.loadScaleRecords();
  } catch {
    // With a list already read, only the status line changes and the old records stay.
    if (isListRead()) setOptionalTextContent('scaleLiveStatus', '更新失败，当前显示旧记录；恢复连接后自动重试。');
    else showListFailure();
  } finally {
    isRefreshing = false;
  }
}

export function startRefreshing(): void {
  setInterval(refreshIfDue, everyMs);
  window.addEventListener('focus', refreshIfDue);
  document.addEventListener('visibilitychange', refreshIfDue);
}
