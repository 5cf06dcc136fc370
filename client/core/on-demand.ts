import { isTimeOut } from './connection-errors';
import { withinLimit } from './requests/answer-limit';
import { fetchWholeFile } from './requests/whole-file';

/** Where the build has put what loads on demand; it writes the addresses in. */
declare const __ON_DEMAND__: Readonly<Record<string, string>>;

const shortestLimitMs = 10_000;
const failures = new Map<string, number>();

/** A part of the program that few pages need. It has its own copy of whatever it imports. */
export async function loadOnDemand<Part>(name: string): Promise<Part> {
  try {
    return await loadOnce(name);
  } catch (error) {
    if (isTimeOut(error)) return loadOnce(name);
    throw error;
  }
}

/** `import` waits for a lost answer for ever, and can't be broken off: the file is brought into the browser's cache first. */
async function loadOnce<Part>(name: string): Promise<Part> {
  const address = String(__ON_DEMAND__[name]);
  const failed = failures.get(name) ?? 0;
  const begun = performance.now();
  // What still waits for a lost answer would hold up whoever asks that cache for the same file.
  await fetchWholeFile(address, failed ? { cache: 'reload' } : {});
  // Where the browser has kept nothing, the file comes once more, as slowly as before.
  const limitMs = shortestLimitMs + 2 * (performance.now() - begun);
  // A browser never asks again for a module that it couldn't load, unless its address has changed.
  const attempt = failed ? `#${failed}` : '';
  try {
    const part = await withinLimit<Part>(import(/* @vite-ignore */ `${address}${attempt}`), limitMs, () => {});
    if (Object.keys(Object(part)).length === 0) throw new TypeError('network error');
    return part;
  } catch (error) {
    failures.set(name, failed + 1);
    throw error;
  }
}
