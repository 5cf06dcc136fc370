/** When a finger's way over the screen means "back": quick, long enough, and level. */

export interface Point {
  readonly x: number;
  readonly y: number;
}

export type Course = 'undecided' | 'level' | 'dropped';

const mostVertical = 40;
const earlyVertical = 10;
const recognisedAfter = 14;
const leastWay = 72;
const levelRatio = 1.8;
const longestMs = 900;

const travelled = (from: Point, to: Point): [across: number, along: number] => [
  Math.abs(to.x - from.x),
  Math.abs(to.y - from.y),
];

/** While the finger moves. Once level, only a long way up or down drops it. */
export function courseOf(before: Course, from: Point, to: Point): Course {
  const [across, along] = travelled(from, to);
  if (before === 'dropped' || along > mostVertical) return 'dropped';
  if (before === 'level') return before;
  if (along > earlyVertical && along >= across) return 'dropped';
  return across > recognisedAfter && across > levelRatio * along ? 'level' : 'undecided';
}

export function isSwipeBack(from: Point, to: Point, tookMs: number): boolean {
  const [across, along] = travelled(from, to);
  return tookMs <= longestMs && across >= leastWay && along <= mostVertical && across >= levelRatio * along;
}
