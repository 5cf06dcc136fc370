/*
 * Builds the sums of one direction in one currency, together with the channels that make them up.
 * The total comes from one list of the snapshot and the channels from another; the channels are
 * merged, added up and compared with the total. A model exists only if amount, count and
 * successful count all agree, so callers can show its rows as the whole.
 */
import {
  type MPDirectionSummary,
  type MPRecordsSnapshot,
  type PaymentChannel,
  type PaymentDirection,
  paymentDirections,
  summaryVersion,
} from '../../../contract/payment-notices';
import { channelLooks, channelOf } from '../console-state/channels';
import { isAmount } from '../movement-money/amounts';
import { type Share, withShares } from './shares';

interface Sums {
  /** In hundredths. */
  readonly amount: number;
  readonly count: number;
  readonly successCount: number;
}

interface DirectionRow extends Sums, Share {
  readonly channel: PaymentChannel;
  readonly name: string;
  readonly spanish: string;
  readonly icon: string;
  readonly color: string;
}

/** What came in, or went out, in one currency. */
export interface DirectionModel extends Sums {
  readonly direction: PaymentDirection;
  readonly currency: string;
  readonly rows: readonly DirectionRow[];
}

/**
 * The start of each addition and the total where no row is found. Its keys are also the figures
 * that are compared at the end, so a new figure belongs here too.
 */
const nothing: Sums = { amount: 0, count: 0, successCount: 0 };

const areSound = ({ amount, count, successCount }: Sums): boolean =>
  [amount, count, successCount].every(isAmount) && successCount <= count;

const add = (one: Sums, other: Sums): Sums => ({
  amount: one.amount + other.amount,
  count: one.count + other.count,
  successCount: one.successCount + other.successCount,
});

const sumsOf = (row: MPDirectionSummary): Sums => ({
  amount: row.direction === 'income' ? row.income_minor : row.expense_minor,
  count: row.count,
  successCount: row.success_count,
});

type Summary = Partial<Pick<MPRecordsSnapshot, 'summary_version' | 'by_direction' | 'by_direction_channel'>>;

/** Null unless the channels make up the total to the last hundredth: half of a sum would be taken for the whole. */
export function directionModel(
  summary: Summary | null | undefined,
  currency: string,
  direction: string,
): DirectionModel | null {
  const known = paymentDirections.find((name) => name === direction);
  const { summary_version, by_direction, by_direction_channel } = summary ?? {};
  if (!known || !/^[A-Z]{3}$/.test(currency) || summary_version !== summaryVersion) return null;
  if (!Array.isArray(by_direction) || !Array.isArray(by_direction_channel)) return null;
  const isMeant = (row: MPDirectionSummary | null): boolean =>
    row?.currency === currency && row.direction === direction;

  // Two totals for the same currency and direction contradict each other, so a second one gives
  // null. No total at all counts as zero, which the channels then have to match.
  const [totalRow, second] = by_direction.filter(isMeant);
  const total = totalRow ? sumsOf(totalRow) : nothing;
  if (second || !areSound(total)) return null;

  const channels = new Map<PaymentChannel, Sums>();
  for (const row of by_direction_channel.filter(isMeant)) {
    const sums = sumsOf(row);
    const channel = channelOf(row.channel);
    const sum = add(channels.get(channel) ?? nothing, sums);
    // The row is checked besides the sum, which could hide it: 2 successful of 1 added to 1 of 3
    // makes a plausible 3 of 4.
    if (!areSound(sums) || !areSound(sum)) return null;
    channels.set(channel, sum);
  }
  const whole = [...channels.values()].reduce(add, nothing);
  // With a total of 1500 and channels of 1000 and 400, the whole is 1400 and the answer is null.
  // Equal amounts with differing counts fail too.
  const isWhole = (Object.keys(nothing) as (keyof Sums)[]).every((figure) => whole[figure] === total[figure]);
  return isWhole ? { direction: known, currency, ...total, rows: rowsOf(channels, total.amount) } : null;
}

function rowsOf(channels: ReadonlyMap<PaymentChannel, Sums>, total: number): DirectionRow[] {
  // The channels keep the order in which they first appeared in the snapshot.
  const sums = [...channels].map(([channel, sum]) => ({ channel, ...sum }));
  return withShares(sums, total).map((row) => {
    const { way, spanish, color } = channelLooks[row.channel];
    // Both are bought in a browser, and one picture says so
    const icon = row.channel === 'checkout' ? 'online' : row.channel;
    return { ...row, name: way, spanish, icon, color };
  });
}
