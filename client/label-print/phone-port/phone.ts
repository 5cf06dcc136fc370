import type { LabelPrintScope, PrinterProfile, PrintTarget } from '../../../contract/label-print';
import { page } from '../workbench-state/page';
import { hasPhonePort } from './calls';

const address = /^[\da-f]{2}(:[\da-f]{2}){5}$/i;

export const isPrinterAddress = (text: unknown): text is string => typeof text === 'string' && address.test(text);

export const isSameAddress = (one: string, other: string): boolean =>
  isPrinterAddress(one) && one.toLowerCase() === other.toLowerCase();

/** Labels can be printed on this phone's own printers. */
export const hasPhone = (scope: LabelPrintScope | null = page.scope): scope is LabelPrintScope =>
  hasPhonePort() && Boolean(scope?.device_id) && scope?.source_platform === 'ANDROID';

/** This phone among the devices that print. */
export function phoneTarget(): PrintTarget | null {
  const { scope } = page;
  if (!hasPhone(scope)) return null;
  return {
    id: scope.device_id,
    name: '这台手机',
    online: true,
    target_kind: 'ANDROID_BLUETOOTH',
    queues: [],
    requires_native_verification: true,
  };
}

/** A printer that this phone reaches by itself. */
export const isPhonePrinter = (profile: PrinterProfile, scope = page.scope): boolean =>
  profile.target_kind === 'ANDROID_BLUETOOTH' &&
  hasPhonePort() &&
  profile.target_device_id === scope?.device_id &&
  (profile.protocol === 'TSPL' || profile.protocol === 'CPCL') &&
  isPrinterAddress(profile.bluetooth_address);

export const kindProfileBeginning = 'label-kind-';

/** Made by the phone for the shop's ready labels, not by somebody who set up a printer. */
export const isKindProfile = ({ id }: Pick<PrinterProfile, 'id'>): boolean => id.startsWith(kindProfileBeginning);
