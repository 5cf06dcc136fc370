/**
 * Writes a size with decimal commas: 57.5 by 40 becomes 57,5 × 40 mm.
 */
const mm = (value: number): string => String(value).replace('.', ',');

export const sizeText = ({ width_mm, height_mm }: { width_mm: number; height_mm: number }): string =>
  `${mm(width_mm)} × ${mm(height_mm)} mm`;
