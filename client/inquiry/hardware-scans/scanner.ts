import { connectionErrorText } from '../../core/connection-errors';
import { readBridgeRecord } from '../../core/host/bridges';
import { isAndroidApp } from '../../core/host/mode';
import { readsQrCodes } from '../qr-setting';

/** Tells the terminal which codes to hand over, and keeps whether it does. */

interface ScanOptionsReply {
  ok: boolean;
  /** The terminal is still at it: an event says how it went. */
  pending: boolean;
}

/** What the event `varno-sunmi-scan-options` says. */
interface ScanOptionsOutcome {
  readonly enabled: boolean;
  readonly qr: boolean;
  readonly ok: boolean;
  readonly error?: string;
}

const scanner = { isReady: false, status: '' };

const isWanted = (): boolean => window.VarnoSunmiHandheld?.globalEnabled() === true;

export const scannerIsReady = (): boolean => scanner.isReady;
export const scannerStatus = (): string => scanner.status;

export function applySunmiScanOptions(): void {
  scanner.isReady = false;
  if (!isAndroidApp()) return;
  const phone = window.VarnoAndroid;
  if (!phone?.setSunmiScanOptions) {
    scanner.status = '这台设备没有扫码器，或者柏砚需要更新。';
    return;
  }
  try {
    const reply = readBridgeRecord<ScanOptionsReply>(phone.setSunmiScanOptions(isWanted(), readsQrCodes()));
    if (reply.ok !== true) throw new Error('设备没有接受设置');
    scanner.isReady = reply.pending !== true;
    scanner.status = scanner.isReady ? readyText() : '正在准备扫码器…';
  } catch (error) {
    scanner.status = `扫码器没有准备好：${connectionErrorText(error)}`;
  }
}

const readyText = (): string =>
  isWanted() ? '物理扫码结果会查询商品并打开编辑页；仅在柏砚内生效。' : '手持机全局扫码已关闭。';

/** False for the answer to an older request. */
export function takeScanOptionsOutcome({ enabled, qr, ok, error }: ScanOptionsOutcome): boolean {
  if (enabled !== isWanted() || qr !== readsQrCodes()) return false;
  scanner.isReady = ok === true && !error;
  scanner.status = scanner.isReady ? readyText() : `物理扫码暂不可用：${error || '设备没有说明原因'}`;
  return true;
}
