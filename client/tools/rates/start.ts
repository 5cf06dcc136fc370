/*
 * Binds the rate page's keys, source choices and amount fields to the functions that read quotes
 * and redraw the calculators. `startRates` starts three parts, pesos, yuan and cross rates, and
 * each ends by drawing its input currency. Typed amounts take one path: the text is formatted in
 * its field, kept in the shared state under the currency being entered, and then the calculator is
 * redrawn.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { renderCrossCalculator, renderCrossInputCurrency, selectCrossInputCurrency } from './cross-calculator';
import { refreshCrossRate } from './cross-quotes';
import { renderDolarCalculator, renderDolarInputCurrency, selectDolarInputCurrency } from './peso-calculator';
import { refreshExchangeRate } from './peso-quotes';
import { formatDolarAmountInput, limitDolarFeeDecimals, onTyped, startRateTyping } from './typing';
import { renderYuanCalculator, renderYuanInputCurrency, selectYuanInputCurrency } from './yuan-calculator';
import { refreshYuanRate } from './yuan-quotes';
import { renderYuanRateSource } from './yuan-sources';

/**
 * Binds the elements that are in the page at this moment; a selector that matches none binds
 * nothing. What `clicked` returns is dropped, so a promise from it has to deal with its own
 * failure.
 */
function onClick(selector: string, clicked: (button: Element, event: Event) => unknown): void {
  for (const button of document.querySelectorAll(selector))
    button.addEventListener('click', (event) => void clicked(button, event));
}

function onSourceChosen(group: string, chosen: (event: Event) => unknown): void {
  for (const choice of document.querySelectorAll(`input[name="${group}"]`))
    choice.addEventListener('change', (event) => void chosen(event));
}

function startPesoRates(): void {
  onClick('#refreshDolarHoy', (_button, event) => refreshExchangeRate(event));
  onSourceChosen('exchangeRateSource', refreshExchangeRate);
  onClick('[data-dolar-currency]', (button) =>
    selectDolarInputCurrency(button.getAttribute('data-dolar-currency') ?? ''),
  );
  onTyped($<HTMLInputElement>('#dolarAmount'), (field, event) => {
    // Formatting comes first, so that the state keeps the grouped text, "1,234.5" and not
    // "1234.5", and a switch of currency can put it back as it was shown.
    formatDolarAmountInput(field, event);
    state.dolarInputValues[state.dolarInputCurrency] = field.value;
    renderDolarCalculator();
  });
  onTyped($<HTMLInputElement>('#dolarProfit'), (fee) => {
    // The fee is cut to its allowed decimals before the calculator is redrawn. Unlike the amount,
    // it isn't kept per currency.
    limitDolarFeeDecimals(fee);
    renderDolarCalculator();
  });
  renderDolarInputCurrency();
}

function startYuanRates(): void {
  onClick('#refreshYuanRate', refreshYuanRate);
  onSourceChosen('yuanRateSource', refreshYuanRate);
  onClick('[data-yuan-currency]', (button) => selectYuanInputCurrency(button.getAttribute('data-yuan-currency') ?? ''));
  onTyped($<HTMLInputElement>('#yuanAmount'), (field, event) => {
    formatDolarAmountInput(field, event);
    state.yuanInputValues[state.yuanInputCurrency] = field.value;
    renderYuanCalculator();
  });
  // Puts the ticked source into the state and the page. Neither this nor the next call asks for a
  // quote.
  renderYuanRateSource();
  renderYuanInputCurrency();
}

function startCrossRates(): void {
  onClick('#refreshCrossRate', refreshCrossRate);
  onClick('[data-cross-currency]', (button) =>
    selectCrossInputCurrency(button.getAttribute('data-cross-currency') ?? ''),
  );
  onTyped($<HTMLInputElement>('#crossAmount'), (field, event) => {
    formatDolarAmountInput(field, event);
    state.crossInputValues[state.crossInputCurrency] = field.value;
    renderCrossCalculator();
  });
  renderCrossInputCurrency();
}

/** What a dollar costs in pesos and in yuan, and what an amount comes to. */
export function startRates(): void {
  provide({ refreshExchangeRate, refreshYuanRate, refreshCrossRate, formatDolarAmountInput });
  startRateTyping();
  startPesoRates();
  startYuanRates();
  startCrossRates();
}
