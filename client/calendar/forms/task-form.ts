/*
 * Connects the task form's fields to the shared `RecordForm`, which does the saving. Reading trims
 * the texts and takes the day from `scheduleOf`; filling writes a task or the defaults into the
 * controls. Both filling and typing end in `updateTaskScheduleFields`, which keeps the visible day
 * field in step with the chosen recurrence.
 */
import { type CalendarTask, type CalendarTaskInput, calendarPaths } from '../../../contract/calendar';
import { $ } from '../../core/dom';
import { syncCalendarChoice } from '../choice/dialog';
import { today } from '../days';
import { calendar } from '../page-state';
import { RecordForm } from './record-form';
import { rareDayNote, scheduleOf } from './schedule';

const field = <Field extends Element = HTMLInputElement>(name: string): Field | null =>
  $<Field>(`#calendarTask${name}`);
const textOf = (name: string): string => field(name)?.value ?? '';

/** The field that tells the day of each recurrence. */
const dayFields = { monthly: 'MonthlyField', weekly: 'WeeklyField', yearly: 'YearlyField', once: 'OnceField' } as const;

const schedule = () =>
  scheduleOf(textOf('Type'), {
    monthlyDay: textOf('MonthlyDay'),
    weekday: textOf('Weekday'),
    yearlyDate: textOf('YearlyDate'),
    onceDate: textOf('Date'),
  });

export const taskForm = new RecordForm<CalendarTaskInput>({
  prefix: 'calendarTask',
  path: calendarPaths.tasks,
  records: () => calendar.tasks,
  read: () => ({ title: textOf('Text').trim(), notes: textOf('Notes').trim(), ...schedule() }),
  nameOf: ({ title }) => title,
  // Runs after the form element's own reset, so title and notes are left as the markup has them.
  clear: () => fill({ monthly_day: 8, weekday: 2, task_date: today() }),
});

export function beginTaskEdit(task: CalendarTask): void {
  taskForm.begin(task.id, () => {
    fill(task);
    // `begin` has just closed every fold, so notes that exist would otherwise stay out of sight.
    const fold = field('Notes')?.closest('details');
    if (fold) fold.open = task.notes !== '';
  });
}

/** What the task doesn't say stays as it is. */
function fill({ title, notes, recurrence_type, monthly_day, weekday, task_date }: Partial<CalendarTask>): void {
  const values = {
    Text: title,
    Notes: notes,
    Type: recurrence_type,
    MonthlyDay: monthly_day,
    Weekday: weekday,
    YearlyDate: task_date,
    Date: task_date,
  };
  // A weekly task without `monthly_day` leaves that field at the 8 set by the preceding reset.
  // `task_date` goes into both date fields, so switching between yearly and once keeps the day.
  for (const [name, value] of Object.entries(values)) {
    const control = field(name);
    if (control && value !== undefined) control.value = String(value);
  }
  // Values set by script fire no input event, so the update has to be called here.
  updateTaskScheduleFields();
}

/** Shows the day that belongs to the recurrence; the others neither count nor are checked. */
export function updateTaskScheduleFields(): void {
  for (const name of ['Type', 'Weekday']) syncCalendarChoice(field<HTMLSelectElement>(name));
  const chosen = schedule();
  for (const [recurrence, name] of Object.entries(dayFields)) {
    const part = field<HTMLElement>(name);
    const isShown = recurrence === chosen.recurrence_type;
    if (part) part.hidden = !isShown;
    // Disabled inputs are exempt from validation: with a weekly task, an empty yearly date can't
    // block the save.
    for (const control of part?.querySelectorAll('input') ?? []) control.disabled = !isShown;
  }
  const note = field<HTMLElement>('RareDay');
  if (note) note.textContent = rareDayNote(chosen);
}
