import { type ScaleRegistered, type ScaleRegistration, scaleLabelPaths } from '../../../contract/scale-labels';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { randomUuid } from '../../core/values/random-uuid';
import { FrameCounter } from '../scale-labels-core/frame-counter';
import { validBarcode } from '../scale-labels-core/label-code';
import { ScanGate, type WaitingLabel } from '../scale-labels-core/scan-gate';
import { showScaleMessage } from '../scale-labels-page/message';
import { scaleApiRequest } from '../scale-labels-page/request';
import { isScaleScan, mayScale, scalePage, scaleScope } from '../scale-labels-page/state';
import { type BatchScan, beginScan, currentScan, endScan, isLive, requireLive } from './batch';
import { takeFrame } from './frames';
import { closeScanJournal, type JournalPlace, journalKey, openScanJournal, readJournal } from './journal';
import { renderGate, showStart } from './showing';

const noScanner = '这里不能用摄像头扫描，请在手机应用或有摄像头的电脑上打开。';
const notStarted = '扫描没有开始，请再试一次。';

const ownJournalKey = (storeId: string): string => journalKey(services.currentScopedIdentity().account_key, storeId);

function tellWaiting(labels: readonly WaitingLabel[] = []): void {
  if (labels.length === 0) return;
  showScaleMessage(`还有 ${labels.length} 张标签没有保存，已留在本机；再点“扫描标签”继续保存。`, true);
}

/** For whoever opens the page: only this device knows of them. */
export const tellKeptLabels = (storeId: string): void => tellWaiting(readJournal(ownJournalKey(storeId))?.queue);

export async function startBatchScan(): Promise<void> {
  const { config } = scalePage;
  if (!config?.configured || !mayScale('scan') || isScaleScan()) return;
  const scanner = window.VarnoBarcodeScanner;
  if (!scanner) return showScaleMessage(noScanner, true);
  const scan: BatchScan = {
    controller: new AbortController(),
    scope: scaleScope(),
    counter: new FrameCounter(),
    isAsking: false,
    isFrameCurrent: () => true,
    journal: null,
    gate: null,
    last: null,
    lastResult: null,
  };
  beginScan(scan);
  showStart();
  try {
    const isOpen = await scanner.open('scale-labels', {
      button: $('#scaleStart'),
      statusElement: $('#scaleMessage'),
      contentElement: $('#scaleScannerControls'),
      formats: ['ean_13', 'code_128'],
      wholePicture: true,
      continuous: true,
      safetyDelayMs: 0,
      validate: (code) => validBarcode(code, config.rule),
      onCodes: (_, frame) => takeFrame(scan, config.rule, frame),
      onClose: () => {
        if (scan === currentScan()) stopBatchScan();
      },
    });
    // The scanner has written why it didn't open.
    if (!isOpen) $('#scaleMessage')?.classList.add('error');
    if (isOpen && isLive(scan)) await openGate(scan, config.store_id);
    else if (isLive(scan)) stopBatchScan();
  } catch (error) {
    if (!isLive(scan)) return;
    services.stopBatchScan();
    showScaleMessage(errorMessage(error) || notStarted, true);
  }
}

/** From now on labels are taken. Those that an earlier scan has left come first, once the user says so. */
async function openGate(scan: BatchScan, storeId: string): Promise<void> {
  const { signal } = scan.controller;
  const key = ownJournalKey(storeId);
  const sessionId = await sessionFor(key, signal);
  requireLive(scan);
  const place: JournalPlace = { key, owner: randomUuid(), sessionId };
  const persist = openScanJournal(place);
  scan.journal = place;
  const save = async ({ barcode, requestId }: WaitingLabel): Promise<ScaleRegistered> => {
    requireLive(scan);
    const label: ScaleRegistration = { session_id: sessionId, request_id: requestId, barcode };
    const reply = await scaleApiRequest<ScaleRegistered>(scaleLabelPaths.registrations, 'POST', label, signal);
    requireLive(scan);
    return reply;
  };
  scan.gate = new ScanGate({ save, persist, changed: (gate) => renderGate(scan, gate) }, readJournal(key));
  renderGate(scan, scan.gate);
  // It told of labels that wait. Whatever still does at the end is told then.
  showScaleMessage('');
}

/** Labels that wait belong to an earlier session, which goes on. */
async function sessionFor(key: string, signal: AbortSignal): Promise<string> {
  const kept = readJournal(key)?.sessionId;
  if (kept) return kept;
  const { id } = await scaleApiRequest<{ id: string }>(scaleLabelPaths.sessions, 'POST', null, signal);
  // Another window may have begun meanwhile.
  return readJournal(key)?.sessionId || id;
}

/** Ends the scan and lets go of the camera. What still waits stays on the device. */
export function stopBatchScan(): void {
  const scan = currentScan();
  if (!scan) return;
  const { controller, journal, gate, scope } = scan;
  endScan();
  controller.abort();
  gate?.close();
  if (window.VarnoBarcodeScanner?.target() === 'scale-labels') window.VarnoBarcodeScanner.stop();
  if (journal && scope === scaleScope() && closeScanJournal(journal)) {
    scaleApiRequest(`${scaleLabelPaths.sessions}/${encodeURIComponent(journal.sessionId)}/close`, 'POST').catch(() => {
      // It takes no further labels all the same.
    });
  }
  tellWaiting(gate?.queue);
  services.loadScaleRecords().catch(() => {
    // The list is read again in a few seconds.
  });
}
