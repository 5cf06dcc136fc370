/*
 * Hands the calendar to `publishLater`, but only when called.
 */
import { publishLater } from '../core/later-areas';

export function publishCalendarPending(): void {
  publishLater('calendar', 'VarnoCalendar', 'calendar');
}
