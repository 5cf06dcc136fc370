import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import type { PrinterState } from '../../core/host/bridges';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { isBeingConnected } from '../phone-connection/phases';
import type { PhoneAction, PhoneActions } from '../phone-port/actions';
import { hasPhonePort, immediateCall } from '../phone-port/calls';
import { noDatabase } from '../workbench-state/api';
import { labelDatabase } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { runPageTask } from '../workbench-state/tasks';
import { connectedProfile } from './own-printers';
import { deviceAt } from './printer-lists';

const lookAgainMs = 1200;

export const isUnderWay = (state: PrinterState | null): state is PrinterState =>
  state !== null && (state.phase === 'scanning' || isBeingConnected(state));

/** What the phone says of its printer, and what to do next. */
function bluetoothStatusText(state: PrinterState): string {
  const { phase, message, bluetooth_address, driver } = state;
  if (phase === 'idle' && !message) return '';
  if (phase !== 'connected' || !bluetooth_address) return message || '请核对设备状态';
  if (driver === 'sunmi_builtin_58') return '本机打印机已连接，放好纸就能打印。';
  const name = deviceAt(bluetooth_address, state)?.name ?? '打印机';
  const profile = connectedProfile();
  if (!profile) return `${name} 已连接，请选择标签纸。`;
  return `${name}（${profile.protocol}）已连接${profile.can_print ? '，可以打印。' : '，请补全纸张设置'}`;
}

let timer: ReturnType<typeof setTimeout> | undefined;

export function stopWatchingPrinter(): void {
  clearTimeout(timer);
  timer = undefined;
}

/** Somebody looks at the phone's printers, not at the settings of one. */
const areShown = (): boolean => document.getElementById('lpDeviceWizard')?.checkVisibility() === true;

const holdVisit = (): (() => boolean) =>
  holdCurrent(
    () => page.generation,
    () => page.leaveCount,
  );

function adoptState(state: PrinterState): void {
  stopWatchingPrinter();
  page.phoneStatus = state;
  setStatus(bluetoothStatusText(state), state.phase === 'failed');
  services.renderPrinterList();
  // The page that prints says what is missing.
  services.updateLabelControls();
}

/** While the printers are shown: what nobody knows yet is asked at once, a search or a connection is followed to its end. */
export function watchPrinter(): void {
  const { phoneStatus } = page;
  if (timer !== undefined || !areShown() || (phoneStatus && !isUnderWay(phoneStatus))) return;
  const isCurrent = holdVisit();
  timer = setTimeout(
    () => {
      timer = undefined;
      if (isCurrent() && areShown()) void lookAtPrinter();
    },
    phoneStatus ? lookAgainMs : 0,
  );
}

/** Keeps nothing from being pressed; whoever leaves meanwhile hears nothing of it. */
export async function lookAtPrinter(): Promise<void> {
  if (!hasPhonePort() || !labelDatabase()) return;
  const isCurrent = holdVisit();
  try {
    const state = await immediateCall('status');
    if (isCurrent()) adoptState(state);
  } catch (error) {
    if (isCurrent()) setStatus(errorMessage(error), true);
  }
}

type StateAction = {
  [Action in PhoneAction]: PhoneActions[Action][1] extends PrinterState ? Action : never;
}[PhoneAction];

/** Also before the shop's part of the page is loaded. */
async function askPhone<Action extends StateAction>(
  action: Action,
  parameters: PhoneActions[Action][0],
): Promise<void> {
  if (!hasPhonePort() || !labelDatabase()) {
    setStatus(noDatabase, true);
    return;
  }
  await runPageTask(async () => adoptState(await immediateCall(action, parameters)), { needsPage: false });
}

export const searchPrinters = (): Promise<void> => askPhone('scan', { mode: 'classic' });
export const connectPrinter = (device_id: Id): Promise<void> => askPhone('connect', { device_id });
export const connectSavedPrinter = (bluetooth_address: string): Promise<void> =>
  askPhone('label_connect_saved', { bluetooth_address });

/** Ends a search or a connection that isn't made yet; a printer that was connected before stays so. */
export async function stopSearch(): Promise<void> {
  const wasSearching = page.phoneStatus?.phase === 'scanning';
  services.leaveLabelPage();
  services.renderPrinterList();
  await lookAtPrinter();
  setStatus(wasSearching ? '已停止搜索。' : '已停止连接。');
}
