import type { MPPaymentEvent, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { services } from '../../core/services';
import { minorMoney } from '../console-state/formats';
import { currentScope } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { sayOnce } from './one-speaker';

/** Payments that were announced, or weren't meant to be; the oldest first. */
const announced = new Set<string>();
const mostRemembered = 2000;
const mostInToast = 3;

const keyOf = ({ merchant_id, id }: MPPaymentEvent): string => `${merchant_id}:${id}`;

export function forgetAnnounced(): void {
  announced.clear();
}

/** False when it was remembered already. */
function remember(key: string): boolean {
  if (announced.has(key)) return false;
  announced.add(key);
  for (const oldest of announced) {
    if (announced.size <= mostRemembered) break;
    announced.delete(oldest);
  }
  return true;
}

/** Says what has come in since the last reply. The first reply tells only from where on payments are new. */
export function announceNewPayments({ events, event_sequence }: MPRecordsSnapshot): void {
  const heardBefore = mpConsole.announcedUpTo;
  mpConsole.announcedUpTo = Math.max(heardBefore ?? 0, event_sequence || 0);
  if (heardBefore === null) return;
  const received = events
    .filter(({ sequence, status }) => sequence > heardBefore && status === 'approved')
    .filter((event) => remember(keyOf(event)))
    .filter(({ direction, channel }) => direction === 'income' && mpConsole.settings?.channels.includes(channel));
  if (mpConsole.settings?.notifications) showReceived(received);
  if (!mpConsole.settings?.speech) return;
  for (const event of received)
    void sayOnce(`${currentScope()}:${keyOf(event)}`, () => services.announcePayment(event));
}

const receivedText = (event: MPPaymentEvent): string =>
  `${event.channel_label}到账 ${minorMoney(event.income_minor ?? event.amount_minor, event.currency)} · ${event.method_label}`;

/** One toast for all: each would take the place of the one before it. */
function showReceived(events: readonly MPPaymentEvent[]): void {
  if (events.length === 0) return;
  const newest = events.slice(-mostInToast).map(receivedText).join('；');
  services.notice(events.length > mostInToast ? `${newest}；另有 ${events.length - mostInToast} 笔到账` : newest);
}
