import { html, setHtml } from '../../core/dom';
import { daysInMonth, twoDigits } from './values';

/** A line in which a date can also be told in words and numbers, below the calendar of an input that offers it. */
export interface DateEntry {
  readonly element: HTMLElement;
  /** Gets the focus where there are keys to type with. */
  readonly firstField: HTMLInputElement;
  /** Where the calendar of an empty input begins, when that isn't today. */
  readonly beginning?: string;
  /** Says the day that is chosen in the calendar. */
  show(day: string): void;
  /**
   * The day that it says, or why there is none at the chosen time; what is still being typed is no mistake until the user
   * has finished.
   */
  read(isFinished: boolean, time?: string): { readonly day: string } | { readonly refusal: string };
}

const makers = new WeakMap<HTMLInputElement, () => DateEntry>();

export function offerDateEntry(input: HTMLInputElement, make: () => DateEntry): void {
  makers.set(input, make);
}

export const makeDateEntry = (input: HTMLInputElement): DateEntry | undefined => makers.get(input)?.();

type TypedDate = { readonly day: string } | { readonly refusal: string };

const incompleteDate = '请填写完整日期，例如 2027-1-2。';

const separated = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$/;
const joined = /^(\d{4})()(\d\d)(\d\d)$/;

/** Reads "2027-1-2", "2027/1/2" and "20270102". */
function readTypedDate(text: string): TypedDate {
  const [, year, , month, day] = separated.exec(text.trim()) ?? joined.exec(text.trim()) ?? [];
  if (!year) return { refusal: incompleteDate };
  if (year === '0000') return { refusal: '没有0000年，请核对年份。' };
  if (Number(month) < 1 || Number(month) > 12) return { refusal: `没有${Number(month)}月，请核对月份。` };
  const monthText = `${year}-${twoDigits(Number(month))}`;
  if (Number(day) < 1 || Number(day) > daysInMonth(monthText)) {
    return { refusal: `${year}年${Number(month)}月没有${Number(day)}日，请核对日期。` };
  }
  return { day: `${monthText}-${twoDigits(Number(day))}` };
}

/** A field for the day as text. `refusalOf` tells what speaks against a day that exists. */
export function typedDayEntry(refusalOf: (day: string, time: string) => string = () => ''): DateEntry {
  const element = document.createElement('div');
  element.className = 'preview-date-entry';
  setHtml(
    element,
    html`<input class="preview-date-text" aria-label="输入日期" placeholder="年-月-日" maxlength="10" autocomplete="off">`,
  );
  const text = element.querySelector('input');
  if (!text) throw new Error('The entry has no field.');
  return {
    element,
    firstField: text,
    show(day) {
      const told = readTypedDate(text.value);
      if (!('day' in told) || told.day !== day) text.value = day;
    },
    read(isFinished, time = '') {
      const told = readTypedDate(text.value);
      if ('refusal' in told) return isFinished || told.refusal !== incompleteDate ? told : { refusal: '' };
      const refusal = refusalOf(told.day, time);
      return refusal ? { refusal } : told;
    },
  };
}
