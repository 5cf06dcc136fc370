/*
 * Spreads the table's rows over pages. Each group of columns gets its own run of pages with all
 * the rows, and each page starts with the heading. Rows are added in order, and the place where
 * the last one ended decides whether the next one fits, has to be split, or starts a new page. The
 * pages of all groups are then joined, and the end of the last group tells where the summary can
 * begin.
 */
import type { CalculatorExportColumn } from '../services';
import { type Letters, lineHeightOf, type PagePlan, paper } from './paper';
import type { PictureRow, PictureTable } from './table';
import { type Cell, placeRow, rowHeight } from './table-row';
import { shortened, wrapped } from './text-lines';
import { columnEdges, continued, numberHeading, type TableWidths } from './widths';

interface Sheet {
  readonly widths: TableWidths;
  /** No page's table reaches below it. */
  readonly limit: number;
  readonly letters: Letters;
}

/** The table on as many pages as it takes, one group of columns after the other; `end` is where the last page's ends. */
export function tablePages(
  table: PictureTable,
  groups: readonly (readonly number[])[],
  sheet: Sheet,
): { pages: PagePlan[]; end: number } {
  const written = groups.map((group, index) => {
    const pages = new GroupPages(table.columns, group, index, sheet);
    for (const row of table.rows) pages.add(row);
    return pages;
  });
  // Without any group there are no pages, and the end falls back to the top margin.
  return { pages: written.flatMap(({ pages }) => pages), end: written.at(-1)?.end ?? paper.margin };
}

/** Columns that stand side by side, from page to page. */
class GroupPages {
  readonly pages: PagePlan[] = [];
  /** Where the next row begins. */
  end: number;
  readonly #columns: readonly { index: number; column: CalculatorExportColumn; room: number }[];
  readonly #edges: readonly number[];
  readonly #heading: readonly Cell[];
  readonly #index: number;
  readonly #sheet: Sheet;
  #page: PagePlan;

  /**
   * The order of these steps matters: the edges give each cell its room, the room wraps the
   * heading, and the first page can't begin before the heading is there.
   */
  constructor(columns: readonly CalculatorExportColumn[], group: readonly number[], index: number, sheet: Sheet) {
    this.#index = index;
    this.#sheet = sheet;
    this.#edges = columnEdges(group, columns, sheet.widths);
    const roomAt = (place: number): number =>
      (this.#edges[place + 1] ?? 0) - (this.#edges[place] ?? 0) - 2 * paper.padding;
    // Place 0 among the edges belongs to the row numbers, so the group's first column has its room
    // at place 1.
    this.#columns = group.flatMap((columnIndex, place) => {
      const column = columns[columnIndex];
      return column ? { index: columnIndex, column, room: roomAt(place + 1) } : [];
    });
    const headings = [numberHeading, ...this.#columns.map(({ column }) => column.label)];
    this.#heading = headings.map((label, place) => centred(wrapped(label, roomAt(place), this.#widthOf)));
    this.end = paper.margin;
    this.#page = this.#beginPage();
  }

  /** Goes on at the next page, between two lines, where the row is higher than what is left of this one. */
  add({ number, cells: texts }: PictureRow): void {
    const { widths, limit, letters } = this.#sheet;
    const cells = this.#columns.map(({ index, column, room }) =>
      bodyCell(column, texts[index] ?? '', room, this.#widthOf),
    );
    // An empty row still takes one line, for its number.
    const lineCount = Math.max(1, ...cells.map(({ lines }) => lines.length));
    // Example at size 32: with 200 left above the limit, (200 - 24) / 48 gives 3 whole lines. A
    // row of five lines puts three here and two on the next page, where its number has the mark
    // for a continued row.
    for (let done = 0; done < lineCount; ) {
      const room = Math.floor((limit - this.end - 2 * paper.padding) / lineHeightOf(widths.fontSize));
      // This can't go on forever: a new page either has room for at least one line below its
      // heading or throws.
      if (room < 1) {
        this.#page = this.#beginPage();
        continue;
      }
      // A cell with fewer lines than the row may have none left for this piece; its box is drawn
      // all the same.
      const piece = cells.map((cell) => ({ ...cell, lines: cell.lines.slice(done, done + room) }));
      const row = [centred([done ? number + continued : number]), ...piece];
      this.end = placeRow(this.#page, this.end, row, this.#edges, widths.fontSize, letters);
      done += room;
    }
  }

  #beginPage(): PagePlan {
    const { widths, limit, letters } = this.#sheet;
    const page: PagePlan = { height: paper.height, group: this.#index, boxes: [], texts: [] };
    this.pages.push(page);
    this.end = placeRow(page, paper.margin, this.#heading, this.#edges, widths.fontSize, letters);
    // Checked for one line with both paddings, which is just what a row needs to get on with.
    // Without it, a heading that is too high would make page after page with no row on it.
    if (this.end + rowHeight(1, widths.fontSize) > limit) throw new Error('表头太高，图片里放不下内容，请缩短列名');
    return page;
  }

  /**
   * Fields are set before the constructor's body runs, so the constructor can use this although it
   * stands last. It reads the sheet when called, which is why the sheet is stored before the
   * heading is wrapped.
   */
  readonly #widthOf = (text: string): number => this.#sheet.letters.width(text, this.#sheet.widths.fontSize);
}

const centred = (lines: readonly string[]): Cell => ({ lines, align: 'center', ink: 'text' });

function bodyCell(
  { key, numeric }: CalculatorExportColumn,
  text: string,
  room: number,
  widthOf: (text: string) => number,
): Cell {
  // A hyphen, a minus sign and a full-width minus all count as taken away, also behind leading
  // spaces.
  const ink = /^[-−－]/.test(text.trim()) ? 'accent' : 'text';
  // Figures aren't wrapped, since the column's width was measured from its widest figure.
  if (numeric) return { lines: [text], align: 'right', ink };
  const lines = key === 'note' ? [shortened(text, room, widthOf)] : wrapped(text, room, widthOf);
  return { lines, align: 'left', ink };
}
