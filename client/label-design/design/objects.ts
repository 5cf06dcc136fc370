/*
 * Creates, names, removes and restacks the objects of the open label. Each edit builds a new
 * layout from `history.present` and hands it to `changeLayout`, so older layouts in the history
 * stay as they were. The order of `objects` decides what lies over what: the last one is on top.
 */
import {
  type LabelLayout,
  type LabelObject,
  mostLabelObjects,
  productFields,
  type TextObject,
} from '../../../contract/label-layout';
import { randomHex } from '../../core/bytes';
import { changeLayout, choose, type Design } from './design';
import { keptInside } from './geometry';

const text = {
  font_size_pt: 10,
  vertical_align: 'middle',
  word_wrap: true,
  auto_fit: true,
} satisfies Partial<TextObject>;
/**
 * The zero position is provisional: `addObject` replaces it with the middle of the label.
 */
const size = (width_mm: number, height_mm: number) => ({ x_mm: 0, y_mm: 0, width_mm, height_mm });

/** What can be put on a label, by the name of its key. */
const made: Readonly<Record<string, (id: string) => LabelObject>> = {
  text: (id) => ({ type: 'text', id, text: '文字', ...size(20, 6), ...text }),
  field: (id) => ({ type: 'field', id, field: 'product_name', ...size(30, 6), ...text }),
  barcode: (id) => ({ type: 'barcode', id, field: 'barcode', ...size(35, 12), font_size_pt: 6 }),
  line: (id) => ({ type: 'line', id, ...size(30, 1), stroke_mm: 0.25 }),
  // Lines are drawn along the lower side of their box: an upright one is a frame as narrow as its stroke.
  upright: (id) => ({ type: 'rect', id, ...size(0.3, 15), stroke_mm: 0.3 }),
  rect: (id) => ({ type: 'rect', id, ...size(30, 12), stroke_mm: 0.25 }),
};

/**
 * A new upright line is 0.3 wide with a 0.3 stroke, and 0.3 <= 0.6 holds; a new box is 30 wide
 * against a limit of 0.5. Without a stroke the limit is 0.
 */
export const isUprightLine = (object: LabelObject): boolean =>
  object.type === 'rect' && object.width_mm <= 2 * (object.stroke_mm ?? 0);

/** What people call it. */
export function nameOf(object: LabelObject): string {
  if (object.type === 'text') return `文字“${object.text ?? ''}”`;
  if (object.type === 'field') return productFields[object.field ?? ''] ?? object.field ?? '商品资料';
  if (object.type === 'barcode') return '条码';
  if (object.type === 'photo') return '商品图片';
  if (object.type === 'line') return '横线';
  return isUprightLine(object) ? '竖线' : '方框';
}

/** In the middle of the label, over everything else. */
export function addObject({ history }: Design, kind: string): void {
  const layout = history.present;
  // An unknown `kind` gives undefined, and nothing is added.
  const object = made[kind]?.(`object-${randomHex()}`);
  if (!object) return;
  if (layout.objects.length >= mostLabelObjects) throw new Error(`内容太多：最多 ${mostLabelObjects} 个。`);
  const { width_mm, height_mm } = layout.label;
  // A 20 x 6 text on a 60 x 40 label lands at x 20, y 17. An object wider than the label gets a
  // negative x here, hence `keptInside` below.
  const middle = { x_mm: (width_mm - object.width_mm) / 2, y_mm: (height_mm - object.height_mm) / 2 };
  changeLayout({ ...layout, objects: [...layout.objects, keptInside({ ...object, ...middle }, layout.label)] });
  choose(object.id);
}

export function removeChosen({ history, chosenId }: Design): void {
  const layout = history.present;
  const objects = layout.objects.filter(({ id }) => id !== chosenId);
  // Nothing was chosen, so the layout isn't replaced by an equal one.
  if (objects.length === layout.objects.length) return;
  changeLayout({ ...layout, objects });
  choose('');
}

/** Over all others, or under them. */
export function layChosen({ history, chosenId }: Design, isOnTop: boolean): void {
  const layout: LabelLayout = history.present;
  const others = layout.objects.filter(({ id }) => id !== chosenId);
  // A list rather than one object: with nothing chosen it is empty, and the order stays.
  const chosen = layout.objects.filter(({ id }) => id === chosenId);
  changeLayout({ ...layout, objects: isOnTop ? [...others, ...chosen] : [...chosen, ...others] });
}
