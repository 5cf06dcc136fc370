import type { Month } from '../../../contract/values';
import { $ } from '../../core/dom';
import { addMonths } from '../../ui/dates/values';
import { today } from '../days';
import { refreshCalendar } from '../month/refresh';
import { calendar } from '../page-state';

export type Direction = 'next' | 'prev';

/** The years that can be viewed. */
export const firstYear = 1900;
export const lastYear = 2100;

const enteringTime = 280;
let entering: ReturnType<typeof setTimeout> | undefined;

const isOffered = (month: Month): boolean => month >= `${firstYear}-01` && month <= `${lastYear}-12`;

export async function showMonth(month: Month): Promise<void> {
  calendar.viewedMonth = month;
  await refreshCalendar();
}

export const showToday = (): Promise<void> => showMonth(today().slice(0, 7));

/** The month comes in from the side to which the user has gone. */
export async function shiftCalendarMonth(months: number, direction?: Direction): Promise<void> {
  const month = addMonths(calendar.viewedMonth, months);
  if (!isOffered(month)) return;
  const grid = $('#calendarGrid');
  if (direction && grid) {
    const classes = ['month-enter-next', 'month-enter-prev'];
    grid.classList.remove(...classes);
    // Else the browser takes both changes for none, and the animation doesn't begin anew
    void grid.offsetWidth;
    grid.classList.add(`month-enter-${direction}`);
    clearTimeout(entering);
    entering = setTimeout(() => grid.classList.remove(...classes), enteringTime);
  }
  await showMonth(month);
}
