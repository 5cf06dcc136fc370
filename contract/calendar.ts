import type { Day, Id, Instant, Percent } from './values';

/** Holidays of Argentina, and the dates that an account keeps for itself. */

export interface SupermarketTip {
  /** What to have in stock before the day. */
  goods: string[];
  note?: string;
  footnote?: string;
}

export interface HolidayRecord {
  date: Day;
  year: number;
  /** "china": reckoned by the page itself. */
  country: 'argentina' | 'china';
  chinese_name: string;
  short_name: string;
  spanish_name: string;
  subtitle: string;
  holiday_type:
    | 'national'
    | 'tourism_non_working'
    | 'non_working'
    | 'china_traditional'
    | 'china_solar_term'
    | 'china_remembrance';
  is_national_holiday: boolean;
  applies_holiday_pay: boolean;
  description_zh: string;
  source: string;
  updated_at: string;
  event_year?: number | null;
  anniversary?: number | null;
  anniversary_label?: string;
  supermarket_tip?: SupermarketTip;
}

/** Of every year from 1900 to 2100, be it with no holidays. */
export interface YearHolidays {
  year: number;
  items: HolidayRecord[];
  data_updated_at: string;
  /** The government has decreed this year's bridge days. */
  bridge_days_confirmed: boolean;
}

export interface CalendarTaskInput {
  title: string;
  recurrence_type: 'monthly' | 'weekly' | 'yearly' | 'once';
  notes: string;
  monthly_day?: number;
  /** 1 Monday to 7 Sunday. */
  weekday?: number;
  task_date?: Day;
}

export interface CalendarTask extends CalendarTaskInput {
  id: Id;
  /** Its occurrences before count as done. */
  start_date: Day;
  created_at: Instant;
  /** Counted as done once, and aren't. */
  reopened_dates: Day[];
}

/** Times are "HH:mm", or empty where the day is all that is known. */
export interface CalendarCredentialInput {
  name: string;
  issued_date: Day;
  expiry_date: Day;
  issued_time: string;
  expiry_time: string;
  remind_days: number;
  notes: string;
}

export interface CalendarCredential extends CalendarCredentialInput {
  id: Id;
  remaining_days: number;
  remaining_minutes?: number;
  is_expired: boolean;
  progress_percent: Percent;
  reminder_due: boolean;
  /** The day on which the calendar shows it. */
  calendar_date: Day;
}

export interface CalendarCompletion {
  item_kind: 'task' | 'credential';
  item_id: Id;
  occurrence_date: Day;
}

export interface CalendarCompletionChange extends CalendarCompletion {
  completed: boolean;
}

export const calendarPaths = {
  /** Followed by a year. */
  holidays: '/api/calendar/holidays/',
  /** GET, POST; PUT and DELETE followed by "/" and an id. */
  tasks: '/api/calendar/tasks',
  /** The same, and GET with `?q=`. */
  credentials: '/api/calendar/credentials',
  completions: '/api/calendar/completions',
} as const;
