import {
  frameStyles,
  type LabelObject,
  type TableObject,
  type TextFrame,
  type TextObject,
} from '../../../contract/label-layout';

/**
 * The ground and the border of a text: in the designer they belong to it, on the way to the printer they are an object of
 * their own, right below it.
 */

export const isText = (object: LabelObject): object is TextObject => object.type === 'text' || object.type === 'field';

const idEnd = '-frame';
const strokeMm = 0.25;
/** Between a text and the sides of its frame. */
const besideTextMm = 0.8;

const hasFrame = ({ fill_color, border_preset = 'none' }: TextFrame): boolean =>
  Boolean(fill_color) || border_preset !== 'none';

function frameOf(text: TextObject): TableObject {
  const { id, x_mm, y_mm, width_mm, height_mm, rotation, fill_color, border_color, border_preset } = text;
  const frame = { x_mm, y_mm, width_mm, height_mm, rotation, fill_color, border_color, border_preset };
  const given = Object.entries(frame).filter(([, value]) => value !== undefined);
  return { type: 'table', id: id + idEnd, ...(Object.fromEntries(given) as typeof frame), stroke_mm: strokeMm };
}

function withoutFrame(text: TextObject): TextObject {
  const rest = { ...text };
  for (const style of frameStyles) delete rest[style];
  return rest;
}

/** Letters neither touch an upright line nor begin where their ground does. */
function withinFrame(text: TextObject): TextObject {
  const hasSides = Boolean(text.fill_color) || text.border_preset === 'box';
  const beside = hasSides ? Math.min(besideTextMm, text.width_mm / 10) : 0;
  return { ...withoutFrame(text), x_mm: text.x_mm + beside, width_mm: text.width_mm - 2 * beside };
}

/** For the printer. */
export const separateFrames = (objects: readonly LabelObject[]): LabelObject[] =>
  objects.flatMap((object): LabelObject[] => {
    if (!isText(object)) return [object];
    return hasFrame(object) ? [frameOf(object), withinFrame(object)] : [withoutFrame(object)];
  });

/** For the designer: what a printer has may be another device's template. */
export function joinFrames(objects: readonly LabelObject[]): LabelObject[] {
  const frames = new Map(objects.flatMap((object) => (object.type === 'table' ? [[object.id, object]] : [])));
  const joined = objects.map((object) => {
    const frame = isText(object) ? frames.get(object.id + idEnd) : undefined;
    if (!frame) return object;
    frames.delete(frame.id);
    const styles = frameStyles.flatMap((style) => (frame[style] === undefined ? [] : [[style, frame[style]]]));
    return { ...object, x_mm: frame.x_mm, width_mm: frame.width_mm, ...Object.fromEntries(styles) };
  });
  return joined.filter((object) => object.type !== 'table' || frames.has(object.id));
}
