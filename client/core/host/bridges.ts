import type { PosProduct } from '../../../contract/editor';
import type { Id, Instant } from '../../../contract/values';

/**
 * What the phone app and the desktop shell put on the page. Any object and any method may be missing: test for it, and
 * guard the call. Records travel as JSON text; read them with `readBridgeRecord`.
 */

export interface VersionInfo {
  version_name: string;
  released_at: string;
}

export interface DeviceInfo {
  model: string;
  manufacturer: string;
  app_version: string;
  android_version: string;
  is_sunmi: boolean;
}

export type NetworkTransport = 'wifi' | 'cellular' | 'ethernet' | 'offline' | 'unknown';

export interface NetworkInfo {
  transport: NetworkTransport;
  active_transport: NetworkTransport;
  internet_validated: boolean;
  active_internet_validated: boolean;
  ssid: string;
  wifi_ip: string;
  internet: boolean;
  wifi_is_default: boolean;
  permission: 'granted' | 'prompt';
}

/** The phone's copy of one database's products. */
export interface ProductBackupStatus {
  /** Changes are applied up to here. */
  cursor: number;
  /** The next page starts here; other than `cursor` while an interrupted run can go on. */
  request_cursor: number;
  complete: boolean;
  ready: boolean;
  item_count: number;
  complete_item_count: number;
  last_success: Instant;
  snapshot_id: number;
}

export interface OfflineProductDraft {
  barcode: string;
  request_id: Id;
  status: 'pending' | 'unknown' | 'conflict' | 'synced';
  base: Partial<PosProduct>;
  changes: Record<string, unknown>;
  resource_id: Id;
  marked_at: Instant;
}

export interface PrinterState {
  phase: 'idle' | 'scanning' | 'connecting' | 'connected' | 'recovering' | 'failed';
  message: string;
  mode: 'classic' | 'ble';
  /** `discovered`: found by the last search; the others are only known from before. */
  devices: { id: Id; name: string; mode: 'classic' | 'ble'; tail: string; bonded: boolean; discovered: boolean }[];
  connected_id: Id | '';
  preferred_id: Id | '';
  bluetooth_address: string;
  driver: string;
  builtin_supported: boolean;
  transport_warm: boolean;
  immediate_ready: boolean;
  builtin_standby: boolean;
}

interface AndroidMethods {
  // version and device
  getVersionInfo(): string;
  checkForUpdates(): void;
  downloadLatestUpdate(): void;
  installReadyUpdate(): void;
  /** Answered by the window event `varno-release-metadata`. */
  requestLatestRelease(requestId: string): void;
  getDeviceInfo(): string;
  getNetworkInfo(): string;
  requestNetworkPermission(): void;
  /** True, or an affirmative text, when the signature verifies. */
  verifyOfflineAuthorizationLease(lease: string, publicKey: string): unknown;
  log(text: string): void;

  // look, sound, keyboard
  getMotionProfile(): string;
  /** Percent; 0 when the app follows the system. */
  getSystemTextZoom(): number;
  getAppTextZoom(): number;
  setAppTextZoom(percent: number): void;
  /** Strength from 1 to 100; false when the device can't. */
  vibrate(strength: number): unknown;
  /** True when the app played it; otherwise the page does. */
  playTapSound(volume: number, sound: number): unknown;
  showProductPriceKeyboard(field: string): void;
  isProductKeyboardVisible(): boolean;
  hideKeyboard(): void;
  setTextEditFocus(focused: boolean): void;
  setSunmiScanOptions(enabled: boolean, qrAllowed: boolean): string;

  // exports, speech, storage
  /** Answered by `VarnoCalculatorExport.complete`. */
  saveCalculatorJpegToGallery(base64: string, fileName: string, exportId: string, galleryTime: number): void;
  cancelCalculatorJpeg(exportId: string): void;
  speakMPReceipt(request: string): unknown;
  stopMPReceiptSpeech(): void;
  installSpanishVoicePack(): void;
  /** Answered by `VarnoStorageReport.complete`. */
  requestStorageReport(requestId: string): unknown;
  getStorageReport(): string;
  deleteStorageItems(scanId: string, itemIds: string, confirmed: boolean): string;

