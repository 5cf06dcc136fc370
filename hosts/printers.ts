/*
 * Answers the app's printer requests out of one shared state object, with timers standing in for
 * the time that a search or a connection takes. The request's action picks a function from a
 * table; searching and connecting reply at once with the interim phase, and a timer fills in the
 * outcome, which a later status request shows. Changes of phase stop the pending timer first, so
 * an outdated outcome can't overwrite a newer one.
 */
import type { HostPort, PrinterState } from '../client/core/host/bridges';
import { isSunmi } from './device';
import { openPort, type PortRequest } from './port';
import { readRecord, writeRecord } from './records';

const nearby: PrinterState['devices'] = [
  { id: 'bt-1', name: 'Etiquetadora Q2', mode: 'classic', tail: 'A1:4F', bonded: true },
  { id: 'bt-2', name: 'Mini 58', mode: 'classic', tail: '07:C2', bonded: false },
  { id: 'ble-1', name: 'Label BLE 40', mode: 'ble', tail: '9B:11', bonded: false },
];
const searchTime = 1200;
const connectTime = 600;

const state: PrinterState = {
  phase: 'idle',
  message: '打印机未连接',
  mode: 'classic',
  devices: [],
  connected_id: '',
  preferred_id: readRecord('preferred-printer', ''),
  bluetooth_address: '',
  driver: isSunmi ? 'sunmi_builtin_58' : '',
  builtin_supported: isSunmi,
  transport_warm: false,
  immediate_ready: false,
  builtin_standby: false,
};
/** Searching and connecting take their time; whatever is asked meanwhile ends them. */
let under: ReturnType<typeof setTimeout> | undefined;

/**
 * The timer is stopped before anything is written: a disconnect 200 ms into connecting would
 * otherwise turn into connected 400 ms later.
 */
function change(next: Partial<PrinterState>): PrinterState {
  clearTimeout(under);
  return Object.assign(state, next);
}

function search({ mode }: PortRequest): PrinterState {
  change({ phase: 'scanning', message: '正在搜索打印机…', mode: mode === 'ble' ? 'ble' : 'classic', devices: [] });
  under = setTimeout(() => change({ phase: 'idle', message: '请选择打印机', devices: nearby }), searchTime);
  return state;
}

function connect({ device_id, bluetooth_address }: PortRequest): PrinterState {
  // The preferred printer stands in only for a missing id; an empty one finds nothing. Failing
  // here, before the state changes, leaves a running search alone.
  const device = nearby.find(({ id }) => id === (device_id ?? state.preferred_id));
  if (!device) throw new Error('没有找到这台打印机，请重新搜索');
  change({ phase: 'connecting', message: `正在连接 ${device.name}…`, mode: device.mode });
  const address = String(bluetooth_address || 'AA:BB:CC:DD:EE:01');
  const connected = { phase: 'connected', message: `已连接 ${device.name}`, connected_id: device.id } as const;
  under = setTimeout(
    () => change({ ...connected, bluetooth_address: address, transport_warm: true, immediate_ready: true }),
    connectTime,
  );
  return state;
}

const disconnect = (): PrinterState =>
  change({
    phase: 'idle',
    message: '打印机未连接',
    connected_id: '',
    bluetooth_address: '',
    transport_warm: false,
    immediate_ready: false,
  });

/**
 * Writes to the state directly, so that choosing a printer doesn't end a search or connection that
 * is under way.
 */
function prefer(id: unknown): PrinterState {
  state.preferred_id = String(id ?? '');
  writeRecord('preferred-printer', state.preferred_id);
  return state;
}

const actions: Record<string, (request: PortRequest) => unknown> = {
  status: () => state,
  label_connection_status: () => state,
  scan: search,
  connect,
  label_connect_saved: connect,
  cancel: disconnect,
  disconnect,
  clear: () => prefer(''),
  save: ({ device_id }) => prefer(device_id),
  release: () => null,
  // An existing connection survives a stop; only searching or connecting falls back to idle. The
  // reply carries null, not the state.
  stop: () => void change(state.phase === 'connected' ? {} : { phase: 'idle', message: '打印机未连接' }),
  label_leave: () => null,
  label_cancel_recovery: () => null,
  label_discard_builtin_standby: () => null,
};

export function openPrinterPort(): HostPort {
  return openPort((request) => {
    // A missing action is looked up as the text "undefined", finds nothing and ends as a reply
    // whose ok is false.
    const action = actions[String(request.action)];
    if (!action) throw new Error('演示环境里的打印机不能执行这个操作');
    return action(request);
  });
}
