import type { ScaleLabelRule } from '../../../contract/scale-labels';
import { validBarcode } from './label-code';

interface Point {
  readonly x: number;
  readonly y: number;
}

/** One code in a picture, as its reader tells of it; places in pixels. */
export interface ScaleFrameResult {
  readonly rawValue?: string;
  readonly barcode?: string;
  readonly cornerPoints?: readonly Point[];
  readonly points?: readonly Point[];
}

type ScaleFrameResults = readonly ScaleFrameResult[] | { readonly detections: readonly ScaleFrameResult[] };

/** As parts of the picture's width and height. */
interface Box extends Point {
  readonly w: number;
  readonly h: number;
}

/** One label in a picture. */
export interface ScaleDetection {
  readonly barcode: string;
  readonly box: Box;
}

/** Readers tell of one label twice now and then; labels that lie side by side overlap less. */
const mostOverlap = 0.5;

/** The shop's labels in one picture of the camera, each copy once, with its place as parts of the picture. */
export function detections(
  frame: ScaleFrameResults,
  width: number,
  height: number,
  rule: ScaleLabelRule | null | undefined,
): ScaleDetection[] {
  const found: ScaleDetection[] = [];
  for (const result of 'detections' in frame ? frame.detections : frame) {
    const barcode = result.rawValue || result.barcode || '';
    const box = validBarcode(barcode, rule) ? boxOf(result, width, height) : null;
    if (!box) continue;
    const isKnown = found.some((other) => other.barcode === barcode && overlap(other.box, box) > mostOverlap);
    if (!isKnown) found.push({ barcode, box });
  }
  return found;
}

/** Null for what has no place in the picture, or none that can be told. */
function boxOf({ cornerPoints, points }: ScaleFrameResult, width: number, height: number): Box | null {
  const corners = cornerPoints ?? points ?? [];
  if (corners.length < 4 || !corners.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))) return null;
  const across = corners.map(({ x }) => x);
  const down = corners.map(({ y }) => y);
  const [left, top] = [Math.max(0, Math.min(...across)), Math.max(0, Math.min(...down))];
  const [right, bottom] = [Math.min(width, Math.max(...across)), Math.min(height, Math.max(...down))];
  if (right <= left || bottom <= top) return null;
  return { x: left / width, y: top / height, w: (right - left) / width, h: (bottom - top) / height };
}

/** How much of the smaller one the two have in common. */
function overlap(one: Box, other: Box): number {
  const width = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return (Math.max(0, width) * Math.max(0, height)) / Math.min(one.w * one.h, other.w * other.h);
}
