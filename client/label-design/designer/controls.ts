/*
 * Describes the designer's fields as data, and reads or writes the property that each of them
 * names. `controlsOf` picks sections by the type of an object, while `labelControls` serves the
 * label itself. The properties panel draws them, finds a control again by its `path` and holds
 * typed numbers between `least` and `most`. `valueAt` and `withValue` follow the same paths, at
 * most two names deep, in an object or in the whole layout. `usual` is what a field shows while
 * its property is absent; showing it writes nothing.
 */
import { type LabelFont, type LabelLayout, type LabelObject, productFields } from '../../../contract/label-layout';
import { isText } from '../layout/frames';
import { priceFields } from '../layout/product-fields';

/** Which fields the designer shows for what is chosen. `path` names the property: "x_mm", "label.width_mm". */
export type Control = { path: string; label: string; usual?: unknown } & (
  | { kind: 'number'; unit: string; least: number; most: number; step: number; isWhole?: boolean }
  | { kind: 'text'; hint?: string }
  | { kind: 'lines' }
  | { kind: 'tick' }
  | { kind: 'choice'; choices: Readonly<Record<string, string>> }
);

export interface Section {
  title: string;
  /** Opened when somebody needs it. */
  isFold?: boolean;
  controls: Control[];
}

/**
 * `step` counts for the arrow keys alone: a typed 2,3 isn't rounded to a half, but a typed 300
 * becomes 297.
 */
const mm = (path: string, label: string, least = 0, most = 297): Control => ({
  kind: 'number',
  path,
  label,
  unit: 'mm',
  least,
  most,
  step: 0.5,
  usual: 0,
});
const points = (path: string, label: string, most: number, usual: number): Control => ({
  ...{ kind: 'number', path, label, unit: 'pt', most, usual },
  least: 4,
  step: 1,
});
/**
 * An unset count shows its lowest number, 1 for the grid and 0 for `max_lines`. `isWhole` makes
 * the panel round a typed 2,6 to 3.
 */
const count = (path: string, label: string, unit: string, least: number, most: number): Control => ({
  ...{ kind: 'number', path, label, unit, least, most, usual: least },
  step: 1,
  isWhole: true,
});
const tick = (path: string, label: string, usual = false): Control => ({ kind: 'tick', path, label, usual });
/**
 * The first key is the usual one, so the order of `choices` has a meaning: with `center` first in
 * `sides`, texts without `align` would be shown as centred.
 */
const choice = (path: string, label: string, choices: Readonly<Record<string, string>>): Control => ({
  ...{ kind: 'choice', path, label, choices },
  usual: Object.keys(choices)[0],
});

/** Printers have one ink. */
const inks = { '#000000': '黑', '#ffffff': '白' };
const sides = { left: '靠左', center: '居中', right: '靠右' };
/**
 * Keys of an object are strings, but `rotation` is a number: the panel converts the choice back
 * for this path.
 */
const turns = { 0: '不旋转', 90: '向右转 90°', 180: '倒过来', 270: '向左转 90°' };

const place: Section = {
  title: '位置和大小',
  controls: [
    mm('x_mm', '离左边'),
    mm('y_mm', '离上边'),
    mm('width_mm', '宽', 0.3),
    mm('height_mm', '高', 0.3),
    choice('rotation', '方向', turns),
  ],
};

const fonts: Readonly<Record<LabelFont, string>> = {
  default: '黑体',
  oswald: 'Oswald 窄体',
  montserrat: 'Montserrat',
  merriweather: 'Merriweather 衬线',
};

const letters: Section = {
  title: '文字样式',
  controls: [
    points('font_size_pt', '字号', 400, 8),
    choice('font_family', '字体', fonts),
    choice('align', '左右', sides),
    choice('vertical_align', '上下', { top: '靠上', middle: '居中', bottom: '靠下' }),
    tick('bold', '加粗'),
    tick('italic', '斜体'),
    tick('underline', '下划线'),
    tick('strikethrough', '删除线'),
    tick('auto_fit', '放不下时缩小'),
    tick('word_wrap', '自动换行'),
  ],
};

/**
 * Choosing '' as `fill_color` makes the panel delete the property. Any change of the ground also
 * sets `color`, to white on black and to black otherwise.
 */
const frame: Section = {
  title: '颜色和边框',
  isFold: true,
  controls: [
    choice('color', '文字', inks),
    choice('fill_color', '底色', { '': '无', '#000000': '黑', '#ffffff': '白' }),
    choice('border_preset', '边框', { none: '无', box: '四边', top_bottom: '上边和下边', bottom: '下边' }),
    choice('border_color', '边框颜色', inks),
  ],
};

/**
 * The 0 and 1 after the dot are places in the `vertical_padding_mm` pair, above and below.
 */
const spacing: Section = {
  title: '行距和留白',
  isFold: true,
  controls: [
    count('max_lines', '最多行数', '行', 0, 20),
    mm('line_spacing_mm', '行距', 0, 20),
    mm('letter_spacing_mm', '字距', 0, 20),
    mm('vertical_padding_mm.0', '上面留白', 0, 100),
    mm('vertical_padding_mm.1', '下面留白', 0, 100),
  ],
};

