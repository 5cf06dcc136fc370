/*
 * Times one start of the camera and keeps the results of recent starts. The start that is under
 * way lives in shared state: beginning puts a fresh one there, marks fill in its moments, and
 * finishing or failing turns it into a record for the history and the scanner's timing lines.
 * Marks and endings carry the generation they belong to, so those that arrive late from an earlier
 * start fall away.
 */
import { setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import type { ScanTarget } from '../services';
import { errorText } from './messages';
import { failedStage } from './operation';
import type { BarcodeScanTiming, BarcodeScanTimingRecord, CameraMark } from './services';

/** How long each step of the camera's start took, for whoever asks why a phone is slow. */

const keptRecords = 20;

/** The start that is under way, while nothing newer has taken its place. */
function timingOf(generation: number): BarcodeScanTiming | null {
  return generation === state.barcodeCameraGeneration ? (state.barcodeScanTiming ?? null) : null;
}

export function beginBarcodeScanTiming(target: ScanTarget): void {
  state.barcodeScanTiming = { startedAt: performance.now(), target };
}

export function markBarcodeScanTiming(mark: CameraMark, generation: number): void {
  const timing = timingOf(generation);
  if (!timing) return;
  // The first mark of a kind stands; a repeated one changes nothing.
  timing[mark] ??= performance.now() - timing.startedAt;
  // A recognized code can come after the start was already recorded, so the record is made again
  // with it.
  if (mark === 'recognizedMs') finishBarcodeCameraTiming(generation);
}

/**
 * 12.6 becomes 13, and a negative time becomes 0. A missing time stays null, so it can't be taken
 * for 0.
 */
const whole = (ms: number | undefined): number | null => (ms === undefined ? null : Math.max(0, Math.round(ms)));

/**
 * With the request at 3.1 and the camera at 812.4 the answer is 809; if either is missing it is
 * null.
 */
function between(start: number | undefined, end: number | undefined): number | null {
  return start === undefined || end === undefined ? null : whole(end - start);
}

/**
 * The error fields are there only when an error name was set. A start that failed without a total
 * takes the time of its failure as the total.
 */
function recordOf(timing: BarcodeScanTiming, generation: number): BarcodeScanTimingRecord {
  const { target, stage = 'request', width = 0, height = 0, errorStage, errorName, failedMs } = timing;
  return {
    generation,
    target,
    stage,
    reused: false,
    width,
    height,
    requestMs: whole(timing.requestMs),
    cameraMs: between(timing.requestMs, timing.grantedMs),
    previewMs: between(timing.playMs, timing.frameMs),
    totalMs: whole(timing.totalMs ?? failedMs),
    decodeMs: whole(timing.decodeMs),
    recognizedMs: whole(timing.recognizedMs),
    ...(errorName === undefined ? {} : { errorStage, errorName, failedMs: whole(failedMs) }),
  };
}

export function finishBarcodeCameraTiming(generation: number): void {
  const timing = timingOf(generation);
  if (!timing) return;
  const record = recordOf(timing, generation);
  // Finishing the same generation twice replaces its record and moves it to the end, so it takes
  // one place among the twenty.
  const others = state.barcodeScanTimingHistory.filter((kept) => kept.generation !== generation);
  state.barcodeScanTimingHistory = [...others, record].slice(-keptRecords);
  if (record.totalMs === null) return;
  setOptionalTextContent('barcodeScannerTimingTotal', `${(record.totalMs / 1000).toFixed(2)} 秒`);
  const { cameraMs, previewMs, width, height } = record;
  const detail = `摄像头 ${cameraMs ?? '—'} 毫秒 · 画面 ${previewMs ?? '—'} 毫秒 · ${width} × ${height}`;
  setOptionalTextContent('barcodeScannerTimingDetail', detail);
}

export function recordBarcodeCameraError(error: unknown, generation: number): void {
  const timing = timingOf(generation);
  if (!timing) return;
  // Reads the stage from the timeout itself, or else from the timing. The failure must be marked
  // before finishing, because the record's total may rest on it.
  timing.errorStage = failedStage(error);
  timing.errorName = errorText(error, 'name');
  markBarcodeScanTiming('failedMs', generation);
  finishBarcodeCameraTiming(generation);
}
