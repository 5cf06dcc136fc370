/*
 * Writes bytes in the largest unit that fits, trying big units first; what is no number counts as
 * 0.
 */
import { quantity } from '../../ui/numbers/amounts';

const units = [
  [1024 ** 3, 'GB'],
  [1024 ** 2, 'MB'],
  [1024, 'KB'],
] as const;

/** "1,50 KB" */
export function formatStorageBytes(value: unknown): string {
  const bytes = Number(value) || 0;
  const unit = units.find(([size]) => bytes >= size);
  return unit ? `${quantity(bytes / unit[0], { atLeast: 2, atMost: 2 })} ${unit[1]}` : `${Math.round(bytes)} B`;
}
