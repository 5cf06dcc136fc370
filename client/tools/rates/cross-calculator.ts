/*
 * Converts an amount between pesos and yuan by way of dollars and puts the result, the rates used
 * and the formula on the page. The shared state holds the input currency, one kept text per
 * currency and the two quotes, which the quote reader puts there. Choosing a currency swaps the
 * text in the field, then redraws the field and the calculation. The calculation reads the field
 * anew, does the arithmetic apart from the page, and shows either a result or the reason why there
 * is none. Nothing here asks for quotes, so a redraw can be repeated after any change.
 */
import type { BankYuanQuote, PesoQuote } from '../../../contract/tools';
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import type { CrossCurrency } from '../services';
import {
  crossAmountText,
  crossTwoDecimalText,
  dolarMoney,
  dolarUsdMoney,
  isUsableRate,
  parseDolarAmount,
  rateOf,
  yuanRateNumber,
} from './amounts';
import { crossQuoteTime } from './quote-times';
import { markInputCurrency, renderNoRateAmount, renderRateAmount } from './showing';

/**
 * Texts, not numbers, because they go into the field as they stand.
 */
const crossDefaultAmounts: Readonly<Record<CrossCurrency, string>> = { ars: '1,000,000', cny: '10,000' };
/** What the fields began with once: who left it there hasn't typed anything. */
const crossLegacyDefaultAmounts: Readonly<Record<CrossCurrency, readonly string[]>> = { ars: ['1.000.000'], cny: [] };

const pesos = { unit: '比索（ARS）', flag: 'flag-ar.svg', wanted: '输入比索金额' };
const yuan = { unit: '人民币（CNY）', flag: 'flag-cn.svg', wanted: '输入人民币金额' };

/**
 * Keyed by the currency that is typed. The rate names must agree with the fields that crossSum
 * picks: from pesos venta and buying_rate, from yuan compra and selling_rate. Change one side
 * alone and the page names a rate that wasn't used.
 */
const directions = {
  ars: {
    from: pesos,
    to: yuan,
    resultLabel: '折合人民币',
    route: '比索 → 美元 → 人民币',
    pesoRate: { name: 'DolarHoy Venta', used: 'Venta 出售价' },
    bankRate: { name: '中行买入价', used: '现汇买入价（汇款）' },
  },
  cny: {
    from: yuan,
    to: pesos,
    resultLabel: '折合比索',
    route: '人民币 → 美元 → 比索',
    pesoRate: { name: 'DolarHoy Compra', used: 'Compra 收购价' },
    bankRate: { name: '中行卖出价', used: '现汇卖出价（汇款）' },
  },
} as const;

/**
 * amount is in the typed currency, total in the other one. The numbers may be NaN or unusable
 * while a quote or the input is missing, so they need the checks in renderCrossCalculator before
 * they are shown as a result.
 */
interface CrossSum {
  amount: number;
  pesoRate: number;
  bankRate: number;
  dollars: number;
  total: number;
}

const crossDefaultAmount = (currency: CrossCurrency): string => crossDefaultAmounts[currency];

/** Two texts of the same number are the same amount. */
function crossAmountComparable(text: string): number | string {
  // NaN equals nothing, not even itself, so a text without a number is compared by its trimmed
  // wording instead.
  const amount = parseDolarAmount(text);
  return Number.isNaN(amount) ? text.trim() : amount;
}

/**
 * True while the text still amounts to the present default or an earlier one, however it is
 * punctuated. A text that gives no number can't match a default that gives one, since === compares
 * a string with a number.
 */
function shouldReplaceCrossDefault(text: string, currency: CrossCurrency): boolean {
  return [crossDefaultAmounts[currency], ...crossLegacyDefaultAmounts[currency]].some(
    (untouched) => crossAmountComparable(untouched) === crossAmountComparable(text),
  );
}

/**
 * Does nothing for an unknown currency or the one already chosen; otherwise the new currency's
 * text would overwrite what stands in the field. The old text has to be kept under the old
 * currency before the state and the field change.
 */
export function selectCrossInputCurrency(currency: string): void {
  const { crossInputCurrency: before, crossInputValues: values } = state;
  if ((currency !== 'ars' && currency !== 'cny') || currency === before) return;
  const field = $<HTMLInputElement>('#crossAmount');
  const text = field?.value ?? '';
  // An untouched default is kept in its present spelling, so '1.000.000' comes back as
  // '1,000,000'.
  values[before] = shouldReplaceCrossDefault(text, before) ? crossDefaultAmount(before) : text;
  state.crossInputCurrency = currency;
  if (field) field.value = values[currency];
  renderCrossInputCurrency();
}

export function renderCrossInputCurrency(): void {
  const currency = state.crossInputCurrency;
  markInputCurrency('cross', currency);
  const field = $<HTMLInputElement>('#crossAmount');
  if (field) {
    // Fills an empty field only. An amount that was cleared before switching away therefore comes
    // back as the default, not as an empty field.
    field.value ||= crossDefaultAmount(currency);
    field.placeholder = directions[currency].from.wanted;
  }
  renderCrossCalculator();
}

