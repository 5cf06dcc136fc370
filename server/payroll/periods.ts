/*
 * Stores settled wages and gives them back with the employee and rules as they were at the time. A
 * period begins as a draft or as final; a draft may be rewritten, a final one stays as it is.
 * `add` and `change` decide what is allowed inside a transaction, and `write` then inserts or
 * overwrites. `result` and `employee` are kept as JSON texts, and a repeated request is recognised
 * by comparing `result`.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PayrollEmployee, PayrollPeriod, PayrollPeriodRow } from '../../contract/payroll';
import type { PayrollAttendanceDay, PayrollPurchase, PayrollResult } from '../../contract/payroll-settlement';
import type { Id } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import { requireRoom } from '../requests/room';

/** Of one employee: paid each week, for nearly forty years. */
const mostPeriods = 2000;

interface StoredPeriod extends PayrollPeriodRow {
  employee_id: Id;
  result: string;
  employee: string;
}

interface StoredResult extends PayrollResult {
  attendance: PayrollAttendanceDay[];
  purchases: PayrollPurchase[];
}

/** The settled wages of an account's employees. */
export class Periods {
  constructor(
    private readonly db: Database,
    private readonly accountId: Id,
  ) {}

  /** The latest first. */
  of(employee: PayrollEmployee): PayrollPeriodRow[] {
    return this.db
      .prepare<[Id], PayrollPeriodRow>(
        `SELECT id, period_start, period_end, status, final_salary FROM payroll_periods
         WHERE employee_id = ? ORDER BY period_start DESC, created_at DESC`,
      )
      .all(employee.id);
  }

  find(id: Id): PayrollPeriod {
    // The two JSON texts are taken out here, so that they don't reach the answer unparsed.
    const { result, employee, ...period } = this.stored(id);
    const settled: StoredResult = JSON.parse(result);
    return {
      ...period,
      attendance: settled.attendance,
      attendance_summary: { ...settled.summary },
      calculation_result: settled,
      purchases: settled.purchases,
      note: settled.note,
      finalize: period.status === 'final',
      employee_snapshot: JSON.parse(employee),
      // Those that the wage was reckoned with: they may have been changed for this period alone.
      rules_snapshot: settled.rules,
    };
  }

  /**
   * Older pages name no creation: the same settlement within a minute is one whose answer was lost. Completing it then
   * completes the draft that was stored.
   */
  add(employee: PayrollEmployee, result: PayrollResult, finalize: boolean, now: number): Id {
    const add = this.db.transaction((): Id => {
      // When completing, the last value is 'final', so a draft or a finished period matches.
      // Otherwise it is 'draft' a second time: saving a draft does not match a period that is
      // already completed, and gets a new one.
      const first = this.db
        .prepare<[Id, string, number, string], Pick<StoredPeriod, 'id' | 'status'>>(
          `SELECT id, status FROM payroll_periods
           WHERE employee_id = ? AND result = ? AND created_at > ? AND status IN ('draft', ?)`,
        )
        .get(employee.id, JSON.stringify(result), now - 60_000, finalize ? 'final' : 'draft');
      const rows = 'payroll_periods WHERE employee_id = ?';
      // An existing period takes up no more room, so a repeat is not refused at the limit.
      if (!first) requireRoom(this.db, { rows, values: [employee.id], most: mostPeriods });
      const id = first?.id ?? randomUUID();
      // Nothing found: a new row. A draft found: overwritten under its own id, and completed if
      // `finalize` says so. A final one is left alone and its id returned.
      if (first?.status !== 'final') this.write(id, employee, result, finalize, now);
      return id;
    });
    return add.immediate();
  }

  change(id: Id, employee: PayrollEmployee, result: PayrollResult, finalize: boolean, now: number): void {
    const change = this.db.transaction((): void => {
      // Read inside the transaction, so that the status can't change between this check and the
      // write. An id that isn't this account's ends here.
      const { status, result: before } = this.stored(id);
      if (status === 'draft') this.write(id, employee, result, finalize, now);
      // Completed again as it is: the first answer was lost.
      else if (!finalize || before !== JSON.stringify(result))
        throw conflict('这期工资已经完成，不能再修改。需要更正时，请点“新结算”另存一份。', 'PERIOD_COMPLETED');
    });
    change.immediate();
  }

  /**
   * On a known id, `employee_id` and `created_at` keep their first values. The minute in which
   * `add` recognises a repeat thus runs from the first saving, not from the last change.
   */
  private write(id: Id, employee: PayrollEmployee, result: PayrollResult, finalize: boolean, now: number): void {
    this.db
      .prepare(
        `INSERT INTO payroll_periods
           (id, employee_id, status, period_start, period_end, final_salary, result, employee, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET
           status = excluded.status, period_start = excluded.period_start, period_end = excluded.period_end,
           final_salary = excluded.final_salary, result = excluded.result, employee = excluded.employee`,
      )
      .run(
        id,
        employee.id,
        finalize ? 'final' : 'draft',
        result.startDate,
        result.endDate,
        result.net,
        JSON.stringify(result),
        JSON.stringify(employee),
        now,
      );
  }

  /**
   * The account is checked through the employee, as a period holds no account of its own. Whether
   * the employee is still active isn't asked, so the wages of those who have left can be opened.
   */
  private stored(id: Id): StoredPeriod {
    const found = this.db
      .prepare<[Id, Id], StoredPeriod>(
        `SELECT id, employee_id, status, period_start, period_end, final_salary, result, employee FROM payroll_periods
         WHERE id = ? AND employee_id IN (SELECT id FROM payroll_employees WHERE account_id = ?)`,
      )
      .get(id, this.accountId);
    if (!found) throw notFound('没有找到这期工资。请刷新历史工资后再试。');
    return found;
  }
}
