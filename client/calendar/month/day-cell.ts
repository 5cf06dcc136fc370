/*
 * Draws one day of the month grid as a button. The entries of the day are ranked first, and that
 * order decides which names fit, while the classes and the mark come from the holidays directly.
 * The remaining names are counted on the cell and spoken in full through its label.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { html, type Markup } from '../../core/dom';
import { dayWithWeekday, today } from '../days';
import { eventName, isChinese } from '../model/kinds';
import { type CalendarEntry, type DayBucket, entryClass, entryName, personalName, rankedEntries } from './entries';

/** How many names a day has room for. */
const labelCount = 2;

/**
 * Chinese records are kept out, so the mark 假 stands for Argentine holidays alone.
 */
const isNational = (record: HolidayRecord): boolean => !isChinese(record) && record.is_national_holiday;
const isBridge = (record: HolidayRecord): boolean =>
  !isChinese(record) && record.holiday_type === 'tourism_non_working';

/** A day of the month; what doesn't fit is in its spoken name, and in the dialog that it opens. */
export function dayCell(day: Day, bucket: DayBucket): Markup {
  const { holidays, personal } = bucket;
  const entries = rankedEntries(bucket);
  const isToday = day === today();
  // The classes add up: a day can be Chinese and Argentine at once, and a national bridge day gets
  // both Argentine ones.
  const classes = [
    'calendar-day',
    isToday && 'today',
    holidays.some(isChinese) && 'china-important-day',
    holidays.some(isNational) && 'argentina-national-holiday',
    holidays.some(isBridge) && 'argentina-tourism-day',
    entries.length > 0 && 'has-calendar-content',
  ];
  // One mark at most; where a day qualifies for both, 假 wins over 桥.
  const mark = (holidays.some(isNational) && '假') || (holidays.some(isBridge) && '桥');
  // With five entries the cell holds two names, 还有 3 项 and, for the narrow form, +4, which counts
  // from the second entry on. Number turns the 06 of 2027-02-06 into 6. The tabindex keeps the
  // buttons out of the tab order, so focus has to be set by script or pointer.
  return html`<button class="${classes.filter(Boolean).join(' ')}" type="button" tabindex="-1" data-calendar-day="${day}"
      aria-label="${spokenDay(day, entries)}" ${isToday && html`aria-current="date"`}>
      ${personal.some(({ completed }) => !completed) && html`<span class="calendar-personal-alert"></span>`}
      <span class="calendar-day-number">${Number(day.slice(8))}</span>
      ${mark && html`<span class="calendar-day-mark">${mark}</span>`}
      ${entries.slice(0, labelCount).map(label)}
      ${entries.length > labelCount && html`<small class="calendar-more">还有 ${entries.length - labelCount} 项</small>`}
      ${entries.length > 1 && html`<small class="calendar-more-narrow">+${entries.length - 1}</small>`}
    </button>`;
}

function label(entry: CalendarEntry): Markup {
  // Checking the kind also tells TypeScript which item it has: completed exists on personal items,
  // the anniversary on holidays.
  if (entry.kind !== 'holiday')
    return html`<span class="calendar-label ${entryClass(entry)}${entry.item.completed && ' completed'}">${personalName(entry.item)}</span>`;
  const { anniversary_label } = entry.item;
  return html`<span class="calendar-label ${entryClass(entry)}">${eventName(entry.item)}${anniversary_label && html`<small>${anniversary_label}</small>`}</span>`;
}

/**
 * An aria-label replaces the contents of a button for screen readers, so the names that were cut
 * and the done state, otherwise just a class, have to be said here.
 */
function spokenDay(day: Day, entries: readonly CalendarEntry[]): string {
  const names = entries.map((entry) =>
    entry.kind !== 'holiday' && entry.item.completed ? `${entryName(entry)}（已完成）` : entryName(entry),
  );
  return [dayWithWeekday(day), ...names].join('，');
}
