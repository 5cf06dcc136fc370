const monthsBack = 6;

/** The same time of day so many months earlier; a month without that day has its last one instead. */
function monthsBefore(time: Date, months: number): Date {
  const limit = new Date(time);
  limit.setDate(1);
  limit.setMonth(limit.getMonth() - months);
  const lastDay = new Date(limit.getFullYear(), limit.getMonth() + 1, 0).getDate();
  limit.setDate(Math.min(time.getDate(), lastDay));
  return limit;
}

export function isProductUpdateOlderThanSixMonths(
  updatedAt: string | null | undefined,
  now: Date | string = new Date(),
): boolean {
  // Without a time the comparison is with NaN, and false.
  return new Date(updatedAt || Number.NaN) < monthsBefore(new Date(now), monthsBack);
}
