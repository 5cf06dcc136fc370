import { isRecord } from '../../core/json-record';
import { forgetText, keepJson } from '../../core/kept-texts';
import { readJson } from '../../core/storage';
import type { ScanSnapshot, WaitingLabel } from '../scale-labels-core/scan-gate';

/** What this device still has to save: it outlives the page, the line and the battery. */
interface ScaleScanJournal extends ScanSnapshot {
  /** Of the server's, to which the labels belong. */
  readonly sessionId: string;
  /** The window that films: only it may write. */
  readonly owner: string;
}

export interface JournalPlace {
  readonly key: string;
  readonly owner: string;
  readonly sessionId: string;
}

const notKept = '本机存储不可用，不能安全地登记标签。请清理手机或浏览器的存储空间后再试。';
const notWritten = '本机存储写不进去，这张标签没有登记。请清理存储空间后重试。';
const takenOver = '另一个窗口已经接手扫描，请在那个窗口继续。';

export const journalKey = (accountKey: string, storeId: string): string => `varno:scale-scan:${accountKey}:${storeId}`;

const labelOf = (value: unknown): WaitingLabel[] => {
  if (!isRecord(value)) return [];
  const { barcode, requestId } = value;
  return typeof barcode === 'string' && typeof requestId === 'string' ? [{ barcode, requestId }] : [];
};

/** Null where none is kept. Earlier programs kept one label and no more. */
export function readJournal(key: string): ScaleScanJournal | null {
  const stored = readJson(key);
  if (!isRecord(stored)) return null;
  const place = { sessionId: String(stored.sessionId ?? ''), owner: String(stored.owner ?? '') };
  if (stored.version !== 2) {
    const queue = labelOf(stored);
    return {
      version: 2,
      queue,
      seen: Object.fromEntries(queue.map(({ barcode }) => [barcode, 1])),
      count: 0,
      ...place,
    };
  }
  const queue = Array.isArray(stored.queue) ? stored.queue.flatMap(labelOf) : [];
  const seen = Object.entries(isRecord(stored.seen) ? stored.seen : {}).filter(([, copies]) =>
    Number.isInteger(copies),
  );
  const count = Number.isInteger(stored.count) ? Number(stored.count) : 0;
  return { version: 2, queue, seen: Object.fromEntries(seen) as Record<string, number>, count, ...place };
}

const isOwn = (stored: ScaleScanJournal | null, { owner, sessionId }: JournalPlace): boolean =>
  stored?.owner === owner && stored.sessionId === sessionId;

/** Makes this window the one that writes, with what an earlier scan has left. Answers how to write from now on. */
export function openScanJournal(place: JournalPlace): (snapshot: ScanSnapshot) => void {
  const { key, owner, sessionId } = place;
  const { queue, seen, count } = readJournal(key) ?? { queue: [], seen: {}, count: 0 };
  const write = (snapshot: ScanSnapshot): boolean => keepJson(key, { ...snapshot, sessionId, owner });
  if (!write({ version: 2, queue, seen, count })) throw new Error(notKept);
  return (snapshot) => {
    if (!isOwn(readJournal(key), place)) throw new Error(takenOver);
    if (!write(snapshot)) throw new Error(notWritten);
  };
}

/** True when nothing waited and nobody else has taken it over: then its session may end too. */
export function closeScanJournal(place: JournalPlace): boolean {
  const stored = readJournal(place.key);
  if (!isOwn(stored, place) || stored?.queue.length) return false;
  forgetText(place.key);
  return true;
}
