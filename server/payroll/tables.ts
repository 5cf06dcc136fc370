/** Employees, their settled wages and what these were raised to. */
export const payrollTables = `
  CREATE TABLE payroll_employees (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    -- All that was filled in, as JSON.
    profile TEXT NOT NULL,
    active INTEGER NOT NULL DEFAULT 1,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX payroll_employees_by_account ON payroll_employees (account_id);

  CREATE TABLE payroll_periods (
    id TEXT PRIMARY KEY,
    employee_id TEXT NOT NULL REFERENCES payroll_employees (id) ON DELETE CASCADE,
    status TEXT NOT NULL CHECK (status IN ('draft', 'final')),
    period_start TEXT NOT NULL,
    period_end TEXT NOT NULL,
    final_salary REAL NOT NULL,
    -- The whole settlement, with the attendance, purchases and rules that it was reckoned from.
    result TEXT NOT NULL,
    -- Who was paid, as the employee was then.
    employee TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX payroll_periods_by_employee ON payroll_periods (employee_id, period_start);

  CREATE TABLE payroll_salary_adjustments (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    calculation_date TEXT NOT NULL,
    -- All else that was saved, as JSON, with the official figures of that day.
    content TEXT NOT NULL
  );
  CREATE INDEX payroll_salary_adjustments_by_account ON payroll_salary_adjustments (account_id);
`;
