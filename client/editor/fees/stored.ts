import { readJson, readText, writeJson, writeText } from '../../core/storage';
import { accepted, type FeeLimits, feeLines, isComplete, isTotal } from './entries';

/** What this device remembers of fees, whoever is signed in. Lists have one text for each line of the calculator. */

const presetsKey = 'varno.pos.fee.presets';
const lastValuesKey = 'varno.pos.fee.last-values';
const lastTotalKey = 'varno.pos.fee.last-used-total';

const readList = (key: string): unknown[] | null => {
  const list = readJson(key);
  return Array.isArray(list) && list.length === feeLines.length ? list : null;
};

const usable = (list: readonly unknown[]): (string | null)[] =>
  feeLines.map((line, index) => {
    const text = list[index];
    return typeof text === 'string' && isComplete(text, line) ? accepted(text, line) : null;
  });

interface FeePresets {
  /** Empty where there is none. */
  texts: string[];
  /** Some could not be read. */
  isDamaged: boolean;
}

export function readPresets(): FeePresets {
  const list = usable(readList(presetsKey) ?? feeLines.map(() => ''));
  return { texts: list.map((text) => text ?? ''), isDamaged: list.includes(null) };
}

/** Answers whether they were kept. */
export const writePresets = (texts: readonly string[]): boolean => writeJson(presetsKey, texts);

/** Half of the last sum would be another sum: one unusable line voids them all. */
export function readLastValues(): string[] | null {
  const list = usable(readList(lastValuesKey) ?? [null]);
  const texts = list.filter((text) => text !== null);
  return texts.length === list.length ? texts : null;
}

export function writeLastValues(texts: readonly string[]): void {
  writeJson(lastValuesKey, texts);
}

export function readLastTotal(limits: FeeLimits): number | null {
  const text = readText(lastTotalKey).trim();
  return text && isTotal(Number(text), limits) ? Number(text) : null;
}

export function writeLastTotal(total: number): void {
  writeText(lastTotalKey, String(total));
}
