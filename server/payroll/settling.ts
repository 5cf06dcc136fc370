/*
 * Turns a sent settlement form into a payroll result that the server has reckoned itself. The
 * employee and the period are checked first, then the attendance against that period, and
 * `calculate` gets the inputs that the page sent. The page's own final salary is only compared
 * with the outcome, never returned.
 */
import { calculate } from '../../client/payroll/settlement/calculate';
import { clampNumber, payrollNumber } from '../../client/payroll/settlement/numbers';
import { normalizePayrollRules } from '../../client/payroll/settlement/rules';
import { basisLabels, cycleLabels, keyOf, statuses } from '../../client/payroll/settlement/tables';
import type { PayrollEmployee } from '../../contract/payroll';
import type { PayrollAttendanceDay, PayrollPurchase, PayrollResult } from '../../contract/payroll-settlement';
import type { Day } from '../../contract/values';
import { readDay } from '../calendar/days';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { addDays, daysFrom } from '../store/store-time';

/**
 * Bounds both the period and the attendance records, of which there is one a day.
 */
const mostDays = 62;

/** Reckons the wage anew. A page that has come to another one doesn't get it stored. */
export function readSettlement(fields: Fields, employee: PayrollEmployee): PayrollResult {
  if (fields.text('employee_id') !== employee.id)
    throw conflict('这份工资属于另一位员工，没有保存。请返回员工列表，重新打开这位员工。', 'OTHER_EMPLOYEE');
  const startDate = readDay(fields, 'period_start', '请选择本期的开始日期。');
  const endDate = readDay(fields, 'period_end', '请选择本期的结束日期。');
  // Both ends count: from the 1st to the 15th are 14 + 1 = 15 days. An end one day before the
  // start gives 0 and is refused below.
  const days = daysFrom(startDate, endDate) + 1;
  if (days < 1) throw invalidInput('结束日期不能早于开始日期。', 'period_end');
  if (days > mostDays) throw invalidInput(`一次最多结算 ${mostDays} 天。`, 'period_end');

  const shown = fields.record('calculation_result');
  // The rules come first, since the cycle and the pay basis fall back on theirs.
  const rules = normalizePayrollRules(shown.record('rules').values);
  const result = calculate({
    employeeId: employee.id,
    employeeName: employee.name,
    position: employee.position,
    cycle: keyOf(cycleLabels, shown.values.cycle, rules.cycle),
    startDate,
    endDate,
    payBasis: keyOf(basisLabels, shown.values.payBasis, rules.payBasis),
    baseAmount: shown.number('baseAmount', { min: 0.01, message: '请输入大于 0 的基础工资' }),
    rules,
    attendance: readAttendance(fields, startDate, days),
    purchases: fields.records('purchases', 500).map(readPurchase),
    otherBonus: shown.optionalNumber('otherBonus') ?? 0,
    otherDeduction: shown.optionalNumber('otherDeduction') ?? 0,
    note: fields.keptText('note', 200),
  });
  // Less than half a cent may come from fractions in binary: 1234.5600001 passes for 1234.56, but
  // 1234.57 is refused.
  if (Math.abs(result.net - fields.number('final_salary')) >= 0.005)
    throw conflict('工资和出勤记录对不上，没有保存。请刷新页面，重新计算后再保存。', 'OTHER_RESULT');
  return result;
}

/** Each day of the period once: with days of another period, a wage would be paid for what wasn't worked in this one. */
function readAttendance(fields: Fields, startDate: Day, days: number): PayrollAttendanceDay[] {
  const attendance = fields.records('attendance', mostDays).map(readAttendanceDay);
  // The record at each index must be that many days after the start, so a gap, a double or another
  // order is refused: 1, 3, 3 fails at index 1. The length is needed too, as 1, 2 would pass for a
  // period of three days.
  if (attendance.length !== days || attendance.some(({ date }, index) => date !== addDays(startDate, index)))
    throw invalidInput('出勤表的日期和本期不一致。请先按“重新生成日期”，再计算工资。', 'attendance');
  return attendance;
}

function readAttendanceDay(day: Fields): PayrollAttendanceDay {
  const { values } = day;
  const date = readDay(day, 'date');
  // The weekday is derived from the date, whatever the page sent. A date without a time is parsed
  // as UTC, so it has to be asked in UTC, or west of Greenwich it would be the day before.
  return {
    date,
    weekday: new Date(date).getUTCDay(),
    firstTurnoStatus: keyOf(statuses, values.firstTurnoStatus, 'absent'),
    secondTurnoStatus: keyOf(statuses, values.secondTurnoStatus, 'absent'),
    plannedHours: payrollNumber(values.plannedHours),
    actualHours: payrollNumber(values.actualHours),
    lateMinutes: payrollNumber(values.lateMinutes),
    overtimeHours: payrollNumber(values.overtimeHours),
    makeupHours: payrollNumber(values.makeupHours),
    note: day.keptText('note', 80),
  };
}

/**
 * A discount is brought between 0 and 100, while an amount that can't be read is refused.
 */
const readPurchase = (purchase: Fields): PayrollPurchase => ({
  name: purchase.keptText('name', 200),
  amount: purchase.number('amount', { message: '请检查员工购物的金额。' }),
  discount: clampNumber(purchase.values.discount, 0, 100),
});