  // the copy of the products
  getProductBackupStatus(resourceId: string): string;
  applyProductBackupPage(resourceId: string, page: string): string;
  rebuildProductBackup(resourceId: string): string;
  getProductBackupDiagnostics(resourceId: string): string;
  getCheckoutBackupStatus(resourceId: string): string;
  readProductBackupDetails(resourceId: string, barcode: string): string;
  readProductBackupByBarcode(resourceId: string, barcode: string): string;
  searchProductBackupProductsPage(resourceId: string, query: string, offset: number, limit: number): string;

  // changes made without the database
  saveProductDraft(resourceId: string, userId: string, deviceId: string, barcode: string, changes: string): string;
  saveFailedProductDraft(
    resourceId: string,
    userId: string,
    deviceId: string,
    barcode: string,
    changes: string,
    requestId: string,
    base: string,
  ): string;
  readProductDraft(resourceId: string, userId: string, deviceId: string, barcode: string): string;
  listProductDrafts(resourceId: string, userId: string, deviceId: string): string;
  markProductDraft(
    resourceId: string,
    userId: string,
    deviceId: string,
    barcode: string,
    requestId: string,
    status: string,
  ): string;
  deleteProductDraft(resourceId: string, userId: string, deviceId: string, barcode: string, requestId: string): string;

  // saves that outlive the page
  saveProductSaveJob(identity: string, job: string): string;
  listProductSaveJobs(identity: string): string;
  readProductSaveJob(identity: string, id: string): string;
  /** `allowedStates` are joined by ","; a job in another state answers an error. */
  transitionProductSaveJob(identity: string, id: string, allowedStates: string, state: string, error: string): string;
  checkpointProductSaveJob(identity: string, id: string, progress: string): string;
  removeProductSaveJob(identity: string, id: string): string;
  discardEditingProductSaveJob(identity: string, id: string): string;
}

export type AndroidBridge = Partial<AndroidMethods>;

/** One JSON text a request; each reply is an event whose `data` is JSON text or a record with the request's `id`. */
export interface HostPort {
  postMessage(request: string): void;
  onmessage: ((event: { data: unknown }) => void) | null;
}

export interface PaymentEntry {
  setExchangeEditing?(editing: boolean): void;
  setEditing?(editing: boolean): void;
}

/** Pages take the phone's back key; later layers wrap earlier ones. */
interface NativeBack {
  /** True when the page used the key. */
  consume(): boolean;
}

export interface CalculatorExport {
  complete(result: { id: string; status: 'saved' | 'cancelled' | 'error'; error?: string }): void;
}

interface StorageReportReceiver {
  complete(requestId: string, report: string): void;
}

declare global {
  interface Window {
    VarnoAndroid?: AndroidBridge;
    VarnoNative?: HostPort;
    VarnoPrinters?: HostPort;
    VarnoReceiptPrinter?: HostPort;
    VarnoPaymentEntry?: PaymentEntry;
    VarnoNativeBack?: NativeBack;
    VarnoCalculatorExport?: CalculatorExport;
    VarnoStorageReport?: StorageReportReceiver;
  }
}

/**
 * A record that a host object answered as JSON text; nothing counts as an empty one. A record with an `error` is a
 * failure, unless it also has a `state`: saved jobs keep the text of their last failure.
 */
export function readBridgeRecord<T extends object = Record<string, unknown>>(text: unknown): Partial<T> {
  const record: unknown = text ? JSON.parse(String(text)) : {};
  if (!isRecord<T>(record)) return {};
  const error = Reflect.get(record, 'error');
  if (typeof error === 'string' && error && !('state' in record)) throw new Error(error);
  return record;
}

function isRecord<T extends object>(value: unknown): value is Partial<T> {
  return typeof value === 'object' && value !== null;
}

/** Only in the phone app, and only when it says something that can be read. */
export function androidVersion(): Partial<VersionInfo> | null {
  try {
    const text = window.VarnoAndroid?.getVersionInfo?.();
    return text ? readBridgeRecord<VersionInfo>(text) : null;
  } catch {
    return null;
  }
}
