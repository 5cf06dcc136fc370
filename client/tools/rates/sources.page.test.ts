/*
 * Tests the peso and yuan rates on their real markup in a browser, with answers that arrive when
 * the test wants them. The replaced api only records each request, and a test then answers or
 * refuses it in an order of its own choosing. That is how sources are made to overtake each other.
 * Besides the rates, the tests cover kept quotes and typing in the amount field.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ratePaths } from '../../../contract/tools';
import { Chance } from '../../core/chance-under-test';
import { nextTurn } from '../../core/next-turn';
import { provide, services } from '../../core/services';
import { beginState } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { toolsState } from '../state';
import pesos from './pesos.html?raw';
import { startRates } from './start';
import yuan from './yuan.html?raw';

/** What each source has been asked, still without an answer. */
let asked: { path: string; answer(quote: unknown): void; refuse(): void }[] = [];
/**
 * Notices that were given, so that a test can also demand that there were none.
 */
let said: string[] = [];

// Storage is emptied because a quote kept by an earlier test would be shown as the last one read.
// Markup, state and services have to stand before startRates runs.
beforeEach(() => {
  localStorage.clear();
  asked = [];
  said = [];
  document.body.innerHTML = pesos + yuan;
  beginState({ ...toolsState, dolarInputValues: { usd: '100', ars: '' }, yuanInputValues: { usd: '100', cny: '' } });
  provide({
    notice: (message) => said.push(message),
    // The promise stays open until the test settles it. The abort signal is ignored, so the time
    // limit of a reading doesn't end it here.
    api: <T>(path: string) =>
      new Promise<T>((answer, refuse) => {
        asked.push({ path, answer: (quote) => answer(quote as T), refuse: () => refuse(new Error('来源没有回答')) });
      }),
  });
  startRates();
});

/**
 * Non-breaking spaces become plain ones, so the expected texts can be typed normally.
 */
const text = (id: string): string => (element(`#${id}`).textContent ?? '').replaceAll('\u00a0', ' ').trim();
const tick = (source: string): void => element(`input[value="${source}"]`).click();
/**
 * Takes the latest request to the path, as answered ones stay in the list. Throws when there is
 * none, which tells a missing request from a wrong figure.
 */
const lastAsked = (path: string) => {
  const request = asked.findLast((one) => one.path.includes(path));
  if (!request) throw new Error(`Nobody has asked ${path}.`);
  return request;
};
/**
 * Read just now, so it counts as recent when the page asks again without an event.
 */
const pesoQuote = (compra: number) => ({ compra, venta: compra + 50, fetched_at: new Date().toISOString() });
const yuanQuote = (source: string, rate: number) => {
  const market = { rate, market_time: new Date().toISOString() };
  return { source, fetched_at: market.market_time, rates: { cny: market, cnh: market } };
};

// DolarHoy is asked first but answers after BNA was ticked: its 1,350 goes to storage while 1,300
// stays on the page, and 100 dollars still make 130.000 pesos. Ticking DolarHoy again shows the
// stored price at once, and it stays when the new request is refused.
test('of peso sources that overtake each other the ticked one is shown, and the other is kept for later', async () => {
  void services.refreshExchangeRate();
  tick('bna');
  lastAsked('bna').answer(pesoQuote(1300));
  await vi.waitFor(() => expect(text('dolarHoyCompra')).toBe('$ 1.300'));
  lastAsked('dolar-hoy').answer(pesoQuote(1350));
  await vi.waitFor(() => expect(localStorage.getItem('varno:peso-rate:v1:dolarhoy')).toContain('1350'));
  expect([text('dolarHoyCompra'), text('exchangeRateSourceBadge')]).toEqual(['$ 1.300', 'BNA · 官网美元价格']);
  expect(text('dolarBuyTotal')).toBe('$ 130.000');

  tick('dolarhoy');
  expect([text('dolarHoyCompra'), text('dolarHoyFetchedAt')]).toEqual(['$ 1.350', expect.stringContaining('上次读取')]);
  lastAsked('dolar-hoy').refuse();
  await vi.waitFor(() => expect(text('dolarHoyStatus')).toBe('更新失败，暂用上次读取的汇率'));
  expect(text('dolarHoyCompra')).toBe('$ 1.350');
});

