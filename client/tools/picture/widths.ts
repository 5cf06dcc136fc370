import type { CalculatorExportColumn } from '../services';
import { type Letters, paper } from './paper';
import type { PictureTable } from './table';

/** Both paddings and the grid's line. */
const aroundText = 2 * paper.padding + 1;
const plainWidth = 120;
/** As long as the names that shops write beside an amount. */
const usualNote = '巧克力夹心饼干';

export const numberHeading = '序号';
/** Behind the number of a row that began on the page before. */
export const continued = '续';

export interface TableWidths {
  readonly fontSize: number;
  readonly rowNumber: number;
  /** What each column needs at least. */
  readonly columns: readonly number[];
}

/** The largest letters with which no figure of any page is cut. */
export function tableWidths(
  { columns, rows }: PictureTable,
  groups: readonly (readonly number[])[],
  letters: Letters,
): TableWidths {
  const leastWidth = ({ key, label, numeric }: CalculatorExportColumn, index: number, size: number): number => {
    if (numeric) return widthFor([label, ...rows.map(({ cells }) => cells[index] ?? '')], size, letters);
    return key === 'note' ? widthFor([usualNote], size, letters) : plainWidth;
  };
  const numbers = [numberHeading, ...rows.map(({ number }) => number + continued)];
  const rowNumber = widthFor(numbers, paper.fontSize, letters);
  for (let fontSize: number = paper.fontSize; ; fontSize -= 1) {
    const needed = columns.map((column, index) => leastWidth(column, index, fontSize));
    const fits = groups.every((group) => rowNumber + sumOf(group, needed) <= paper.contentWidth);
    if (fits || fontSize === 1) return { fontSize, rowNumber, columns: needed };
  }
}

function widthFor(texts: readonly string[], size: number, letters: Letters): number {
  const widest = texts.reduce((width, text) => Math.max(width, letters.width(text, size)), 0);
  return Math.ceil(widest) + aroundText;
}

const sumOf = (group: readonly number[], widths: readonly number[]): number =>
  group.reduce((sum, index) => sum + (widths[index] ?? 0), 0);

/** How much of the room that is left over a column takes. */
function weightOf({ key, label }: CalculatorExportColumn): number {
  if (key === 'note') return 1.35;
  if (key === 'subtotal') return 1.6;
  return label === '箱规' ? 1.3 : 1;
}

/** Where the lines between a group's columns stand, from the page's left margin to its right one. */
export function columnEdges(
  group: readonly number[],
  columns: readonly CalculatorExportColumn[],
  { rowNumber, columns: needed }: TableWidths,
): number[] {
  const weights = group.map((index) => (columns[index] ? weightOf(columns[index]) : 1));
  const allWeights = weights.reduce((sum, weight) => sum + weight, 0);
  const spare = Math.max(0, paper.contentWidth - rowNumber - sumOf(group, needed));
  let right = paper.margin + rowNumber;
  const edges = group.map((index, place) => {
    right += (needed[index] ?? 0) + (spare * (weights[place] ?? 0)) / allWeights;
    return Math.round(right);
  });
  return [paper.margin, paper.margin + rowNumber, ...edges];
}
