import { whenPressed } from './page-missing';
import { fetchWholeFile } from './requests/whole-file';
import { readText, removeStored, writeText } from './storage';
import { hasTypedSecret, keepTyped, putTypedBack } from './typed-early';

/**
 * Stands in the markup of each page, before all that the page names: its styles and its program may get lost on their
 * way, and then it stays empty, or looks well and answers nobody. The build writes their names beside it.
 */

/** A quick line pays nothing for it. */
const quickMs = 3000;
/** The browser tells a moment later that a file has come. */
const toldMs = 1000;
const retryMs = 10_000;
/** Where every file can be had and the page lacks it all the same, something else than the line hinders it. */
const mostStarts = 3;
const startsKey = 'varno-page-starts';

const names = document.currentScript?.dataset.files?.split(' ') ?? [];
/** Whether they could be run. */
const ended = new Map<string, boolean>();

const wait = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * What the page can't run yet, because it still waits for something else, may have come all the same. And what it could run may
 * have come empty.
 */
function isHere(address: string): boolean {
  if (ended.get(address) === false) return false;
  const own = performance
    .getEntriesByName(address, 'resource')
    .filter((entry) => entry instanceof PerformanceResourceTiming)
    .filter(({ initiatorType }) => initiatorType !== 'fetch');
  return own.length > 0 ? own.some(({ decodedBodySize }) => decodedBodySize > 0) : ended.has(address);
}

const missingFiles = (): string[] =>
  names.map((name) => new URL(name, document.baseURI).href).filter((address) => !isHere(address));

function untilFailure(): Promise<void> {
  return new Promise((resolve) => {
    const note = ({ type, target }: Event): void => {
      const address =
        target instanceof HTMLScriptElement ? target.src : target instanceof HTMLLinkElement && target.href;
      if (!address) return;
      ended.set(address, type === 'load');
      if (missingFiles().some((missing) => ended.has(missing))) resolve();
    };
    for (const end of ['load', 'error']) document.addEventListener(end, note, true);
  });
}

/** Into the browser's cache, where the page finds them when it starts anew. */
async function fetchFiles(addresses: readonly string[]): Promise<boolean> {
  try {
    const replies = await Promise.all(addresses.map((address) => fetchWholeFile(address)));
    return replies.every(({ ok }) => ok);
  } catch {
    return false;
  }
}

/** Not without asking where it was in vain, or would lose something: a browser that keeps nothing can't count either. */
async function startAnew(): Promise<void> {
  const starts = Number(readText(startsKey, 'session'));
  const isKept = writeText(startsKey, String(starts + 1), 'session') && keepTyped();
  if (!isKept || starts >= mostStarts || hasTypedSecret()) await whenPressed('页面的一部分没有收到，需要重新打开。');
  location.reload();
}

async function completePage(): Promise<void> {
  await Promise.race([wait(quickMs), untilFailure()]);
  for (let missing = missingFiles(); missing.length > 0; missing = missingFiles()) {
    const isFetched = await fetchFiles(missing);
    // On a slow line it was the page's own download that was heard.
    if (missingFiles().some((address) => !ended.has(address))) await wait(toldMs);
    if (missingFiles().length === 0) break;
    if (!isFetched) {
      // They aren't waited for any longer.
      for (const address of missing) ended.set(address, false);
      await Promise.race([whenPressed('网络没有回应，恢复后会自动打开。'), wait(retryMs)]);
      continue;
    }
    return startAnew();
  }
  removeStored(startsKey, 'session');
}

if (names.length > 0 && location.protocol !== 'file:') {
  putTypedBack();
  void completePage();
}
