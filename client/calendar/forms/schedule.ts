import type { CalendarTaskInput } from '../../../contract/calendar';

/** When a task comes up: of the form's days only the one that belongs to its recurrence. */

type Schedule = Pick<CalendarTaskInput, 'recurrence_type' | 'monthly_day' | 'weekday' | 'task_date'>;

interface ChosenDays {
  readonly monthlyDay: string;
  readonly weekday: string;
  readonly yearlyDate: string;
  readonly onceDate: string;
}

export function scheduleOf(recurrence: string, chosen: ChosenDays): Schedule {
  switch (recurrence) {
    case 'weekly':
      return { recurrence_type: 'weekly', weekday: Number(chosen.weekday) };
    case 'yearly':
      return { recurrence_type: 'yearly', task_date: chosen.yearlyDate };
    case 'once':
      return { recurrence_type: 'once', task_date: chosen.onceDate };
    default:
      return { recurrence_type: 'monthly', monthly_day: Number(chosen.monthlyDay) };
  }
}

/** Some days don't come every month or year, and a task isn't moved to another. */
export function rareDayNote({ recurrence_type, monthly_day = 0, task_date = '' }: Schedule): string {
  if (recurrence_type === 'monthly' && monthly_day > 28 && monthly_day <= 31)
    return `没有 ${monthly_day} 号的月份不会提醒。`;
  return recurrence_type === 'yearly' && task_date.endsWith('-02-29') ? '2月29日只在闰年提醒。' : '';
}
