/*
 * Gathers the label check, the detection and both classes in one frozen object on the window.
 */
import { detections } from './detections';
import { FrameCounter } from './frame-counter';
import { validBarcode } from './label-code';
import { ScanGate } from './scan-gate';
import type {} from './services';

export function publishScaleFastScan(): void {
  window.VarnoScaleFastScan = Object.freeze({ validBarcode, detections, FrameCounter, ScanGate });
}
