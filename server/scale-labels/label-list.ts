/*
 * Answers one page of the label list, with its filters. scaleLabelPage reads the fields and lets
 * chosen turn them into a single condition with its values, which serves both the count and the
 * rows, so the total fits the pages. The state filters come from the same module as rowOf, which
 * works out the status shown, and both use the same moment.
 */
import type { Database } from 'better-sqlite3';
import { type ScaleLabelPage, scaleLabelStates, scaleLabelsOnPage } from '../../contract/scale-labels';
import { invalidInput } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { Conditions } from '../store/conditions';
import { inState, rowOf, type StoredLabel } from './label-states';

interface Asked {
  query: unknown;
  now: number;
}

/** The newest first: those that were sold last when sales are asked for. */
export function scaleLabelPage(db: Database, { query, now }: Asked): ScaleLabelPage {
  const fields = fieldsOf(query);
  const page = fields.optionalWhole('page', { min: 1, max: 1e9 }) ?? 1;
  // The name goes into the SQL as text, so it must come from this fixed list.
  const time = fields.has('date_field') ? fields.oneOf('date_field', ['created_at', 'sold_at']) : 'created_at';
  const { sql, values } = chosen(fields, time, now);
  const total = db.prepare<unknown[], number>(`SELECT count(*) FROM scale_labels ${sql}`).pluck();
  // Rows are read once it is clear which fifty.
  const rows = db.prepare<unknown[], StoredLabel>(
    `SELECT * FROM scale_labels WHERE number IN (
       SELECT number FROM scale_labels ${sql} ORDER BY ${time} DESC, number DESC LIMIT ? OFFSET ?)
     ORDER BY ${time} DESC, number DESC`,
  );
  // With fifty on a page, page 3 skips 100 rows. A page past the end has no items but still the
  // full total.
  return {
    items: rows.all(...values, scaleLabelsOnPage, (page - 1) * scaleLabelsOnPage).map((label) => rowOf(label, now)),
    page,
    total: total.get(...values) ?? 0,
  };
}

function chosen(fields: Fields, time: 'created_at' | 'sold_at', now: number): Conditions {
  const conditions = new Conditions();
  if (fields.optionalText('status') !== undefined) {
    const status = fields.oneOf('status', scaleLabelStates);
    // Only the conditions that depend on time hold a placeholder. Binding the moment to the others
    // would be one value too many, and the statement would throw.
    conditions.where(inState[status], ...(inState[status].includes('?') ? [now] : []));
  }
  const [start, end] = [instantOf(fields, 'start'), instantOf(fields, 'end')];
  if (start !== undefined) conditions.where(`${time} >= ?`, start);
  // The start is included and the end isn't, so a label on the border of two adjoining periods is
  // listed in just one.
  if (end !== undefined) conditions.where(`${time} < ?`, end);
  // A sale that is only noted is none yet.
  if (time === 'sold_at') conditions.where(inState.sold);
  const text = fields.optionalText('query', { max: 100 });
  if (text !== undefined) {
    // Backslash, percent and underscore are escaped to match as typed: 5% becomes the pattern
    // %5\%%.
    const pattern = `%${text.replace(/[\\%_]/g, '\\$&')}%`;
    conditions.where(`barcode LIKE ? ESCAPE '\\' OR product_name LIKE ? ESCAPE '\\'`, pattern, pattern);
  }
  return conditions;
}

/** With its zone, as the day of the shop begins at another hour than ours. */
function instantOf(fields: Fields, name: string): number | undefined {
  const text = fields.optionalText(name, { max: 40, pattern: /^\d{4}-\d\d-\d\dT.*(Z|[+-]\d\d:\d\d)$/ });
  const at = text === undefined ? undefined : Date.parse(text);
  // The pattern lets through impossible dates such as month 13, which parse to NaN. An absent
  // field is undefined, not NaN, and passes.
  if (Number.isNaN(at)) throw invalidInput('请选择正确的日期。', name);
  return at;
}
