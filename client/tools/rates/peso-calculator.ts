/*
 * Works out what an amount of dollars or pesos comes to at the buying and the selling price, with
 * a service fee taken into account. The input currency, the text kept for each currency and the
 * current quote live in the shared state. Switching currency swaps the texts, then redraws labels
 * and totals; a new quote needs only the totals redrawn.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import type { PesoCurrency } from '../services';
import { dolarMoney, dolarUsdMoney, parseDolarAmount, rateOf } from './amounts';
import { markInputCurrency, renderNoRateAmount, renderRateAmount } from './showing';

const texts = {
  usd: {
    placeholder: '输入美元金额',
    hint: '当前输入按美元计算',
    bought: '收购总金额',
    sold: '售出总金额',
    wanted: '请输入美元金额，服务费须小于 100%',
  },
  ars: {
    placeholder: '输入比索金额',
    hint: '当前输入按比索计算',
    bought: '可收购的美元',
    sold: '可售出的美元',
    wanted: '请输入比索金额，服务费须小于 100%',
  },
} as const;

/**
 * In the currency opposite to the typed one: pesos for dollars, dollars for pesos.
 */
interface DolarTotals {
  buying: number;
  selling: number;
}

/** What changes hands; null when the amount or the fee in per cent makes no sense. */
export function dolarTotals(
  currency: PesoCurrency,
  amount: number,
  fee: number,
  { compra, venta }: { compra: unknown; venta: unknown },
): DolarTotals | null {
  // Written as what must hold, so that NaN fails too. A fee of 100 would make the buying price
  // zero, and pesos would be divided by it.
  if (!(amount >= 0 && fee >= 0 && fee < 100)) return null;
  // The fee lowers the buying price and raises the selling price. With 5 per cent, a compra of
  // 1,300 becomes 1,235 and a venta of 1,350 becomes 1,417.50: 100 dollars give 123,500 and
  // 141,750 pesos, 100,000 pesos give 80.97 and 70.55 dollars.
  const [buying, selling] = [rateOf(compra) * (1 - fee / 100), rateOf(venta) * (1 + fee / 100)];
  return currency === 'usd'
    ? { buying: amount * buying, selling: amount * selling }
    : { buying: amount / buying, selling: amount / selling };
}

/**
 * Unlike in the cross calculator, an empty text is kept and comes back empty.
 */
export function selectDolarInputCurrency(currency: string): void {
  const { dolarInputCurrency: before, dolarInputValues: values } = state;
  if ((currency !== 'usd' && currency !== 'ars') || currency === before) return;
  const field = $<HTMLInputElement>('#dolarAmount');
  values[before] = field?.value ?? '';
  state.dolarInputCurrency = currency;
  if (field) field.value = values[currency];
  renderDolarInputCurrency();
  renderDolarCalculator();
}

export function renderDolarInputCurrency(): void {
  const { placeholder, hint } = texts[state.dolarInputCurrency];
  markInputCurrency('dolar', state.dolarInputCurrency);
  $('#dolarAmount')?.setAttribute('placeholder', placeholder);
  setOptionalTextContent('dolarAmountHint', hint);
}

export function renderDolarCalculator(): void {
  const { dolarInputCurrency: currency, exchangeRateQuote: quote } = state;
  const { bought, sold, wanted } = texts[currency];
  setOptionalTextContent('dolarCompraResultLabel', bought);
  setOptionalTextContent('dolarVentaResultLabel', sold);
  for (const note of document.querySelectorAll<HTMLElement>('.dolar-fee-note')) note.hidden = currency === 'ars';

  const outputs = [$('#dolarBuyTotal'), $('#dolarSaleTotal')] as const;
  const amount = parseDolarAmount($<HTMLInputElement>('#dolarAmount')?.value ?? '');
  // An empty or missing fee field counts as no fee, since Number('') is 0.
  const fee = Number($<HTMLInputElement>('#dolarProfit')?.value ?? '');
  const totals = quote && dolarTotals(currency, amount, fee, quote);
  // Null stands for two cases, no quote yet or input that dolarTotals refuses; the quote tells
  // which reason to give.
  if (!totals) {
    for (const output of outputs) renderNoRateAmount(output, quote ? wanted : '等待刷新汇率');
    return;
  }
  // The totals must stand in the order of outputs, buying first.
  for (const [index, total] of [totals.buying, totals.selling].entries()) {
    const output = outputs[index] ?? null;
    if (currency === 'usd') renderRateAmount(output, dolarMoney(total), 'argentine');
    else renderRateAmount(output, dolarUsdMoney(total));
  }
}
