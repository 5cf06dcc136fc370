/*
 * Finds the heading lines of a page and turns them into lists with typed columns and bounds.
 * findHeads looks for a text that begins with COD or SKU, headsInLine gathers the texts beside it
 * and cuts them into one list per code column, and columnsOf merges and classifies the cells.
 * withPrices then settles which price is the current one. Lists without a price are dropped.
 */
import { withoutAccents } from '../../../client/core/values/folded-name';
import type { PageText } from './page-texts';

type ColumnKind = 'code' | 'name' | 'units' | 'price' | 'original' | 'other';

export interface Column {
  kind: ColumnKind;
  left: number;
  right: number;
}

interface HeadCell extends Column {
  text: string;
}

/** A list's columns; several lists may stand side by side. */
export interface ListHead {
  columns: readonly Column[];
  /** Where its rows lie. */
  left: number;
  right: number;
  top: number;
}

/** The first that fits. What a whole box costs is no price of a piece. */
const kinds: readonly (readonly [RegExp, ColumnKind])[] = [
  [/^(COD|SKU)(?!.*BARRA)/, 'code'],
  [/(PRECIO|^P) .*(BULTO|CAJA|PACK)/, 'other'],
  [/(PRECIO|^P) .*\b(ORIG|ANT|LISTA|REG)|^(ORIGINAL|ANTES|ANTERIOR|LISTA)/, 'original'],
  [/PRECIO|OFERTA|^P UNI/, 'price'],
  [/^(U ?X ?B|U\/B|UXC|UNID)|BULTO|CAJA/, 'units'],
  [/^(DESC|PRODUCTO|ARTICULO|DETALLE)/, 'name'],
];

/**
 * numbersOf in amounts.ts tries every selection of columns, so their number has to stay small: six
 * numbers in twelve columns already make 924.
 */
const mostColumns = 12;
const codeHead = /^(COD|SKU)/;
/** Narrow columns run together into one text. */
const nextHead = /\s+(?=(?:COD|DESC|PRODUCTO|DETALLE|UXB|PRECIO)[A-Z]*(?:\s|$))/;

/**
 * Dots count as spaces, so "P.Unit." becomes "P UNIT", the form that the patterns above expect.
 */
const plain = (text: string): string =>
  withoutAccents(text)
    .toUpperCase()
    .replace(/[\s.]+/g, ' ')
    .trim();

export function findHeads(texts: readonly PageText[]): ListHead[] {
  const heads: ListHead[] = [];
  for (const text of texts) {
    // Lists side by side share one top, so a second code heading in the same line doesn't add them
    // all again.
    const isFound = heads.some(({ top }) => Math.abs(top - text.middle) < text.height);
    if (codeHead.test(plain(text.text)) && !isFound) heads.push(...headsInLine(texts, text));
  }
  return heads;
}

function headsInLine(texts: readonly PageText[], { middle, height }: PageText): ListHead[] {
  // The wide tolerance takes in headings of two lines; texts that begin with a digit or "$" are
  // values, not headings.
  const inLine = texts.filter((text) => Math.abs(text.middle - middle) < 0.9 * height && !/^[\d$]/.test(text.text));
  const columns = columnsOf(inLine);
  const starts = columns.flatMap(({ kind }, index) => (kind === 'code' ? [index] : []));
  return starts
    .map((start, place): ListHead => {
      // With codes at columns 0 and 4 of 8, the lists take 0 to 3 and 4 to 7. Columns before the
      // first code go to the first list, and the outermost bounds are infinite, so that texts
      // beyond the headings still belong to a list.
      const next = starts[place + 1] ?? columns.length;
      return {
        columns: withPrices(columns.slice(place === 0 ? 0 : start, next)),
        left: place === 0 ? Number.NEGATIVE_INFINITY : between(columns[start - 1], columns[start]),
        right: next === columns.length ? Number.POSITIVE_INFINITY : between(columns[next - 1], columns[next]),
        top: middle,
      };
    })
    .filter(({ columns: own }) => own.length <= mostColumns && own.some(({ kind }) => kind === 'price'));
}

/** Of two prices one is the former: not that of an offer, and never the only one, although it is called "PRECIO LISTA". */
function withPrices(columns: readonly HeadCell[]): readonly Column[] {
  const prices = columns.filter(({ kind }) => kind === 'price' || kind === 'original');
  // "PRECIO" beside "OFERTA" becomes the former price, while a lone "PRECIO LISTA" becomes the
  // current one.
  const current =
    prices.find(({ text }) => /OFERTA|PROMO/.test(text)) ?? prices.find(({ kind }) => kind === 'price') ?? prices[0];
  return columns.map(({ kind, left, right }, index) => {
    if (columns[index] === current) return { kind: 'price', left, right };
    return { kind: kind === 'price' ? 'original' : kind, left, right };
  });
}

const between = (one?: Column, other?: Column): number => ((one?.right ?? 0) + (other?.left ?? 0)) / 2;

/** "PRECIO" above "ORIGINAL" is one column. */
function columnsOf(texts: readonly PageText[]): HeadCell[] {
  const cells: Omit<HeadCell, 'kind'>[] = [];
  // From top to bottom, so that a merged cell reads "PRECIO ORIGINAL" in the order the patterns
  // need. Its kind is chosen only once all its words are together.
  for (const { text, left, right } of texts.flatMap(apart).sort((one, other) => one.middle - other.middle)) {
    const cell = cells.find((known) => left < known.right && right > known.left);
    if (!cell) cells.push({ text: plain(text), left, right });
    else
      Object.assign(cell, {
        text: `${cell.text} ${plain(text)}`,
        left: Math.min(left, cell.left),
        right: Math.max(right, cell.right),
      });
  }
  return cells
    .sort((one, other) => one.left - other.left)
    .map((cell) => ({ ...cell, kind: kinds.find(([form]) => form.test(cell.text))?.[1] ?? 'other' }));
}

function apart(head: PageText): PageText[] {
  // Places are estimated as if all letters were equally wide: "COD DESCRIPCION" from 0 to 150
  // gives 10 a letter, so COD ends at 30 and DESCRIPCION starts at 40, after the space.
  const perLetter = (head.right - head.left) / head.text.length;
  let at = 0;
  return plain(head.text)
    .split(nextHead)
    .map((text) => {
      const left = head.left + at * perLetter;
      at += text.length + 1;
      return { ...head, text, left, right: left + text.length * perLetter };
    });
}
