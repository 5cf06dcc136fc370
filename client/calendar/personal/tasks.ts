/*
 * Puts a task's rhythm into words and draws the list in which tasks are changed or deleted.
 * `renderTaskList` reads `calendar.tasks` when called, so it has to run again after they change.
 */
import type { CalendarTask } from '../../../contract/calendar';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { dayWithWeekday, separator, weekdayNames } from '../days';
import { calendar } from '../page-state';

/** "每月 8 号" */
export function recurrenceText({ recurrence_type, task_date = '', monthly_day, weekday }: CalendarTask): string {
  switch (recurrence_type) {
    case 'once':
      return `${dayWithWeekday(task_date)}${separator}仅一次`;
    case 'yearly':
      // `Number` drops the leading zero: 2024-02-29 gives month 2 and day 29.
      return `每年 ${Number(task_date.slice(5, 7))} 月 ${Number(task_date.slice(8))} 日`;
    case 'monthly':
      return `每月 ${monthly_day} 号`;
    default:
      // Sunday is 7 in a task but the first of the names, and 7 % 7 is 0. A weekday that isn't a
      // number adds nothing.
      return `每周${weekdayNames[Number(weekday) % 7] ?? ''}`;
  }
}

/**
 * Empty notes are returned as they are, so no paragraph is drawn.
 */
export const taskNotes = ({ notes }: CalendarTask): Markup | '' =>
  notes && html`<p class="calendar-task-notes">${notes}</p>`;

const taskItem = (task: CalendarTask): Markup => html`<article class="calendar-task-item">
    <b>${task.title}</b>
    <small>${recurrenceText(task)}</small>
    ${taskNotes(task)}
    <div class="calendar-manage-actions">
      <button class="key secondary" type="button" data-edit-calendar-task="${task.id}" aria-label="修改：${task.title}">修改</button>
      <button class="key secondary" type="button" data-delete-calendar-task="${task.id}" aria-label="删除：${task.title}">删除</button>
    </div>
  </article>`;

export function renderTaskList(): void {
  const { tasks } = calendar;
  setHtml(
    $('#calendarTaskList'),
    tasks.length > 0 ? html`${tasks.map(taskItem)}` : html`<p class="muted">尚未保存待办事项。</p>`,
  );
}
