/*
 * Adds up the collected amounts of one currency by channel and gives each channel its share, name
 * and colour for the chart. One unsound amount makes the whole model null, so that no chart is
 * drawn from part of the data.
 */
import type { MPRecordsSnapshot, PaymentChannel } from '../../../contract/payment-notices';
import { channelLooks, channelOf } from '../console-state/channels';
import { isAmount } from '../movement-money/amounts';
import { type Share, withShares } from './shares';

interface CollectedRow extends Share {
  readonly channel: PaymentChannel;
  readonly amount: number;
  readonly name: string;
  readonly spanish: string;
  readonly icon: string;
  readonly color: string;
}

/** What was collected in one currency, by the ways in which it came. */
export interface CollectedModel {
  readonly currency: string;
  /** In hundredths, above 0. */
  readonly total: number;
  readonly rows: readonly CollectedRow[];
}

type ByChannel = MPRecordsSnapshot['by_channel'];

/** Null where there is nothing to divide, or where one amount can't be true. */
export function collectedModel(byChannel: ByChannel, currency: string): CollectedModel | null {
  if (!/^[A-Z]{3}$/.test(currency) || !Array.isArray(byChannel)) return null;
  const sums = new Map<PaymentChannel, number>();
  let total = 0;
  for (const row of byChannel) {
    if (row?.currency !== currency) continue;
    const channel = channelOf(row.channel);
    total += row.amount_minor;
    // The running total is checked too, since sound amounts can add up to one that isn't.
    if (!isAmount(row.amount_minor) || !isAmount(total)) return null;
    // Rows whose codes lead to the same channel are merged: 1000 and 500 for `qr` become one row
    // of 1500.
    sums.set(channel, (sums.get(channel) ?? 0) + row.amount_minor);
  }
  if (total === 0) return null;
  const amounts = [...sums].map(([channel, amount]) => ({ channel, amount }));
  const rows = withShares(amounts, total).map((row) => {
    const { name, spanish, color } = channelLooks[row.channel];
    return { ...row, name, spanish, icon: row.channel, color };
  });
  return { currency, total, rows };
}
