import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import { isText } from '../layout/frames';

/** Moving and sizing, in millimetres. An object's box never leaves the label: printers refuse it. */

type Label = LabelLayout['label'];
type Place = Pick<LabelObject, 'x_mm' | 'y_mm' | 'width_mm' | 'height_mm' | 'rotation'>;

const smallestMm = 0.3;

/** Without the noise of binary fractions. */
const exact = (mm: number): number => Math.round(mm * 100) / 100;

const within = (value: number, least: number, most: number): number => Math.max(least, Math.min(most, value));

const isUpright = ({ rotation = 0 }: Pick<LabelObject, 'rotation'>): boolean => rotation % 180 === 0;

/** A turned object has room for its box as it is written down, and as it lies on the label. */
export function keptInside<Of extends Place>(object: Of, label: Label): Of {
  const room = isUpright(object) ? label : { width_mm: shorterSide(label), height_mm: shorterSide(label) };
  const width_mm = within(object.width_mm, smallestMm, room.width_mm);
  const height_mm = within(object.height_mm, smallestMm, room.height_mm);
  const longer = Math.max(width_mm, height_mm);
  const start = (place: number, side: number, whole: number): number => {
    const beyond = isUpright(object) ? 0 : (longer - side) / 2;
    return exact(within(place, beyond, whole - side - beyond));
  };
  return {
    ...object,
    width_mm: exact(width_mm),
    height_mm: exact(height_mm),
    x_mm: start(object.x_mm, width_mm, label.width_mm),
    y_mm: start(object.y_mm, height_mm, label.height_mm),
  };
}

const shorterSide = ({ width_mm, height_mm }: Label): number => Math.min(width_mm, height_mm);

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
  const middle = [object.x_mm + object.width_mm / 2, object.y_mm + object.height_mm / 2] as const;
  /** On the label, from the object's own middle and along its own sides. */
  const pointAt = (right: number, below: number): [number, number] => [
    middle[0] + cos * right - sin * below,
    middle[1] + sin * right + cos * below,
  ];
  // Beyond the label's edge the pointer pulls no further.
  const [handleX, handleY] = pointAt((across * object.width_mm) / 2, (down * object.height_mm) / 2);
  const pulledX = within(handleX + x, 0, label.width_mm) - handleX;
  const pulledY = within(handleY + y, 0, label.height_mm) - handleY;

  const width_mm = Math.max(smallestMm, object.width_mm + across * (cos * pulledX + sin * pulledY));
  const height_mm = Math.max(smallestMm, object.height_mm + down * (cos * pulledY - sin * pulledX));
  const [middleX, middleY] = pointAt(
    (across * (width_mm - object.width_mm)) / 2,
    (down * (height_mm - object.height_mm)) / 2,
  );
  return keptInside(
    { ...object, width_mm, height_mm, x_mm: middleX - width_mm / 2, y_mm: middleY - height_mm / 2 },
    label,
  );
}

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
