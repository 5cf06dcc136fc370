/*
 * Drives the movement page through the globals that startMovementPage installs, with a mocked
 * request and a real document. Every test starts from the same ground: a focused row in the list,
 * one chosen shop, and a reply for movement 1001 of merchant 012. A test then changes the reply,
 * the options or the surroundings, and looks at what the dialog shows, what was notified and
 * whether the page is still there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { startBackNavigation } from '../../core/back-key/back';
import { ApiError } from '../../core/requests/error';
import { provide, type Services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { element } from '../../ui/page-under-test';
import { currentScope } from '../console-state/place';
import type { MPActivityItem } from '../published';
import { startMovementPage } from './start';

/**
 * The merchant number keeps its leading zero, so a comparison by value instead of by text would
 * show up. The name holds markup, which must come out as plain characters.
 */
const payment = (facts: Partial<MPPaymentDetail> = {}): Partial<MPPaymentDetail> => ({
  id: '1001',
  merchant_id: '012',
  direction: 'income',
  status: 'approved',
  amount_minor: 150_000,
  currency: 'ARS',
  channel: 'qr',
  counterparty_name: '<img src=x onerror=alert(1)>',
  ...facts,
});
const item: MPActivityItem = { title: '<b>Ana', description: '二维码收款', kind: 'qr', method: 'MP钱包', status: '' };

const api = vi.fn<(path: string) => Promise<unknown>>();
const notice = vi.fn<Services['notice']>();
const page = (): HTMLElement | null => document.querySelector('#mpTransactionPage');
const open = (id = '1001', options = {}): Promise<void> | undefined => window.VarnoMPDetail?.open('012', id, options);
/**
 * The page takes its scope when it opens, so providing another id makes an open page stale.
 */
const chooseShop = (id: string): void =>
  provide({ selectedDatabaseResource: () => ({ id }) as ProjectedDatabaseResource });

// Account and shop must be set before a page opens, or it would only ask for a login. The row is
// focused last, because focus has to return there when the dialog closes.
beforeEach(() => {
  document.body.innerHTML =
    '<section id="mpBroadcast" class="active"><button id="row">1001</button></section><div id="notice"></div>';
  Object.assign(state, { account: { id: 'a' }, dashboard: null });
  chooseShop('1');
  provide({ api: api as Services['api'], notice });
  notice.mockReset();
  api.mockReset().mockResolvedValue({ payment: payment() });
  window.VarnoMPActivity = { model: () => [{ items: [item] }], render: () => '', install: () => {} };
  startBackNavigation();
  startMovementPage();
  element('#row').focus();
});

afterEach(() => {
  // Closing comes before the real timers return, so that a faked interval is cleared by the same
  // fake clock that made it.
  window.VarnoMPDetail?.close();
  vi.useRealTimers();
});

test('covers the app, takes the back key once, and leaves the reader where he was', async () => {
  await open();
  expect(api).toHaveBeenCalledWith('/api/payment-notices/detail/012/1001', expect.anything());
  expect(document.activeElement).toBe(element('h1'));
  // The modal dialog makes the rest of the document inert, so this focus call must have no effect.
  element('#row').focus();
  expect(document.activeElement, 'the list behind can be reached').not.toBe(element('#row'));
  // The toast is put inside the dialog to prove that closing hands it back to the body instead of
  // removing it.
  page()?.append(element('#notice'));
  expect(window.VarnoNativeBack?.consume()).toBe(true);
  await vi.waitFor(() => expect(page()).toBeNull());
  expect(document.activeElement).toBe(element('#row'));
  expect(element('#notice').parentElement).toBe(document.body);
  expect(window.VarnoMPDetail?.isOpen()).toBe(false);
});

test('Escape closes it, and nothing else', async () => {
  const heard = vi.fn();
  // This listener sits on the document, while the page listens on the window in the capture phase
  // and stops the event there. It has not fired by the end, so `once` has not removed it and the
  // test must.
  document.addEventListener('keydown', heard, { once: true });
  await open();
  element('h1').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect(page()).toBeNull();
  expect(heard).not.toHaveBeenCalled();
  document.removeEventListener('keydown', heard);
});

test('what payers typed is text', async () => {
  await open();
  expect(element('h1').textContent).toBe('<b>Ana');
  expect(element('.mp-counterparty-name').textContent).toBe('<img src=x onerror=alert(1)>');
});

test('shows what the list knew of the movement, and of no other shop', async () => {
  // A reply that never settles keeps the loading view on screen for as long as the test looks at
  // it.
  api.mockReturnValue(new Promise(() => {}));
  const preview = payment();
  void open('1001', { preview, previewScope: currentScope() });
  expect(element('h1').textContent).toBe('<b>Ana');
  expect(element('[role="status"]').textContent).toBe('正在核对最新交易详情…');
  void open('1001', { preview, previewScope: 'another' });
  expect(element('h1').textContent).toBe('交易详情');
});

test('a late answer for a movement that was left is dropped', async () => {
  // The executor of the promise runs at once, so `answer` is already the real resolver when the
  // first page opens.
  let answer: (reply: object) => void = () => {};
  api.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = open('1000');
  // Opening 1001 closes the page of 1000. Its reply, given afterwards, must change neither the
  // number of pages nor the facts shown.
  await open('1001');
  answer({ payment: payment({ id: '1000' }) });
  await first;
  expect(document.querySelectorAll('#mpTransactionPage')).toHaveLength(1);
  expect(element('.mp-detail-facts').textContent).toContain('1001');
});

test.each([
  ['another shop is chosen', () => chooseShop('2')],
  ['the payments are left', () => element('#mpBroadcast').classList.remove('active')],
])('closes when %s', async (_, change) => {
  // Only the interval is faked, so promises settle as usual. The first 250 ms pass with nothing
  // changed and keep the page; the next look finds the change.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await open();
  vi.advanceTimersByTime(250);
  expect(page()).not.toBeNull();
  change();
  vi.advanceTimersByTime(250);
  expect(page()).toBeNull();
});

test('a right that was taken away closes it and says why', async () => {
  api.mockRejectedValue(new ApiError(403, { message: '没有权限' }));
  const onUnauthorized = vi.fn();
  await open('1001', { onUnauthorized });
  expect(page()).toBeNull();
  expect(onUnauthorized).toHaveBeenCalledWith('没有权限');
  expect(notice).toHaveBeenCalledWith('没有权限', true);
});

test("another account's movement is refused, and read again on request", async () => {
  // '12' and '012' would be equal as numbers, yet they are different accounts here. Only the first
  // reply is wrong, so the retry gets the right one.
  api.mockResolvedValueOnce({ payment: payment({ merchant_id: '12' }) });
  await open();
  expect(element('[role="alert"]').textContent).toBe('收到的不是这笔交易的资料，请重新读取');
  element('.mp-detail-retry').click();
  await vi.waitFor(() => expect(element('h1').textContent).toBe('<b>Ana'));
});

test('the number is copied, or the user hears that it was not', async () => {
  // The first copy succeeds and the second is refused. Each wait looks at the last notice, so the
  // earlier one can't satisfy it.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValueOnce().mockRejectedValueOnce(new Error());
  await open();
  element('#mpCopyTransaction').click();
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('单号已复制', false));
  element('#mpCopyTransaction').click();
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('无法复制，请长按单号选择后复制', true));
  expect(write).toHaveBeenCalledWith('1001');
});
