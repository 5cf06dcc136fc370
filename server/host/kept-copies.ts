import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { backupFileExtension } from '../../contract/store-host';
import type { Id } from '../../contract/values';

export interface KeptCopy {
  resourceId: Id;
  /** Later copies have higher ones, whatever the clock says. */
  place: number;
  /** When it was made, by the clock of that moment. */
  time: number;
}

const nameOfCopy = new RegExp(`^([\\w-]+)\\.(\\d{1,15})(?:\\.(\\d{1,15}))?\\${backupFileExtension}$`);

/** The place is the time, too, as long as the clock goes on. */
export function readCopyName(name: string): KeptCopy | undefined {
  const [, resourceId, place, time = place] = nameOfCopy.exec(name) ?? [];
  return resourceId === undefined ? undefined : { resourceId, place: Number(place), time: Number(time) };
}

function writeCopyName({ resourceId, place, time }: KeptCopy): string {
  return `${resourceId}.${place}${time === place ? '' : `.${time}`}${backupFileExtension}`;
}

/** Copies of the stores' databases in one folder. An empty battery sets a computer's clock back by years. */
export class KeptCopies {
  constructor(readonly folder: string) {}

  /** Oldest first. */
  of(resourceId: Id): (KeptCopy & { path: string })[] {
    if (!existsSync(this.folder)) return [];
    return readdirSync(this.folder)
      .flatMap((name) => {
        const copy = readCopyName(name);
        return copy?.resourceId === resourceId ? { ...copy, path: join(this.folder, name) } : [];
      })
      .sort((one, other) => one.place - other.place || one.time - other.time);
  }

  /** Where the next one belongs. */
  nextPath(resourceId: Id, now: number): string {
    const last = this.of(resourceId).at(-1)?.place ?? 0;
    return join(this.folder, writeCopyName({ resourceId, place: Math.max(now, last + 1), time: now }));
  }

  /** Lets the oldest go. What was put back a moment ago may be among them, and stays. */
  keepNewest(resourceId: Id, count: number, needed?: string): void {
    for (const { path } of this.of(resourceId).slice(0, -count)) if (path !== needed) rmSync(path);
  }
}
