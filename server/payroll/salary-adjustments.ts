/*
 * Checks a salary adjustment that was sent, reckons it anew and keeps it for its account. A
 * request goes through readAdjustment first, which builds the input field by field and refuses
 * sums that its own index figures don't give; the store then takes it in one transaction. Rows are
 * added and read but not updated. The fixed order of the fields matters beyond reading, because a
 * repeated adjustment is recognised by its JSON text.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { allPoints } from '../../client/payroll/salary-schemes/points';
import { salaryCalculateFromSnapshots } from '../../client/payroll/salary-schemes/schemes';
import { savedPoint } from '../../client/payroll/salary-schemes/snapshots';
import { salarySchemeSources } from '../../client/payroll/salary-schemes/sources';
import {
  type SalaryAdjustment,
  type SalaryAdjustmentInput,
  type SalaryIndexSnapshot,
  salaryIndexKeys,
  salarySchemes,
} from '../../contract/payroll';
import type { Day, Id, Month } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { Fields } from '../requests/input';
import { requireRoom } from '../requests/room';

/**
 * Counted for one account, not for the whole table.
 */
const mostAdjustments = 1000;

/**
 * The content is the JSON of the whole adjustment except its id and calculation_date, which have
 * columns of their own.
 */
interface StoredAdjustment {
  id: Id;
  calculation_date: string;
  content: string;
}

/** What an account's wages were raised to. An adjustment never changes: the next one goes on where it ended. */
export class SalaryAdjustments {
  constructor(
    private readonly db: Database,
    private readonly accountId: Id,
  ) {}

  /** The newest first. */
  all(): SalaryAdjustment[] {
    // Sorted by rowid, the order of insertion, and not by calculation_date, which comes from the
    // sender and may be the same for two rows.
    return this.db
      .prepare<[Id], StoredAdjustment>(
        `SELECT id, calculation_date, content FROM payroll_salary_adjustments
         WHERE account_id = ? ORDER BY rowid DESC`,
      )
      .all(this.accountId)
      .map(adjustmentOf);
  }

  /** The same one again, going on from the same adjustment, is one whose answer was lost. */
  add({ calculation_date, ...adjustment }: SalaryAdjustmentInput): SalaryAdjustment {
    // The date is left out, so an adjustment reckoned again at 12:00:05 has the same text as the
    // one from 12:00:00. The previous_record_id stays in: equal figures that go on from another
    // adjustment are a new one. Texts are compared, so the same properties in another order
    // wouldn't match.
    const content = JSON.stringify(adjustment);
    const add = this.db.transaction((): StoredAdjustment => {
      const { previous_record_id } = adjustment;
      // The search runs over this account's rows, so an id from another account is refused like
      // one that doesn't exist. A first adjustment has null here and skips the check.
      if (previous_record_id && !this.all().some(({ id }) => id === previous_record_id))
        throw conflict('没有找到上一次的调薪记录，没有保存。请刷新页面，重新计算后再保存。', 'OTHER_ADJUSTMENT');
      // Comes before the check for room, so a repeat still gets its stored row when the account is
      // full. That row keeps its first date and id.
      const first = this.db
        .prepare<[Id, string], StoredAdjustment>(
          'SELECT id, calculation_date, content FROM payroll_salary_adjustments WHERE account_id = ? AND content = ?',
        )
        .get(this.accountId, content);
      if (first) return first;
      const rows = 'payroll_salary_adjustments WHERE account_id = ?';
      // The values fill the placeholder in rows, so the count is for this account.
      requireRoom(this.db, { rows, values: [this.accountId], most: mostAdjustments });
      const stored = { id: randomUUID(), calculation_date, content };
      this.db
        .prepare(
          'INSERT INTO payroll_salary_adjustments (id, account_id, calculation_date, content) VALUES (?, ?, ?, ?)',
        )
        .run(stored.id, this.accountId, calculation_date, content);
      return stored;
    });
    // Immediate takes SQLite's write lock at the start. A deferred transaction would take it at
    // the insert, and another connection could add the same adjustment after the lookup had found
    // nothing. A conflict thrown inside rolls everything back.
    return adjustmentOf(add.immediate());
  }
}

/**
 * The columns are spread after the content, so they would win over properties of the same name in
 * it.
 */
const adjustmentOf = ({ id, calculation_date, content }: StoredAdjustment): SalaryAdjustment => ({
  ...JSON.parse(content),
  calculation_date,
  id,
});

/**
 * Takes 01 to 12 for the month: 2026-12 matches, 2026-13 and 2026-00 don't.
 */
