import type { InquiryRow } from '../../../contract/inquiry';
import type { OpenScanFrame } from '../barcode-reading/services';
import type { BarcodeScanTimingRecord } from '../camera-start/services';

/** Whose screen a camera scan belongs to. */
export type ScanTarget = 'inquiry' | 'sales-details' | 'label' | 'batch-price' | 'scale-labels' | 'outage';

export interface ScanOptions {
  /** What opened the scanner: it closes with the dialog or page that this stands in. */
  button?: HTMLElement | null;
  /** Says why the scanner didn't open; without it a toast does. */
  statusElement?: HTMLElement | null;
  /** The caller's own controls, shown in the scanner for as long as it is open. */
  contentElement?: HTMLElement | null;
  /** The camera to use, also from now on. */
  cameraId?: string;
  /**
   * False ends the scanner after the first codes; true tells of every picture, also without a code. Without either only
   * pictures with codes are told, and the scanner stays.
   */
  continuous?: boolean;
  /** How long the scanner takes no code after it has opened. */
  safetyDelayMs?: number;
  onClose?: () => void;
  /** Names as the platform's own reader has them: "ean_13". */
  formats?: readonly string[];
  /**
   * Reads all codes in the whole picture, each with its four corners, where otherwise only one product's place is read.
   * That takes longer.
   */
  wholePicture?: boolean;
  /** Only codes that pass reach `onCodes`. */
  validate?: (code: string) => boolean;
  onCodes?: (codes: readonly string[], frame: OpenScanFrame) => unknown;
}

/** The camera's scanner, for the scripts beside the main page's own code. */
export interface BarcodeScanner {
  open(target?: ScanTarget, options?: ScanOptions): Promise<boolean>;
  stop(options?: { historyBack?: boolean }): void;
  isActive(): boolean;
  /** Null while no scanner is open. */
  target(): ScanTarget | null;
  /** True when the back key has closed it. */
  handleBack(): boolean;
  /** How the camera's last starts went. */
  diagnostics(): BarcodeScanTimingRecord[];
}

/** The caller's own controls, which go back where they stood. */
export interface ScannerContentHome {
  readonly element: HTMLElement;
  readonly parent: Node | null;
  readonly next: Node | null;
  /** By its class, and by its attribute. */
  readonly hidden: boolean;
  readonly attributeHidden: boolean;
}

declare global {
  interface Window {
    VarnoBarcodeScanner?: BarcodeScanner;
    toggleBarcodeScanner?(target?: ScanTarget): Promise<boolean>;
  }
}

declare module '../../core/services' {
  interface Services {
    /** True once the camera shows what it sees; false when it can't, or when another purpose has the scanner. */
    openBarcodeScanner(target?: ScanTarget, options?: ScanOptions): Promise<boolean>;
    /** Lets go of the camera, whatever it was doing; `historyBack` also takes the back key's step away. */
    stopBarcodeScanner(options?: { historyBack?: boolean }): void;
    /** For a key: opens the scanner and tells the user when it can't be loaded. */
    toggleBarcodeScanner(target?: ScanTarget): Promise<boolean>;
    /** Called while the user's tap is being handled: later no tone may be played. */
    prepareBatchScanFeedback(): boolean;
    // What the open scanner tells of the code that it has just read
    showBatchScanRecognized(code: string): void;
    showBatchScanError(code: string): void;
    showBatchScanProduct(product: InquiryRow): void;
    hideBarcodeScannerProduct(): void;
    showBarcodeScannerMissingProduct(): void;
  }
}

declare module '../../core/state' {
  interface AppState {
    /** The camera is starting, or running with its picture in view. */
    barcodeScannerPhase?: 'starting' | 'running' | null;
    /** The opening, or the change to another camera, that is under way. */
    barcodeCameraOpening?: Promise<boolean> | null;
    /** Until then, in milliseconds since 1970, no code is taken. */
    barcodeScanSafetyUntil?: number;
    barcodeScanSafetyTimer?: number;
    /** What the status line says once codes are taken again. */
    barcodeScanPendingStatus?: string;
    barcodeScannerProductTimer?: number;
    barcodeScannerMissingTimer?: number;
    barcodeScannerContentHome?: ScannerContentHome | null;
    /** Ends with the scanner, which closes together with what it was opened from. */
    barcodeScannerContainerWatch?: MutationObserver | null;
    /** The scanner's own step back is under way. */
    barcodeScannerBackPending?: { readonly arrived: Promise<void>; arrive(): void } | null;
  }
}
