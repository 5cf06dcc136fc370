/*
 * Turns request fields into a calendar task and keeps it through an AccountCalendar. readTask
 * checks the input, addTask and changeTask store it, and taskOf shapes stored items for the
 * replies of both tasksOf and addTask. The current time is handed in as a number, so nothing here
 * reads the clock.
 */
import type { CalendarTask, CalendarTaskInput } from '../../contract/calendar';
import type { Day, Id } from '../../contract/values';
import type { Fields } from '../requests/input';
import { storeDay } from '../store/store-time';
import { readDay } from './days';
import type { AccountCalendar, Item } from './items';

const recurrences = ['monthly', 'weekly', 'yearly', 'once'] as const;
type Recurrence = CalendarTaskInput['recurrence_type'];

/** Only the day that belongs to the recurrence is kept. */
const readSchedule: Record<Recurrence, (fields: Fields) => Partial<CalendarTaskInput>> = {
  monthly: (fields) => ({
    monthly_day: fields.whole('monthly_day', { min: 1, max: 31, message: '每月几号请填 1 到 31。' }),
  }),
  weekly: (fields) => ({ weekday: fields.whole('weekday', { min: 1, max: 7, message: '请选择星期几。' }) }),
  yearly: (fields) => ({ task_date: readDay(fields, 'task_date') }),
  once: (fields) => ({ task_date: readDay(fields, 'task_date') }),
};

/**
 * The recurrence is read first because it picks the reader for the day. A weekly task therefore
 * ignores a monthly_day that was sent along.
 */
export function readTask(fields: Fields): CalendarTaskInput {
  const recurrence_type = fields.oneOf('recurrence_type', recurrences, '请选择显示方式。');
  return {
    title: fields.text('title', { max: 160, message: '请填写待办内容，最多 160 个字。' }),
    recurrence_type,
    notes: fields.optionalText('notes', { min: 0, max: 1000, message: '备注最多 1000 个字。' }) ?? '',
    ...readSchedule[recurrence_type](fields),
  };
}

/**
 * The item's own id and dates come after the spread, so they win over keys of the same name in the
 * stored input.
 */
const taskOf = ({ id, input, start_date, created_at, reopened_dates }: Item<CalendarTaskInput>): CalendarTask => ({
  ...input,
  id,
  start_date,
  created_at: new Date(created_at).toISOString(),
  reopened_dates,
});

export const tasksOf = (calendar: AccountCalendar): CalendarTask[] =>
  calendar.items<CalendarTaskInput>('task').map(taskOf);

export const addTask = (calendar: AccountCalendar, task: CalendarTaskInput, now: number): CalendarTask =>
  taskOf(calendar.add('task', task, now));

/** On another day it counts from this month on: else it would be open in all the months that it was done in. */
export function changeTask(calendar: AccountCalendar, id: Id, task: CalendarTaskInput, now: number): void {
  const item = calendar.item<CalendarTaskInput>('task', id);
  const thisMonth: Day = `${storeDay(now).slice(0, 7)}-01`;
  // Example: a task that started on 2026-01-10 moves from day 5 to day 20 in March, so its start
  // becomes 2026-03-01. One that started on 2026-03-12 keeps its date, as the start never goes
  // back. A switch to or from monthly counts as a move too, since monthly_day is then undefined on
  // one side. Days compare correctly as text because year and month come first.
  const isMoved = item.input.monthly_day !== task.monthly_day;
  calendar.change(item, task, isMoved && thisMonth > item.start_date ? thisMonth : item.start_date);
}
