/*
 * Reads the lines that offer several articles at one price and separates them from the page's
 * other texts. readCombos joins what stands to the right of each "COMBO" and readCombo takes the
 * line apart. Only the texts of a line that was understood are withheld from the others.
 */
import { parseNumber } from '../../../client/ui/numbers/argentine-numbers';
import type { PageText } from './page-texts';

/** "COMBO DESAYUNO: 10001 x 2 + 10005 x 1 $ 98.500,00" */
export interface ListCombo {
  page: number;
  name: string;
  price: number;
  /** Boxes of each article. */
  items: { code: string; boxes: number }[];
}

/**
 * A code needs at least one digit, which keeps plain words of the name from passing as articles.
 */
const part = String.raw`[\p{L}\d./-]*\d[\p{L}\d./-]*(?:\s*x\s*\d{1,3})?`;
const combo = new RegExp(String.raw`^(COMBO\b.*?)[\s:]+(${part}(?:\s*\+\s*${part})+)\s*=?\s*\$?\s*([\d.,]+)$`, 'iu');
/**
 * Longer lines are not tried at all, which limits how long the pattern can backtrack.
 */
const longestLine = 300;
const longestName = 100;

/** What several articles cost together, and the texts that say something else. */
export function readCombos(
  texts: readonly PageText[],
  page: number,
): { combos: ListCombo[]; others: readonly PageText[] } {
  const combos: ListCombo[] = [];
  const read = new Set<PageText>();
  for (const start of texts.filter(({ text }) => /^COMBO\b/i.test(text))) {
    const line = texts.filter(
      (text) => text.left >= start.left && Math.abs(text.middle - start.middle) < 0.4 * start.height,
    );
    const found = readCombo(line.map(({ text }) => text).join(' '), page);
    if (!found) continue;
    combos.push(found);
    for (const text of line) read.add(text);
  }
  return { combos, others: read.size > 0 ? texts.filter((text) => !read.has(text)) : texts };
}

function readCombo(line: string, page: number): ListCombo | undefined {
  const [, name, parts = '', price] = (line.length <= longestLine && combo.exec(line)) || [];
  const amount = parseNumber(price);
  // A price that is unreadable or zero makes no combo.
  if (!name || !amount) return undefined;
  const items = parts.split('+').map((text) => {
    // "10001 x 2" gives two boxes; a code alone counts as one.
    const [code = '', boxes = '1'] = text.trim().split(/\s*x\s*(?=\d+$)/i);
    return { code, boxes: Number(boxes) };
  });
  return { page, name: name.slice(0, longestName), price: amount, items };
}
