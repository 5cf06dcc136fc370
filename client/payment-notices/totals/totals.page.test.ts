/*
 * Runs the totals in a real document, through the names that `startTotals` puts on `window`. Each
 * test mounts a reply into the strip `#mpStats` or renders a list, then reads what is drawn there
 * and in the detail dialog. Several wait a frame, because the code answers some changes of the
 * page only after they were made.
 */
import { beforeEach, expect, test } from 'vitest';
import type { MPDirectionSummary, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { html } from '../../core/dom';
import { element, nextFrame } from '../../ui/page-under-test';
import dialog from '../console/dialog.html?raw';
import { snapshot } from '../console-under-test';
import { openDetailDialog, redrawDetailDialog } from '../views/dialog';
import { startTotals } from './start';

/**
 * Looked up at each call, since every test gets a new body and a kept element would belong to the
 * old one.
 */
const stats = (): HTMLElement => element('#mpStats');
const detail = (): HTMLDialogElement => element('#mpDetailDialog');

const income = (income_minor: number): MPDirectionSummary => ({
  currency: 'ARS',
  direction: 'income',
  income_minor,
  count: 2,
  success_count: 1,
});
/**
 * Total and channel come from the same `income`, so they agree unless `changes` says otherwise.
 */
const taken = (amount: number, changes: Partial<MPRecordsSnapshot> = {}): MPRecordsSnapshot =>
  snapshot({
    by_direction: [income(amount)],
    by_direction_channel: [{ ...income(amount), channel: 'qr' }],
    ...changes,
  });

const mount = (reply: MPRecordsSnapshot, mode: 'console' | 'rates' = 'console') =>
  window.VarnoMPDirectionSummary?.mount(reply, 'ARS', { mode });
/**
 * `\s` takes in no-break spaces too, so the expected amounts can be typed with plain ones.
 */
const text = (target: Element): string => (target.textContent ?? '').replace(/\s/g, ' ');

// The strip holds a plain `1` at first, by which a test can tell that nothing was drawn over it.
beforeEach(() => {
  document.body.innerHTML = `<section id="mpBroadcast"><div id="mpStats"><strong>1</strong></div></section>${dialog}<p id="beside"></p>`;
  startTotals();
});

// 123450 hundredths are `$ 1.234,50`. The reply has no expense at all, and its card still stands
// there with zero.
test('what came in and went out stands side by side, and opens its channels', () => {
  expect(mount(taken(123450))).toBe(true);
  expect([...stats().querySelectorAll('.mp-direction-value')].map(text)).toEqual(['$ 1.234,50', '− $ 0,00']);
  element('#mpPaymentBreakdown').click();
  expect([detail().open, text(element('h3', detail()))]).toEqual([true, '收入详情']);
  expect(text(element('[data-collection-channel="qr"]'))).toContain('二维码 100%2 笔，成功 1$ 1.234,50');
});

// The second `mount` has other sums but the same filters, so the dialog stays and shows 2000 as `$
// 20,00` once redrawn. The third changes the chosen channels, and closes it.
test('a breakdown follows the payments that arrive, and goes with the filters that chose it', () => {
  mount(taken(1000));
  element('#mpPaymentBreakdown').click();
  mount(taken(2000));
  redrawDetailDialog();
  expect([detail().open, text(element('.mp-payment-method-amount'))]).toEqual([true, '$ 20,00']);
  mount(taken(2000, { selected_channels: ['qr'] }));
  expect(detail().open).toBe(false);
});

// No `mount` tells of this change: the strip is emptied directly, and the dialog must have closed
// by the next frame.
test('a strip that was emptied takes the breakdown along', async () => {
  mount(taken(1000));
  element('#mpPaymentBreakdown').click();
  stats().replaceChildren();
  await nextFrame();
  expect(detail().open).toBe(false);
});

// Channels of 500 against a total of 1000 are refused, and so is the `rates` view even with sums
// that agree. The open dialog speaks of a QR payment but is no breakdown, so it must not be
// closed.
test('without sums that agree the strip stays as it was, and so does a dialog about something else', () => {
  openDetailDialog('交易详情', html`<p>二维码收款</p>`);
  const halfOfIt = taken(1000, { by_direction_channel: [{ ...income(500), channel: 'qr' }] });
  expect([mount(halfOfIt), mount(taken(1000), 'rates')]).toEqual([false, false]);
  expect([text(stats()), detail().open]).toEqual(['1', true]);
});

// With a total of 0 there is nothing to divide, and the caller gets back the very list it handed
// in.
test('what was collected is drawn by channel, or the plain list stays', () => {
  const render = (amount_minor: number) =>
    window.VarnoMPPaymentSummary?.render('<p>plain</p>', [{ channel: 'point', amount_minor, currency: 'ARS' }], 'ARS');
  expect(render(0)).toBe('<p>plain</p>');
  element('#beside').innerHTML = render(5000) ?? '';
  expect(element('[role="img"]').ariaLabel?.replace(/\s/g, ' ')).toBe('收款合计 $ 50,00');
  expect(text(element('.mp-payment-method'))).toBe('刷卡机 100%Point$ 50,00');
});

// The same row is put in three places. In the strip and on the transaction page only the `<b>`
// gets raised cents, never the `<span>`; beside them nothing does. New text in the `<b>` wipes out
// the raised part, which must then be made again for `$ 7,25`.
test('amounts drawn later get raised cents, also on a page that opens later, and nowhere else', async () => {
  const row = '<div class="mp-chart-row"><span>$ 1,00</span><b>$ 1.234,50</b></div>';
  stats().innerHTML = row;
  element('#beside').innerHTML = row;
  const page = document.createElement('dialog');
  page.id = 'mpTransactionPage';
  document.body.append(page);
  await nextFrame();
  page.innerHTML = row;
  await nextFrame();
  element('b', page).textContent = '$ 7,25';
  await nextFrame();
  const raised = [...document.querySelectorAll('.mp-money-fraction')];
  expect(raised.map((cents) => [cents.parentElement?.textContent, cents.textContent])).toEqual([
    ['$ 1.234,50', ',50'],
    ['$ 7,25', ',25'],
  ]);
});
