import { quantity } from '../../ui/numbers/amounts';
import type { PaymentShare } from '../published';

/** How much of the money came in each way: the picture and the words for it. */

const palette = [
  '#dcb765',
  '#4f7f78',
  '#b7703f',
  '#616ba9',
  '#b85b3e',
  '#7f8c4b',
  '#945789',
  '#3f7ea3',
  '#c58f9b',
  '#5f5148',
  '#86b0a2',
  '#a03f4b',
  '#4d6b3c',
  '#8c715c',
  '#b47e76',
];

export const shareColor = (index: number): string => palette[index] ?? '#b5a796';

const positive = ({ ars }: PaymentShare): number => Math.max(0, ars ?? 0);

export const sharedTotal = (shares: readonly PaymentShare[]): number =>
  shares.reduce((sum, share) => sum + positive(share), 0);

/** The parts of a ring, one after the other; empty when nothing came in. */
export function ringParts(shares: readonly PaymentShare[]): string {
  const total = sharedTotal(shares);
  let end = 0;
  const parts = shares.map((share, index) => {
    const start = end;
    if (positive(share) === 0) return '';
    end = start + (positive(share) / total) * 100;
    return `${shareColor(index)} ${start}% ${end}%`;
  });
  return parts.filter(Boolean).join(',');
}

/** "66,7%" */
export function shareText(share: PaymentShare, total: number): string {
  if (positive(share) === 0) return '—';
  const part = positive(share) / total;
  return part < 0.001 ? '不到 0,1%' : `${quantity(part * 100, { atMost: 1 })}%`;
}
