/*
 * Turns the figures of an exchange-rate reply into display texts, with a dash for a missing date
 * or a value that isn't a finite number.
 */
import { quantity } from '../../ui/numbers/amounts';

/** "2024-03-05T10:00" as 2024/03/05. */
export function displaySecondRetailDate(value: unknown): string {
  const day = String(value ?? '').slice(0, 10);
  const parts = day.split('-');
  return parts.length === 3 ? parts.join('/') : day || '—';
}

export function displaySecondRetailRate(value: unknown): string {
  // Two to four decimals: 1012.5 becomes 1.012,50 and 1098.125 stays 1.098,125.
  return typeof value === 'number' && Number.isFinite(value)
    ? `$ ${quantity(value, { atLeast: 2, atMost: 4 })} / 美元`
    : '—';
}

export function displaySecondRetailUsd(value: unknown): string {
  return typeof value === 'number' && Number.isFinite(value) ? `US$ ${value.toFixed(2)}` : '—';
}

export function displaySecondRetailChange(percent: number | null | undefined): string {
  if (!percent) return '不变，与当前零售价相同';
  return `${percent > 0 ? '上涨' : '下降'} ${Math.abs(percent).toFixed(2)}%`;
}
