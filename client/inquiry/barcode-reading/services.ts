import type { CurrencyTest } from '../../core/current';
import type { ScanOptions, ScanTarget } from '../services';

/** A place in a frame, in its pixels. */
export interface FramePoint {
  readonly x: number;
  readonly y: number;
}

/** One code in a frame, as its reader tells of it. */
export interface BarcodeDetection {
  readonly rawValue?: string;
  /** The server says it under this name. */
  readonly barcode?: string;
  /** Readers write one format in their own ways: "qr_code", "QRCode", "QR_CODE". */
  readonly format?: string;
  readonly cornerPoints?: readonly FramePoint[];
}

/** What was read in one picture of the camera. */
export interface ScanFrame {
  readonly detections: readonly BarcodeDetection[];
  /** Of the part that was read, which is the scan guide's. */
  readonly frameWidth: number;
  readonly frameHeight: number;
  /** One for each detection, in their order. */
  readonly codes: readonly string[];
}

/** The frame as the purpose of the scanner gets it. */
export interface OpenScanFrame extends ScanFrame {
  /** Fires when the scanner closes. */
  readonly signal: AbortSignal | undefined;
  /** True while the scanner that read the frame is open. */
  readonly isCurrent: CurrencyTest;
}

export interface BarcodeReadOptions {
  /** Tell where in the picture each code stands. */
  geometry?: boolean;
  includeFormat?: boolean;
}

export interface BarcodeDecoderDiagnostics {
  readonly engine: string;
  readonly ready: boolean;
  /** Pictures read by the compiled engine, and how long the last one took. */
  readonly calls: number;
  readonly lastMs: number;
  /** Codes that were too uncertain to count. */
  readonly rejected: number;
  /** On the page's monotonic clock; 0 before the first find. */
  readonly lastFoundAt: number;
  /** Why the engine could not be prepared the last time. */
  readonly error?: string;
}

/**
 * Reads codes on the device itself: with a compiled engine in the phone app and wherever many are read at once, with a
 * script elsewhere.
 */
export interface LocalBarcodeDecoder {
  readonly engine: string;
  /** Settles when the engine can read; the script always can. */
  ready(): Promise<unknown>;
  diagnostics(): BarcodeDecoderDiagnostics;
  decode(
    picture: HTMLCanvasElement,
    formats: readonly string[],
    options?: BarcodeReadOptions,
  ): Promise<BarcodeDetection[]> | BarcodeDetection[];
}

/** Lets the camera read QR codes for the purposes that take them; without it none is read. */
export interface CameraQr {
  enabled(): boolean;
  formats(formats: readonly string[], target: ScanTarget): readonly string[];
  prepare(
    frame: ScanFrame,
    options: {
      target: ScanTarget;
      panel: HTMLElement | null;
      signal: AbortSignal | undefined;
      isCurrent: CurrencyTest;
    },
  ): Promise<ScanFrame>;
  guideSize(width: number, height: number, target: ScanTarget, guide: GuideSize): GuideSize;
}

export interface GuideSize {
  readonly width: number;
  readonly height: number;
}

/** The platform's own reader, where there is one. */
export interface PlatformBarcodeDetector {
  detect(picture: HTMLCanvasElement | HTMLVideoElement): Promise<BarcodeDetection[]>;
}

declare global {
  interface Window {
    VarnoLocalBarcodeDecoder?: LocalBarcodeDecoder;
    VarnoCameraQr?: CameraQr;
    BarcodeDetector?: new (options: { formats: readonly string[] }) => PlatformBarcodeDetector;
  }
}

/**
 * Read is what `#barcodeScannerVideo` shows under the element `.barcode-scan-guide`, which gets its size from here; in the
 * desktop shell the whole picture.
 */
declare module '../../core/services' {
  interface Services {
    /** Makes a reader for these formats ready; the scanner calls it as it opens, while the camera is still starting. */
    prepareBarcodeReading(formats: readonly string[]): Promise<void>;
    /** Reads the present picture of the camera; nothing once that camera's generation is over. */
    decodeBarcodeFrame(generation: number): Promise<ScanFrame | undefined>;
    /** Reads picture after picture for as long as the scanner runs in this generation. */
    scanBarcodeVideoFrame(generation: number): Promise<void>;

    // What reading asks of the scanner
    /** The camera of this generation is starting or running, and the page is in view. */
    barcodeCameraIsCurrent(generation: number): boolean;
    /** The scanner runs in this generation. */
    barcodeScannerVisible(generation: number): boolean;
    /** Whole seconds in which no code is taken yet. */
    barcodeScanSafetySeconds(): number;
    renderBarcodeScanSafetyCountdown(): boolean;
    markBarcodeScanTiming(mark: 'decodeMs', generation: number): void;
    /** True when the code was taken. */
    acceptScannedBarcode(code: string, generation: number): Promise<boolean>;
  }
}

declare module '../../core/state' {
  interface AppState {
    /** A picture is being read; the next one waits. */
    barcodeScanDecoding?: boolean;
    barcodeScanLoopTimer?: number;
    /** Joined by commas; outlives the scanner, as does the reader made for them. */
    barcodeScanFormats?: string;
    barcodeDetector?: PlatformBarcodeDetector | null;
    barcodeFrameCanvasElement?: HTMLCanvasElement;

    // What the scanner tells reading
    barcodeScanTarget?: ScanTarget | null;
    barcodeScanOptions?: ScanOptions | null;
    /** Ends whatever belongs to the open scanner. */
    barcodeScanAbort?: AbortController | null;
    /** A code is being taken; no other is read meanwhile. */
    barcodeScanAccepting?: boolean;
  }
}
