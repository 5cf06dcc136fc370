import type { LabelLayout } from '../../../contract/label-layout';

export interface PaperSize {
  width_mm: number;
  height_mm: number;
  margin_mm: number;
}

/** As people look at it: what is printed sideways lies on its long side. */
export function uprightPaper<Paper extends PaperSize & { orientation: 'portrait' | 'landscape' }>(paper: Paper): Paper {
  const { width_mm, height_mm, orientation } = paper;
  return orientation === 'portrait' ? paper : { ...paper, width_mm: height_mm, height_mm: width_mm };
}

/**
 * Where the upper left corners of a sheet's labels lie, row by row. The outermost touch the margin, and between them the
 * gaps are equal; a label that has the paper to itself lies in the middle.
 */
export function placesOnPaper(paper: PaperSize, { label, grid }: LabelLayout): { x_mm: number; y_mm: number }[] {
  const across = starts(paper.width_mm, paper.margin_mm, label.width_mm, grid.columns);
  const down = starts(paper.height_mm, paper.margin_mm, label.height_mm, grid.rows);
  return down.flatMap((y_mm) => across.map((x_mm) => ({ x_mm, y_mm })));
}

/** What the sizes of paper and labels, both given to the tenth of a millimetre, may differ by. */
const toleranceMm = 0.11;

function starts(paper: number, margin: number, label: number, count: number): number[] {
  const free = paper - count * label;
  if (free < -toleranceMm) throw new Error('标签比纸张大，请检查模板和打印设置的尺寸');
  const edge = count === 1 ? free / 2 : Math.min(margin, free / 2);
  const gap = count === 1 ? 0 : (free - 2 * edge) / (count - 1);
  return Array.from({ length: count }, (_, place) => Math.max(0, edge + place * (label + gap)));
}
