/*
 * Pins down how country, holiday type and the national flag of a record decide its colour class,
 * label, title, photo and visibility. Each case lays a few facts over one plain Argentine record,
 * so a row shows just what matters to it.
 */
import { expect, test } from 'vitest';
import type { HolidayRecord } from '../../../contract/calendar';
import { eventTitle, isVisibleCalendarHoliday, shortTypeLabel, typeKey, typeLabel } from './kinds';
import { calendarPhotoFile, detailDescription, detailNarrative } from './texts';

/**
 * The flag is false although the type says national. The functions tested go by the flag, so with
 * no facts added this is an ordinary day that the calendar hides.
 */
const record = (facts: Partial<HolidayRecord>): HolidayRecord => ({
  date: '2027-03-24',
  year: 2027,
  country: 'argentina',
  chinese_name: '节日',
  short_name: '',
  spanish_name: '',
  subtitle: '',
  holiday_type: 'national',
  is_national_holiday: false,
  applies_holiday_pay: false,
  description_zh: '说明',
  source: '',
  updated_at: '',
  ...facts,
});
const chinese = { country: 'china' } as const;

// The second row depends on two different orders: typeKey asks for the national flag before the
// bridge day, typeLabel the other way round. Making them alike would break it.
test.each([
  [{ is_national_holiday: true }, 'national', '阿根廷法定节假日', true],
  // A bridge day next to a holiday is named by what it is, and coloured by what it counts as.
  [{ holiday_type: 'tourism_non_working', is_national_holiday: true }, 'national', '桥假', true],
  [{ holiday_type: 'tourism_non_working' }, 'tourism', '桥假', true],
  [{ holiday_type: 'non_working' }, 'nonworking', '非工作日', false],
  [{}, 'nonworking', '阿根廷节日', false],
  [{ ...chinese, holiday_type: 'china_remembrance' }, 'china-remembrance', '中国重大历史纪念日', true],
  [{ ...chinese, holiday_type: 'china_solar_term' }, 'china-solar-term', '中国节气', true],
  [{ ...chinese, holiday_type: 'china_traditional' }, 'china-traditional', '中国传统节日', true],
] as const)('%j is of the kind %s', (facts, key, label, isVisible) => {
  const holiday = record(facts);
  expect([typeKey(holiday), shortTypeLabel(holiday), isVisibleCalendarHoliday(holiday)]).toEqual([
    key,
    label,
    isVisible,
  ]);
});

// The first row shows the type winning over the short name, the second a replacement inside a
// longer name, the third an empty short name giving way to the Chinese one.
test.each([
  [{ holiday_type: 'tourism_non_working', short_name: 'Puente' }, '桥假'],
  [{ short_name: '五月旅游桥假' }, '五月桥假'],
  [{ chinese_name: '九一八事变', anniversary_label: '96周年' }, '九一八事变 · 96周年'],
] as const)('%j is called %s', (facts, title) => {
  expect(eventTitle(record(facts))).toBe(title);
});

// The first row finds its photo by short name, the second falls back to the general one for its
// type, and a solar term has none. In the fifth, the bridge day is asked for before the national
// flag.
test.each([
  [{ ...chinese, short_name: '除夕' }, 'spring-festival.webp'],
  [{ ...chinese, holiday_type: 'china_remembrance' }, 'remembrance.webp'],
  [{ ...chinese, holiday_type: 'china_solar_term' }, ''],
  [{ spanish_name: 'Año Nuevo' }, 'argentina-new-year.webp'],
  [{ holiday_type: 'tourism_non_working', is_national_holiday: true }, 'argentina-tourism.webp'],
  [{ is_national_holiday: true }, 'argentina-patriotic.webp'],
] as const)('the photo of %j is "%s"', (facts, file) => {
  expect(calendarPhotoFile(record(facts))).toBe(file);
});

// 说明 is the description in the plain record. It shows for a Spanish name that has no text here,
// while a religious holiday gives an empty narrative even when it isn't compact.
test('a day without a text of its own is described as the server does; payroll and the church days say less', () => {
  const holiday = record({ spanish_name: 'Feriado nuevo' });
  expect(detailDescription(holiday)).toBe('说明');
  expect(detailNarrative(holiday, true)).not.toContain('说明');
  const christmas = record({ spanish_name: 'Navidad', is_national_holiday: true });
  expect(detailNarrative(christmas)).toBe('');
  // Its wages are still to be seen.
  expect(typeLabel(christmas)).toContain('双倍');
});
