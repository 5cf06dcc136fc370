import type { Day } from '../../../contract/values';
import { addDays } from '../store-time';

/** When Argentina's shops are closed, or full. */

const fixed = [
  ['01-01', '元旦'],
  ['03-24', '真相与正义纪念日'],
  ['04-02', '马岛战争老兵日'],
  ['05-01', '劳动节'],
  ['05-25', '五月革命纪念日'],
  ['06-20', '国旗日'],
  ['07-09', '独立日'],
  ['12-08', '圣母无染原罪日'],
  ['12-25', '圣诞节'],
] as const;

/** Kept on the Monday beside it, so that the weekend is longer. */
const movable = [
  ['06-17', '圭梅斯将军纪念日'],
  ['08-17', '圣马丁将军纪念日'],
  ['10-12', '文化多样性日'],
  ['11-20', '国家主权日'],
] as const;

/** Days before Easter Sunday. */
const beforeEaster = [
  [48, '狂欢节'],
  [47, '狂欢节'],
  [2, '耶稣受难日'],
] as const;

export function holidaysOf(year: number): Map<Day, string> {
  const easter = easterOf(year);
  return new Map<Day, string>([
    ...fixed.map(([day, name]) => [`${year}-${day}`, name] as const),
    ...movable.map(([day, name]) => [keptOn(`${year}-${day}`), name] as const),
    ...beforeEaster.map(([days, name]) => [addDays(easter, -days), name] as const),
  ]);
}

/** From Tuesday and Wednesday back to Monday, from Thursday and Friday on to the next one. */
function keptOn(day: Day): Day {
  const weekday = new Date(`${day}T00:00:00Z`).getUTCDay();
  if (weekday === 2 || weekday === 3) return addDays(day, 1 - weekday);
  return weekday === 4 || weekday === 5 ? addDays(day, 8 - weekday) : day;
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
