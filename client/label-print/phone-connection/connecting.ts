/*
 * Asks the phone for its printer's state, requests a connection to the profile's saved address
 * when that printer isn't up, then polls until the phase is no longer a connecting one or the time
 * is over. The caller's requireWanted gives the wait up by throwing, so it follows each answer and
 * stands on both sides of the pause.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import type { PrinterState } from '../../core/host/bridges';
import { immediateCall } from '../phone-port/calls';
import { isSameAddress } from '../phone-port/phone';
import { setStatus } from '../workbench-state/status';
import { isBeingConnected } from './phases';

const answerMs = 2000;
const longestMs = 22_000;
const betweenQuestionsMs = 150;
const notConnected = '默认打印机未连接，请检查电源和蓝牙后重试。';

const askState = (): Promise<PrinterState> => immediateCall('label_connection_status', {}, undefined, answerMs);

/** Gets the phone's printer ready, if it isn't; one on a computer needs nothing. */
export async function connectPrinter(
  { target_kind, bluetooth_address }: PrinterProfile,
  requireWanted: () => void,
): Promise<void> {
  if (target_kind !== 'ANDROID_BLUETOOTH') return;
  // A connection to another address isn't ready: the wanted printer is still asked for.
  const isReady = ({ phase, bluetooth_address: present }: PrinterState) =>
    phase === 'connected' && isSameAddress(present, bluetooth_address);
  let state = await askState();
  requireWanted();
  if (isReady(state)) return;
  setStatus('正在连接打印机…');
  state = await immediateCall('label_connect_saved', { bluetooth_address });
  // The 22 seconds begin after the connect request has answered.
  for (const since = performance.now(); isBeingConnected(state) && performance.now() - since < longestMs; ) {
    requireWanted();
    await new Promise((waited) => setTimeout(waited, betweenQuestionsMs));
    requireWanted();
    state = await askState();
  }
  requireWanted();
  if (!isReady(state)) throw new Error(state.message || notConnected);
}
