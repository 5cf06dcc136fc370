/*
 * Places one row of the table on a page, as a box and lines of text for each cell. The highest
 * cell sets the height for the whole row, and the bottom edge that comes back is the top of the
 * next row, so their borders fall on the same line.
 */
import { type Ink, type Letters, lineHeightOf, type PagePlan, type PlacedText, paper } from './paper';

export interface Cell {
  readonly lines: readonly string[];
  readonly align: PlacedText['align'];
  readonly ink: Ink;
}

export const rowHeight = (lineCount: number, fontSize: number): number =>
  lineCount * lineHeightOf(fontSize) + 2 * paper.padding;

/** Draws the cells side by side, each text in the middle of its cell's height; answers where the next row begins. */
export function placeRow(
  page: PagePlan,
  top: number,
  cells: readonly Cell[],
  edges: readonly number[],
  fontSize: number,
  letters: Letters,
): number {
  const height = rowHeight(Math.max(...cells.map(({ lines }) => lines.length)), fontSize);
  const { above, below } = letters.reach(fontSize);
  const lineHeight = lineHeightOf(fontSize);
  cells.forEach(({ lines, align, ink }, index) => {
    const left = edges[index] ?? 0;
    const right = edges[index + 1] ?? left;
    page.boxes.push({ left, top, width: right - left, height });
    const x = { left: left + paper.padding, center: (left + right) / 2, right: right - paper.padding }[align];
    // The first line's baseline. At size 32, with letters that reach 25.6 up and 6.4 down, a
    // single line in a row 72 high stands at (72 - 32) / 2 + 25.6 = 45.6 below the top.
    const firstLine = top + (height - (lines.length - 1) * lineHeight - above - below) / 2 + above;
    lines.forEach((text, line) => {
      // An empty line keeps its height but puts no text on the page.
      if (text)
        page.texts.push({ text, x, y: firstLine + line * lineHeight, size: fontSize, ink, align, stands: 'on' });
    });
  });
  return top + height;
}
