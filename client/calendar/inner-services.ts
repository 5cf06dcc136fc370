import type { CalendarYear } from './services';

/** What the rooms of the calendar call of those that stand above them. */
declare module '../core/services' {
  interface Services {
    /** Draws the viewed month. */
    renderCalendarMonth(year: CalendarYear): void;
    /** Draws the lists of the year's holidays. */
    renderHolidayDirectories(year: CalendarYear): void;
    /** Draws what comes within six months; fails when a year can't be read. */
    renderUpcomingDates(): Promise<void>;
  }
}
