import { type LabelLayout, type LabelObject, mostLabelObjects } from '../../../contract/label-layout';
import { separateFrames } from './frames';

/** What the sizes of paper and labels, both given to the tenth of a millimetre, may differ by. */
const toleranceMm = 0.11;
const shortestMm = 10;
const longestMm = 297;
const widestMarginMm = 20;
const mostInLine = 60;

const isBetween = (value: number, least: number, most: number): boolean => value >= least && value <= most;

/** Why a layout can't be printed, for the user; empty when it can. */
export function problemOf({ paper, label, grid, objects }: LabelLayout): string {
  const sides = [paper.width_mm, paper.height_mm];
  if (!sides.every((side) => isBetween(side, shortestMm, longestMm)))
    return `纸张的宽和高应为 ${shortestMm} 至 ${longestMm} 毫米。`;
  if (!isBetween(paper.margin_mm, 0, widestMarginMm) || 2 * paper.margin_mm >= Math.min(...sides))
    return `纸张边距应为 0 至 ${widestMarginMm} 毫米，并且比纸张小。`;
  const counts = [grid.rows, grid.columns];
  if (!counts.every((count) => Number.isInteger(count) && isBetween(count, 1, mostInLine)))
    return `每张纸的行数和列数应为 1 至 ${mostInLine}。`;
  if (!(label.width_mm >= 1 && label.height_mm >= 1)) return '请填写标签的宽和高。';
  const isTooWide = grid.columns * label.width_mm > paper.width_mm + toleranceMm;
  if (isTooWide || grid.rows * label.height_mm > paper.height_mm + toleranceMm)
    return '纸上放不下这么多标签，请检查标签大小、行数和列数。';
  if (objects.length > mostLabelObjects) return `内容太多：文字、条码、线和边框最多 ${mostLabelObjects} 个。`;
  return objects.every((object) => isInside(object, label)) ? '' : '有内容超出标签，请移回标签内。';
}

function isInside({ x_mm, y_mm, width_mm, height_mm }: LabelObject, label: LabelLayout['label']): boolean {
  return (
    x_mm >= 0 &&
    y_mm >= 0 &&
    width_mm > 0 &&
    height_mm > 0 &&
    x_mm + width_mm <= label.width_mm + 0.01 &&
    y_mm + height_mm <= label.height_mm + 0.01
  );
}

/** The layout as printers can print it. Done again on its own result, it changes nothing. */
export function compileForPrint(layout: LabelLayout): LabelLayout {
  const compiled = { ...structuredClone(layout), objects: separateFrames(structuredClone(layout.objects)) };
  const problem = problemOf(compiled);
  if (problem) throw new Error(problem);
  return compiled;
}