/**
 * Within each group the figures differ, so a figure on the page gives away which source it came
 * from. The quotes are functions so that their times are those of the answer.
 */
const sources = {
  dolarhoy: { path: ratePaths.dolarHoy, quote: () => pesoQuote(1350), shown: '$ 1.350' },
  bna: { path: ratePaths.bnaRate, quote: () => pesoQuote(1300), shown: '$ 1.300' },
  boc: { path: ratePaths.bocRate, quote: () => ({ buying_rate: 7.1, selling_rate: 7.1 }), shown: '7.1000 元/美元' },
  tradingview: { path: 'tradingview', quote: () => yuanQuote('tradingview', 7.2), shown: '7.2000 元/美元' },
  investing: { path: 'investing', quote: () => yuanQuote('investing', 7.3), shown: '7.3000 元/美元' },
};
const refreshKeys = ['#refreshDolarHoy', '#refreshYuanRate'] as const;
const figures = { exchangeRateSource: 'dolarHoyCompra', yuanRateSource: 'yuanCnyRate' };

/** What the figures of the ticked sources are. */
const expected = (): string[] =>
  Object.keys(figures).map((group) => {
    const ticked = element<HTMLInputElement>(`input[name="${group}"]:checked`).value;
    return Object.entries(sources).find(([source]) => source === ticked)?.[1].shown ?? '';
  });
const shown = (): string[] => Object.values(figures).map(text);

/**
 * Takes a pending request out of the list at a random place, so none is answered twice. The caller
 * must make sure that one is pending. An incomplete answer is an empty object.
 */
function answerAny(chance: Chance, isWell = false): void {
  const [request] = asked.splice(chance.whole(0, asked.length - 1), 1);
  const source = Object.values(sources).find(({ path }) => request?.path.includes(path));
  const manner = isWell ? 'whole' : chance.oneOf(['whole', 'whole', 'incomplete', 'refused']);
  if (manner === 'refused') request?.refuse();
  else request?.answer(manner === 'whole' ? source?.quote() : {});
}

test('in whatever order sources answer, refuse or leave things out, the figures are those of the ticked ones', async () => {
  const chance = new Chance(20261231);
  for (let step = 0; step < 500; step += 1) {
    if (asked.length > 0 && chance.happens(2)) answerAny(chance);
    else if (chance.happens(4)) element(chance.oneOf(refreshKeys)).click();
    else tick(chance.oneOf(Object.keys(sources)));
    await nextTurn();
    // A dash is allowed at any step, since a reading may be running or have failed. The figure of
    // a source that isn't ticked never is.
    for (const [index, figure] of shown().entries()) expect(['—', expected()[index]]).toContain(figure);
  }
  // Older requests have to be settled first: a key that is still disabled ignores the click, and a
  // running peso request would be shared instead of made anew. After that, both keys are answered
  // well, so dashes are no longer accepted.
  while (asked.length > 0) answerAny(chance, true);
  await nextTurn();
  for (const key of refreshKeys) element(key).click();
  while (asked.length > 0) answerAny(chance, true);
  await vi.waitFor(() => expect(shown()).toEqual(expected()));
  for (const time of ['dolarHoyFetchedAt', 'yuanRateFetchedAt']) expect(text(time)).toContain('本次读取');
});

// A compra of 0 fails the check before anything is written, hence the empty storage. With no
// earlier quote to fall back on, the page says that the reading failed.
test('a price of nothing is a failure and is never kept', async () => {
  void services.refreshExchangeRate();
  lastAsked('dolar-hoy').answer({ ...pesoQuote(1350), compra: 0 });
  await vi.waitFor(() => expect(text('dolarHoyStatus')).toBe('读取失败，请重试'));
  expect([text('dolarHoyCompra'), text('dolarHoyFetchedAt'), localStorage.length]).toEqual(['—', '读取失败', 0]);
});

