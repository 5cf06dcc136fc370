import { namesOnDisk, recordText, writeToDisk } from './disk';

/** What a native app keeps in its own files, kept in the browser's storage so that it outlives a reload and a power cut. */

export const readText = recordText;

export function readRecord<T>(name: string, first: T): T {
  const text = readText(name);
  return text === null ? first : JSON.parse(text);
}

/** Anything under this name makes the phone full: it forgets, but keeps nothing more. */
const fullName = 'full';

/** Fails when the phone or the browser keeps no more. */
export function writeText(name: string, text: string): void {
  const isFull = readText(fullName) !== null && text.length > (readText(name)?.length ?? 0);
  try {
    if (isFull) throw new DOMException('', 'QuotaExceededError');
    writeToDisk(name, text);
  } catch (cause) {
    throw new Error('手机存储空间不足，请先清理手机', { cause });
  }
}

export function writeRecord(name: string, value: unknown): void {
  writeText(name, JSON.stringify(value));
}

/** For what lies beside the phone, such as a printer: it keeps its own however full the phone is. */
export function writeBesidePhone(name: string, value: unknown): void {
  writeToDisk(name, JSON.stringify(value));
}

export function removeRecord(name: string): void {
  if (readText(name) !== null) writeToDisk(name, null);
}

export const recordNames = namesOnDisk;

/** A bridge method: answers at once with a record as JSON text, and with a record of the error when it fails. */
export function answering<Arguments extends unknown[]>(
  method: (...values: Arguments) => unknown,
): (...values: Arguments) => string {
  return (...values) => {
    try {
      return JSON.stringify(method(...values) ?? {});
    } catch (error) {
      return JSON.stringify({ error: error instanceof Error ? error.message : String(error) });
    }
  };
}
