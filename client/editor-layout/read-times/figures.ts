import type { TimedAttempt, TimedRequest } from '../read-times-trace/records';

/** How the reading times are written, and what follows from them. */

export const isTimingValue = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;

/** "1.235 秒": with a point, so that the records can be compared with those of the server. */
export const formatTimingSeconds = (ms: number): string => `${(Math.round(ms) / 1000).toFixed(3)} 秒`;

export const wholeSeconds = (ms: number): string => `约 ${Math.round(ms / 1000)} 秒`;

export const isEmpty = (figures: object | undefined): boolean => Object.keys(figures ?? {}).length === 0;

const firstLongest = <Item extends { duration: number | null }>(items: readonly Item[]): Item | null => {
  let longest: Item | null = null;
  for (const item of items) {
    if (item.duration !== null && item.duration > (longest?.duration ?? -1)) longest = item;
  }
  return longest;
};

/** Null where there is nothing to compare it with. */
export const slowestRequest = (requests: readonly TimedRequest[]): TimedRequest | null =>
  requests.length > 1 ? firstLongest(requests) : null;

/** Null while none took long enough to be worth a remark. */
export function slowPhase({ phases }: TimedRequest): TimedRequest['phases'][number] | null {
  const slowest = firstLongest(phases);
  return slowest && slowest.duration >= 1000 ? slowest : null;
}

/** What the phone's own times leave of a sending; null when they don't fit into it, undefined when they are missing. */
export function restOf({ duration, proxy }: TimedAttempt): number | null | undefined {
  const { queue_ms: queue, work_ms: work } = proxy;
  if (queue === undefined || work === undefined) return undefined;
  const rest = duration - queue - work;
  // The two clocks round differently.
  return rest >= -2 ? Math.max(0, rest) : null;
}

/** The greater time less the smaller one that lies within it. */
export function remainderOf(whole: number | undefined, part: number | undefined): number | null {
  return whole !== undefined && part !== undefined && whole >= part ? whole - part : null;
}

/** "08:15:02.731", in the server's time zone. */
export const timeOfDay = (moment: string): string => new Date(moment).toISOString().slice(11, 23);

/** How much later than the product's own request its sales went out; negative when sooner. */
export function salesDelay(requests: readonly TimedRequest[]): number | null {
  const core = requests.find(({ label }) => label === '核心商品核对' || label === '基础商品资料');
  const sales = requests.find(({ label }) => label === '商品销量');
  if (core?.fetch_start === undefined || sales?.fetch_start === undefined) return null;
  return sales.fetch_start - core.fetch_start;
}

export const parallelCount = ({ parallel_api = [] }: TimedRequest): number =>
  parallel_api.reduce((sum, { count }) => sum + count, 0);

export const gigabytes = (megabytes: number): string => (megabytes / 1024).toFixed(2);
