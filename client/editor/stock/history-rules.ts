import { quantity } from '../../ui/numbers/amounts';

export function passesDirection(delta: number, direction: string): boolean {
  if (direction === 'increase') return delta > 0;
  return direction !== 'decrease' || delta < 0;
}

/** The store's own time, to the minute. */
export const shownMoment = (changedAt: string): string => changedAt.slice(0, 16).replace('T', ' ');

/** "+1.234,5"; a change always has its sign. */
export const shownChange = (delta: number): string => (delta < 0 ? '' : '+') + quantity(delta, { atMost: 4 });