// The second call passes no event and finds a quote younger than a minute: still one request, and
// the label changes from this reading to the last one. The key makes it two.
test('opening the rates again within a minute asks nobody; the key does', async () => {
  void services.refreshExchangeRate();
  lastAsked('dolar-hoy').answer(pesoQuote(1350));
  await vi.waitFor(() => expect(text('dolarHoyFetchedAt')).toContain('本次读取'));
  await services.refreshExchangeRate();
  expect([asked.length, text('dolarHoyFetchedAt')]).toEqual([1, expect.stringContaining('上次读取')]);
  element('#refreshDolarHoy').click();
  expect(asked).toHaveLength(2);
});

// The sources are asked in the order boc, tradingview, investing and settled in reverse. Only the
// last one may show: 100 dollars at 7.3 are 730 yuan. The refusal of boc must give no notice, and
// the key must be free again.
test('of yuan sources that overtake each other only the ticked one ever shows its rates or its failure', async () => {
  void services.refreshYuanRate();
  tick('tradingview');
  tick('investing');
  lastAsked('investing').answer(yuanQuote('investing', 7.3));
  await vi.waitFor(() => expect(text('yuanCnyRate')).toContain('7.3000'));
  lastAsked('tradingview').answer(yuanQuote('tradingview', 7.2));
  lastAsked('boc').refuse();
  // The late answers should change nothing, so there is no change to wait for; a frame gives a
  // wrong one time to appear.
  await new Promise((waited) => requestAnimationFrame(waited));
  expect([text('yuanCnyRate'), text('yuanSourceName'), text('yuanCnyResult')]).toEqual([
    '7.3000 元/美元',
    'Investing.com',
    '¥ 730.00',
  ]);
  expect(said).toEqual([]);
  expect(element<HTMLButtonElement>('#refreshYuanRate').disabled).toBe(false);
});

// Only the cny market is answered. Its result of 720 yuan still shows, while the other has a dash
// and the reason in its title.
test('a market without an offshore rate says so', async () => {
  tick('tradingview');
  const { rates, ...quote } = yuanQuote('tradingview', 7.2);
  lastAsked('tradingview').answer({ ...quote, rates: { cny: rates.cny } });
  await vi.waitFor(() => expect(text('yuanCnyResult')).toBe('¥ 720.00'));
  expect([text('yuanCnhResult'), element('#yuanCnhResult').title]).toEqual(['—', '此来源暂未提供 CNH']);
});

// With the caret at 2, just behind the comma of '1,234', Backspace takes the 1; at 1, just before
// it, Delete takes the 2. Removing the comma alone would leave the number as it was.
test('a deletion beside a comma takes the digit, and a first point is followed by what comes next', async () => {
  const field = element<HTMLInputElement>('#dolarAmount');
  const press = async (value: string, caret: number, keys: string): Promise<string> => {
    field.focus();
    field.value = value;
    field.setSelectionRange(caret, caret);
    await userEvent.keyboard(keys);
    return field.value;
  };
  expect(await press('1,234', 2, '{Backspace}')).toBe('234');
  expect(await press('1,234', 1, '{Delete}')).toBe('134');
  expect(await press('', 0, '.75')).toBe('0.75');
});

// While isComposing is set the text stays '1234', and grouping waits for compositionend. Switching
// to pesos shows their own empty text, and switching back brings '1,234' rather than the 500000
// typed in between.
test('each currency keeps its own amount, and a text that is being put together is left alone', async () => {
  const field = element<HTMLInputElement>('#dolarAmount');
  const type = (value: string, isComposing = false): void => {
    field.value = value;
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing }));
  };
  type('1234', true);
  expect(field.value).toBe('1234');
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }));
  expect(field.value).toBe('1,234');
  element('[data-dolar-currency="ars"]').click();
  expect(field.value).toBe('');
  type('500000');
  element('[data-dolar-currency="usd"]').click();
  expect(field.value).toBe('1,234');
});
