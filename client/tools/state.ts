/*
 * Starting values of the exchange rate tools: no quotes yet, nothing loading, and 100 dollars as
 * the amount in the peso and the yuan calculator.
 */
import type { AppState } from '../core/state';

const defaultAmount = '100';

/**
 * `satisfies` refuses a wrong value or unknown key, but a missing key goes unnoticed because of
 * `Partial`.
 */
export const toolsState = {
  exchangeRateQuote: null,
  exchangeRateSource: 'dolarhoy',
  exchangeRateLoading: false,
  dolarInputCurrency: 'usd',
  dolarInputValues: { usd: defaultAmount, ars: '' },
  rateTarget: 'ars',
  yuanRateQuote: null,
  yuanRateSource: 'boc',
  yuanRateLoading: false,
  yuanInputCurrency: 'usd',
  yuanInputValues: { usd: defaultAmount, cny: '' },
  crossRateLoading: false,
  crossPesoQuote: null,
  crossYuanQuote: null,
  crossInputCurrency: 'ars',
  crossInputValues: { ars: '', cny: '' },
} satisfies Partial<AppState>;
