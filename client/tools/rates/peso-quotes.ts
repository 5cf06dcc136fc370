/*
 * Shows the peso quote of the ticked source, first the last one known and then a fresh one. A
 * refresh looks for a quote in the state or in storage, shows it, and asks the source unless that
 * quote is recent enough. Requests are shared per source, and what they bring is checked and
 * stored before anyone sees it. Because another source may be ticked during the wait, the page is
 * touched afterwards only if the selection still holds.
 */
import type { PesoQuote, PesoSource } from '../../../contract/tools';
import { $, setOptionalTextContent } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readJson, writeJson } from '../../core/storage';
import { readAgainOnceConnected } from '../../ui/look/unread';
import type { ShownPesoQuote } from '../services';
import { dolarMoney, isUsableRate, rateOf } from './amounts';
import { renderDolarCalculator } from './peso-calculator';
import { pesoSourceSettings, renderExchangeRateSource, selectedExchangeRateSource } from './peso-sources';
import { formatQuoteUpdateTime, momentText } from './quote-times';
import { setRateRefreshLoading, showRateProblem } from './showing';

const reusedForMs = 60_000;
const longestReadMs = 12_000;
const incomplete = '汇率数据不完整';

/** At most one of each source; whoever asks meanwhile waits for the same. */
const pesoRateRequests = new Map<PesoSource, Promise<ShownPesoQuote>>();

const storageKey = (source: PesoSource): string => `varno:peso-rate:v1:${source}`;

/**
 * Both prices must be usable and fetched_at must be a readable date, as isRecent reckons with it.
 * The same check serves for answers and for what storage returns.
 */
function validPesoQuote(quote: unknown): quote is PesoQuote {
  return (
    isRecord(quote) &&
    isUsableRate(rateOf(quote.compra)) &&
    isUsableRate(rateOf(quote.venta)) &&
    typeof quote.fetched_at === 'string' &&
    !Number.isNaN(Date.parse(quote.fetched_at))
  );
}

/**
 * source_key is added by readQuote, so a quote without it, or with that of another source, isn't
 * taken for this one.
 */
const isOf = (quote: unknown, source: PesoSource): quote is ShownPesoQuote =>
  validPesoQuote(quote) && Reflect.get(quote, 'source_key') === source;

/** What this device has read last of the source. */
function candidateOf(source: PesoSource): ShownPesoQuote | null {
  const { exchangeRateQuote } = state;
  if (isOf(exchangeRateQuote, source)) return exchangeRateQuote;
  const stored = readJson(storageKey(source));
  return isOf(stored, source) ? stored : null;
}

/**
 * A time in the future, as after a clock was set back, doesn't count as recent. An age of 59,999
 * ms does, 60,000 no longer.
 */
function isRecent({ fetched_at }: PesoQuote): boolean {
  const age = Date.now() - Date.parse(fetched_at);
  return age >= 0 && age < reusedForMs;
}

function requestQuote(source: PesoSource): Promise<ShownPesoQuote> {
  const running = pesoRateRequests.get(source);
  if (running) return running;
  // The entry goes after success and failure alike; otherwise a refused request would be handed
  // out again and again.
  const request = readQuote(source).finally(() => pesoRateRequests.delete(source));
  pesoRateRequests.set(source, request);
  return request;
}

/**
 * Stores the quote before returning it, so an answer that arrives after another source was ticked
 * is still there when its own is ticked again.
 */
async function readQuote(source: PesoSource): Promise<ShownPesoQuote> {
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(), longestReadMs);
  try {
    const { path } = pesoSourceSettings[source];
    const reply = await services.api<unknown>(path, { signal: ending.signal, transientRetry: false });
    if (!validPesoQuote(reply)) throw new Error(incomplete);
    const quote = { ...reply, source_key: source };
    writeJson(storageKey(source), quote);
    return quote;
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Shows what is known of the ticked source and reads it anew. Opening the page within a minute needs no second reading;
 * who presses the key or ticks a source gets one.
 */
export async function refreshExchangeRate(event?: Event): Promise<void> {
  const source = selectedExchangeRateSource();
  const isSelected = (): boolean => source === selectedExchangeRateSource();
  // Must come before showPesoQuote, which replaces the quote in the state, with null if there is
  // none.
  const candidate = candidateOf(source);
  const problem = $('#dolarHoyStatus');
  renderExchangeRateSource();
  showPesoQuote(candidate, source, true);
  showRateProblem(problem);
  // Without an event, a recent quote is enough, unless a request for this source is already under
  // way; then its answer is awaited.
  if (!event && candidate && isRecent(candidate) && !pesoRateRequests.has(source)) {
    setLoading(false);
    return;
  }

  setLoading(true, candidate ? '正在更新…' : '正在读取…');
  try {
    const quote = await requestQuote(source);
    if (isSelected()) showPesoQuote(quote, source, false);
  } catch (error) {
    // A late failure of a source no longer ticked stays silent, and the finally below leaves the
    // loading mark to the refresh of the newer one.
    if (!isSelected()) return;
    showRateProblem(problem, candidate ? '更新失败，暂用上次读取的汇率' : '读取失败，请重试');
    // Calls without an event, so a quote that has become recent meanwhile spares the reading.
    readAgainOnceConnected(problem, error, () => refreshExchangeRate());
    if (!candidate) setOptionalTextContent('dolarHoyFetchedAt', '读取失败');
  } finally {
    if (isSelected()) setLoading(false);
  }
}

function setLoading(isLoading: boolean, label?: string): void {
  const button = $<HTMLButtonElement>('#refreshDolarHoy');
  state.exchangeRateLoading = isLoading;
  if (button) button.disabled = isLoading;
  setRateRefreshLoading(button, isLoading, label);
}

/**
 * The state gets a copy marked with its source, by which candidateOf recognises it later. It has
 * to be set before the calculator is drawn.
 */
function showPesoQuote(quote: PesoQuote | null, source: PesoSource, wasReadBefore: boolean): void {
  state.exchangeRateQuote = quote && { ...quote, source_key: source };
  setOptionalTextContent('dolarHoyCompra', dolarMoney(quote?.compra));
  setOptionalTextContent('dolarHoyVenta', dolarMoney(quote?.venta));
  setOptionalTextContent('dolarHoyFetchedAt', quote ? timesOf(quote, wasReadBefore) : '正在读取');
  renderDolarCalculator();
}

/**
 * Leaves out the source's own time when it names neither date nor time, and then gives only the
 * time of reading.
 */
function timesOf({ quote_date, source_updated_at, fetched_at }: PesoQuote, wasReadBefore: boolean): string {
  const official = formatQuoteUpdateTime([quote_date, source_updated_at].filter(Boolean).join(' '));
  const readAt = `${wasReadBefore ? '上次读取：' : '本次读取：'}${momentText(fetched_at)}`;
  return official ? `官网更新：${official} · ${readAt}` : readAt;
}
