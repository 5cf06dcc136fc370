import type { Day } from '../../../contract/values';
import { $ } from '../../core/dom';
import { offerDateEntry, typedDayEntry } from '../../ui/dates/entry';
import { currentScope } from '../console-state/place';
import type { MPTimeRange } from '../published';

/**
 * The days stand in `mpStart` and `mpEnd`, for whoever needs no more. What the user sees are fields to the minute beside
 * them, from the first minute of a day to its last as long as he chooses no other.
 */

const ends = [
  { id: 'mpStart', name: 'start', wholeDay: '00:00' },
  { id: 'mpEnd', name: 'end', wholeDay: '23:59' },
] as const;
type End = (typeof ends)[number];

const dayField = ({ id }: End): HTMLInputElement | null => $<HTMLInputElement>(`#${id}`);
const minuteField = ({ id }: End): HTMLInputElement | null => $<HTMLInputElement>(`#${id}At`);

const timeOf = (end: End): string => minuteField(end)?.value.slice(11, 16) || end.wholeDay;

function write(field: HTMLInputElement | null, value: string): void {
  if (field && field.value !== value) field.value = value;
}

/** Times that were chosen before are gone. */
export function writeWholeDays(days: { readonly start: Day; readonly end: Day }): void {
  for (const end of ends) {
    write(dayField(end), days[end.name]);
    write(minuteField(end), days[end.name] && `${days[end.name]}T${end.wholeDay}`);
  }
}

/** Whose payments were looked at from one minute to another. */
let scope = '';

function forgetTimesOfOthers(): void {
  const [before, present] = [scope, currentScope()];
  if (!present || present === before) return;
  scope = present;
  // Chosen on a page that was still finding its shop, they are meant for this one.
  if (!before) return;
  const [start = '', end = ''] = ends.map((each) => dayField(each)?.value);
  writeWholeDays({ start, end });
}

const isDay = (text: string | null): text is Day => /^\d{4}-\d\d-\d\d$/.test(text ?? '');

/** Whole days travel as days. Once one end has a time, both have. */
function apply<Range extends URLSearchParams | { start: string; end: string }>(range: Range): Range {
  forgetTimesOfOthers();
  if (ends.every((end) => timeOf(end) === end.wholeDay)) return range;
  for (const end of ends) {
    const day = range instanceof URLSearchParams ? range.get(end.name) : range[end.name];
    if (!isDay(day)) continue;
    const minute = `${day}T${timeOf(end)}`;
    if (range instanceof URLSearchParams) range.set(end.name, minute);
    else range[end.name] = minute;
  }
  return range;
}

export function startTimeRange(): void {
  window.VarnoMPTimeRange = Object.freeze({ apply } satisfies MPTimeRange);
  for (const end of ends) {
    const [day, minute] = [dayField(end), minuteField(end)];
    if (minute) offerDateEntry(minute, () => typedDayEntry());
    minute?.addEventListener('change', () => {
      write(day, minute.value.slice(0, 10));
      day?.dispatchEvent(new Event('change', { bubbles: true }));
    });
    // Somebody else has chosen the day: the time stays.
    day?.addEventListener('change', () => write(minute, day.value && `${day.value}T${timeOf(end)}`));
  }
}
