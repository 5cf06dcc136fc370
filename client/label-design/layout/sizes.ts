import { labelRolls } from '../../../contract/label-layout';

/** Paper as it is sold, and how many labels are on a sheet of it. */
export interface LabelSize {
  paper: { width_mm: number; height_mm: number; margin_mm: number };
  label: { width_mm: number; height_mm: number };
  grid: { rows: number; columns: number };
}

const roll = (width_mm: number, height_mm: number): LabelSize => ({
  paper: { width_mm, height_mm, margin_mm: 0 },
  label: { width_mm, height_mm },
  grid: { rows: 1, columns: 1 },
});

const sheet = (columns: number, rows: number, width_mm: number, height_mm: number): LabelSize => ({
  // Half a millimetre remains above and below the labels of most sheets.
  paper: { width_mm: 210, height_mm: 297, margin_mm: 0.5 },
  label: { width_mm, height_mm },
  grid: { rows, columns },
});

export const rollSizes: readonly LabelSize[] = labelRolls.map(([width_mm, height_mm]) => roll(width_mm, height_mm));
export const sheetSizes: readonly LabelSize[] = [
  sheet(3, 8, 70, 37),
  sheet(2, 8, 105, 37),
  sheet(2, 4, 105, 74),
  sheet(1, 1, 210, 297),
];

/** A roll of any other size. */
export const ownSize = roll;

const isSheet = ({ paper }: LabelSize): boolean => paper.width_mm === 210 && paper.height_mm === 297;

const mm = (value: number): string => String(value).replace('.', ',');

const millimetres = ({ width_mm, height_mm }: LabelSize['label']): string => `${mm(width_mm)} × ${mm(height_mm)} mm`;

/** "60 × 40 mm", or "A4 · 24 张" for a sheet of them. */
export function sizeName(size: LabelSize): string {
  const count = size.grid.rows * size.grid.columns;
  if (!isSheet(size)) return millimetres(size.label);
  return count > 1 ? `A4 · ${count} 张` : 'A4 整张';
}

/** With everything that distinguishes one sheet from another. */
export function sizeText(size: LabelSize): string {
  const count = size.grid.rows * size.grid.columns;
  if (count === 1) return sizeName(size);
  const paper = isSheet(size) ? 'A4' : millimetres(size.paper);
  return `${paper} · ${count} 张 · ${millimetres(size.label)}`;
}
