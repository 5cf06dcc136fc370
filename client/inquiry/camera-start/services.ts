import type { ScanTarget } from '../services';

/** What the camera's start waits for, one after the other; then it is ready. */
export type CameraStage = 'request' | 'play' | 'frame' | 'decode' | 'ready';

/** Moments of a start, each in milliseconds since its beginning. */
export type CameraMark =
  'requestMs' | 'grantedMs' | 'playMs' | 'frameMs' | 'totalMs' | 'decodeMs' | 'recognizedMs' | 'failedMs';

/** One start of the camera as it goes. */
export interface BarcodeScanTiming extends Partial<Record<CameraMark, number>> {
  /** On the page's monotonic clock. */
  readonly startedAt: number;
  readonly target: ScanTarget;
  stage?: CameraStage;
  width?: number;
  height?: number;
  errorStage?: CameraStage;
  errorName?: string;
}

/** What is kept of it. Times are whole milliseconds, and null for what didn't happen. */
export interface BarcodeScanTimingRecord {
  readonly generation: number;
  readonly target: ScanTarget;
  readonly stage: CameraStage;
  /** Every start asks for a camera of its own. */
  readonly reused: false;
  /** Of the camera's picture; 0 when unknown. */
  readonly width: number;
  readonly height: number;
  readonly requestMs: number | null;
  /** From the request to the camera. */
  readonly cameraMs: number | null;
  /** From the start of the preview to its first picture. */
  readonly previewMs: number | null;
  readonly totalMs: number | null;
  readonly decodeMs: number | null;
  readonly recognizedMs: number | null;
  readonly errorStage?: CameraStage;
  readonly errorName?: string;
  readonly failedMs?: number | null;
}

/** The phone's light for dark shelves; absent elsewhere. */
export interface BarcodeTorch {
  /** Offers the light of this camera, if it has one. */
  attach(track: MediaStreamTrack): void;
  release(): void;
}

declare global {
  interface Window {
    VarnoBarcodeTorch?: BarcodeTorch;
  }
  // What cameras of phones can do beyond the standard
  interface MediaTrackCapabilities {
    zoom?: { min?: number; max?: number };
    focusMode?: string[];
    torch?: boolean | boolean[];
  }
  interface MediaTrackSettings {
    zoom?: number;
    focusMode?: string;
    torch?: boolean;
  }
  interface MediaTrackConstraintSet {
    zoom?: number;
    focusMode?: string;
    torch?: boolean;
  }
}

declare module '../../core/state' {
  interface AppState {
    /** Raised whenever the scanner opens, closes or changes its camera: whatever began before is void. */
    barcodeCameraGeneration: number;
    /** Ends what belongs to the present camera. */
    barcodeCameraAbort?: AbortController | null;
    /** End the steps that are being waited for. */
    barcodeCameraCancelHooks: Set<() => void>;
    barcodeCameraStream?: MediaStream | null;
    barcodeCameraTrackCleanup?: (() => void) | null;
    /** The usable ones, best first. */
    barcodeCameraDevices: readonly MediaDeviceInfo[];
    barcodeCameraCurrentId?: string;
    barcodeScanTiming?: BarcodeScanTiming | null;
    /** Oldest first. */
    barcodeScanTimingHistory: BarcodeScanTimingRecord[];
  }
}
