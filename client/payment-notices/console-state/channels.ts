import { type PaymentChannel, paymentChannels } from '../../../contract/payment-notices';

interface ChannelLook {
  /** What money that came this way is called. */
  readonly name: string;
  /** The same where money goes out as well. */
  readonly way: string;
  /** As the provider's own app calls it. */
  readonly spanish: string;
  /** What a voice says, where that is shorter. */
  readonly spoken?: string;
  readonly color: string;
}

export const channelLooks: Readonly<Record<PaymentChannel, ChannelLook>> = {
  transfer: { name: '转账', way: '转账', spanish: 'Transferencia', color: 'var(--data-1)' },
  point: { name: '刷卡机', way: '刷卡', spanish: 'Point', color: 'var(--data-2)' },
  qr: { name: '二维码', way: '二维码', spanish: 'Código QR', spoken: 'QR', color: 'var(--data-3)' },
  pix: { name: 'Pix', way: 'Pix', spanish: 'Pix', color: 'var(--data-4)' },
  payment_link: { name: '付款链接', way: '付款链接', spanish: 'Link de pago', color: 'var(--data-5)' },
  checkout: { name: '线上结账', way: '线上结账', spanish: 'Checkout', color: '#3c9d67' },
  point_tap: { name: '手机感应收款', way: '手机感应', spanish: 'Point Tap', color: 'var(--data-money)' },
  online: { name: '线上收款', way: '线上', spanish: 'Pago online', color: '#7089aa' },
  unknown: { name: '待确认', way: '待确认', spanish: '', color: 'var(--data-rest)' },
};

/** A channel that is new to us counts with those that nobody knows. */
export const channelOf = (value: unknown): PaymentChannel =>
  paymentChannels.find((channel) => channel === value) ?? 'unknown';
