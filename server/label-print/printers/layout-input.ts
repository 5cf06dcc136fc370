/*
 * Reads a label layout from the fields of a request. Paper, label and grid are built anew from
 * known fields within limits, while each drawn object is kept whole once `isObject` has accepted
 * it, properties unknown here included.
 */
import { type LabelLayout, type LabelObject, mostLabelObjects } from '../../../contract/label-layout';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';

const largestPaper = 297;
const longestText = 2000;
/**
 * Typed as a set of unknown values so that `has` can be asked about a type nobody has checked yet.
 */
const types: ReadonlySet<unknown> = new Set<LabelObject['type']>([
  ...(['text', 'field', 'barcode', 'line', 'rect', 'table', 'photo'] as const),
]);

/** Numbers stay as they were sent, and objects whole: pages compare a profile's layout with their own. */
export function layoutOf(fields: Fields): LabelLayout {
  const paper = fields.record('paper');
  const label = fields.record('label');
  const grid = fields.record('grid');
  const size = { min: 1, max: largestPaper, message: '价签模板的尺寸不正确，请检查模板。' };
  return {
    schema: 1,
    paper: {
      width_mm: paper.number('width_mm', size),
      height_mm: paper.number('height_mm', size),
      margin_mm: paper.number('margin_mm', { min: 0, max: 100 }),
      orientation: paper.oneOf('orientation', ['portrait', 'landscape']),
    },
    label: { width_mm: label.number('width_mm', size), height_mm: label.number('height_mm', size) },
    grid: { rows: grid.whole('rows', { min: 1, max: 60 }), columns: grid.whole('columns', { min: 1, max: 60 }) },
    objects: fields.records('objects', mostLabelObjects).map(({ values }) => {
      // One bad object refuses the whole layout; leaving it out would print a label that differs
      // from the template.
      if (!isObject(values)) throw invalidInput('价签模板中有无法打印的内容，请检查模板。', 'design_layout');
      return values;
    }),
  };
}

function isObject(values: object): values is LabelObject {
  const { type, id, x_mm, y_mm, width_mm, height_mm } = values as Record<string, unknown>;
  // Only the type is asked for here. The range comes from `isPlain`, which goes over every value,
  // these four too: 1000 passes, 1001 and NaN don't.
  const isPlaced = [x_mm, y_mm, width_mm, height_mm].every((value) => typeof value === 'number');
  return types.has(type) && typeof id === 'string' && isPlaced && Object.values(values).every(isPlain);
}

/** What can be drawn in a moment, whatever it means. */
function isPlain(value: unknown): boolean {
  if (typeof value === 'number') return Math.abs(value) <= 1000;
  if (typeof value === 'string') return value.length <= longestText;
  // Two entries are enough for `only_with` and `only_without` of the ready layouts, which know two
  // traits. Null and nested objects are refused, so a property without a value has to be left out.
  return typeof value === 'boolean' || (Array.isArray(value) && value.length <= 2 && value.every(isPlain));
}
