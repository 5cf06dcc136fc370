/*
 * Pins holidaysOf to known dates: one holiday counted back from Easter, one shifted by its
 * weekday.
 */
import { expect, test } from 'vitest';
import { holidaysOf } from './holidays';

test.each([
  [2024, '2024-03-29', '2024-11-18'],
  [2025, '2025-04-18', '2025-11-24'],
  [2027, '2027-03-26', '2027-11-20'],
  // The moon's two exceptions.
  [2049, '2049-04-16', '2049-11-20'],
  [2076, '2076-04-17', '2076-11-23'],
])('%i has its Good Friday, and its holidays on the Monday beside them', (year, friday, sovereignty) => {
  // Keyed by name, the two days of 狂欢节 collapse into the later one; the names looked up below
  // occur once each.
  const days = new Map([...holidaysOf(year)].map(([day, name]) => [name, day]));
  expect([days.get('耶稣受难日'), days.get('国家主权日')]).toEqual([friday, sovereignty]);
});
