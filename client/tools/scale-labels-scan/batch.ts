import type { ScaleRegistered } from '../../../contract/scale-labels';
import type { FrameCounter } from '../scale-labels-core/frame-counter';
import type { ScanGate } from '../scale-labels-core/scan-gate';
import { isScaleScan, scalePage, scaleScope } from '../scale-labels-page/state';
import type { JournalPlace } from './journal';

/** One filming, from the key that opens the camera to its end. */
export interface BatchScan {
  readonly controller: AbortController;
  readonly scope: string;
  readonly counter: FrameCounter;
  /** Trays are being exchanged: what the camera sees belongs to no batch yet. */
  isAsking: boolean;
  /** True while the scanner goes on with the picture that was read last. */
  isFrameCurrent(): boolean;
  /** These two stand once the server and this device are ready for labels. */
  journal: JournalPlace | null;
  gate: ScanGate<ScaleRegistered> | null;
  /** What can be undone. */
  last: ScaleRegistered['label'] | null;
  lastResult: ScaleRegistered | null;
}

let current: BatchScan | null = null;

export const currentScan = (): BatchScan | null => current;

export function beginScan(scan: BatchScan): void {
  current = scan;
  scalePage.scanController = scan.controller;
}

export function endScan(): void {
  current = null;
  scalePage.scanController = null;
}

/** Nobody has ended it, and it still belongs to this account and shop. */
export const isLive = (scan: BatchScan): boolean => scan === current && isScaleScan() && scan.scope === scaleScope();

export function requireLive(scan: BatchScan): void {
  if (!isLive(scan) || !scan.isFrameCurrent()) throw new Error('扫描已关闭');
}
