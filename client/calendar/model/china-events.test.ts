/*
 * Compares the computed Chinese festivals, solar terms and remembrance days with the
 * `lunar-javascript` almanac and with fixed lists. It also covers their order and the limits of
 * the supported years.
 */
import { Lunar } from 'lunar-javascript';
import { expect, test } from 'vitest';
import { chinaEventsForYear } from './china-events';

const lunarDay = (year: number, month: number, day: number) => Lunar.fromYmd(year, month, day).getSolar();

/** What the almanac says of a year. */
function almanacOf(year: number): Record<string, string> {
  const terms = Lunar.fromYmd(year, 6, 1).getJieQiTable();
  // The table runs from one winter into the next, so `冬至` alone can be the solstice of the year
  // before. For 2020 it gives December 2019, and `DONG_ZHI` gives the one wanted; the year check
  // picks between them.
  const term = (name: string, keyOfNextWinter = name) =>
    [terms[name], terms[keyOfNextWinter]].find((day) => day?.getYear() === year)?.toYmd() ?? '';
  return {
    除夕: lunarDay(year, 1, 1).next(-1).toYmd(),
    春节: lunarDay(year, 1, 1).toYmd(),
    元宵节: lunarDay(year, 1, 15).toYmd(),
    端午节: lunarDay(year, 5, 5).toYmd(),
    七夕节: lunarDay(year, 7, 7).toYmd(),
    中秋节: lunarDay(year, 8, 15).toYmd(),
    重阳节: lunarDay(year, 9, 9).toYmd(),
    // Two years keep the day of the customary formula.
    清明节: { 1900: '1900-04-06', 2000: '2000-04-05' }[year] ?? term('清明'),
    立春: term('立春'),
    立秋: term('立秋'),
    寒露: term('寒露'),
    立冬: term('立冬'),
    冬至: term('冬至', 'DONG_ZHI'),
  };
}

test('festivals and solar terms fall on the days of the almanac, for two centuries', () => {
  for (let year = 1900; year <= 2100; year += 1) {
    const days = chinaEventsForYear(year)
      .filter(({ holiday_type }) => holiday_type !== 'china_remembrance')
      .map(({ chinese_name, date }) => [chinese_name, date]);
    // Compared as whole objects, so a missing or surplus name fails just as a wrong date does.
    expect(Object.fromEntries(days)).toEqual(almanacOf(year));
  }
});

// A label counts the years since the event: in 1949 `七七事变` has 12, from 1937. The year of the
// event itself has no label, which is why the joined name is trimmed.
test.each([
  [1930, []],
  [1931, ['九一八']],
  [1948, ['七七事变 11周年', '抗战胜日 3周年', '九一八 17周年', '国家公祭日 11周年']],
  [1949, ['七七事变 12周年', '抗战胜日 4周年', '九一八 18周年', '国庆节', '国家公祭日 12周年']],
  [1950, ['七七事变 13周年', '抗战胜日 5周年', '九一八 19周年', '国庆节 1周年', '国家公祭日 13周年']],
])('%i remembers what had happened by then: %j', (year, expected) => {
  const remembered = chinaEventsForYear(year).filter(({ holiday_type }) => holiday_type === 'china_remembrance');
  const names = remembered.map(({ short_name, anniversary_label }) => `${short_name} ${anniversary_label}`.trim());
  expect(names).toEqual(expected);
});

test('days are in order, and on a day that has two, remembrance comes first', () => {
  const events = chinaEventsForYear(2020);
  // ISO dates sort correctly as text, and `map` makes a new array, so sorting doesn't touch the
  // events.
  expect(events.map(({ date }) => date)).toEqual(events.map(({ date }) => date).sort());
  expect(events.filter(({ date }) => date === '2020-10-01').map(({ short_name }) => short_name)).toEqual([
    '国庆节',
    '中秋节',
  ]);
});

test('outside the years that are reckoned there are none', () => {
  // The first two lie just beyond 1900 and 2100; a fraction and `NaN` must also give an empty list
  // rather than throw.
  expect([1899, 2101, 2026.5, Number.NaN].flatMap(chinaEventsForYear)).toEqual([]);
});
