/*
 * Takes one picture from the camera to the gate: labels are found, counted by the scan's counter
 * across pictures, and handed on as counts. Pictures are dropped while the page is hidden, while
 * trays are exchanged, or when the gate is neither ready nor saving. The user then reads how many
 * were found, with a hint whether this batch knows them.
 */
import type { ScaleLabelRule } from '../../../contract/scale-labels';
import { errorMessage } from '../../core/requests/error';
import type { ScanOptions } from '../../inquiry/services';
import { detections, type ScaleDetection } from '../scale-labels-core/detections';
import { type BatchScan, isLive, requireLive } from './batch';
import { showFrame, showScanStatus } from './showing';

type OpenFrame = Parameters<NonNullable<ScanOptions['onCodes']>>[1];

const nothingSeen = '画面里没有看清标签，请靠近一些、拿稳。';

function describe(found: readonly ScaleDetection[], seen: Readonly<Record<string, number>>): string {
  if (found.length === 0) return nothingSeen;
  // One known barcode is enough to change the hint for the whole picture.
  const isKnown = found.some(({ barcode }) => barcode in seen);
  const hint = isKnown ? ' · 本批同码不重复累加；新标签请用下一批' : '，请拿稳';
  return `画面里 ${found.length} 张${hint}`;
}

/** Counts the labels in one picture, and takes those that are new in this batch. */
export function takeFrame(scan: BatchScan, rule: ScaleLabelRule, frame: OpenFrame): void {
  const { gate } = scan;
  const isCurrent = (): boolean => isLive(scan) && !frame.signal?.aborted && frame.isCurrent();
  // Without a gate the mode is undefined, which fails both comparisons.
  if (!isCurrent() || document.hidden || scan.isAsking || (gate?.mode !== 'ready' && gate?.mode !== 'saving')) return;
  // Set before `requireLive`, which asks it.
  scan.isFrameCurrent = isCurrent;
  const found = detections(frame, frame.frameWidth, frame.frameHeight, rule);
  const counts = scan.counter.observe(found);
  try {
    requireLive(scan);
    gate.accept(counts);
  } catch (error) {
    // A failed picture must not help to confirm the next one, so counting starts over.
    scan.counter.reset();
    if (isLive(scan)) showScanStatus(errorMessage(error));
  }
  // Shown after a failure too, as long as the picture is current.
  if (isCurrent()) showFrame(describe(found, gate.seen));
}
