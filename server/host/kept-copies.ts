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

const nameOfCopy = /^([\w-]+)\.(\d{1,15})(?:\.(\d{1,15}))?$/;

/** The place is the time, too, as long as the clock goes on. */
export function readCopyName(name: string, extension: string = backupFileExtension): KeptCopy | undefined {
  if (!name.endsWith(extension)) return undefined;
  const [, resourceId, place, time = place] = nameOfCopy.exec(name.slice(0, -extension.length)) ?? [];
  return resourceId === undefined ? undefined : { resourceId, place: Number(place), time: Number(time) };
}

const writeCopyName = ({ resourceId, place, time }: KeptCopy): string =>
  `${resourceId}.${place}${time === place ? '' : `.${time}`}`;

/** Copies of the stores' databases in one folder. An empty battery sets a computer's clock back by years. */
export class KeptCopies {
  constructor(
    readonly folder: string,
    private readonly extension: string = backupFileExtension,
  ) {}

  /** Oldest first. */
  of(resourceId: Id): (KeptCopy & { path: string })[] {
    if (!existsSync(this.folder)) return [];
    return readdirSync(this.folder)
      .flatMap((name) => {
        const copy = readCopyName(name, this.extension);
        return copy?.resourceId === resourceId ? { ...copy, path: join(this.folder, name) } : [];
      })
      .sort((one, other) => one.place - other.place || one.time - other.time);
  }

  /** Where the next one belongs. */
  nextPath(resourceId: Id, now: number): string {
    const last = this.of(resourceId).at(-1)?.place ?? 0;
    const name = writeCopyName({ resourceId, place: Math.max(now, last + 1), time: now });
    return join(this.folder, name + this.extension);
  }

  /** Lets the oldest go. What was put back a moment ago may be among them, and stays. */
  keepNewest(resourceId: Id, count: number, needed?: string): void {
    for (const { path } of this.of(resourceId).slice(0, -count)) if (path !== needed) rmSync(path);
  }
}
