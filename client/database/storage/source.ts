import { csrfCookie, headers } from '../../../contract/core';
import {
  localStoragePaths,
  type StorageDeletion,
  type StorageDeletionReply,
  type StorageReport,
} from '../../../contract/local-storage';
import { localizeConnectionError } from '../../core/connection-errors';
import { type AndroidBridge, readBridgeRecord } from '../../core/host/bridges';
import { isAndroidApp } from '../../core/host/mode';
import { ApiError, readRefusal } from '../../core/requests/error';
import { cookieValue } from '../../core/sessions/cookie-value';

/** Backups are looked through the first time, which takes a while; the app may never answer. */
const longestMs = 5 * 60_000;
/** The older app answers at once and holds the page up meanwhile: what says that it works must be on the screen. */
const untilShownMs = 260;

let requestCounter = 0;
let pending: { id: string; answer(report: string): void } | null = null;

/** The app's own files are the app's to report; elsewhere the computer that serves the page does it. */
function storageBridge(): AndroidBridge | undefined {
  const bridge = window.VarnoAndroid;
  return bridge?.getStorageReport ? bridge : undefined;
}

export function startNativeReports(): void {
  if (!isAndroidApp()) return;
  window.VarnoStorageReport = Object.freeze({
    complete(id: string, report: string): void {
      if (pending?.id === id) pending.answer(report);
    },
  });
}

export async function readStorageReport(): Promise<Partial<StorageReport>> {
  const bridge = storageBridge();
  if (!bridge) return request<StorageReport>(localStoragePaths.report, '存储空间没有读取成功');
  if (bridge.requestStorageReport) return readBridgeRecord<StorageReport>(await requestNativeStorageReport(bridge));
  await new Promise((resolve) => setTimeout(resolve, untilShownMs));
  return readBridgeRecord<StorageReport>(bridge.getStorageReport?.());
}

async function requestNativeStorageReport(bridge: AndroidBridge): Promise<string> {
  requestCounter += 1;
  const id = `${Date.now()}-${requestCounter}`;
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise<string>((resolve, reject) => {
      pending = { id, answer: resolve };
      timer = setTimeout(() => reject(new Error('手机没有回应，请稍后重试')), longestMs);
      if (bridge.requestStorageReport?.(id) === false) reject(new Error('手机正在统计，请稍后重试'));
    });
  } finally {
    clearTimeout(timer);
    pending = null;
  }
}

export async function deleteStorageItems(deletion: StorageDeletion): Promise<Partial<StorageDeletionReply>> {
  const bridge = storageBridge();
  if (!bridge) {
    const sent = { 'Content-Type': 'application/json', [headers.csrf]: cookieValue(csrfCookie) };
    const options = { method: 'POST', headers: sent, body: JSON.stringify(deletion) };
    return request<StorageDeletionReply>(localStoragePaths.deletion, '文件没有删除成功', options);
  }
  const { scan_id, ids, confirmed } = deletion;
  if (!bridge.deleteStorageItems) throw new Error('请更新柏砚后再清理');
  return readBridgeRecord<StorageDeletionReply>(bridge.deleteStorageItems(scan_id, JSON.stringify(ids), confirmed));
}

/** Always the origin that serves the page, whichever database is chosen. */
async function request<Reply>(path: string, failure: string, options: RequestInit = {}): Promise<Reply> {
  const reply = await fetch(path, {
    credentials: 'same-origin',
    cache: 'no-store',
    signal: AbortSignal.timeout(longestMs),
    ...options,
    headers: { Accept: 'application/json', ...options.headers },
  }).catch((error: unknown) => {
    throw localizeConnectionError(error);
  });
  const body: unknown = await reply.json().catch(() => null);
  if (!reply.ok || body === null) throw new ApiError(reply.status, readRefusal(body, failure));
  // The contract says what each path answers.
  return body as Reply;
}
