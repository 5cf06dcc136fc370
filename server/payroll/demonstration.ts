/*
 * Fills an account with example employees and settles two fortnights for the first of them. Each
 * person's rules are laid over the usual ones and normalized before `Employees` stores them. The
 * attendance is made up from the current date, so the weeks stay recent whenever this runs.
 * `settle` hands it to the same `calculate` that the payroll client has, and `Periods` stores the
 * result.
 */
import type { Database } from 'better-sqlite3';
import { calculate } from '../../client/payroll/settlement/calculate';
import { normalizePayrollRules } from '../../client/payroll/settlement/rules';
import type { PayrollEmployee, PayrollEmployeeInput } from '../../contract/payroll';
import type { DayStatus, PayrollAttendanceDay, PayrollPurchase, PayrollRules } from '../../contract/payroll-settlement';
import type { Day, Id } from '../../contract/values';
import { yearHolidays } from '../calendar/holidays';
import { addDays, storeDay } from '../store/store-time';
import { Employees } from './employees';
import { Periods } from './periods';

const usual: Partial<PayrollRules> = {
  ...{ presentismoPercent: 10, presentismoMaxLate: 30, lateGraceMinutes: 5, purchaseDiscount: 10 },
};

/**
 * `rules` holds just what differs from `usual`; the complete `salary_config` is put together when
 * the person is added.
 */
interface DemoEmployee extends Omit<PayrollEmployeeInput, 'salary_config'> {
  rules?: Partial<PayrollRules>;
}

/**
 * The first entry is the one who gets the settled periods, so the order matters. The last is paid
 * by the hour, which is why that `base_salary` is so much smaller than the others.
 */
const people: readonly DemoEmployee[] = [
  {
    ...{ name: 'Lucía Fernández', position: '理货员（repositor）', gender: '女', age: '29', base_salary: 1_350_000 },
    ...{ document_id: '38204915', phone: '+54 11 5555-0102', hire_date: '2023-08-14' },
  },
  {
    ...{ name: '陈美玲', position: '收银员（cajero）', gender: '女', age: '34', base_salary: 1_420_000 },
    ...{ document_id: '95310442', phone: '+54 11 5555-0111', hire_date: '2022-02-01' },
  },
  {
    ...{ name: 'Marta Giménez', position: '冷切柜员（fiambrera）', gender: '女', age: '46', base_salary: 1_480_000 },
    ...{ document_id: '24518330', phone: '+54 11 5555-0103', hire_date: '2022-05-09' },
  },
  {
    ...{ name: 'Raúl Medina', position: '肉铺员工（carnicero）', gender: '男', age: '43', base_salary: 1_650_000 },
    ...{ document_id: '29611408', phone: '+54 11 5555-0105', hire_date: '2019-02-18' },
    rules: { cycle: 'monthly' },
  },
  {
    ...{ name: 'Jorge Villalba', position: '配送员（repartidor）', gender: '男', age: null, base_salary: 7_200 },
    ...{ document_id: '', phone: '+54 11 5555-0106', hire_date: '2025-07-01' },
    rules: { payBasis: 'hourly', cycle: 'weekly', standardHours: 6 },
  },
];

/** Five people, one of them with a fortnight that is paid and one that has begun. */
export function addDemoPayroll(db: Database, accountId: Id, now: number): void {
  const employees = new Employees(db, accountId);
  const [stocker] = people.map(({ rules, ...person }) =>
    employees.add({ ...person, salary_config: normalizePayrollRules({ ...usual, ...rules }) }, now),
  );
  if (!stocker) return;

  const periods = new Periods(db, accountId);
  const today = storeDay(now);
  // Days since Monday: a Wednesday (3) gives (3 + 6) % 7 = 2, a Sunday (0) gives 6 and so belongs
  // to the week before it. A plain date is parsed as UTC, hence `getUTCDay`, which doesn't depend
  // on the server's time zone.
  const monday = addDays(today, -((new Date(today).getUTCDay() + 6) % 7));
  const rice = { name: '大米 5 kg', amount: 11_900, discount: 10 };
  // The keys count days from the Monday, starting at 0: 2 is the first Wednesday, 4 that Friday,
  // 10 the second Thursday. The 95 minutes lie above `presentismoMaxLate`, which is 30.
  const paid = fortnight(addDays(monday, -14), {
    2: { lateMinutes: 95, note: '地铁停运' },
    4: { overtimeHours: 2, note: '盘点' },
    10: { overtimeHours: 1.5, note: '卸货' },
  });
  // Starts this Monday and is filled in for all 14 days, those to come included. Ten minutes late
  // is past the grace of 5 but within the 30.
  const begun = fortnight(monday, { 0: { lateMinutes: 10 } });
  periods.add(stocker, settle(stocker, paid, [rice]), true, now);
  periods.add(stocker, settle(stocker, begun, []), false, now);
}

/** Two weeks from a Monday, with what was out of the ordinary on some of its days. A holiday in them was worked. */
function fortnight(monday: Day, unusual: Record<number, Partial<PayrollAttendanceDay>>): PayrollAttendanceDay[] {
  return Array.from({ length: 14 }, (_, index) => {
    const date = addDays(monday, index);
    const status = statusOn(date);
    // `unusual` is spread last, so that its fields replace the ordinary ones. A day without an
    // entry spreads nothing.
    return {
      date,
      weekday: new Date(date).getUTCDay(),
      firstTurnoStatus: status,
      secondTurnoStatus: status,
      plannedHours: 8,
      actualHours: status === 'fixed_paid_rest' ? 0 : 8,
      ...{ lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
      ...unusual[index],
    };
  });
}

function statusOn(date: Day): DayStatus {
  const isHoliday = (holiday: { date: Day; is_national_holiday: boolean }): boolean =>
    holiday.date === date && holiday.is_national_holiday;
  // Asked before the Sunday, so a national holiday on a Sunday counts as worked, with 8 hours. The
  // year comes from the date itself, as a fortnight may run across New Year.
  if (yearHolidays(Number(date.slice(0, 4))).items.some(isHoliday)) return 'holiday_work';
  return new Date(date).getUTCDay() === 0 ? 'fixed_paid_rest' : 'work';
}

/**
 * Start and end are those of the first and last day given, so `attendance` must be in order of
 * days.
 */
function settle(employee: PayrollEmployee, attendance: PayrollAttendanceDay[], purchases: PayrollPurchase[]) {
  const { salary_config: rules } = employee;
  return calculate({
    employeeId: employee.id,
    employeeName: employee.name,
    position: employee.position,
    cycle: rules.cycle,
    startDate: attendance[0]?.date ?? '',
    endDate: attendance.at(-1)?.date ?? '',
    payBasis: rules.payBasis,
    baseAmount: employee.base_salary,
    rules,
    attendance,
    purchases,
    otherBonus: 0,
    otherDeduction: 0,
    note: '',
  });
}
