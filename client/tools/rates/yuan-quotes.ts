/*
 * Reads the yuan quote of the ticked source and shows it, or shows why it couldn't be read.
 * `refreshYuanRate` leads: it clears the old quote, marks the read as running, fetches, and hands
 * the answer to `showYuanQuote` or the error to `showFailure`. The quote and the loading mark live
 * in the shared state, from which the calculator takes the quote. A counter tells the newest read
 * from those it has overtaken.
 */
import {
  type BankYuanQuote,
  type MarketRate,
  ratePaths,
  type YuanQuote,
  type YuanSource,
} from '../../../contract/tools';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readAgainOnceConnected } from '../../ui/look/unread';
import type { ShownYuanQuote } from '../services';
import { isUsableRate, rateOf, yuanRateNumber } from './amounts';
import { joinQuoteTime, momentText } from './quote-times';
import { setRateRefreshLoading, showRateProblem } from './showing';
import { renderYuanCalculator } from './yuan-calculator';
import { renderYuanRateSource, selectedYuanRateSource } from './yuan-sources';

const timeUnread = '行情时间：等待报价';
let reads = 0;

/** The bank's two prices, as the markets' two rates. */
function normalizeBankQuote(quote: BankYuanQuote): ShownYuanQuote {
  // The buying price takes the place of `cny` and the selling price that of `cnh`, so that the
  // calculator and the page can treat all sources alike.
  const { buying_rate, selling_rate, market_time } = quote;
  return {
    ...quote,
    source: 'boc',
    rates: { cny: { rate: buying_rate, market_time }, cnh: { rate: selling_rate, market_time } },
  };
}

async function readYuanQuote(source: YuanSource): Promise<ShownYuanQuote> {
  const path = source === 'boc' ? ratePaths.bocRate : `${ratePaths.yuanRate}?source=${encodeURIComponent(source)}`;
  const reply = await services.api<BankYuanQuote | YuanQuote | null>(path);
  // The bank's reply is told by its `buying_rate`. A null reply passes through and ends in the
  // error below.
  const quote = reply && 'buying_rate' in reply ? normalizeBankQuote(reply) : reply;
  const rates = [quote?.rates?.cny, quote?.rates?.cnh].map((market) => rateOf(market?.rate));
  // One usable rate is enough: a source without an offshore rate still gives a quote.
  if (!quote || !rates.some(isUsableRate)) throw new Error('汇率数据不完整');
  return quote;
}

/**
 * Reads the ticked source. While it is read nobody can ask it twice; who ticks another one needn't wait, and the answer
 * of the first comes to nothing.
 */
export async function refreshYuanRate(): Promise<void> {
  const source = selectedYuanRateSource();
  // The state still holds the source of the read that is running, so this comparison must come
  // before `renderYuanRateSource` overwrites it.
  if (state.yuanRateLoading && state.yuanRateSource === source) return;
  reads += 1;
  const isCurrent = holdCurrent(() => reads);
  renderYuanRateSource();
  // Takes the old numbers away before the wait, so that they don't stand under the name of another
  // source.
  forgetQuote();
  setLoading(true);
  try {
    const quote = await readYuanQuote(source);
    if (isCurrent()) showYuanQuote(quote);
  } catch (error) {
    if (isCurrent()) showFailure(error);
  } finally {
    // An overtaken read leaves the loading mark alone; otherwise it would free the key while the
    // newer read still runs.
    if (isCurrent()) setLoading(false);
  }
}

function setLoading(isLoading: boolean): void {
  const button = $<HTMLButtonElement>('#refreshYuanRate');
  state.yuanRateLoading = isLoading;
  if (button) button.disabled = isLoading;
  setRateRefreshLoading(button, isLoading);
}

function forgetQuote(): void {
  state.yuanRateQuote = null;
  showRateProblem($('#yuanRateStatus'));
  for (const id of ['yuanCnyRate', 'yuanCnhRate']) setOptionalTextContent(id, '—');
  for (const id of ['yuanCnyTime', 'yuanCnhTime']) setOptionalTextContent(id, timeUnread);
  setOptionalTextContent('yuanRateFetchedAt', '正在读取');
  renderYuanCalculator();
}

/**
 * The quote stays null, as `forgetQuote` left it, so the calculator has no rate to work with until
 * a read succeeds.
 */
function showFailure(error: unknown): void {
  const message = connectionErrorText(error);
  const problem = $('#yuanRateStatus');
  showRateProblem(problem, '读取失败，请重试', message);
  readAgainOnceConnected(problem, error, refreshYuanRate);
  setOptionalTextContent('yuanRateFetchedAt', '读取失败');
  services.notice(message, true);
}

const yuanQuoteRateMarkup = (rate: unknown, unit: string): Markup =>
  html`${yuanRateNumber(rate)} <small>${unit}</small>`;

function yuanMarketTime(time: unknown): string {
  return `行情时间：${momentText(time) || '未知'}`;
}

function showYuanQuote(quote: ShownYuanQuote): void {
  const { cny, cnh } = quote.rates;
  const isBank = quote.source === 'boc';
  const bankTime = joinQuoteTime(quote.quote_date, quote.quote_time) || '未知';
  const timeOf = (market?: MarketRate): Markup =>
    isBank ? html`北京时间 <span class="num">${bankTime}</span>` : html`${yuanMarketTime(market?.market_time)}`;
  // The quote must be in the state before `renderYuanCalculator` runs below, which takes it from
  // there.
  state.yuanRateQuote = quote;
  setHtml($('#yuanCnyRate'), yuanQuoteRateMarkup(cny?.rate, '元/美元'));
  setHtml($('#yuanCnyTime'), timeOf(cny));
  if (cnh) {
    setHtml($('#yuanCnhRate'), yuanQuoteRateMarkup(cnh.rate, '元/美元'));
    setHtml($('#yuanCnhTime'), timeOf(cnh));
  } else for (const id of ['yuanCnhRate', 'yuanCnhTime']) setOptionalTextContent(id, '此来源没有离岸汇率');
  setOptionalTextContent('yuanRateFetchedAt', `本次读取：${momentText(quote.fetched_at) || '刚刚'}`);
  renderYuanCalculator();
}
