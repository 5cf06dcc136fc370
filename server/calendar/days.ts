/*
 * Reads a day from a request and refuses it, naming the field, unless it exists and lies in 1900
 * to 2100.
 */
import type { Day } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { isDay } from '../store/store-time';

/** Of the years that the calendar can show. */
export function readDay(fields: Fields, name: string, message = '请选择正确的日期。'): Day {
  const day = fields.text(name, { message });
  // Compared as text, which works because the year comes first: '2100-12-31' sorts before '2101'.
  if (!isDay(day) || day < '1900' || day >= '2101') throw invalidInput(message, name);
  return day;
}
