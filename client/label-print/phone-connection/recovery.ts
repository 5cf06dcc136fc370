import type { LabelPrintScope, PrinterProfile } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { randomHex } from '../../core/bytes';
import type { PrinterState } from '../../core/host/bridges';
import { readText } from '../../core/storage';
import type { DefaultPrinterKind } from '../phone-port/actions';
import { giveUpCall, immediateCall, isCallOpen } from '../phone-port/calls';
import { defaultPrinterId, isUsableDefault } from '../workbench-printer/default-printer';
import { currentContextKey } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';
import { isBeingConnected } from './phases';
import { prepareEditorPrint } from './preparation';

/** Brings the handheld's own printer back while somebody edits a product, at most once at a time and unnoticed. */

const longestMs = 15_000;
const betweenLooksMs = 2000;
const betweenRequestsMs = 30_000;
const snapshotMs = 1800;
const changed = '默认打印机或页面已变化';

interface Recovery {
  /** Also that of its request, which can be called off by it. */
  readonly id: Id;
  readonly database: Id;
  readonly contextKey: string;
  readonly leaveCount: number;
  readonly since: number;
  /** The phone's app is at work on it. */
  isSent: boolean;
  /** Under which the user's choice is kept, and what it was. */
  choice: { key: string; text: string } | null;
}

let current: Recovery | null = null;
let last = { contextKey: '', nextAt: 0 };

export const isRecovering = (): boolean => current !== null;

const hasOldChoice = ({ choice }: Recovery): boolean => choice !== null && readText(choice.key) !== choice.text;

const isAlive = (recovery: Recovery): boolean =>
  current === recovery &&
  recovery.contextKey === currentContextKey() &&
  recovery.leaveCount === page.leaveCount &&
  document.visibilityState === 'visible' &&
  performance.now() - recovery.since < longestMs &&
  !hasOldChoice(recovery);

export function stopRecovery(): void {
  const recovery = current;
  current = null;
  if (!recovery?.isSent) return;
  giveUpCall(recovery.id, changed);
  immediateCall('label_cancel_recovery', { resource_id: recovery.database, recovery_id: recovery.id }).catch(() => {});
}

/** Another window chose another printer, or everything that was kept is gone. */
export function stopRecoveryOf(key: string | null): void {
  if (key === null || key === current?.choice?.key) stopRecovery();
}

/** Empties what is over, so that the next attempt can begin. */
export function followRecovery(state: PrinterState): void {
  if (!current?.isSent) return;
  if (hasOldChoice(current)) stopRecovery();
  else if (!isBeingConnected(state) && !isCallOpen(current.id)) current = null;
}

/** Fails when the user's choice can't be read. */
function wantedPrinter(profiles: readonly PrinterProfile[]): DefaultPrinterKind {
  const id = defaultPrinterId();
  if (!id) return { default_kind: 'builtin', bluetooth_address: '' };
  const profile = profiles.find((one) => one.id === id);
  return profile?.target_kind === 'ANDROID_BLUETOOTH' && isUsableDefault(profile)
    ? { default_kind: 'bluetooth', bluetooth_address: profile.bluetooth_address }
    : { default_kind: 'external', bluetooth_address: '' };
}

function noteChoice(recovery: Recovery, scope: LabelPrintScope): void {
  const key = defaultPrinterKey(scope);
  recovery.choice = { key, text: readText(key) };
}

async function recover(recovery: Recovery, before: PrinterState): Promise<void> {
  const { id, database: resource_id } = recovery;
  const snapshot = window.VarnoEmployeeLabels
    ? undefined
    : immediateCall('label_standby_snapshot', { resource_id, recovery_id: id }, undefined, snapshotMs).catch(
        () => null,
      );
  const { scope, profiles } = await prepareEditorPrint(snapshot);
  if (!isAlive(recovery)) return;
  noteChoice(recovery, scope);
  const wanted = wantedPrinter(profiles);
  if (wanted.default_kind === 'external') {
    if (before.builtin_standby) immediateCall('label_discard_builtin_standby', { resource_id }).catch(() => {});
    last.nextAt = performance.now() + betweenRequestsMs;
    return;
  }
  recovery.isSent = true;
  const state = await immediateCall('label_recover_builtin', { resource_id, ...wanted }, id);
  if (current !== recovery) return;
  last.nextAt = performance.now() + betweenRequestsMs;
  if (!isBeingConnected(state)) current = null;
}

const isDue = ({ builtin_supported, phase }: PrinterState): boolean =>
  !current &&
  builtin_supported === true &&
  phase !== 'connected' &&
  document.visibilityState === 'visible' &&
  window.LumatraAppBridge?.printerRecoveryReady?.() !== false &&
  (last.contextKey !== currentContextKey() || performance.now() >= last.nextAt);

/** Goes on in the background; whoever asked needn't wait. */
export async function recoverBuiltin(state: PrinterState, database: Id): Promise<void> {
  if (!isDue(state)) return;
  const since = performance.now();
  const { leaveCount } = page;
  const contextKey = currentContextKey();
  const recovery = { id: randomHex(), database, contextKey, leaveCount, since, isSent: false, choice: null };
  current = recovery;
  last = { contextKey, nextAt: since + betweenLooksMs };
  const stop = () => {
    if (current === recovery) stopRecovery();
  };
  const timer = setTimeout(stop, longestMs);
  // The editor says for itself when there is no printer.
  await recover(recovery, state).catch(stop);
  clearTimeout(timer);
  if (!recovery.isSent) stop();
}