function renderDirection(currency: CrossCurrency): void {
  const { from, to, resultLabel, route, pesoRate, bankRate } = directions[currency];
  setOptionalTextContent('crossResultLabel', resultLabel);
  setOptionalTextContent('crossProcessRoute', route);
  setOptionalTextContent('crossProcessInputUnit', from.unit);
  setOptionalTextContent('crossProcessResultUnit', to.unit);
  $('#crossProcessInputFlag')?.setAttribute('src', `/rates/${from.flag}`);
  $('#crossProcessResultFlag')?.setAttribute('src', `/rates/${to.flag}`);
  setOptionalTextContent('crossProcessPesoLabel', pesoRate.name);
  setOptionalTextContent('crossProcessBocLabel', bankRate.name);
  setOptionalTextContent('crossUsedPesoLabel', pesoRate.used);
  setOptionalTextContent('crossUsedBocLabel', bankRate.used);
  // The rates stand in the order of the arithmetic.
  const [first, second] = currency === 'ars' ? ['Peso', 'Boc'] : ['Boc', 'Peso'];
  $('#crossProcessFirst')?.replaceChildren(...document.querySelectorAll(`#crossProcess${first}`));
  $('#crossProcessSecond')?.replaceChildren(...document.querySelectorAll(`#crossProcess${second}`));
}

/** Pesos buy dollars at the price at which they are sold, and the bank buys those; back it is the other way round. */
export function crossSum(
  currency: CrossCurrency,
  amount: number,
  peso: Partial<PesoQuote> | null,
  bank: Partial<BankYuanQuote> | null,
): CrossSum {
  // From pesos, 1,000,000 at a venta of 1,400 make 714.29 dollars, and at a buying_rate of 7.10
  // these make 5,071.43 yuan. From yuan, 10,000 at a selling_rate of 7.20 make 1,388.89 dollars,
  // and at a compra of 1,350 these make 1,875,000 pesos. The two rates swap places between
  // division and multiplication.
  const isFromPesos = currency === 'ars';
  const pesoRate = rateOf(isFromPesos ? peso?.venta : peso?.compra);
  const bankRate = rateOf(isFromPesos ? bank?.buying_rate : bank?.selling_rate);
  const dollars = amount / (isFromPesos ? pesoRate : bankRate);
  return { amount, pesoRate, bankRate, dollars, total: dollars * (isFromPesos ? bankRate : pesoRate) };
}

/**
 * Direction, rates and times are written before the checks, so they follow the chosen currency
 * even when no result can be shown.
 */
export function renderCrossCalculator(): void {
  if (!$('#crossResult')) return;
  const { crossInputCurrency: currency, crossPesoQuote: peso, crossYuanQuote: bank } = state;
  const amount = parseDolarAmount($<HTMLInputElement>('#crossAmount')?.value ?? '');
  const sum = crossSum(currency, amount, peso, bank);
  renderDirection(currency);
  renderRates(sum);
  setOptionalTextContent('crossUsedPesoTime', peso ? crossQuoteTime(peso) : '—');
  setOptionalTextContent('crossUsedBocTime', bank ? crossQuoteTime(bank) : '—');
  setOptionalTextContent('crossProcessInput', crossAmountText(amount));

  // The order decides which reason is given: missing quotes come first, as without them the rates
  // would merely look incomplete. The negated comparison catches NaN as well as negative amounts,
  // while zero passes and gives a result of zero.
  if (!peso || !bank) showNoResult('刷新后显示完整计算公式。');
  else if (!(amount >= 0)) showNoResult(`请${directions[currency].from.wanted}。`);
  else if (!isUsableRate(sum.pesoRate) || !isUsableRate(sum.bankRate)) showNoResult('汇率数据不完整，请稍后刷新。');
  else showResult(currency, sum);
}

function renderRates({ pesoRate, bankRate }: CrossSum): void {
  for (const id of ['crossProcessPesoRate', 'crossUsedPesoRate']) setOptionalTextContent(id, crossAmountText(pesoRate));
  for (const id of ['crossProcessBocRate', 'crossUsedBocRate']) setOptionalTextContent(id, yuanRateNumber(bankRate));
}

/**
 * Expects a sum that has passed the checks. The total was reckoned from the unrounded dollars, not
 * from the texts that stand in the formula.
 */
function showResult(currency: CrossCurrency, { amount, pesoRate, bankRate, dollars, total }: CrossSum): void {
  const usd = dolarUsdMoney(dollars);
  const [typed, pesoText, bankText] = [crossAmountText(amount), crossAmountText(pesoRate), yuanRateNumber(bankRate)];
  renderRateAmount($('#crossUsdIntermediate'), usd);
  setOptionalTextContent('crossProcessUsd', crossTwoDecimalText(dollars));
  setOptionalTextContent('crossProcessResult', crossTwoDecimalText(total));
  if (currency === 'ars') {
    const result = `¥ ${crossAmountText(total)}`;
    renderRateAmount($('#crossResult'), result);
    setOptionalTextContent('crossFormula', `${typed} 比索 ÷ ${pesoText} = ${usd}；${usd} × ${bankText} = ${result}`);
  } else {
    const result = dolarMoney(total);
    renderRateAmount($('#crossResult'), result, 'argentine');
    setOptionalTextContent('crossFormula', `¥ ${typed} ÷ ${bankText} = ${usd}；${usd} × ${pesoText} = ${result}`);
  }
}

/**
 * Clears the outcome and the dollars between, and puts the reason where the formula would stand.
 * Input, rates and times stay as the caller has just written them.
 */
function showNoResult(reason: string): void {
  for (const output of [$('#crossResult'), $('#crossUsdIntermediate')]) renderNoRateAmount(output);
  for (const id of ['crossProcessUsd', 'crossProcessResult']) setOptionalTextContent(id, '—');
  setOptionalTextContent('crossFormula', reason);
}
