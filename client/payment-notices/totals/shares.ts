import { type PaymentChannel, paymentChannels } from '../../../contract/payment-notices';

interface ChannelSum {
  readonly channel: PaymentChannel;
  readonly amount: number;
}

export interface Share {
  /** Of the whole, 0 to 100. */
  readonly percent: number;
  /** What the shares before it make up. */
  readonly offset: number;
}

/** The largest first, each with its place on the ring. */
export function withShares<Sum extends ChannelSum>(sums: Iterable<Sum>, total: number): (Sum & Share)[] {
  const place = ({ channel }: Sum): number => paymentChannels.indexOf(channel);
  let offset = 0;
  return [...sums]
    .sort((one, other) => other.amount - one.amount || place(one) - place(other))
    .map((sum) => {
      const percent = total === 0 ? 0 : (sum.amount / total) * 100;
      const share = { ...sum, percent, offset };
      offset += percent;
      return share;
    });
}
