/*
 * Gives the optional, read-only global on `window` the types of the four things it holds, through
 * type imports alone, so nothing is loaded from here.
 */
import type { detections } from './detections';
import type { FrameCounter } from './frame-counter';
import type { validBarcode } from './label-code';
import type { ScanGate } from './scan-gate';

declare global {
  interface Window {
    /** Counts and saves whole trays of scale labels. */
    VarnoScaleFastScan?: Readonly<{
      validBarcode: typeof validBarcode;
      detections: typeof detections;
      FrameCounter: typeof FrameCounter;
      ScanGate: typeof ScanGate;
    }>;
  }
}
