/*
 * Holds the frozen tables of statuses, cycles and wage bases, and the lookup that checks an
 * unknown value against such a table. The tables are thus both the labels and the list of allowed
 * values, and their Record types demand an entry for every member. A flag that a status leaves out
 * is undefined, which its readers take as false.
 */
import type { DayStatus, PayBasis, PayCycle, StatusFlags } from '../../../contract/payroll-settlement';

/** What half a day can have been. Lists to pick from have this order. */
export const statuses: Readonly<Record<DayStatus, StatusFlags>> = Object.freeze({
  work: { label: '出勤', paid: true, present: true },
  fixed_paid_rest: { label: '固定带薪休', paid: true, rest: true },
  fixed_unpaid_rest: { label: '固定无薪休', rest: true },
  paid_leave: { label: '带薪休假', paid: true, leave: true },
  unpaid_leave: { label: '无薪休假', leave: true },
  absent: { label: '缺勤', absent: true },
  comp_rest: { label: '补休', paid: true, rest: true },
  holiday_work: { label: '节假日出勤', paid: true, present: true, holiday: true },
  overtime: { label: '加班出勤', paid: true, present: true, overtime: true },
  other: { label: '其他', rest: true },
  rest: { label: '休息', rest: true },
  holiday_off: { label: '节假日休息', paid: true, rest: true },
});

export const cycleLabels: Readonly<Record<PayCycle, string>> = Object.freeze({
  monthly: '按月',
  semi_monthly: '按半月',
  weekly: '按星期',
  biweekly: '按每两周',
  daily: '按天',
});

export const basisLabels: Readonly<Record<PayBasis, string>> = Object.freeze({
  monthly: '月基础工资',
  daily: '日基础工资',
  hourly: '小时工资',
});

/** The value if the table has it. */
export function keyOf<Key extends string>(
  table: Readonly<Record<Key, unknown>>,
  value: unknown,
  otherwise: NoInfer<Key>,
): Key {
  // Only own keys count, so 'toString' isn't taken for one though every plain object inherits it.
  // The type is checked first, since hasOwn would turn a number into a text key.
  const isKey = (text: unknown): text is Key => typeof text === 'string' && Object.hasOwn(table, text);
  return isKey(value) ? value : otherwise;
}
