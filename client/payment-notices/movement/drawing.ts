/*
 * Draws a payment into an element of the page, either as the phone's view or as the dialog's, and
 * adds a notice when the console's snapshot is a demonstration. Both ways first ask the activity
 * list's model how it words the movement. They differ when it has no answer: the phone's view
 * can't do without it, the dialog's can.
 */
import type { MPAccount, MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup, setHtml } from '../../core/dom';
import { mpConsole } from '../console-state/state';
import type { MPActivityItem } from '../published';
import { dialogView } from './dialog-view';
import { phoneView } from './phone-view';

type Payment = Partial<MPPaymentDetail>;

/** What the phone's list calls a movement. */
export function listItem(payment: Payment): MPActivityItem | undefined {
  // A list of one payment gives at most one entry of interest, the first item of the first day.
  // The result is undefined while the global isn't there.
  const days = window.VarnoMPActivity?.model([payment], { showCounterparty: true });
  return days?.[0]?.items[0];
}

const knownAccounts = (): readonly MPAccount[] => mpConsole.snapshot?.accounts ?? [];

/** Such a page could be held up as a proof of payment. */
const origin = (): Markup | false =>
  mpConsole.snapshot?.demonstration === true && html`<p class="mp-demonstration note">演示数据：这笔交易是虚构的。</p>`;

export function drawOnPhone(
  body: HTMLElement | null | undefined,
  payment: Payment | null | undefined,
  accounts = knownAccounts(),
): void {
  if (!body || !payment) return;
  const item = listItem(payment);
  // Thrown before `setHtml`, so what the body showed until now stays.
  if (!item) throw new Error('交易资料还没有准备好，请稍后重试');
  setHtml(body, html`${phoneView(payment, item, accounts)}${origin()}`);
}

export function drawInDialog(body: HTMLElement | null | undefined, payment: Payment | null | undefined): void {
  if (!body || !payment) return;
  setHtml(body, html`${dialogView(payment, listItem(payment), knownAccounts())}${origin()}`);
}
