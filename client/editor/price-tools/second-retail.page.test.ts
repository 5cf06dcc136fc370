/*
 * Runs the exchange-rate calculation against a service whose answers and failures are released by
 * hand. The tests start a read, keep its promise, settle the recorded request and then look at the
 * outputs. That order makes it possible to close the panel, ask twice or let the time run out
 * while a read is still open.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { editorForm } from '../../core/navigation/product-editor';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { openForm } from '../form-under-test';

const reply = {
  reference_price: 3450,
  retail_price: 3189,
  price_changed_at: '2024-03-05T10:00',
  historical_rate_on: '2024-03-05',
  historical_rate: 1012.5,
  today_rate: 1098.125,
  usd_amount: 3.149,
  change_percent: 12.5,
};

const shown = (name: string): string => element(`#posSecondRetail${name}`).textContent;
const isResultShown = (): boolean => !element('#posSecondRetailResult').matches('.hidden');

/** A service that answers when told. */
function openWithService() {
  const requests: { path: string; options: ApiOptions; answer(reply: unknown): void; fail(error: Error): void }[] = [];
  // Records the signal but doesn't react to it. An aborted request can still be answered, which is
  // how the late answer below is produced.
  const api = <T>(path: string, options: ApiOptions = {}): Promise<T> =>
    new Promise((answer, fail) => requests.push({ path, options, answer: (value) => answer(value as T), fail }));
  return { requests, ...openForm('edit', { api }) };
}

// The timeout test switches to fake timers, and the others need real ones.
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  [12.5, '上涨 12.50%'],
  [-3, '下降 3.00%'],
  [0, '不变，与当前零售价相同'],
])('a change of %d %% is told as %s', async (change_percent, text) => {
  const { requests } = openWithService();
  const reading = services.calculateSecondRetailSuggestion();
  expect(requests[0]?.path).toBe('/api/pos-products/7790000000017/exchange-rate-price');
  requests[0]?.answer({ ...reply, change_percent });
  await reading;
  expect([shown('Change'), shown('Date'), isResultShown()]).toEqual([text, '2024/03/05', true]);
  // The rates show the limits on decimals: 1012.5 is filled up to two, 1098.125 keeps its three.
  // The dollar amount of 3.149 is rounded to 3.15.
  expect([shown('HistoricalRate'), shown('TodayRate'), shown('UsdValue')]).toEqual([
    '$ 1.012,50 / 美元',
    '$ 1.098,125 / 美元',
    'US$ 3.15',
  ]);
});

test('one read at a time, and none for a product that is not there yet', async () => {
  const { requests } = openWithService();
  void services.calculateSecondRetailSuggestion();
  // Dropped although it asks for a refresh, because the first read is still open.
  void services.calculateSecondRetailSuggestion(true);
  // Ends the first read, so that the last call is held back by the mode `create` and not by a read
  // under way.
  services.resetSecondRetailSuggestion();
  const form = editorForm();
  if (form) form.dataset.mode = 'create';
  void services.calculateSecondRetailSuggestion();
  expect(requests.length).toBe(1);
});

test('what a closed panel was waiting for is dropped', async () => {
  const { requests } = openWithService();
  const reading = services.calculateSecondRetailSuggestion();
  services.resetSecondRetailSuggestion();
  expect(requests[0]?.options.signal?.aborted).toBe(true);
  // Resolves the promise in spite of the abort. What keeps the figures empty is the request
  // number, which the reset has raised.
  requests[0]?.answer(reply);
  await reading;
  expect([shown('Value'), shown('Status'), isResultShown()]).toEqual(['—', '', false]);
});

test('after 45 seconds, as after a failure, the user can try again', async () => {
  // Comes before the read, whose timeout must be set on the fake clock.
  vi.useFakeTimers();
  const { requests } = openWithService();
  const reading = services.calculateSecondRetailSuggestion(true);
  // The asynchronous form lets the rejected promise run its course while the clock moves.
  await vi.advanceTimersByTimeAsync(45_000);
  await reading;
  expect([shown('Status'), requests[0]?.options.signal?.aborted]).toEqual([expect.stringContaining('45 秒'), true]);
  element<HTMLButtonElement>('#posSecondRetailStatus button').click();
  // The failed read was a refresh, and the retry has to be one too.
  expect(requests[1]?.path).toMatch(/\?refresh=true$/);
});

test('an account without the feature is told so', async () => {
  const { requests, said } = openWithService();
  // The feature must be explicitly false; a missing entry would count as allowed. The refusal
  // shows up once as a notice and once in the panel, and no request is sent.
  state.dashboard = JSON.parse('{"features":{"second_retail_suggestion":false}}');
  await services.calculateSecondRetailSuggestion();
  expect([requests.length, said.length, shown('Status')]).toEqual([0, 1, expect.stringContaining('没有开通')]);
});
