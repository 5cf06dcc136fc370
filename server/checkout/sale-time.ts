/**
 * When a sale counts as sold. A till whose clock is wrong sells neither tomorrow nor before it was opened, where no report
 * would look. Where this computer's own clock lies before that opening and the till's after it, ours is behind: an empty
 * battery sets it back by years, and the books of a year ago would get today's sales.
 */
export function timeOfSale(createdAt: number, openedAt: number, now: number): number {
  if (now < openedAt && createdAt >= openedAt) return createdAt;
  return Math.min(Math.max(createdAt, openedAt), now);
}
