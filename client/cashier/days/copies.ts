import type { CashierCardSummary, RosterCopies } from '../../team/services';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { type Day, dayLine, readDay } from './day';

/** What the phone keeps of each cashier's day: a line, for when the store can't be reached. */

const kind = 'day';

/** Answers whether all are kept and the day is still the same. */
export async function keepDay(
  cashiers: RosterCopies['cashiers']['items'],
  date: string,
  day: Promise<Day> | Day,
  isCurrent: () => boolean,
): Promise<boolean> {
  for (const { id } of cashiers) {
    if (!isCurrent() || date !== shopToday()) return false;
    const line = async (): Promise<string> => dayLine(await day, id);
    await window.VarnoTeamBackup?.summaryRequest(id, date, kind, line, { requireBackup: true });
  }
  return isCurrent() && date === shopToday();
}

export const savedDayLine = (cashier: number, date: string): string | null =>
  window.VarnoTeamBackup?.cachedSummary(cashier, date, kind) ?? null;

export const cashierCardSummary: CashierCardSummary = {
  async backup({ supported, items }, isCurrent) {
    if (!supported) return true;
    const date = shopToday();
    return keepDay(items, date, await readDay(date), isCurrent);
  },
};
