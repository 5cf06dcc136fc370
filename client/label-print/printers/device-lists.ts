import type { PrinterProfile, PrintTarget } from '../../../contract/label-print';

/** A printer of one of the shop's computers. */
export interface FoundQueue {
  target: PrintTarget;
  name: string;
  isAvailable: boolean;
  /** How it prints, once somebody has said so. */
  profile: PrinterProfile | undefined;
}

const isPair = (profile: PrinterProfile, targetId: string, queue: string): boolean =>
  profile.target_device_id === targetId && profile.queue_name === queue;

/** One for each printer: the default before the chosen one, and that before the one saved last. */
export function savedPrinters(profiles: readonly PrinterProfile[], defaultId: string, chosenId = ''): PrinterProfile[] {
  const rank = ({ id }: PrinterProfile): number => [chosenId, defaultId].lastIndexOf(id);
  const kept: PrinterProfile[] = [];
  for (const profile of profiles) {
    if (profile.target_kind === 'ANDROID_BLUETOOTH') continue;
    const place = kept.findIndex((other) => isPair(other, profile.target_device_id, profile.queue_name));
    const other = kept[place];
    if (!other) kept.push(profile);
    else if (rank(profile) >= rank(other)) kept[place] = profile;
  }
  // Saving moves a profile to the end: on the screen each stays in its place.
  return kept.sort((a, b) => a.queue_name.localeCompare(b.queue_name));
}

export const foundQueues = (targets: readonly PrintTarget[], saved: readonly PrinterProfile[]): FoundQueue[] =>
  targets.flatMap((target) =>
    target.queues.map(({ name, available }) => ({
      target,
      name,
      isAvailable: target.online && available,
      profile: saved.find((profile) => isPair(profile, target.id, name)),
    })),
  );
