import type { CalculatorExportSnapshot } from '../services';
import { type Letters, type PagePlan, type PlacedText, paper } from './paper';
import { placeSummary, summaryOf } from './summary';
import { columnGroups, tableOf } from './table';
import { tablePages } from './table-pages';
import { tableWidths } from './widths';

export type PictureContent = CalculatorExportSnapshot & { chineseTotal?: string };

const summaryGap = 24;

/** Where everything stands on every page. The last one has the sum. */
export function layOutPages(content: PictureContent, time: string, letters: Letters): PagePlan[] {
  const table = tableOf(content);
  const groups = columnGroups(table.columns);
  const widths = tableWidths(table, groups, letters);
  const summary = summaryOf(content, time, widths.fontSize, letters);
  // Whichever page is the last one has room for the sum
  const limit = paper.height - paper.margin - paper.furniture - summary.height - summaryGap;
  const { pages, end } = tablePages(table, groups, { widths, limit, letters });

  const last = pages.at(-1);
  if (!last) return pages;
  const summaryTop = end + summaryGap;
  const furniture = pages.length > 1 ? paper.furniture : 0;
  last.height = Math.min(paper.height, summaryTop + summary.height + paper.margin + furniture);
  if (table.rows.length === 0) last.texts.push(nothing(summaryTop, widths.fontSize));
  placeSummary(last, summaryTop, summary, letters);
  if (pages.length > 1) placeFurniture(pages, groups.length, time, widths.fontSize, letters);
  return pages;
}

const nothing = (y: number, size: number): PlacedText => ({
  text: '还没有填写内容',
  x: paper.margin,
  y,
  size,
  ink: 'strong',
  align: 'left',
  stands: 'below',
});

/** Tells on each page which one it is, when it was made, and which columns it shows. */
function placeFurniture(
  pages: readonly PagePlan[],
  groupCount: number,
  time: string,
  size: number,
  letters: Letters,
): void {
  pages.forEach((page, index) => {
    const look = { y: page.height - paper.furnitureFromBottom, size, ink: 'strong', stands: 'below' } as const;
    const number = `${index + 1}-${pages.length}`;
    page.texts.push({ ...look, text: number, x: paper.right, align: 'right' });
    // The last page has the time beside its sum
    if (index + 1 < pages.length) {
      const x = paper.right - letters.width(number, size) - paper.textGap;
      page.texts.push({ ...look, text: time, x, align: 'right' });
    }
    if (groupCount > 1) {
      const text = `第 ${page.group + 1} 组列，共 ${groupCount} 组`;
      page.texts.push({ ...look, text, x: paper.margin, align: 'left' });
    }
  });
}
