import type { MPPaymentEvent, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { services } from '../../core/services';
import { minorMoney } from '../console-state/formats';
import { currentScope } from '../console-state/place';
import { mpConsole } from '../console-state/state';

/** Payments that were announced, or weren't meant to be; the oldest first. */
const announced = new Set<string>();
const mostRemembered = 2000;
/** As long as another window may take to hear of the same payment. */
const saidForMs = 10_000;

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
  if (mpConsole.settings?.speech) for (const event of received) void sayOnce(event);
}

const receivedText = (event: MPPaymentEvent): string =>
  `${event.channel_label}到账 ${minorMoney(event.income_minor ?? event.amount_minor, event.currency)} · ${event.method_label}`;

/** One toast for all: each would take the place of the one before it. */
function showReceived(events: readonly MPPaymentEvent[]): void {
  if (events.length > 0) services.notice(events.map(receivedText).join('；'));
}

/** Several windows hear of the payment at the same time; one of them speaks. */
async function sayOnce(event: MPPaymentEvent): Promise<void> {
  const say = (): void => services.announcePayment(event);
  // Pages without encryption have no locks.
  if (!navigator.locks) return say();
  const name = `varno-payment-said:${currentScope()}:${keyOf(event)}`;
  await navigator.locks.request(name, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    say();
    await new Promise((resolve) => setTimeout(resolve, saidForMs));
  });
}
