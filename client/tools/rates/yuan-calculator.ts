/*
 * Converts the typed amount between dollars and yuan at both rates of the present quote and shows
 * the two results. The quote, the input currency and the text kept for each currency live in the
 * shared state, while the amount itself is read from the field. A switch of currency redraws the
 * marks and the placeholder, and ends in the calculator.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { isUsableRate, parseDolarAmount, rateOf, yuanAmountMoney } from './amounts';
import { markInputCurrency, renderNoRateAmount, renderRateAmount } from './showing';
import { selectedYuanRateSource } from './yuan-sources';

const placeholders = { usd: '输入美元金额', cny: '输入人民币金额' } as const;
const labels = {
  bank: {
    usd: ['现汇买入价折合人民币', '现汇卖出价对照人民币'],
    cny: ['现汇买入价折合美元', '现汇卖出价对照美元'],
  },
  market: {
    usd: ['在岸汇率折合人民币', '离岸汇率折合人民币'],
    cny: ['在岸汇率折合美元', '离岸汇率折合美元'],
  },
} as const;

export function selectYuanInputCurrency(currency: string): void {
  const { yuanInputCurrency: before, yuanInputValues: values } = state;
  // A missing attribute arrives as "" and is ignored here. Choosing the present currency again
  // also changes nothing.
  if ((currency !== 'usd' && currency !== 'cny') || currency === before) return;
  const field = $<HTMLInputElement>('#yuanAmount');
  // The old text is kept before the field is overwritten; the other way round, it would be lost.
  values[before] = field?.value ?? '';
  state.yuanInputCurrency = currency;
  if (field) field.value = values[currency];
  renderYuanInputCurrency();
}

export function renderYuanInputCurrency(): void {
  const currency = state.yuanInputCurrency;
  markInputCurrency('yuan', currency);
  $('#yuanAmount')?.setAttribute('placeholder', placeholders[currency]);
  renderYuanCalculator();
}

export function renderYuanCalculator(): void {
  const results = [$('#yuanCnyResult'), $('#yuanCnhResult')];
  const { yuanInputCurrency: currency, yuanRateQuote: quote } = state;
  const [first, second] = labels[selectedYuanRateSource() === 'boc' ? 'bank' : 'market'][currency];
  setOptionalTextContent('yuanCnyResultLabel', first);
  setOptionalTextContent('yuanCnhResultLabel', second);

  const amount = parseDolarAmount($<HTMLInputElement>('#yuanAmount')?.value ?? '');
  const rates = [quote?.rates.cny?.rate, quote?.rates.cnh?.rate].map(rateOf);
  const missing = ['此来源暂未提供这一汇率', '此来源暂未提供 CNH'];
  for (const [index, result] of results.entries()) {
    const rate = rates[index] ?? Number.NaN;
    // The first reason that holds wins: no quote gives an empty one, then comes an amount that is
    // negative or NaN, then a rate that can't be used. Written as `!(amount >= 0)` because NaN
    // fails every comparison; 0 passes.
    const reason = !quote ? '' : !(amount >= 0) ? placeholders[currency] : isUsableRate(rate) ? '' : missing[index];
    if (result) result.title = reason ?? '';
    if (!quote || reason) renderNoRateAmount(result);
    else if (currency === 'usd') renderRateAmount(result, `¥ ${yuanAmountMoney(amount * rate)}`);
    else renderRateAmount(result, `$ ${yuanAmountMoney(amount / rate)}`);
  }
}
