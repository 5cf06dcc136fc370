import type { CalendarCredential, CalendarTask, HolidayRecord, YearHolidays } from '../../contract/calendar';
import type { Day } from '../../contract/values';

/** With the Chinese festivals, which the page reckons itself. */
export interface CalendarYear extends YearHolidays {
  china_items: HolidayRecord[];
  /** The server hasn't told its holidays yet. */
  is_unread?: true;
}

/** A task or a permit as one day shows it. */
export type CalendarDayItem = { date: Day; completed: boolean } & (
  | ({ kind: 'task' } & CalendarTask)
  | ({ kind: 'credential' } & CalendarCredential)
);

export interface Calendar {
  /** Each year is asked for once. */
  loadYear(year: number | string): Promise<CalendarYear>;
  /** Of Argentina. */
  holidaysForMonth(holidays: YearHolidays, year: number, monthIndex: number): HolidayRecord[];
  chinaEventsForYear(year: number): HolidayRecord[];
  calendarPhotoFile(record: HolidayRecord | null | undefined): string;
  detailDescription(record: HolidayRecord): string;
  detailNarrative(record: HolidayRecord, isCompact?: boolean): string;
  isArgentinaReligiousHoliday(record: HolidayRecord): boolean;
  taskOccursOn(task: CalendarTask, day: Date): boolean;
  calendarCompletionKey(kind: string, id: string, date: Day): string;
  calendarTaskOccurrenceCompleted(
    task: CalendarTask & { history_completion_supported?: boolean },
    day: Day,
    completed?: ReadonlySet<string>,
    undone?: ReadonlySet<string>,
  ): boolean;
  credentialReminderTitle(credential: CalendarCredential): string;
  /** Markup, or nothing. */
  credentialNoteHtml(credential: CalendarCredential): string;
  expiryFromDuration(issued: Day, years: unknown, months: unknown, days: unknown): Day | '';
  isVisibleCalendarHoliday(record: HolidayRecord): boolean;
  /** Of one day. Compact: a name and what the day means for work. */
  openDetail(
    records: HolidayRecord | readonly HolidayRecord[],
    isCompact?: boolean,
    personal?: readonly CalendarDayItem[],
  ): void;
  typeLabel(record: HolidayRecord): string;
  typeKey(record: HolidayRecord): string;
  eventName(record: HolidayRecord): string;
  /** Bears being called twice: the page hears the same click itself. */
  activate(): Promise<void>;
}

/** Paper that springs from the button of something that is done. */
export interface CalendarConfetti {
  /** Answers whether it began: not where motion is unwelcome, nor from a button that isn't pressed and shown. */
  readonly burst: (button: Element | null | undefined) => boolean;
  readonly stop: () => void;
}

/** Times are seconds of the recording. */
export interface CaptionCue {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** What the calendar's title plays, and its captions. */
export interface CalendarRecording {
  AUDIO_URL: string;
  cues: readonly CaptionCue[];
  /** -1 between the captions. */
  cueIndexAt(time: number): number;
  expandTimedCues(cues: readonly CaptionCue[]): CaptionCue[];
  splitCaptionText(text: string | null | undefined, longest?: number): string[];
  /** Plays, pauses, or gives up a start that still goes on. Answers whether it plays now. */
  toggle(): Promise<boolean>;
}

/** A month and a day for what comes back every year. */
export interface AnnualDatePicker {
  readonly open: (input: HTMLInputElement | null | undefined) => void;
}

/** For pages on which credentials hold to the minute. Moments are texts: "2027-03-10T09:15". */
export interface CredentialValidityPicker {
  /** Null unless the text says a moment that there is. */
  readonly parse: (text: string) => Date | null;
  /** The same time so many days later; empty where that has no answer. */
  readonly addDays: (text: string, days: number) => string;
  readonly open: (input: HTMLInputElement) => void;
}

declare global {
  interface Window {
    VarnoAnnualDatePicker?: AnnualDatePicker;
    VarnoCredentialValidityPicker?: CredentialValidityPicker;
    /** Until its area has loaded there is only `activate`. */
    VarnoCalendar?: Calendar | Pick<Calendar, 'activate'>;
    VarnoCalendarConfetti?: CalendarConfetti;
    VarnoCalendarEasterEgg?: CalendarRecording;
  }
}
