import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';

/**
 * A folder for the pages of this very start, named after its process: a shop that runs already keeps those that it began with.
 * What ended shops have left goes.
 */
export function folderOfThisStart(folder: string): string {
  mkdirSync(folder, { recursive: true });
  for (const name of readdirSync(folder))
    if (!isRunning(Number.parseInt(name, 10))) rmSync(join(folder, name), { recursive: true, force: true });
  return join(folder, String(process.pid));
}

function isRunning(processId: number): boolean {
  if (!(processId > 0)) return false;
  try {
    return process.kill(processId, 0);
  } catch (error) {
    // Another user's
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}
