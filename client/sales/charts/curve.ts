/*
 * Turns points into an SVG path of cubic curves, one between each two neighbours. Unusable points
 * are dropped first, so the curve joins those on either side. Control points follow the slope of
 * the surrounding points and are then clamped between the two ends.
 */
import { salesComparisonClamp } from './axes';

export interface PlotPoint {
  readonly x: number;
  readonly y: number;
}

/** As the picture's numbers are written: 12.04 is "12". */
export const one = (value: number): number => Math.round(value * 10) / 10;

/** A smooth line through the points that never rises above or falls below two neighbours. */
export function smoothSalesCurvePath(points?: readonly { x: unknown; y: unknown }[] | null): string {
  const known = (points ?? [])
    .map(({ x, y }) => ({ x: Number(x), y: Number(y) }))
    .filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y));
  const [first] = known;
  if (!first) return '';
  const curves = known.slice(1).map((to, index) => {
    const from = known[index] ?? first;
    // The first and last points have no neighbour beyond them and stand in for it themselves.
    const before = known[index - 1] ?? from;
    const after = known[index + 2] ?? to;
    // A sixth of the way between the neighbours: from x 0 to 6 alone, the control points lie at 1
    // and 5.
    const leaving = { x: from.x + (to.x - before.x) / 6, y: from.y + (to.y - before.y) / 6 };
    const arriving = { x: to.x - (after.x - from.x) / 6, y: to.y - (after.y - from.y) / 6 };
    return `C ${[between(leaving, from, to), between(arriving, from, to), to].map(text).join(' ')}`;
  });
  return [`M ${text(first)}`, ...curves].join(' ');
}

const text = ({ x, y }: PlotPoint): string => `${one(x)} ${one(y)}`;

/**
 * The heights are sorted because a curve may fall, but x is not: points must come from left to
 * right.
 */
const between = (point: PlotPoint, from: PlotPoint, to: PlotPoint): PlotPoint => ({
  x: salesComparisonClamp(point.x, from.x, to.x),
  y: salesComparisonClamp(point.y, Math.min(from.y, to.y), Math.max(from.y, to.y)),
});