const around: Control[] = [
  { kind: 'text', path: 'prefix', label: '前面加上', usual: '' },
  { kind: 'text', path: 'suffix', label: '后面加上', usual: '' },
];

/**
 * Unlike the other ticks, `currency_symbol` is shown as set while the property is absent.
 */
const priceForm: Control[] = [
  choice('number_format', '数字', { '': '1.234,50', money_us: '1,234.50', plain: '1234.5' }),
  tick('currency_symbol', '显示 $', true),
];

const contentOf = (object: LabelObject): Section[] => {
  if (object.type === 'text')
    return [{ title: '内容', controls: [{ kind: 'lines', path: 'text', label: '文字', usual: '' }] }];
  if (object.type !== 'field') return [];
  const field = choice('field', '商品资料', productFields);
  // The controls depend on the chosen field here, which is why the panel draws them anew when
  // `field` changes and not just when another object is chosen.
  const isPrice = priceFields.includes(object.field ?? '');
  return [{ title: '内容', controls: [field, ...around, ...(isPrice ? priceForm : [])] }];
};

/**
 * `align` has its own choices instead of `sides`, because `center` must come first to be the usual
 * one.
 */
const barcode: Section[] = [
  {
    title: '条码',
    controls: [
      choice('encoding', '种类', {
        AUTO: '自动',
        EAN13: 'EAN-13',
        EAN8: 'EAN-8',
        UPC: 'UPC',
        CODE128: 'Code 128',
        CODE39: 'Code 39',
      }),
      choice('text_position', '数字', { below: '在下面', above: '在上面', none: '不显示' }),
      points('font_size_pt', '数字字号', 72, 4),
      choice('align', '数字位置', { center: '居中', left: '靠左', right: '靠右' }),
      {
        kind: 'number',
        path: 'min_module_mm',
        label: '最细条宽',
        unit: 'mm',
        least: 0.1,
        most: 2,
        step: 0.05,
        usual: 0.25,
      },
      { kind: 'text', path: 'text', label: '固定号码', hint: '留空：商品条码', usual: '' },
    ],
  },
];

const stroke: Section = {
  title: '线条',
  controls: [
    { kind: 'number', path: 'stroke_mm', label: '粗细', unit: 'mm', least: 0.1, most: 20, step: 0.1, usual: 0.125 },
    choice('color', '颜色', inks),
  ],
};

export function controlsOf(object: LabelObject): Section[] {
  if (isText(object)) return [...contentOf(object), letters, place, frame, spacing];
  if (object.type === 'barcode') return [...barcode, place];
  // Tables and photos can only be placed. Other types that get this far, such as lines and boxes,
  // have a stroke too.
  return object.type === 'table' || object.type === 'photo' ? [place] : [stroke, place];
}

const paper: Section = {
  title: '纸张',
  isFold: true,
  controls: [
    count('grid.columns', '每行标签', '张', 1, 60),
    count('grid.rows', '每列标签', '张', 1, 60),
    mm('paper.width_mm', '纸宽', 10),
    mm('paper.height_mm', '纸高', 10),
    mm('paper.margin_mm', '纸边留白', 0, 20),
    choice('paper.orientation', '出纸方向', { portrait: '不旋转', landscape: '转 90°' }),
  ],
};

/** Of the label itself. */
export const labelControls: Section[] = [
  { title: '标签大小', controls: [mm('label.width_mm', '宽', 5), mm('label.height_mm', '高', 5)] },
  paper,
];

type Subject = LabelObject | LabelLayout;

/**
 * For "label.width_mm" this reads `label`, then `width_mm`; "x_mm" has no second part and is read
 * directly. If the outer value is absent the result is undefined, and the panel falls back to
 * `usual`.
 */
export function valueAt(subject: Subject, path: string): unknown {
  const [name = '', part] = path.split('.');
  const value = (subject as unknown as Record<string, unknown>)[name];
  return part === undefined ? value : (value as Record<string, unknown> | undefined)?.[part];
}

/** A copy with one property changed. */
export function withValue<Of extends Subject>(subject: Of, path: string, value: unknown): Of {
  const [name = '', part] = path.split('.');
  if (part === undefined) return { ...subject, [name]: value };
  const whole = (subject as unknown as Record<string, unknown>)[name];
  // Spreading a pair into an object would turn it into one with the keys 0 and 1, so the padding
  // is rebuilt as an array below. Elsewhere an absent `whole` spreads to nothing.
  if (name !== 'vertical_padding_mm') return { ...subject, [name]: { ...(whole as object), [part]: value } };
  // Without any padding yet, a lower one of 2 gives [0, 2].
  const [above = 0, below = 0] = Array.isArray(whole) ? whole : [];
  return { ...subject, [name]: part === '0' ? [value, below] : [above, value] };
}
