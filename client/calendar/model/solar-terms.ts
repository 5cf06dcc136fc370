import type { Day } from '../../../contract/values';
import { addDays } from '../../ui/dates/values';

/** `first`: days from the beginning of 1900 to the term in that year; from then on it comes every `period` days. */
const terms = {
  立春: { first: 34.6053, period: 365.24244 },
  清明: { first: 94.598, period: 365.24212 },
  立秋: { first: 219.3748, period: 365.24162 },
  寒露: { first: 281.1037, period: 365.24212 },
  立冬: { first: 311.2171, period: 365.24224 },
  冬至: { first: 355.6314, period: 365.24266 },
} as const;

type SolarTerm = keyof typeof terms;

/** In China, for the years from 1900 to 2100. */
export function dayOfSolarTerm(term: SolarTerm, year: number): Day {
  const { first, period } = terms[term];
  return addDays('1900-01-01', Math.floor(first + period * (year - 1900)));
}
