const clock = new Intl.DateTimeFormat('en-CA', {
  timeZone: 'America/Argentina/Buenos_Aires',
  hourCycle: 'h23',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});

/** The shop's wall clock, "2026-03-09T18:30:00", wherever the device believes to be. */
export function buenosAiresTime(now = new Date()): string {
  const parts = Object.fromEntries(clock.formatToParts(now).map(({ type, value }) => [type, value]));
  return `${parts.year}-${parts.month}-${parts.day}T${parts.hour}:${parts.minute}:${parts.second}`;
}

/** The day that the shop has, "2026-03-09". */
export const shopToday = (now = new Date()): string => buenosAiresTime(now).slice(0, 10);

/** When the day begins in the shop. */
export const shopMidnight = (day: string): string => `${day}T00:00:00-03:00`;

/** "12月30日 21:05", on the shop's clock. */
export function shortDayAndTime(moment: Date): string {
  const time = buenosAiresTime(moment);
  return `${Number(time.slice(5, 7))}月${Number(time.slice(8, 10))}日 ${time.slice(11, 16)}`;
}
