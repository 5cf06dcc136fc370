import type { PrinterProfile } from '../../../contract/label-print';
import { isSameAddress } from '../phone-port/phone';
import { keptDefault } from '../printers/printer-card';
import { page } from '../workbench-state/page';
import { savedPhonePrinters } from './printer-lists';

/** The printers that are set up on this phone, the connected one first. */
export const savedOnPhone = (defaultId = keptDefault()): PrinterProfile[] =>
  savedPhonePrinters(
    page.profiles,
    page.scope?.device_id ?? '',
    { defaultId, chosenId: page.profile?.id ?? '' },
    page.phoneStatus?.bluetooth_address,
  );

/** What the connected printer prints with. */
export function connectedProfile(): PrinterProfile | undefined {
  const address = page.phoneStatus?.bluetooth_address ?? '';
  return savedOnPhone().find(({ bluetooth_address }) => isSameAddress(bluetooth_address, address));
}
