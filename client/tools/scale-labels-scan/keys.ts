/*
 * Answers the keys beside the camera: send again, start the next batch, undo the last label. Each
 * press looks up the scan that runs at that moment, so the listeners outlive any one filming and
 * do nothing between two. The gate does the work; when a new batch or an undo fails, the status
 * line says so, but only while that scan is live.
 */
import { scaleLabelPaths } from '../../../contract/scale-labels';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { scaleApiRequest } from '../scale-labels-page/request';
import { type BatchScan, currentScan, isLive } from './batch';
import { showFrame, showGuidance, showScanStatus } from './showing';

/** What the user may do while the camera runs. */

function showScanFailure(scan: BatchScan, error: unknown): void {
  if (isLive(scan)) showScanStatus(errorMessage(error));
}

/** Whoever closes the scanner has answered too. */
async function confirmNextBatch(scan: BatchScan): Promise<boolean> {
  const dialog = window.LumatraDialog;
  // Takes the listener below away once the question is answered, so that a later end of the scan
  // closes no other dialog.
  const answered = new AbortController();
  scan.controller.signal.addEventListener('abort', () => dialog?.close(), { signal: answered.signal });
  // `takeFrame` drops pictures while this stands, so old and new trays don't mix.
  scan.isAsking = true;
  try {
    const isWanted = await dialog?.confirm({
      icon: '批',
      title: '开始下一批？',
      message: '请移开已扫描的旧标签，只保留新的一批。确认后，相同条码也会重新纳入。',
      confirmText: '开始下一批',
    });
    // Where there is no dialog the answer is undefined, which counts as a no.
    return isWanted === true && isLive(scan);
  } finally {
    answered.abort();
    // Pictures from before the question must not confirm those after it.
    scan.counter.reset();
    scan.isAsking = false;
  }
}

async function startNextBatch(): Promise<void> {
  const scan = currentScan();
  // `isAsking` keeps a second press from asking twice.
  if (scan?.gate?.mode !== 'ready' || scan.isAsking || !(await confirmNextBatch(scan))) return;
  try {
    if (!scan.gate.startNextBatch()) return;
    showGuidance('已开始新的一批，请只扫描尚未纳入的标签');
    showFrame('');
  } catch (error) {
    showScanFailure(scan, error);
  }
}

async function undoLast(): Promise<void> {
  const scan = currentScan();
  const { gate, last, journal } = scan ?? {};
  if (!scan || !gate || !last || !journal) return;
  const path = `${scaleLabelPaths.sessions}/${encodeURIComponent(journal.sessionId)}/undo`;
  try {
    await gate.undoLast(async () => {
      // Bound to the scan's signal: ending the filming gives the request up.
      await scaleApiRequest(path, 'POST', { label_id: last.id }, scan.controller.signal);
      // The scan may have ended while the server answered; then the screen is left alone.
      if (!isLive(scan)) return;
      // With `last` gone, a second press returns early, so one label is undone once.
      scan.last = null;
      showGuidance('已撤销上一条，作废记录保留');
    });
  } catch (error) {
    showScanFailure(scan, error);
  }
}

export function followScanKeys(): void {
  $('#scaleRetry')?.addEventListener('click', () => void currentScan()?.gate?.retry());
  $('#scaleNextBatch')?.addEventListener('click', () => void startNextBatch());
  $('#scaleUndo')?.addEventListener('click', () => void undoLast());
  // Two pictures with a pause between them don't confirm each other.
  document.addEventListener('visibilitychange', () => currentScan()?.counter.reset());
}
