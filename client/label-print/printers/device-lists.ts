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

/** Of several settings for one printer the default, else the chosen one, else the first. */
export function onePerPrinter(
  profiles: readonly PrinterProfile[],
  printerOf: (profile: PrinterProfile) => string,
  defaultId: string,
  chosenId = '',
): PrinterProfile[] {
  const rank = ({ id }: PrinterProfile): number => [chosenId, defaultId].lastIndexOf(id);
  const kept = new Map<string, PrinterProfile>();
  for (const profile of profiles) {
    const other = kept.get(printerOf(profile));
    if (!other || rank(profile) > rank(other)) kept.set(printerOf(profile), profile);
  }
  return [...kept.values()];
}

/** The printers of computers, each with the settings that were saved last unless others are chosen. */
export function savedPrinters(profiles: readonly PrinterProfile[], defaultId: string, chosenId = ''): PrinterProfile[] {
  const lastFirst = profiles.filter(({ target_kind }) => target_kind === 'WINDOWS_QUEUE').reverse();
  const queueOf = ({ target_device_id, queue_name }: PrinterProfile) => JSON.stringify([target_device_id, queue_name]);
  // Saving moves a profile to the end: on the screen each stays in its place.
  return onePerPrinter(lastFirst, queueOf, defaultId, chosenId)
    .reverse()
    .sort((a, b) => a.queue_name.localeCompare(b.queue_name));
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
