import type { Id } from '../../../contract/values';
import type { HostPort, PrinterState } from '../../core/host/bridges';
import type { ApiOptions } from '../../core/requests/options';
import { PhoneCalls } from './phone-calls';

export type PanelAction = 'status' | 'scan' | 'connect' | 'cancel' | 'disconnect' | 'save' | 'clear';

export interface PanelState {
  phase: PrinterState['phase'] | 'ready';
  message: string;
  preferred_id: Id | '';
  /** A computer's printers have only a name. */
  devices: (Pick<PrinterState['devices'][number], 'id' | 'name'> & Partial<PrinterState['devices'][number]>)[];
  mode?: PrinterState['mode'];
}

/** The printers of this device. What an action answers becomes part of the panel's state. */
export interface Printers {
  ask(action: PanelAction, database: Id, parameters: { mode?: string; device_id?: Id }): Promise<Partial<PanelState>>;
  /** Ends what is under way, without waiting. */
  tell(action: 'disconnect' | 'release'): void;
  abandon(): void;
}

/** `isExpected` may drop a message. */
export function phonePrinters(port: HostPort, isExpected: () => boolean): Printers {
  const calls = new PhoneCalls(port);
  port.onmessage = ({ data }) => {
    if (isExpected()) calls.answer(data);
  };
  return {
    ask: (action, database, parameters) => calls.call(action, database, parameters) as Promise<PanelState>,
    tell: (action) => calls.tell(action),
    abandon: () => calls.abandon(),
  };
}

/** The desktop shell answers these on the store's computer. */
const computerPath = '/api/local-printers';
const preferredPath = `${computerPath}/preferred`;

interface ComputerReply {
  printers?: PanelState['devices'];
  preferred_id?: Id | '';
}

/** Through the program of the page that has included the panel. */
async function askComputer<T>(path: string, options: ApiOptions): Promise<T> {
  const api = window.LumatraAppBridge?.api;
  if (!api) throw new Error('暂时不能读取打印机，请刷新页面后重试。');
  return api<T>(path, { ...options, connectionDetection: true });
}

async function readComputer(headers: Record<string, string>): Promise<PanelState> {
  const { printers: devices = [], preferred_id = '' } = await askComputer<ComputerReply>(computerPath, { headers });
  const isAny = devices.length > 0;
  const message = isAny ? `找到 ${devices.length} 台打印机` : '这台电脑上没有打印机，请先在系统里添加。';
  return { phase: isAny ? 'ready' : 'idle', message, devices, preferred_id };
}

export const computerPrinters: Printers = {
  async ask(action, database, { device_id }) {
    const headers = { 'X-Lumatra-Database-Resource': database };
    if (action !== 'save' && action !== 'clear') return readComputer(headers);
    const request =
      action === 'clear' ? { method: 'DELETE', headers } : { method: 'PUT', headers, json: { printer_id: device_id } };
    const reply = await askComputer<ComputerReply | null>(preferredPath, request);
    return { preferred_id: reply?.preferred_id ?? '' };
  },
  tell: () => {},
  abandon: () => {},
};
