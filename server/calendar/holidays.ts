import type { HolidayRecord, YearHolidays } from '../../contract/calendar';
import type { Day } from '../../contract/values';
import { addDays } from '../store/store-time';
import { bridgeDay, type HolidayOfLaw, holidaysOfLaw } from './holiday-law';

/** The first whole year of the law. Earlier ones followed others, of which this program knows nothing. */
const firstYear = 2018;

interface Decree {
  bridgeDays: readonly string[];
  /** Holidays that this year were kept on another day than the law says. */
  moved?: Readonly<Record<string, string>>;
}

/** What the government adds to the law, each year anew: to be written here once it is published. */
const decrees: Readonly<Record<number, Decree>> = {
  2018: { bridgeDays: ['04-30', '12-24', '12-31'] },
  2019: { bridgeDays: ['07-08', '08-19', '10-14'] },
  2020: { bridgeDays: ['03-23', '07-10', '12-07'], moved: { '04-02': '03-31' } },
  2021: { bridgeDays: ['05-24', '10-08', '11-22'] },
  2022: { bridgeDays: ['10-07', '11-21', '12-09'] },
  2023: { bridgeDays: ['05-26', '06-19', '10-13'] },
  2024: { bridgeDays: ['04-01', '06-21', '10-11'] },
  2025: { bridgeDays: ['05-02', '08-15', '11-21'], moved: { '10-12': '10-10' } },
  2026: { bridgeDays: ['03-23', '07-10', '12-07'] },
};
/** Up to when decrees were looked for. */
const decreesReadUntil: Day = '2025-12-31';

export function yearHolidays(year: number): YearHolidays {
  const items = year < firstYear ? [] : [...holidaysByLaw(year), ...bridgeDaysOf(year)];
  return {
    year,
    items: items.sort((one, other) => one.date.localeCompare(other.date)),
    data_updated_at: decreesReadUntil,
    bridge_days_confirmed: decrees[year] !== undefined,
  };
}

const holidaysByLaw = (year: number): HolidayRecord[] =>
  holidaysOfLaw.flatMap(({ falls, isMovable, isOptional, ...names }) =>
    daysOf(year, { falls, isMovable }).map((date) => ({
      ...dated(date),
      ...names,
      holiday_type: isOptional ? 'non_working' : 'national',
      is_national_holiday: !isOptional,
      applies_holiday_pay: !isOptional,
      description_zh: isOptional ? optionalWork : holidayPay,
    })),
  );

const bridgeDaysOf = (year: number): HolidayRecord[] =>
  (decrees[year]?.bridgeDays ?? []).map((day) => ({
    ...dated(`${year}-${day}`),
    ...bridgeDay,
    holiday_type: 'tourism_non_working',
    is_national_holiday: false,
    applies_holiday_pay: false,
    description_zh: optionalWork,
  }));

const holidayPay = '全国法定节假日：休息照领工资，上班领双倍工资。';
const optionalWork = '不是法定节假日：是否上班由雇主决定，上班领平日工资。';

const dated = (date: Day) =>
  ({
    date,
    year: Number(date.slice(0, 4)),
    country: 'argentina',
    source: 'Ley 27.399',
    updated_at: decreesReadUntil,
  }) as const;

function daysOf(year: number, { falls, isMovable }: Pick<HolidayOfLaw, 'falls' | 'isMovable'>): Day[] {
  if (typeof falls !== 'string') return falls.map((days) => addDays(easterOf(year), -days));
  const moved = decrees[year]?.moved?.[falls];
  if (moved) return [`${year}-${moved}`];
  return [isMovable ? keptOn(`${year}-${falls}`) : `${year}-${falls}`];
}

/** From Tuesday and Wednesday back to Monday, from Thursday and Friday on to the next one. */
function keptOn(day: Day): Day {
  const weekday = new Date(`${day}T00:00:00Z`).getUTCDay();
  if (weekday < 2 || weekday > 5) return day;
  const monday = addDays(day, weekday < 4 ? 1 - weekday : 8 - weekday);
  // In 2022 the 17th of June stayed on its Friday: the Monday was the flag's own.
  return holidaysOfLaw.some(({ falls }) => falls === monday.slice(5)) ? day : monday;
}

/** The Gregorian calendar's own reckoning of the moon. */
function easterOf(year: number): Day {
  const century = Math.floor(year / 100);
  const golden = year % 19;
  const moon = (century - Math.floor(century / 4) - Math.floor((8 * century + 13) / 25) + 19 * golden + 15) % 30;
  const fullMoon = moon - (moon > 28 || (moon === 28 && golden > 10) ? 1 : 0);
  const weekday = (year + Math.floor(year / 4) + fullMoon + 2 - century + Math.floor(century / 4)) % 7;
  return addDays(`${year}-03-28`, fullMoon - weekday);
}
