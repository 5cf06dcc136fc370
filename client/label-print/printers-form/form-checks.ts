/*
 * Finds the first field that keeps a printer form from being used and turns its texts into paper
 * and fonts. Empty fields are looked for first, then numbers out of range, and last a margin that
 * leaves no room, so that each check can rely on the one before. The conversion itself refuses
 * nothing: a size or font that can't be read comes out as NaN.
 */
import type { LabelPaper, PrinterProfile } from '../../../contract/label-print';
import { parseNumber } from '../../ui/numbers/argentine-numbers';

const paperFields = ['lpWidth', 'lpHeight', 'lpMargin', 'lpGap', 'lpDpi', 'lpOrientation', 'lpDetection'] as const;
const fontFields = ['lpNameFont', 'lpPriceFont', 'lpSpecFont'] as const;
export const printerFields = [...paperFields, ...fontFields];
type PrinterField = (typeof printerFields)[number];
/** As they stand in the form. */
export type PrinterTexts = Readonly<Record<PrinterField, string>>;

export interface FieldProblem {
  /** The id of what is to be changed. */
  field: string;
  message: string;
}

export type Range = readonly [field: PrinterField, caption: string, least: number, most: number];

export const sizeRanges = (longestMm: number): readonly Range[] => [
  ['lpWidth', '标签宽度（毫米）', 10, longestMm],
  ['lpHeight', '标签高度（毫米）', 10, longestMm],
];

export const marginRange: Range = ['lpMargin', '边距（毫米）', 0, 20];

/**
 * A continuous roll gets no range at all, which is why problemIn accepts an empty lpGap for it.
 */
export const gapRange = ({ lpDetection }: PrinterTexts): readonly Range[] => {
  if (lpDetection === 'continuous') return [];
  return [['lpGap', lpDetection === 'black_mark' ? '背面黑标高度（毫米）' : '标签间隙（毫米）', 0, 20]];
};

export const fontRanges: readonly Range[] = [
  ['lpNameFont', '品名字号', 4, 72],
  ['lpPriceFont', '价格字号', 4, 72],
  ['lpSpecFont', '规格字号', 4, 72],
];

const numberIn = (text: string): number => parseNumber(text) ?? Number.NaN;

/** The first field whose number is too small, too large or none. */
export function problemInRanges(texts: PrinterTexts, ranges: readonly Range[]): FieldProblem | null {
  const wrong = ranges.find(([field, , least, most]) => {
    const value = numberIn(texts[field]);
    // Written as a negation for the sake of NaN: it is neither at least 10 nor at most 210, so it
    // counts as wrong. Asking whether the value is too small or too large would let it pass.
    return !(value >= least && value <= most);
  });
  if (!wrong) return null;
  const [field, caption, least, most] = wrong;
  return { field, message: `${caption}应填写 ${least}～${most} 之间的数值。` };
}

export function problemOfMargin(texts: PrinterTexts): FieldProblem | null {
  const { width_mm, height_mm, margin_mm } = paperIn(texts);
  // The margin is taken off on both sides of the shorter edge: on 60 × 40 with 1.5 it is 3 < 40. A
  // side that is NaN would also be reported as a margin problem, so the ranges have to be checked
  // before.
  if (margin_mm * 2 < Math.min(width_mm, height_mm)) return null;
  return { field: 'lpMargin', message: '边距太大，标签上没有地方可以打印。' };
}

/** The first thing that is wrong with a printer's settings. */
export function problemIn(texts: PrinterTexts, longestMm: number): FieldProblem | null {
  // The order decides which problem is named first: width, height, margin, gap, then the fonts.
  const ranges = [...sizeRanges(longestMm), marginRange, ...gapRange(texts), ...fontRanges];
  const empty = ranges.find(([field]) => !texts[field]);
  if (empty) return { field: empty[0], message: '请填写完整纸张尺寸和字号' };
  return problemInRanges(texts, ranges) ?? problemOfMargin(texts);
}

export function paperIn(texts: PrinterTexts): LabelPaper {
  const detection = texts.lpDetection as LabelPaper['detection'];
  return {
    width_mm: numberIn(texts.lpWidth),
    height_mm: numberIn(texts.lpHeight),
    margin_mm: numberIn(texts.lpMargin),
    dpi: Number(texts.lpDpi),
    orientation: texts.lpOrientation as LabelPaper['orientation'],
    detection,
    ...(detection !== 'continuous' && { gap_mm: numberIn(texts.lpGap) }),
  };
}

export const fontsIn = (texts: PrinterTexts): PrinterProfile['fonts'] => ({
  name: numberIn(texts.lpNameFont),
  price: numberIn(texts.lpPriceFont),
  specification: numberIn(texts.lpSpecFont),
});
