import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import { isText } from '../layout/frames';

/** Moving and sizing, in millimetres. An object's box never leaves the label: printers refuse it. */

type Label = LabelLayout['label'];
type Place = Pick<LabelObject, 'x_mm' | 'y_mm' | 'width_mm' | 'height_mm'>;

export const smallestMm = 0.3;

/** Without the noise of binary fractions. */
const exact = (mm: number): number => Math.round(mm * 100) / 100;

const within = (value: number, least: number, most: number): number => Math.max(least, Math.min(most, value));

export function keptInside<Of extends Place>(object: Of, label: Label): Of {
  const width_mm = within(object.width_mm, smallestMm, label.width_mm);
  const height_mm = within(object.height_mm, smallestMm, label.height_mm);
  return {
    ...object,
    width_mm: exact(width_mm),
    height_mm: exact(height_mm),
    x_mm: exact(within(object.x_mm, 0, label.width_mm - width_mm)),
    y_mm: exact(within(object.y_mm, 0, label.height_mm - height_mm)),
  };
}

export const moved = <Of extends Place>(object: Of, x: number, y: number, label: Label): Of =>
  keptInside({ ...object, x_mm: object.x_mm + x, y_mm: object.y_mm + y }, label);

/** Which sides are pulled: -1 for left or top, 1 for right or bottom, 0 for neither. */
export interface Pull {
  across: -1 | 0 | 1;
  down: -1 | 0 | 1;
}

/** The pulled sides follow the pointer; the others stay where they are, also on an object that was turned. */
export function resized<Of extends LabelObject>(
  object: Of,
  { across, down }: Pull,
  x: number,
  y: number,
  label: Label,
): Of {
  const angle = ((object.rotation ?? 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const longer = (side: number, by: number): number => within(side + by, smallestMm, label.width_mm + label.height_mm);
  const width_mm = longer(object.width_mm, across * (cos * x + sin * y));
  const height_mm = longer(object.height_mm, down * (cos * y - sin * x));
  const right = (across * (width_mm - object.width_mm)) / 2;
  const below = (down * (height_mm - object.height_mm)) / 2;
  const middleX = object.x_mm + object.width_mm / 2 + cos * right - sin * below;
  const middleY = object.y_mm + object.height_mm / 2 + sin * right + cos * below;
  return keptInside(
    { ...object, width_mm, height_mm, x_mm: middleX - width_mm / 2, y_mm: middleY - height_mm / 2 },
    label,
  );
}

const isUpright = ({ rotation = 0 }: LabelObject): boolean => rotation % 180 === 0;

/** For a label of another size: everything keeps its place in it, and texts grow as far as both sides allow. */
export function scaled(objects: readonly LabelObject[], from: Label, to: Label): LabelObject[] {
  const across = to.width_mm / from.width_mm;
  const down = to.height_mm / from.height_mm;
  return objects.map((object) => {
    const [wider, higher] = isUpright(object) ? [across, down] : [down, across];
    const width_mm = object.width_mm * wider;
    const height_mm = object.height_mm * higher;
    const placed = {
      ...object,
      width_mm,
      height_mm,
      x_mm: (object.x_mm + object.width_mm / 2) * across - width_mm / 2,
      y_mm: (object.y_mm + object.height_mm / 2) * down - height_mm / 2,
    };
    return keptInside(isText(placed) ? { ...placed, ...scaledFont(placed, Math.min(across, down)) } : placed, to);
  });
}

function scaledFont({ font_size_pt: points }: { font_size_pt?: number }, factor: number): { font_size_pt?: number } {
  return points === undefined ? {} : { font_size_pt: Math.max(4, Math.round(points * factor * 2) / 2) };
}
