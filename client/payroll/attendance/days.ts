import type { HolidayRecord } from '../../../contract/calendar';
import type { DayStatus, PayrollAttendanceDay, PayrollRules } from '../../../contract/payroll-settlement';
import type { Day } from '../../../contract/values';
import { quantity } from '../../ui/numbers/amounts';
import { statuses } from '../settlement/tables';
import { weekdayFromMonday, weekdayOf } from './period';

/** What is known of a day before: rows of older periods have only some of it. */
export type EarlierDay = Partial<PayrollAttendanceDay> & Pick<PayrollAttendanceDay, 'date'>;
export type Holidays = ReadonlyMap<Day, HolidayRecord>;

/** One record a day. Where a national holiday shares its day with another, the day is a national holiday. */
export function holidaysByDate(records: readonly HolidayRecord[]): Holidays {
  const byDate = new Map<Day, HolidayRecord>();
  for (const record of records) {
    const isLesser = byDate.get(record.date)?.is_national_holiday && !record.is_national_holiday;
    if (!isLesser) byDate.set(record.date, record);
  }
  return byDate;
}

/** National holidays on which somebody has worked for an ordinary wage. */
export function ordinaryHolidays(days: readonly PayrollAttendanceDay[], holidays: Holidays): Day[] {
  const isOrdinaryWork = (status: DayStatus): boolean =>
    statuses[status].present === true && statuses[status].holiday !== true;
  return days
    .filter(({ date }) => holidays.get(date)?.is_national_holiday)
    .filter((day) => isOrdinaryWork(day.firstTurnoStatus) || isOrdinaryWork(day.secondTurnoStatus))
    .map(({ date }) => date);
}

/** What both halves of a day are as long as nobody says otherwise. */
export function usualStatus(day: Day, holidays: Holidays, rules: PayrollRules): DayStatus {
  if (holidays.get(day)?.is_national_holiday) return 'holiday_off';
  if (!rules.fixedRestWeekdays.includes(weekdayFromMonday(day))) return 'work';
  return rules.fixedRestPaid ? 'fixed_paid_rest' : 'fixed_unpaid_rest';
}

export function attendanceDay(
  date: Day,
  usual: DayStatus,
  { standardHours }: PayrollRules,
  earlier?: EarlierDay,
): PayrollAttendanceDay {
  const firstTurnoStatus = earlier?.firstTurnoStatus || usual;
  const secondTurnoStatus = earlier?.secondTurnoStatus || usual;
  const presentHalves = [firstTurnoStatus, secondTurnoStatus].filter((status) => statuses[status]?.present);
  return {
    date,
    weekday: weekdayOf(date),
    firstTurnoStatus,
    secondTurnoStatus,
    plannedHours: earlier?.plannedHours ?? standardHours,
    actualHours: earlier?.actualHours ?? (presentHalves.length / 2) * standardHours,
    lateMinutes: earlier?.lateMinutes ?? 0,
    overtimeHours: earlier?.overtimeHours ?? 0,
    makeupHours: earlier?.makeupHours ?? 0,
    note: earlier?.note ?? '',
  };
}

/** What sets a day apart from others of its kind, for who looks through a month of them. */
export function differences(day: PayrollAttendanceDay, usual: DayStatus): string[] {
  const { firstTurnoStatus: first, secondTurnoStatus: second } = day;
  const label = (status: DayStatus): string => statuses[status]?.label ?? status;
  const halves =
    first === second
      ? [first !== usual && label(first)]
      : [first !== usual && `上半${label(first)}`, second !== usual && `下半${label(second)}`];
  const all = [
    ...halves,
    day.lateMinutes > 0 && `迟到 ${quantity(day.lateMinutes)} 分`,
    day.overtimeHours > 0 && `加班 ${quantity(day.overtimeHours)} h`,
    day.makeupHours > 0 && `补工 ${quantity(day.makeupHours)} h`,
    day.note !== '' && day.note,
  ];
  return all.filter((difference) => difference !== false);
}
