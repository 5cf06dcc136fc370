import type { PrintableBand } from '../../../client/label-print/drawing/label';
import type { LabelLayout } from '../../../contract/label-layout';
import type { DrawingOrder } from './draw-labels';

/** Phones' printers for rolls of 58 mm, such as the handhelds' own, reach only the middle 48. */
const [rollMm, headMm] = [58, 48];

export function printableBand(
  { target_kind, paper }: DrawingOrder['profile'],
  { label, grid }: LabelLayout,
): PrintableBand | null {
  const isRoll = target_kind === 'ANDROID_BLUETOOTH' && paper.detection === 'continuous' && paper.width_mm === rollMm;
  if (!isRoll || paper.orientation === 'landscape' || grid.columns > 1) return null;
  const middle = label.width_mm / 2;
  return { left_mm: middle - headMm / 2, right_mm: middle + headMm / 2 };
}
