import type { ScaleTrackingSummary } from '../../../contract/scale-labels';
import { $, setOptionalFormValue } from '../../core/dom';
import { shopToday } from '../../ui/dates/buenos-aires-time';

/** What the list is asked for, as it stands in the form. */
interface Filters {
  query: string;
  status: string;
  date_field: string;
  start: string;
  end: string;
}

const all: Filters = { query: '', status: '', date_field: 'created_at', start: '', end: '' };

const filterForm = (): HTMLFormElement | null => $<HTMLFormElement>('#scaleFilters');

function readFilters(): Filters {
  const form = filterForm();
  const typed = form ? Object.fromEntries(new FormData(form)) : {};
  return Object.assign({}, all, typed);
}

/** For the list: what was typed counts as said from here on. */
export function takeFilters(): Filters {
  const field = $<HTMLInputElement>('#scaleFilters [name="query"]');
  if (field) field.defaultValue = field.value;
  return readFilters();
}

/** By which days is asked matters only once there are any. */
const chosen = ({ query, status, date_field, start, end }: Filters): string =>
  JSON.stringify([query.trim(), status, start, end, start || end ? date_field : '']);

export const hasFilters = (): boolean => chosen(readFilters()) !== chosen(all);

export type StatisticKey = Exclude<keyof ScaleTrackingSummary, 'sources' | 'exceptions'>;

/** The labels that a figure counts. */
function countedBy(key: StatisticKey): Filters {
  if (key === 'total') return all;
  if (key !== 'today_sold') return { ...all, status: key };
  const today = shopToday();
  return { ...all, status: 'sold', date_field: 'sold_at', start: today, end: today };
}

export const isCountedBy = (key: StatisticKey): boolean => chosen(readFilters()) === chosen(countedBy(key));

export function filterBy(key: StatisticKey): void {
  for (const [name, value] of Object.entries(countedBy(key))) setOptionalFormValue(filterForm(), name, value);
  // The page's date fields show what they hold once they are told of it
  for (const field of filterForm()?.querySelectorAll('input[type="date"]') ?? [])
    field.dispatchEvent(new Event('input'));
}
