/*
 * Turns a preset into its first and last day, both included, counted back from the shop's today.
 */
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { addDays } from '../../ui/dates/values';

export interface DayRange {
  readonly start: string;
  readonly end: string;
}

/** No preset reaches beyond today: payments lie behind us. A week begins on Monday. */
export function presetDays(preset: string, day = shopToday()): DayRange {
  const since = (days: number): DayRange => ({ start: addDays(day, -days), end: day });
  switch (preset) {
    case 'yesterday':
      return { start: addDays(day, -1), end: addDays(day, -1) };
    case 'week':
      // getUTCDay counts from Sunday as 0, so this gives the days since Monday: Sunday (0 + 6) % 7
      // = 6, Monday (1 + 6) % 7 = 0.
      return since((new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7);
    case '7':
      return since(6);
    case 'month':
      return { start: `${day.slice(0, 7)}-01`, end: day };
    case '30':
      return since(29);
    default:
      return since(0);
  }
}
