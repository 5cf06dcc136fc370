import type { ProductOfCopy } from '../../contract/editor';
import type { PromotionRule } from '../../contract/promotions';

/** What one page of a backup says, or many of them together. */
export interface ProductChanges {
  changed: readonly ProductOfCopy[];
  /** Barcodes of products that are gone. */
  deleted: readonly string[];
  /** Of the changed products that have some. */
  offers: readonly { barcode: string; rules: readonly PromotionRule[] }[];
}

/**
 * Fifty thousand products as a text of 1.6 million characters, of the five million that a browser keeps. Column by
 * column, for what stands below one another is alike; and several columns are the same.
 */
export function packProducts({ changed, deleted, offers }: ProductChanges): string {
  const fields = [...new Set(changed.flatMap((product) => Object.keys(product)))];
  const columns = fields.map((field) => JSON.stringify(changed.map((product) => Reflect.get(product, field))));
  const different = [...new Set(columns)];
  const head: PackHead = { deleted, offers, fields, places: columns.map((column) => different.indexOf(column)) };
  return [JSON.stringify(head), ...different].map(squeeze).join(end);
}

export function unpackProducts(pack: string): ProductChanges {
  const parts = pack.split(end);
  const texts = parts.flatMap((letters, place) => (place % 2 ? [] : [expand(letters, parts[place + 1] ?? '')]));
  const [head, ...columns] = texts.map((text) => JSON.parse(text));
  const { deleted, offers = [], fields, places }: PackHead = head;
  const changed: ProductOfCopy[] = (columns[0] ?? []).map((_: unknown, row: number) => {
    const product: Record<string, unknown> = {};
    for (const [at, field] of fields.entries()) product[field] = columns[places[at] ?? 0][row];
    return product;
  });
  return { changed, deleted, offers };
}

interface PackHead extends Pick<ProductChanges, 'deleted'>, Partial<Pick<ProductChanges, 'offers'>> {
  fields: string[];
  /** In which column the values of each field stand. */
  places: number[];
}

const end = '\0';
const mostPhrases = 0xffff;

/** Each phrase that came before becomes one character. In front stand the letters, which are the first phrases. */
function squeeze(text: string): string {
  const letters = [...new Set(text.split(''))];
  const phrases = new Map(letters.map((letter, place) => [letter.charCodeAt(0), place + 1]));
  let squeezed = '';
  let phrase = 0;
  for (let at = 0; at < text.length; at += 1) {
    const letter = text.charCodeAt(at);
    const longer = phrases.get(phrase * 0x10000 + letter);
    if (longer === undefined) {
      squeezed += String.fromCharCode(phrase);
      if (phrases.size < mostPhrases) phrases.set(phrase * 0x10000 + letter, phrases.size + 1);
    }
    phrase = longer ?? phrases.get(letter) ?? 0;
  }
  return `${letters.join('')}${end}${squeezed}${String.fromCharCode(phrase)}`;
}

/** A phrase is a stretch of the text before it: the phrase read last, and the letter that came after it. */
function expand(letters: string, squeezed: string): string {
  const starts = [0];
  const lengths = [0];
  let text = new Uint16Array(letters.length + squeezed.length * 8);
  let end = 0;
  for (; end < letters.length; end += 1) {
    text[end] = letters.charCodeAt(end);
    starts.push(end);
    lengths.push(1);
  }
  let lastLength = 0;
  for (let at = 0; at < squeezed.length; at += 1) {
    if (lastLength > 0 && starts.length <= mostPhrases) {
      starts.push(end - lastLength);
      lengths.push(lastLength + 1);
    }
    const start = starts[squeezed.charCodeAt(at)] ?? 0;
    lastLength = lengths[squeezed.charCodeAt(at)] ?? 0;
    if (end + lastLength > text.length) text = doubled(text, lastLength);
    // One by one: a phrase may reach into itself.
    for (let place = 0; place < lastLength; place += 1) text[end + place] = text[start + place] ?? 0;
    end += lastLength;
  }
  return new TextDecoder('utf-16le').decode(text.subarray(letters.length, end));
}

function doubled(text: Uint16Array<ArrayBuffer>, atLeast: number): Uint16Array<ArrayBuffer> {
  const longer = new Uint16Array(text.length * 2 + atLeast);
  longer.set(text);
  return longer;
}