const month = /^\d{4}-(0[1-9]|1[0-2])$/;
const day = /^\d{4}-\d\d-\d\d$/;

/** Reckons the wage anew from the figures that are kept with it. */
export function readAdjustment(fields: Fields): SalaryAdjustmentInput {
  // The snapshot is an object within the body and is read with the same checks as the outer
  // fields.
  const snapshot = fields.record('calculation_snapshot');
  const adjustment: SalaryAdjustmentInput = {
    previous_record_id: fields.optionalText('previous_record_id') ?? null,
    previous_effective_month: readMonth(fields, 'previous_effective_month'),
    effective_month: fields.text('effective_month', { pattern: month, message: '请选择工资生效月份。' }),
    calculation_method: fields.oneOf('calculation_method', salarySchemes),
    calculation_date: fields.text('calculation_date', { pattern: /^\d{4}-\d\d-\d\dT[\d:.]+Z$/ }),
    previous_salary: fields.number('previous_salary', { min: 0.01, message: '请填写大于 0 的基础工资。' }),
    adjusted_salary: fields.number('adjusted_salary'),
    calculated_percentage: fields.number('calculated_percentage'),
    presentismo_percentage: fields.number('presentismo_percentage', { min: 0, max: 100 }),
    presentismo_amount: fields.number('presentismo_amount'),
    adjusted_total: fields.number('adjusted_total'),
    method_changed: fields.flag('method_changed'),
    calculation_snapshot: {
      formula: snapshot.text('formula'),
      factor: snapshot.number('factor'),
      no_new_reference_period: snapshot.flag('no_new_reference_period'),
      effective_month: snapshot.text('effective_month', { pattern: month }),
      previous_reference: snapshot.text('previous_reference'),
      current_reference: snapshot.text('current_reference'),
    },
    index_snapshots: fields.records('index_snapshots', 4).map(readSnapshot),
  };
  // Runs after the fields have been checked one by one, so the calculation works with numbers and
  // known schemes. A mismatch is a conflict, not a malformed field, and nothing has been stored by
  // then.
  if (!followsFromFigures(adjustment))
    throw conflict('工资和官方数据对不上，没有保存。请重新计算后再保存。', 'OTHER_RESULT');
  return adjustment;
}

/**
 * An absent value becomes null, which JSON keeps; with undefined the key would be missing from the
 * stored text.
 */
const readMonth = (fields: Fields, name: string): Month | null => fields.optionalText(name, { pattern: month }) ?? null;
const readDay = (fields: Fields, name: string): Day | null => fields.optionalText(name, { pattern: day }) ?? null;

/**
 * The role and the source together say which figure a row is, and the check finds it again by
 * these two.
 */
const readSnapshot = (row: Fields): SalaryIndexSnapshot => ({
  point_role: row.oneOf('point_role', ['previous', 'current']),
  source_key: row.oneOf('source_key', salaryIndexKeys),
  reference_period: readMonth(row, 'reference_period'),
  reference_date: readDay(row, 'reference_date'),
  publication_date: readDay(row, 'publication_date'),
  index_value: row.number('index_value'),
  source_url: row.keptText('source_url'),
  official_status: row.keptText('official_status', 40),
  selection_origin: row.oneOf('selection_origin', [
    'latest',
    'previous_record',
    'replaced_baseline',
    'first_baseline',
    'unknown',
  ]),
});

function followsFromFigures(adjustment: SalaryAdjustmentInput): boolean {
  const { calculation_method: scheme, previous_salary, presentismo_percentage } = adjustment;
  // Collects, for both ends of the comparison, the saved point of each source that the scheme
  // uses.
  const [previous, current] = (['previous', 'current'] as const).map((role) =>
    allPoints(salarySchemeSources[scheme], (key) => savedPoint(adjustment, role, key)),
  );
  // If a figure is missing there is nothing to compare with, so the adjustment is refused and not
  // believed.
  if (!previous || !current) return false;
  const result = salaryCalculateFromSnapshots({
    ...{ scheme, previous, current, previousSalary: previous_salary, presentismoPercent: presentismo_percentage },
  });
  // Allows for less than half a cent of difference from rounding: 1000.004 passes for 1000.00,
  // 1000.01 doesn't. A calculation without a result counts as a mismatch.
  return (
    result !== null &&
    Math.abs(result.basicAmount - adjustment.adjusted_salary) < 0.005 &&
    Math.abs(result.amount - adjustment.adjusted_total) < 0.005
  );
}
