/*
 * Turns saved profiles, the computers' queues and the phone's state into what the printer page
 * lists. Both lists take the default and the chosen id, which decide the profile that stands for a
 * printer with several. Nothing is kept between calls, so a caller has to call again when
 * profiles, computers or the connection change.
 */
import type { PrinterProfile, PrintTarget } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import type { PrinterState } from '../../core/host/bridges';
import { isKindProfile, isSameAddress } from '../phone-port/phone';
import { type FoundQueue, foundQueues, onePerPrinter, savedPrinters } from '../printers/device-lists';

export interface Chosen {
  defaultId: Id;
  chosenId: Id;
}

/** This phone's own printers, the connected one first. */
export function savedPhonePrinters(
  profiles: readonly PrinterProfile[],
  phoneId: Id,
  { defaultId, chosenId }: Chosen,
  connectedAddress = '',
): PrinterProfile[] {
  // Filtered before the profiles are reduced to one per printer; otherwise another phone's profile
  // with the same address could take the place of this phone's.
  const own = profiles.filter(
    (profile) =>
      profile.target_kind === 'ANDROID_BLUETOOTH' && profile.target_device_id === phoneId && !isKindProfile(profile),
  );
  const isAway = ({ bluetooth_address }: PrinterProfile) => !isSameAddress(bluetooth_address, connectedAddress);
  // The upper-case key brings two spellings of an address together. Sorting compares 0 for the
  // connected printer with 1 for the others, and as the sort is stable, the others keep their
  // order.
  return onePerPrinter(own, ({ bluetooth_address }) => bluetooth_address.toUpperCase(), defaultId, chosenId).sort(
    (one, other) => Number(isAway(one)) - Number(isAway(other)),
  );
}

export interface ComputerPrinter extends Omit<FoundQueue, 'target'> {
  targetId: Id;
  target: PrintTarget | undefined;
  /** The computer still has it. */
  isListed: boolean;
}

/** Those with settings first, also when their computer doesn't name them any more. */
export function computerPrinters(
  targets: readonly PrintTarget[],
  profiles: readonly PrinterProfile[],
  { defaultId, chosenId }: Chosen,
): ComputerPrinter[] {
  const saved = savedPrinters(profiles, defaultId, chosenId);
  // The comparison by identity below needs the queues to carry these same profile objects, not
  // copies.
  const found = foundQueues(targets, saved).map((queue) => ({ ...queue, targetId: queue.target.id, isListed: true }));
  const known = saved.map((profile): ComputerPrinter => {
    const { queue_name: name, target_device_id: targetId } = profile;
    // Stands in for a profile whose queue wasn't found; its target is undefined when the computer
    // itself is gone too.
    const missing = { name, targetId, profile, isAvailable: false, isListed: false };
    return found.find((queue) => queue.profile === profile) ?? { ...missing, target: targetWith(targetId, targets) };
  });
  // Queues with a profile are already in the first part and would otherwise appear twice.
  return [...known, ...found.filter(({ profile }) => !profile)];
}

const targetWith = (targetId: Id, targets: readonly PrintTarget[]): PrintTarget | undefined =>
  targets.find(({ id }) => id === targetId);

type Device = PrinterState['devices'][number];

/** Profiles have no name: the phone knows it, and shows the end of the address beside it. */
export function deviceAt(address: string, state: PrinterState | null): Device | undefined {
  if (!state || !address) return undefined;
  const { devices, connected_id, bluetooth_address } = state;
  // The full address decides before any tail is tried, and the search ends here even when the
  // connected device isn't in the list.
  if (isSameAddress(address, bluetooth_address)) return devices.find(({ id }) => id === connected_id);
  // An empty tail has to be skipped, because every address ends with an empty string. Of two
  // devices with the same tail the first wins.
  return devices.find(({ tail }) => tail && address.toUpperCase().endsWith(tail.toUpperCase()));
}
