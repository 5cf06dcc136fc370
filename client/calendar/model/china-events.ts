/*
 * Works out the Chinese festivals, solar terms and remembrance days of one year and gives them out
 * as holiday records. Three builders return events in one small shape: festivals and solar terms
 * get computed dates, remembrance days have a fixed month and day. A single function then widens
 * an event to the full record, and the joined list is sorted by date, kind and Chinese name. The
 * year must be a whole number from 1900 to 2100; other input gives an empty list, not an error.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { addDays } from '../../ui/dates/values';
import { dayFrom } from '../days';
import { chinaDescriptions } from '../texts/descriptions';
import { byDateAndKind } from './kinds';
import { dayOfLunarDate } from './lunar-days';
import { dayOfSolarTerm } from './solar-terms';

const lunarFestivals = [
  { month: 1, day: 1, name: '春节', subtitle: '农历正月初一' },
  { month: 1, day: 15, name: '元宵节', subtitle: '农历正月十五' },
  { month: 5, day: 5, name: '端午节', subtitle: '农历五月初五' },
  { month: 7, day: 7, name: '七夕节', subtitle: '农历七月初七' },
  { month: 8, day: 15, name: '中秋节', subtitle: '农历八月十五' },
  { month: 9, day: 9, name: '重阳节', subtitle: '农历九月初九' },
] as const;

/**
 * 清明 isn't here because it stands among the traditional days; adding it would list it twice.
 */
const solarTerms = ['立春', '立秋', '寒露', '立冬', '冬至'] as const;

/** Each from the year of its event on. */
const remembranceDays = [
  {
    month: 10,
    day: 1,
    name: '中华人民共和国成立纪念日',
    shortName: '国庆节',
    eventYear: 1949,
    subtitle: '1949年10月1日成立',
  },
  { month: 9, day: 18, name: '九一八事变', shortName: '九一八', eventYear: 1931 },
  { month: 7, day: 7, name: '七七事变', shortName: '七七事变', eventYear: 1937 },
  { month: 12, day: 13, name: '南京大屠杀死难者国家公祭日', shortName: '国家公祭日', eventYear: 1937 },
  { month: 9, day: 3, name: '中国人民抗日战争暨世界反法西斯战争胜利纪念日', shortName: '抗战胜日', eventYear: 1945 },
];

interface ChinaEvent {
  date: Day;
  type: 'china_traditional' | 'china_solar_term' | 'china_remembrance';
  name: string;
  shortName?: string;
  subtitle: string;
  eventYear?: number;
}

/** In the order in which the calendar shows them; none outside 1900 to 2100. */
export function chinaEventsForYear(year: number): HolidayRecord[] {
  // The integer test also stops NaN, which would pass both comparisons and reach the date
  // reckoning.
  if (!Number.isInteger(year) || year < 1900 || year > 2100) return [];
  // The name decides only between events with the same date and kind.
  return [...traditionalDays(year), ...termsOf(year), ...remembranceDaysOf(year)]
    .map((event) => recordOf(event, year))
    .sort((one, other) => byDateAndKind(one, other) || one.chinese_name.localeCompare(other.chinese_name, 'zh-CN'));
}

function traditionalDays(year: number): ChinaEvent[] {
  const type = 'china_traditional';
  // The solar year is passed as the lunar one. That works for the months listed, since even the
  // ninth falls in autumn; the eve, from the end of the lunar year before, is counted back from
  // the new year instead.
  const lunar = lunarFestivals.map(({ month, day, name, subtitle }) => {
    return { date: dayOfLunarDate(year, month, day), type, name, subtitle } as const;
  });
  // The twelfth month may have 29 days or 30.
  const eve = addDays(dayOfLunarDate(year, 1, 1), -1);
  return [
    ...lunar,
    { date: eve, type, name: '除夕', subtitle: '农历年最后一天' },
    { date: qingming(year), type, name: '清明节', subtitle: '二十四节气之一，祭祖扫墓' },
  ];
}

/** 1900 and 2000 keep the day of the customary formula, one after the term. */
const qingming = (year: number): Day => addDays(dayOfSolarTerm('清明', year), year === 1900 || year === 2000 ? 1 : 0);

/**
 * For 2027, 立春 is 34.6053 + 365.24244 × 127 = 46420.4, so 46420 days after 1900-01-01: 4 February.
 */
const termsOf = (year: number): ChinaEvent[] =>
  solarTerms.map((name) => ({
    date: dayOfSolarTerm(name, year),
    type: 'china_solar_term',
    name,
    subtitle: '二十四节气',
  }));

/**
 * The made subtitle comes before the spread, so an event's own subtitle replaces it.
 */
const remembranceDaysOf = (year: number): ChinaEvent[] =>
  remembranceDays
    .filter(({ eventYear }) => year >= eventYear)
    .map(({ month, day, ...event }) => ({
      subtitle: `历史事件发生于${event.eventYear}年`,
      ...event,
      date: dayFrom(year, month, day),
      type: 'china_remembrance',
    }));

function recordOf(
  { date, type, name, shortName = name, subtitle, eventYear }: ChinaEvent,
  year: number,
): HolidayRecord {
  // 2027 − 1931 gives 96 and the label 96周年. In the year of the event it is 0, which is kept as a
  // number but leaves the label empty.
  const anniversary = eventYear === undefined ? null : year - eventYear;
  return {
    date,
    year,
    country: 'china',
    chinese_name: name,
    short_name: shortName,
    spanish_name: '',
    subtitle,
    holiday_type: type,
    is_national_holiday: false,
    applies_holiday_pay: false,
    description_zh: chinaDescriptions[name] ?? '',
    source: '柏砚日历推算',
    updated_at: `${year}-01-01`,
    event_year: eventYear ?? null,
    anniversary,
    anniversary_label: anniversary ? `${anniversary}周年` : '',
  };
}
