import type { PrinterState } from '../../core/host/bridges';
import { isSameAddress } from '../phone-port/phone';
import { deviceAt } from './printer-lists';

/** Printers whose settings are known. The handheld's own has 58 mm paper, of which the middle 48 take ink. */
export type PrinterModel = 'builtin' | 'hm_a300' | 'other';

const builtinDriver = 'sunmi_builtin_58';
const hmA300 = /^HM[-_ ]?A300L?(CPCL)?([-_ ]|$)/i;

export const isHmA300 = (name: string): boolean => hmA300.test(name);

/** A search doesn't cut the connection. */
export const hasPrinter = (state: PrinterState | null): state is PrinterState =>
  state !== null && ['connected', 'scanning'].includes(state.phase) && state.bluetooth_address !== '';

export const isConnectedTo = (address: string, state: PrinterState | null): state is PrinterState =>
  hasPrinter(state) && isSameAddress(address, state.bluetooth_address);

export function modelOf(address: string, state: PrinterState | null): PrinterModel {
  if (isConnectedTo(address, state) && state.driver === builtinDriver) return 'builtin';
  return isHmA300(deviceAt(address, state)?.name ?? '') ? 'hm_a300' : 'other';
}
