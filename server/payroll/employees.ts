/*
 * Keeps an account's employees in the database and reads their details from a request. The details
 * are stored as one JSON text beside the id, so a new field needs no new column. The queries name
 * the account, and an employee who leaves is marked inactive while the row stays, so that wages
 * can still be settled.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { normalizePayrollRules } from '../../client/payroll/settlement/rules';
import type { PayrollEmployee, PayrollEmployeeInput } from '../../contract/payroll';
import type { Id } from '../../contract/values';
import { readDay } from '../calendar/days';
import { notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import { requireRoom } from '../requests/room';

/** With those who have left. */
const mostEmployees = 1000;

interface StoredEmployee {
  id: Id;
  profile: string;
}

/** Whom an account pays. Somebody else's employees are not found, like those that never were. */
export class Employees {
  constructor(
    private readonly db: Database,
    private readonly accountId: Id,
  ) {}

  /** In the order in which they were added, without those who have left. */
  active(): PayrollEmployee[] {
    return this.db
      .prepare<[Id], StoredEmployee>(
        'SELECT id, profile FROM payroll_employees WHERE account_id = ? AND active ORDER BY rowid',
      )
      .all(this.accountId)
      .map(employeeOf);
  }

  /** Also who has left: the last wage may still be due. */
  find(id: Id): PayrollEmployee {
    const found = this.db
      .prepare<[Id, Id], StoredEmployee>('SELECT id, profile FROM payroll_employees WHERE account_id = ? AND id = ?')
      .get(this.accountId, id);
    if (!found) throw notFound('没有找到这位员工。请刷新员工列表后再试。');
    return employeeOf(found);
  }

  /** Older pages name no creation: the same content within a minute is one whose answer was lost. */
  add(input: PayrollEmployeeInput, now: number): PayrollEmployee {
    // A repeat is recognised by this exact text, so the order of the fields counts as well.
    // `readEmployee` builds them in a fixed order.
    const profile = JSON.stringify(input);
    const add = this.db.transaction((): Id => {
      // Stored at 100,000, the same content sent at 150,000 finds it, as 100,000 > 90,000. At
      // 160,000 it no longer does, and a second employee is added.
      const first = this.db
        .prepare<[Id, string, number], Id>(
          'SELECT id FROM payroll_employees WHERE account_id = ? AND profile = ? AND created_at > ? AND active',
        )
        .pluck()
        .get(this.accountId, profile, now - 60_000);
      if (first) return first;
      const rows = 'payroll_employees WHERE account_id = ?';
      // After the search for a repeat: a lost answer can be asked for again even when the account
      // is full.
      requireRoom(this.db, { rows, values: [this.accountId], most: mostEmployees });
      const id = randomUUID();
      this.db
        .prepare('INSERT INTO payroll_employees (id, account_id, profile, created_at) VALUES (?, ?, ?, ?)')
        .run(id, this.accountId, profile, now);
      return id;
    });
    // `immediate` takes the write lock before the search, so no other connection can add the same
    // employee between the search and the insert.
    return { ...input, id: add.immediate() };
  }

  change(id: Id, input: PayrollEmployeeInput): PayrollEmployee {
    // No row is changed for an unknown id, another account's employee or one who has left; all
    // three get the same error.
    const { changes } = this.db
      .prepare('UPDATE payroll_employees SET profile = ? WHERE account_id = ? AND id = ? AND active')
      .run(JSON.stringify(input), this.accountId, id);
    if (!changes) throw notFound('这位员工的档案已经停用，不能再修改。请刷新员工列表。');
    return { ...input, id };
  }

  /** Keeps the wages that were paid. */
  deactivate(id: Id): void {
    // The statement itself names no account. `find` does, and throws before anything is updated.
    this.db.prepare('UPDATE payroll_employees SET active = 0 WHERE id = ?').run(this.find(id).id);
  }
}

/**
 * The id of the row comes last and wins over one that the profile might hold.
 */
const employeeOf = ({ id, profile }: StoredEmployee): PayrollEmployee => ({ ...JSON.parse(profile), id });

/**
 * The age stays a text, or null where it is left out. The pattern takes one or two digits, then
 * 100 to 119, then 120. Without a `salary_config` the rules are normalized from an empty record,
 * so a complete set is stored in either case.
 */
export function readEmployee(fields: Fields): PayrollEmployeeInput {
  return {
    name: fields.text('name', { max: 60, message: '请填写员工姓名，最多 60 个字。' }),
    position: fields.keptText('position', 60),
    gender: fields.keptText('gender', 20),
    document_id: fields.keptText('document_id', 40),
    age:
      fields.optionalText('age', { pattern: /^(\d{1,2}|1[01]\d|120)$/, message: '年龄必须在 0 到 120 之间。' }) ?? null,
    phone: fields.keptText('phone', 40),
    hire_date: fields.optionalText('hire_date') ? readDay(fields, 'hire_date', '请选择正确的入职日期。') : '',
    base_salary: fields.number('base_salary', { min: 0.01, message: '请填写大于 0 的基础工资。' }),
    salary_config: normalizePayrollRules(fields.has('salary_config') ? fields.record('salary_config').values : {}),
  };
}
